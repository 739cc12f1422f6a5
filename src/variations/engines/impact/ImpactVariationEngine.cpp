#include "variations/engines/impact/ImpactVariationEngine.h"
#include "variations/engines/EngineParameters.h"
#include "variations/engines/SharedEffects.h"

namespace kv5
{

namespace
{

using engine::fixed;
using engine::randomUniform;
using engine::valueOr;
using Parameters = ImpactVariationEngine::Parameters;

constexpr TaggedLog logLine { "[TARGET] [Impact] " };
constexpr TaggedLog logDetail { "[TARGET][TARGET][TARGET] [Impact] " };

constexpr int leastCountForSecondReverse = 10;
constexpr double shortestGateSeconds = 0.1;

// What both the length of the tail and a stage depend on.
double reverbDecay (const Parameters& params) { return valueOr (params, "reverb_decay", 0.8); }
double delaySeconds (const Parameters& params) { return valueOr (params, "delay_time", 0.5); }
double delayFeedback (const Parameters& params) { return valueOr (params, "delay_feedback", 0.6); }

bool comesUp (const Parameters& params, const char* probability)
{
    return randomUniform() < valueOr (params, probability, 0.0);
}

} // namespace

ImpactVariationEngine::ImpactVariationEngine()
{
    logLine ("Impact Variation Engine initialized");
}

void ImpactVariationEngine::setTarget (const Buffer& target, double sampleRate)
{
    logLine ("setTarget: " + juce::String (target.getNumSamples()) + " samples @ " + juce::String (sampleRate) + " Hz");
    logLine ("========== AUDIO ANALYSIS ==========");
    copyAndAnalyse (target, sampleRate);
    logLine ("============================================");
}

std::vector<juce::AudioBuffer<float>> ImpactVariationEngine::generate (int count, std::optional<float>, std::optional<float>)
{
    if (target_.getNumSamples() == 0)
    {
        logLine ("ERROR: No target audio set!");
        return {};
    }

    logLine ("Generating " + juce::String (count) + " IMPACT variations (BIG REVERBS, BIG DELAYS, MASSIVE SPATIAL)");
    std::vector<Buffer> variations;
    auto numReversed = 0;

    for (int i = 0; i < count; ++i)
    {
        auto params = generateImpactParams (i, count);

        if (toggles_.impactReverse && (i == 0 || (i == count / 2 && count >= leastCountForSecondReverse)))
        {
            params["reverse_probability"] = 1.0;
            logLine ("GUARANTEED REVERSE #" + juce::String (++numReversed) + " on variation " + juce::String (i + 1));
        }

        variations.push_back (createImpactVariation (params));
        logLine ("Generated variation " + juce::String (i + 1) + "/" + juce::String (count));
    }

    return variations;
}

Parameters ImpactVariationEngine::generateImpactParams (int, int)
{
    Parameters params {
        { "reverse_probability", 0.0 },
        { "reverb_size", randomUniform (0.7, 1.0) },
        { "reverb_decay", randomUniform (0.7, 0.95) },
        { "reverb_mix", randomUniform (0.5, 0.95) },
        { "delay_time", randomUniform (0.15, 0.9) },
        { "delay_feedback", randomUniform (0.4, 0.85) },
        { "delay_mix", randomUniform (0.3, 0.75) },
        { "pitch_shift", engine::randomChoice ({ 0.5, 0.707, 0.75, 1.0, 1.333, 1.5, 2.0 }) },
        { "stereo_width", randomUniform (1.3, 3.5) },
        { "shimmer_probability", randomUniform (0.0, 0.3) },
        { "gate_reverb_probability", randomUniform (0.0, 0.25) },
        { "reverse_delay_probability", randomUniform (0.0, 0.2) },
        { "ping_pong_probability", randomUniform (0.0, 0.35) },
        { "swell_probability", randomUniform (0.0, 0.25) },
    };

    const auto text = [&] (const char* name) { return fixed (params.at (name), 2); };

    logLine ("========== GENERATING IMPACT PARAMETERS ==========");
    logLine ("MASSIVE REVERB (ALWAYS): size=" + text ("reverb_size") + ", decay=" + text ("reverb_decay") + ", mix=" + text ("reverb_mix")
             + " (will use slider value)");
    logLine ("LONG DELAY (ALWAYS): time=" + text ("delay_time") + ", feedback=" + text ("delay_feedback") + ", mix=" + text ("delay_mix"));
    logLine ("PITCH SHIFT: " + fixed (params.at ("pitch_shift"), 3) + "x");
    logLine ("MASSIVE STEREO WIDTH (ALWAYS): " + text ("stereo_width"));
    logLine ("=========================================================");
    return params;
}

juce::AudioBuffer<float> ImpactVariationEngine::createImpactVariation (const Parameters& params) const
{
    auto variation = targetWithTail (params);
    logLine ("========== CREATING IMPACT VARIATION ==========");
    logToggles();

    reverseHit (variation, params);
    shiftPitch (variation, params);
    swell (variation, params);
    addReverb (variation, params);
    addDelay (variation, params);
    widen (variation, params);

    logLine ("Applying IMPACT NORMALIZATION");
    applyImpactNormalization (variation);
    logLine ("======================================================");
    return variation;
}

juce::AudioBuffer<float> ImpactVariationEngine::targetWithTail (const Parameters& params) const
{
    const auto reverbTail = toggles_.impactReverb ? 5.0 + 3.0 * reverbDecay (params) : 0.0;
    const auto delayTail = toggles_.impactDelay ? std::trunc (15.0 * delayFeedback (params)) * delaySeconds (params) : 0.0;
    const auto tailSeconds = std::max (reverbTail, delayTail);
    const auto tailLength = (int) (tailSeconds * sampleRate_);

    logLine ("TAIL EXTENSION: reverb=" + fixed (reverbTail, 2) + "s, delay=" + fixed (delayTail, 2) + "s, total=" + fixed (tailSeconds, 2)
             + "s (" + juce::String (tailLength) + " samples)");

    auto extended = target_;
    extended.setSize (target_.getNumChannels(), target_.getNumSamples() + tailLength, true, true);
    logLine ("Buffer extended from " + juce::String (target_.getNumSamples()) + " to " + juce::String (extended.getNumSamples()) + " samples");
    return extended;
}

void ImpactVariationEngine::logToggles() const
{
    const auto state = [] (bool isOn) { return juce::String (isOn ? "ON" : "OFF"); };

    logLine ("Effect Toggles - Reverb:" + state (toggles_.impactReverb) + ", Delay:" + state (toggles_.impactDelay)
             + ", StereoWidth:" + state (toggles_.impactStereoWidth) + ", PitchShift:" + state (toggles_.impactPitchShift)
             + ", Reverse:" + state (toggles_.impactReverse) + ", Swell:" + state (toggles_.impactSwell));
}

void ImpactVariationEngine::reverseHit (Buffer& buffer, const Parameters& params) const
{
    if (! toggles_.impactReverse)
        return logLine ("REVERSE disabled by user");

    const auto probability = valueOr (params, "reverse_probability", 0.0), roll = randomUniform();
    const auto odds = "(prob=" + fixed (probability, 2) + ", roll=" + fixed (roll, 2) + ")";

    if (probability < engine::certain && roll >= probability)
        return logLine ("REVERSE skipped " + odds);

    logLine ("Applying REVERSE to ORIGINAL audio only (not tail) - " + juce::String (target_.getNumSamples()) + " samples " + odds);
    buffer.reverse (0, target_.getNumSamples());
}

void ImpactVariationEngine::shiftPitch (Buffer& buffer, const Parameters& params) const
{
    if (! toggles_.impactPitchShift)
        return logLine ("PITCH SHIFT disabled by user");

    if (const auto ratio = valueOr (params, "pitch_shift", 1.0); std::abs (ratio - 1.0) > 0.05)
    {
        logLine ("Applying DRAMATIC PITCH SHIFT");
        engine::keepingTheHit (buffer, [&] { applyDramaticPitchShift (buffer, ratio); });
    }
}

void ImpactVariationEngine::swell (Buffer& buffer, const Parameters& params) const
{
    if (! toggles_.impactSwell)
        return logLine ("SWELL disabled by user");

    if (comesUp (params, "swell_probability"))
    {
        logLine ("Applying SWELL EFFECT");
        applySwellEffect (buffer, randomUniform (0.3, 0.7), randomUniform (0.5, 0.9));
    }
}

void ImpactVariationEngine::addReverb (Buffer& buffer, const Parameters& params) const
{
    if (! toggles_.impactReverb)
        return logLine ("REVERB disabled by user");

    const auto mix = toggles_.impactReverbMix, size = valueOr (params, "reverb_size", 0.8), decay = reverbDecay (params);
    logDetail ("REVERB PARAMS: mix=" + fixed (mix, 3) + " (from slider), size=" + fixed (size, 3) + ", decay=" + fixed (decay, 3));

    if (comesUp (params, "shimmer_probability"))
    {
        logLine ("Applying SHIMMER REVERB");
        applyShimmerReverb (buffer, size, mix, randomUniform (1.5, 2.0));
    }
    else if (comesUp (params, "gate_reverb_probability"))
    {
        // A reversed hit comes late, and the gate must not close before it.
        const auto afterTheHit = (engine::indexOfPeak (buffer) + shortestGateSeconds * sampleRate_) / buffer.getNumSamples();

        logLine ("Applying GATE REVERB");
        applyGateReverb (buffer, size, std::max (randomUniform (0.1, 0.3), afterTheHit), mix);
    }
    else
    {
        logLine ("Applying MASSIVE REVERB (calling function now...)");
        applyMassiveReverb (buffer, size, decay, mix);
    }
}

void ImpactVariationEngine::addDelay (Buffer& buffer, const Parameters& params) const
{
    if (! toggles_.impactDelay)
        return logLine ("DELAY disabled by user");

    const auto mix = valueOr (params, "delay_mix", 0.5), seconds = delaySeconds (params), feedback = delayFeedback (params);
    logDetail ("DELAY PARAMS: mix=" + fixed (mix, 3) + ", time=" + fixed (seconds, 3) + ", feedback=" + fixed (feedback, 3));

    if (comesUp (params, "ping_pong_probability"))
    {
        logLine ("Applying PING-PONG DELAY");
        applyPingPongDelay (buffer, seconds, feedback, mix);
    }
    else if (comesUp (params, "reverse_delay_probability"))
    {
        logLine ("Applying REVERSE DELAY");
        applyReverseDelay (buffer, seconds, mix);
    }
    else
    {
        logLine ("Applying LONG DELAY (calling function now...)");
        applyLongDelay (buffer, seconds, feedback, mix);
    }
}

void ImpactVariationEngine::widen (Buffer& buffer, const Parameters& params) const
{
    if (! toggles_.impactStereoWidth)
        return logLine ("STEREO WIDTH disabled by user");

    logLine ("Applying MASSIVE STEREO WIDTH");
    applyMassiveStereoWidth (buffer, valueOr (params, "stereo_width", 2.0));
}

} // namespace kv5
