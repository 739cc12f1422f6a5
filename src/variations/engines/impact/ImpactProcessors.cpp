#include "variations/engines/EngineParameters.h"
#include "variations/engines/SharedEffects.h"
#include "variations/engines/impact/ImpactVariationEngine.h"

namespace kv5
{

namespace
{

using engine::fixed;

constexpr TaggedLog logDetail { "[TARGET][TARGET][TARGET] [Impact] " };

constexpr double longDecay = 0.9;
constexpr float shimmerShare = 0.3f;
constexpr int longestGateFade = 1000;

void logBlend (float wetGain)
{
    logDetail ("Applied 50/50 wet/dry blend - wetGain=" + fixed (wetGain, 2) + ", dryGain=" + fixed (1.0f - wetGain, 2));
}

void reverseFirstPair (juce::AudioBuffer<float>& buffer)
{
    for (int channel = 0; channel < std::min (2, buffer.getNumChannels()); ++channel)
        buffer.reverse (channel, 0, buffer.getNumSamples());
}

void replaceByReverb (juce::AudioBuffer<float>& buffer, float roomSize, float damping)
{
    // Setting a sample rate after this would skip the reverb's glide from its default mix, and change every onset.
    juce::Reverb reverb;
    reverb.setParameters ({ roomSize, damping, 1.0f, 0.0f, 1.0f, 0.0f });
    logDetail ("JUCE Reverb configured - roomSize=" + fixed (roomSize, 2) + ", damping=" + fixed (damping, 2)
               + ", wetLevel=1.0 (100% wet for manual blend)");

    // The reverb rounds its feedback against denormals, which leaves a steady noise. A swell comes in quiet enough to drown in it.
    const auto peak = engine::peakOf (buffer);
    const auto level = peak >= std::numeric_limits<float>::min() ? std::min (peak, 1.0f) : 1.0f;
    buffer.applyGain (1.0f / level);

    if (buffer.getNumChannels() >= 2)
    {
        reverb.processStereo (buffer.getWritePointer (0), buffer.getWritePointer (1), buffer.getNumSamples());
        logDetail ("Processed STEREO reverb");
    }
    else if (buffer.getNumChannels() == 1)
    {
        reverb.processMono (buffer.getWritePointer (0), buffer.getNumSamples());
        logDetail ("Processed MONO reverb");
    }

    buffer.applyGain (level);
}

void echo (float* samples, int numSamples, int delay, double feedback, float wetGain)
{
    std::vector<float> line ((size_t) delay, 0.0f);

    for (int i = 0; i < numSamples; ++i)
    {
        auto& slot = line[(size_t) (i % delay)];
        const auto dry = samples[i], delayed = slot;
        samples[i] = std::clamp (dry * (1.0f - wetGain) + delayed * wetGain, -1.0f, 1.0f);
        slot = (float) (dry + feedback * delayed);
    }
}

} // namespace

void ImpactVariationEngine::applyDramaticPitchShift (Buffer& buffer, double ratio)
{
    if (std::abs (ratio - 1.0) >= 0.01)
        engine::resampleWithinLength (buffer, ratio);
}

void ImpactVariationEngine::applySwellEffect (Buffer& buffer, double share, double reverbMix)
{
    const auto numFaded = (int) (buffer.getNumSamples() * share);
    engine::applyGainCurve (buffer, 0, std::min (numFaded, buffer.getNumSamples()), [=] (int i) { return juce::square ((float) i / (float) numFaded); });
    applyMassiveReverb (buffer, 0.9, longDecay, reverbMix);
}

void ImpactVariationEngine::applyMassiveReverb (Buffer& buffer, double size, double decay, double mix)
{
    logDetail ("INSIDE applyMassiveReverb() - size=" + fixed (size, 2) + ", decay=" + fixed (decay, 2) + ", mix=" + fixed (mix, 2));
    logDetail ("Processing " + juce::String (buffer.getNumSamples()) + " samples, " + juce::String (buffer.getNumChannels()) + " channels");

    const auto wetGain = (float) mix * 0.5f;
    const auto dry = engine::copyOf (buffer);
    replaceByReverb (buffer, (float) size, (float) (1.0 - decay));
    engine::blendWithDry (buffer, dry, wetGain);

    logBlend (wetGain);
    logDetail ("MASSIVE REVERB COMPLETE!");
}

void ImpactVariationEngine::applyShimmerReverb (Buffer& buffer, double size, double mix, double shimmerRatio)
{
    applyMassiveReverb (buffer, size, longDecay, mix);

    auto shimmer = engine::copyOf (buffer);
    applyDramaticPitchShift (shimmer, shimmerRatio);
    engine::blendWithDry (buffer, shimmer, 1.0f - shimmerShare);
}

void ImpactVariationEngine::applyGateReverb (Buffer& buffer, double size, double gatePosition, double mix)
{
    applyMassiveReverb (buffer, size, longDecay, mix);

    const auto length = buffer.getNumSamples();
    const auto gate = std::clamp ((int) (length * gatePosition), 0, length);
    const auto numFaded = std::min (length - gate, longestGateFade);

    engine::applyGainCurve (buffer, gate, length - gate, [=] (int i) { return std::max (0.0f, 1.0f - (float) i / (float) numFaded); });
}

void ImpactVariationEngine::applyLongDelay (Buffer& buffer, double seconds, double feedback, double mix) const
{
    logDetail ("INSIDE applyLongDelay() - time=" + fixed (seconds, 2) + ", feedback=" + fixed (feedback, 2) + ", mix=" + fixed (mix, 2));

    const auto milliseconds = (float) std::clamp (seconds * 1000.0, 10.0, 900.0);
    feedback = std::clamp (feedback, 0.0, 0.85);
    mix = std::clamp (mix, 0.0, 1.0);
    logDetail ("Delay: " + fixed (milliseconds, 1) + "ms, feedback=" + fixed (feedback, 2) + ", mix=" + fixed (mix, 2));

    const auto delay = std::max (1, (int) std::lround (milliseconds * 0.001f * (float) sampleRate_));
    logDetail ("Delay samples: " + juce::String (delay) + " / " + juce::String (buffer.getNumSamples()));

    const auto wetGain = (float) mix * 0.5f;

    for (int channel = 0; channel < buffer.getNumChannels(); ++channel)
        echo (buffer.getWritePointer (channel), buffer.getNumSamples(), delay, feedback, wetGain);

    logBlend (wetGain);
    logDetail ("LONG DELAY COMPLETE!");
}

void ImpactVariationEngine::applyPingPongDelay (Buffer& buffer, double seconds, double feedback, double mix) const
{
    if (buffer.getNumChannels() < 2)
        return applyLongDelay (buffer, seconds, feedback, mix);

    const auto delay = (int) (seconds * sampleRate_);

    if (delay <= 0 || delay >= buffer.getNumSamples())
        return;

    const auto dry = engine::copyOf (buffer);
    auto* left = buffer.getWritePointer (0);
    auto* right = buffer.getWritePointer (1);

    for (auto i = delay; i < buffer.getNumSamples(); ++i)
    {
        left[i] += (float) feedback * right[i - delay];
        right[i] += (float) feedback * left[i - delay];
    }

    engine::blendWithDry (buffer, dry, (float) mix);
}

void ImpactVariationEngine::applyReverseDelay (Buffer& buffer, double seconds, double mix) const
{
    const auto dry = engine::copyOf (buffer);
    applyLongDelay (buffer, seconds, 0.5, 1.0);
    reverseFirstPair (buffer);
    engine::blendWithDry (buffer, dry, (float) mix);
}

void ImpactVariationEngine::applyMassiveStereoWidth (Buffer& buffer, double width)
{
    engine::scaleStereoWidth (buffer, std::clamp (width, 0.0, 5.0));
}

void ImpactVariationEngine::applyImpactNormalization (Buffer& buffer)
{
    engine::guardLevel (buffer, 0.7f, 0.5f);
}

void ImpactVariationEngine::applyReverseWithTail (Buffer& buffer, double mix)
{
    reverseFirstPair (buffer);
    applyMassiveReverb (buffer, 0.95, 0.95, mix);
}

} // namespace kv5
