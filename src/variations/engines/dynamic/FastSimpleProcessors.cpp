#include "variations/engines/SharedEffects.h"
#include "variations/engines/dynamic/FastSimpleVariationEngine.h"

namespace kv5
{

namespace
{

using engine::fixed;
using EffectType = TransientAwareProcessor::EffectType;

constexpr TaggedLog logLine { "[FastSimple] " };

// Written out because computed tenths would round otherwise, and with them the ties between two steps.
constexpr std::array pitchSteps { 0.6, 0.7, 0.8, 0.9, 1.0, 1.1, 1.2, 1.3, 1.4 };

constexpr int shortestTape = 100;
constexpr int shortestStutterChunk = 64;

/** Looks through the first half of the sound; the earliest of equals wins. */
int findLoudestChunk (const juce::AudioBuffer<float>& buffer, int chunk)
{
    const auto searchEnd = std::min (buffer.getNumSamples() / 2, buffer.getNumSamples() - chunk);
    auto loudestStart = 0;
    auto loudestLevel = 0.0f;

    for (int start = 0; start < searchEnd; start += chunk / 4)
    {
        if (const auto level = AudioQualityAnalyzer::calculateRMS (buffer, start, start + chunk); level > loudestLevel)
        {
            loudestLevel = level;
            loudestStart = start;
        }
    }

    return loudestStart;
}

} // namespace

void FastSimpleVariationEngine::applyShielded (Buffer& buffer, EffectType type, const std::function<void()>& effect) const
{
    if (! toggles_.intelligentPreserveTransients || ! transientInfo_.isStrong)
        return effect();

    const auto dry = engine::copyOf (buffer);
    effect();
    engine::blendWithDry (buffer, dry, TransientAwareProcessor::createTransientShieldEnvelope (buffer.getNumSamples(), transientInfo_, type));
}

void FastSimpleVariationEngine::applyReverse (Buffer& buffer)
{
    logLine ("Reverse");
    engine::reverse (buffer);
}

void FastSimpleVariationEngine::applyPitchShift (Buffer& buffer, double ratio)
{
    if (std::abs (ratio - 1.0) < 0.01)
        return;

    const auto isNearer = [ratio] (double a, double b) { return std::abs (ratio - a) < std::abs (ratio - b); };
    const auto step = *std::min_element (pitchSteps.begin(), pitchSteps.end(), isNearer);

    logLine ("Pitch shift: " + fixed (ratio, 3) + "x");
    logLine ("Quantized to: " + fixed (step, 3) + "x");
    engine::resampleWithinLength (buffer, step);
}

void FastSimpleVariationEngine::applyTimeStretch (Buffer& buffer, double ratio)
{
    if (std::abs (ratio - 1.0) < 0.01)
        return;

    ratio = std::clamp (ratio, 0.9, 1.1);
    logLine ("Time stretch: " + fixed (ratio, 3) + "x");

    const auto length = std::max (1, (int) std::lround (buffer.getNumSamples() / ratio));
    buffer = engine::readAtPositions (buffer, length, [ratio] (int i) { return i * ratio; });
}

void FastSimpleVariationEngine::applyDistortion (Buffer& buffer, double amount) const
{
    if (amount < 0.001)
        return;

    logLine ("Distortion: " + fixed (amount, 3));

    const auto drive = 1.0f + 2.0f * (float) amount;
    const auto distort = [drive] (float x) { return 1.4f * std::tanh (0.7f * drive * x); };
    applyShielded (buffer, EffectType::Distortion, [&] { engine::shapeSamples (buffer, distort); });
}

void FastSimpleVariationEngine::applyNoise (Buffer& buffer, double standardDeviation)
{
    if (standardDeviation < 0.001)
        return;

    logLine ("Noise: " + fixed (standardDeviation, 3));

    std::normal_distribution<float> noise (0.0f, (float) standardDeviation);
    engine::shapeSamples (buffer, [&noise, &generator = engine::randomGenerator()] (float x) { return x + noise (generator); });
}

void FastSimpleVariationEngine::applyFreqShift (Buffer& buffer, double hz) const
{
    if (std::abs (hz) < 0.1)
        return;

    logLine ("Freq shift: " + fixed (hz, 1) + " Hz");
    applyShielded (buffer, EffectType::FreqShift, [&] { engine::ringModulate (buffer, engine::Carrier::cosine, hz, sampleRate_); });
}

void FastSimpleVariationEngine::applyTapestop (Buffer& buffer, double intensity, double seconds) const
{
    logLine ("Tapestop: intensity=" + fixed (intensity, 2) + ", duration=" + fixed (seconds, 2));

    const auto length = buffer.getNumSamples();

    if (length < shortestTape)
        return;

    const auto numWanted = std::max (1, (int) (seconds * sampleRate_));
    const auto numBraked = std::min (numWanted, length);
    const auto start = length - numBraked;
    const auto dry = engine::copyOf (buffer);
    engine::brakeTape (buffer, start, intensity, (int) (0.3 * numBraked));

    const auto numFadedIn = (int) (0.2 * numBraked);
    std::vector<float> amounts ((size_t) (start + numFadedIn), 1.0f);

    for (int i = 0; i < numFadedIn; ++i)
        amounts[(size_t) (start + i)] = (float) engine::raisedCosine ((double) i / numFadedIn);

    engine::blendWithDry (buffer, dry, amounts);

    const auto numFadedOut = std::min (numBraked / 4, numWanted / 6);
    engine::applyGainCurve (buffer, length - numFadedOut, numFadedOut, [=] (int i) { return 1.0 - juce::square ((double) i / numFadedOut); });
}

void FastSimpleVariationEngine::applyStutter (Buffer& buffer, double rate, double share) const
{
    logLine ("Stutter: rate=" + fixed (rate, 1) + ", length=" + fixed (share, 2));

    const auto length = buffer.getNumSamples();
    const auto chunk = std::max (shortestStutterChunk, (int) (2.0 * sampleRate_ / rate));
    const auto chunkStart = findLoudestChunk (buffer, chunk);
    logLine ("Stutter: best chunk at " + juce::String (chunkStart) + ", chunk size=" + juce::String (chunk));

    const auto original = engine::copyOf (buffer);
    const auto numReplaced = std::max (1, (int) (length * share));

    for (auto start = std::max (1, length - numReplaced); start < length; start += chunk)
        for (int channel = 0; channel < buffer.getNumChannels(); ++channel)
            buffer.copyFrom (channel, start, original, channel, chunkStart, std::min (chunk, length - start));
}

void FastSimpleVariationEngine::applyBitcrush (Buffer& buffer, double bits, double rateReduction) const
{
    logLine ("Bitcrush: bits=" + fixed (bits, 1) + ", SR reduction=" + fixed (rateReduction, 2));

    if (bits < 16.0)
    {
        const auto numLevels = (float) (1 << std::max (1, (int) bits));
        const auto quantise = [numLevels] (float x) { return std::round (x * numLevels) / numLevels; };
        applyShielded (buffer, EffectType::Bitcrush, [&] { engine::shapeSamples (buffer, quantise); });
    }

    if (rateReduction > 0.0 && rateReduction < 1.0)
        engine::holdSamples (buffer, (int) (1.0 / rateReduction));
}

void FastSimpleVariationEngine::applyPitchBend (Buffer& buffer, double semitones, double curve)
{
    logLine ("Pitch bend: amount=" + fixed (semitones, 1) + " semitones, curve=" + fixed (curve, 2));

    const auto length = buffer.getNumSamples();
    auto position = 0.0;

    buffer = engine::readAtPositions (buffer, length, [&] (int i)
    {
        const auto progress = (double) i / length;
        return position += std::exp2 (semitones / 12.0 * (curve >= 0.5 ? std::pow (progress, curve + 1.0) : progress));
    });
}

void FastSimpleVariationEngine::applySliceShuffle (Buffer& buffer, int numSlices, double swapsPerSlice)
{
    logLine ("Slice shuffle: " + juce::String (numSlices) + " slices, intensity=" + fixed (swapsPerSlice, 2));

    if (numSlices >= 1 && numSlices <= buffer.getNumSamples())
        engine::swapSlices (buffer, numSlices, std::max (1, (int) (numSlices * swapsPerSlice)), true);
}

void FastSimpleVariationEngine::applyAmpMod (Buffer& buffer, double hz, double depth) const
{
    logLine ("Amp mod: rate=" + fixed (hz, 1) + " Hz, depth=" + fixed (depth, 2));
    applyShielded (buffer, EffectType::AmpMod, [&] { engine::applyTremolo (buffer, hz, depth, sampleRate_); });
}

} // namespace kv5
