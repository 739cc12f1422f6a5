#include "variations/engines/SharedEffects.h"
#include "variations/engines/creative/CreativeVariationEngine.h"
#include "variations/engines/creative/FrequencyAwareReverb.h"
#include "variations/engines/creative/MovingTap.h"

namespace kv5
{

namespace
{

using EffectType = CreativeTransientProcessor::EffectType;

constexpr auto twoPi = juce::MathConstants<double>::twoPi;

constexpr int numChorusVoices = 3;
constexpr float chorusVoiceGain = 0.33f;
constexpr double chorusSeconds = 0.03, phaserSeconds = 0.005, flangerSeconds = 0.003;

constexpr int shortestTape = 100;
constexpr int shortestSlice = 64;

/** A delay that swings around half the span. Beyond a depth of 0.5 it reaches ahead. */
auto sweptDelay (engine::Lfo lfo, double depth, double spanSeconds)
{
    return [=, span = std::trunc (lfo.sampleRate * spanSeconds)] (int i) { return (int) ((lfo (i) * depth + 0.5) * span); };
}

} // namespace

void CreativeVariationEngine::applyShielded (Buffer& buffer, EffectType type, const char* effectName, const std::function<void()>& effect) const
{
    juce::Logger::writeToLog ("[SHIELD] [Creative] Applying " + juce::String (effectName) + " with transient protection");

    const auto dry = engine::copyOf (buffer);
    effect();
    engine::blendWithDry (buffer, dry, CreativeTransientProcessor::createTransientShieldEnvelope (buffer.getNumSamples(), transientInfo_, type));
}

void CreativeVariationEngine::applyPitchShift (Buffer& buffer, double ratio)
{
    engine::resampleWithinLength (buffer, ratio);
}

void CreativeVariationEngine::applyPitchShiftWithTransientProtection (Buffer& buffer, double ratio) const
{
    applyShielded (buffer, EffectType::PitchShift, "pitch shift", [&] { applyPitchShift (buffer, ratio); });
}

void CreativeVariationEngine::applyLowPass (Buffer& buffer, double hz) const
{
    const auto pole = std::exp (-twoPi * std::clamp (hz / (0.5 * sampleRate_), 0.01, 0.99));

    for (int channel = 0; channel < buffer.getNumChannels(); ++channel)
    {
        auto* samples = buffer.getWritePointer (channel);
        auto previous = 0.0f;

        for (int i = 0; i < buffer.getNumSamples(); ++i)
            samples[i] = previous = (float) juce::jmap<double> (pole, samples[i], previous);
    }
}

void CreativeVariationEngine::applyHarmonicDistortion (Buffer& buffer, double amount)
{
    engine::shapeSamples (buffer, [drive = (float) (amount * 2.1 + 0.7)] (float x) { return 1.2f * std::tanh (drive * x); });
}

void CreativeVariationEngine::applySimpleChorus (Buffer& buffer, double hz, double depth) const
{
    const auto longestDelay = (float) (int) (sampleRate_ * chorusSeconds);
    const auto dry = engine::copyOf (buffer);
    buffer.clear();

    for (int voice = 0; voice < numChorusVoices; ++voice)
    {
        const engine::Lfo lfo { hz, sampleRate_, voice * twoPi / numChorusVoices };

        engine::mixMovingTap (buffer, dry, [&] (int i) { return (int) (longestDelay * (float) (0.5 + 0.5 * depth * lfo (i))); },
                              [] (float voices, float tap) { return voices + chorusVoiceGain * tap; });
    }

    engine::blendWithDry (buffer, dry, (float) (0.3 + 0.4 * depth));
}

void CreativeVariationEngine::applyChorusWithTransientProtection (Buffer& buffer, double hz, double depth) const
{
    applyShielded (buffer, EffectType::Chorus, "chorus", [&] { applySimpleChorus (buffer, hz, depth); });
}

void CreativeVariationEngine::applySimpleReverb (Buffer& buffer, double size, double mix) const
{
    FrequencyAwareReverb::applySimpleReverb (buffer, sampleRate_, size, mix);
}

void CreativeVariationEngine::applyReverbWithTransientProtection (Buffer& buffer, double size, double mix) const
{
    applyShielded (buffer, EffectType::Reverb, "reverb", [&] { applySimpleReverb (buffer, size, mix); });
}

void CreativeVariationEngine::applyPhaserEffect (Buffer& buffer, double hz, double depth) const
{
    engine::mixMovingTap (buffer, engine::copyOf (buffer), sweptDelay ({ hz, sampleRate_ }, depth, phaserSeconds),
                          [] (float sample, float tap) { return sample + 0.7f * tap; });
}

void CreativeVariationEngine::applyFlangerEffect (Buffer& buffer, double hz, double depth) const
{
    engine::mixMovingTap (buffer, engine::copyOf (buffer), sweptDelay ({ hz, sampleRate_ }, depth, flangerSeconds),
                          [] (float sample, float tap) { return (sample + tap) * 0.5f; });
}

void CreativeVariationEngine::applyTapestop (Buffer& buffer, double intensity, double seconds) const
{
    if (const auto length = buffer.getNumSamples(); length >= shortestTape)
        engine::brakeTape (buffer, length - std::clamp ((int) (seconds * sampleRate_), 1, length), intensity, 0);
}

void CreativeVariationEngine::applyStutter (Buffer& buffer, float secondsOpen, float shareOpen) const
{
    const auto length = buffer.getNumSamples();
    const auto numOpen = std::max (1, (int) std::lround (std::clamp (secondsOpen, 0.01f, 0.5f) * sampleRate_));
    const auto duty = std::clamp (shareOpen, 0.05f, 0.95f);
    const auto numMuted = (int) std::lround (((float) numOpen - duty * (float) numOpen) / duty);

    for (auto start = numOpen; start < length; start += numMuted + numOpen)
        buffer.clear (start, std::min (numMuted, length - start));
}

void CreativeVariationEngine::applyBitcrush (Buffer& buffer, int bits, int numHeld)
{
    const auto numSteps = (float) ((1 << std::clamp (bits, 4, 16)) - 1);

    engine::shapeSamples (buffer, [numSteps] (float x)
    {
        const auto unipolar = 0.5f * std::clamp (x, -1.0f, 1.0f) + 0.5f;
        return 2.0f * std::round (unipolar * numSteps) / numSteps - 1.0f;
    });

    engine::holdSamples (buffer, std::clamp (numHeld, 1, 32));
}

void CreativeVariationEngine::applyPitchBend (Buffer& buffer, float semitones, float curve)
{
    if (std::abs (semitones) < 0.1f)
        return;

    const auto length = buffer.getNumSamples();
    const auto original = engine::copyOf (buffer);

    for (int i = 0; i < length; ++i)
    {
        const auto progress = (double) i / length;
        const auto bent = curve >= 0.5f ? 1.0 - std::pow (1.0 - progress, 3.0 - 2.0 * curve) : std::pow (progress, 2.0 - 2.0 * curve);
        const auto position = i / std::exp2 (semitones / 12.0 * bent);

        for (int channel = 0; channel < buffer.getNumChannels(); ++channel)
            buffer.setSample (channel, i, position < length - 1 ? engine::interpolate (original.getReadPointer (channel), length, position) : 0.0f);
    }
}

void CreativeVariationEngine::applySliceShuffle (Buffer& buffer, int numSlices, float swapsPerSlice)
{
    if (numSlices >= 1 && buffer.getNumSamples() / numSlices >= shortestSlice)
        engine::swapSlices (buffer, numSlices, (int) ((float) numSlices * swapsPerSlice), false);
}

} // namespace kv5
