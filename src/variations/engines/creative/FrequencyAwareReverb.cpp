#include "variations/engines/creative/FrequencyAwareReverb.h"
#include "core/TaggedLog.h"
#include "variations/engines/EngineSupport.h"
#include "variations/engines/creative/DrumCharacter.h"

namespace kv5
{

namespace
{

constexpr TaggedLog logLine { "[CREATIVE] [FreqAwareReverb] " };

constexpr double tapSeconds[] { 0.029, 0.037, 0.041, 0.043, 0.047, 0.053, 0.059, 0.061, 0.067, 0.071, 0.073, 0.079 };
constexpr float tapGain = 0.4f;
constexpr double wetGain = 1.5;
constexpr double lowestWetHz = 20.0;

void addComb (float* wet, const float* dry, int length, int delay, float feedback)
{
    if (delay <= 0 || delay >= length)
        return;

    juce::FloatVectorOperations::addWithMultiply (wet + delay, dry, tapGain, length - delay);

    // No sample depends on another within one round of the loop, so each round is a single block.
    for (int loop = 2 * delay, start = loop; start < length; start += loop)
        juce::FloatVectorOperations::addWithMultiply (wet + start, wet + start - loop, feedback, std::min (loop, length - start));
}

} // namespace

void FrequencyAwareReverb::apply (juce::AudioBuffer<float>& buffer, double sampleRate, double size, double mix, const FrequencyProfile& profile)
{
    if (buffer.getNumSamples() == 0 || buffer.getNumChannels() == 0)
        return;

    const auto& weights = DrumCharacter::of (profile.drumType).reverb;

    logLine ("Applying multiband reverb...");
    applySimpleReverb (buffer, sampleRate, weights.mean() * size, mix);
    logLine ("Using weighted decay=" + weights.toString());
}

void FrequencyAwareReverb::applySimpleReverb (juce::AudioBuffer<float>& buffer, double sampleRate, double size, double mix)
{
    const auto length = buffer.getNumSamples();
    const auto feedback = 0.6f * (float) (0.3 + 0.5 * size);
    std::vector<float> wet;

    for (int channel = 0; channel < buffer.getNumChannels(); ++channel)
    {
        auto* samples = buffer.getWritePointer (channel);
        wet.assign ((size_t) length, 0.0f);

        for (const auto seconds : tapSeconds)
            addComb (wet.data(), samples, length, (int) (size * sampleRate * seconds), feedback);

        // All combs peak at 0 Hz, where the least offset of the source would grow to push the waveform off its line.
        engine::applyFilter (engine::highPass (lowestWetHz, sampleRate), wet.data(), length);

        for (size_t i = 0; i < wet.size(); ++i)
            samples[i] = (float) juce::jmap<double> (mix, samples[i], wetGain * wet[i]);
    }
}

} // namespace kv5
