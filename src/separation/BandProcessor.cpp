#include "separation/BandProcessor.h"
#include "audio/Levels.h"

namespace kv5
{

namespace
{
using Coefficients = juce::dsp::IIR::Coefficients<float>;

constexpr float smallestAmount = 0.001f;
constexpr float smallestBoostDb = 0.1f;
constexpr float filterQ = 0.707f;
constexpr float attackSeconds = 0.001f;
constexpr float releaseSeconds = 0.1f;
constexpr float silentEnvelope = 0.0001f;

float usableCutoff (float cutoffHz, double sampleRate)
{
    return cutoffHz < 20.0f ? 20.0f : juce::jmin (cutoffHz, 0.45f * (float) sampleRate);
}

void filterEveryChannel (juce::AudioBuffer<float>& buffer, Coefficients::Ptr coefficients)
{
    juce::dsp::AudioBlock<float> block (buffer);

    for (size_t channel = 0; channel < block.getNumChannels(); ++channel)
    {
        auto samples = block.getSingleChannelBlock (channel);
        juce::dsp::IIR::Filter<float> filter (coefficients);
        filter.process (juce::dsp::ProcessContextReplacing<float> (samples));
    }
}

template <typename ShouldSilence>
void silenceSamples (juce::AudioBuffer<float>& buffer, ShouldSilence&& shouldSilence)
{
    for (int channel = 0; channel < buffer.getNumChannels(); ++channel)
    {
        auto* samples = buffer.getWritePointer (channel);
        std::replace_if (samples, samples + buffer.getNumSamples(), shouldSilence, 0.0f);
    }
}
} // namespace

BandProcessor::BandProcessor()
{
    juce::Logger::writeToLog ("[BandProcessor] Initialized");
}

void BandProcessor::process (juce::AudioBuffer<float>& band,
                             double sampleRate,
                             float lowerEdgeHz,
                             float upperEdgeHz,
                             const Settings& settings) const
{
    if (band.getNumSamples() == 0)
        return;

    const auto width = upperEdgeHz - lowerEdgeHz;

    if (settings.highPassAmount > smallestAmount)
        applyHPFilter (band, lowerEdgeHz + settings.highPassAmount * width, sampleRate);

    if (settings.lowPassAmount > smallestAmount)
        applyLPFilter (band, upperEdgeHz - settings.lowPassAmount * width, sampleRate);

    if (settings.transientBoostDb > smallestBoostDb)
        applyTransientBoost (band, settings.transientBoostDb, sampleRate);

    if (settings.floorGateEnabled && settings.floorThreshold > 0.001f)
        applyFloorGate (band, settings.floorThreshold);

    if (settings.ceilingGateEnabled && settings.ceilingThreshold < 0.999f)
        applyCeilingGate (band, settings.ceilingThreshold);
}

juce::AudioBuffer<float> BandProcessor::computeDisplayBuffer (const juce::AudioBuffer<float>& band,
                                                              double sampleRate,
                                                              float lowerEdgeHz,
                                                              float upperEdgeHz,
                                                              const Settings& settings) const
{
    auto processed = band;
    process (processed, sampleRate, lowerEdgeHz, upperEdgeHz, settings);
    return processed;
}

std::vector<float> BandProcessor::computeWaveformPeaks (const juce::AudioBuffer<float>& buffer, int numPoints)
{
    auto peaks = peakOfEachColumn (buffer, { 0, buffer.getNumSamples() }, numPoints);

    for (auto& peak : peaks)
        peak = juce::jmin (1.0f, peak);

    return peaks;
}

void BandProcessor::applyHPFilter (juce::AudioBuffer<float>& buffer, float cutoffHz, double sampleRate) const
{
    filterEveryChannel (buffer, Coefficients::makeHighPass (sampleRate, usableCutoff (cutoffHz, sampleRate), filterQ));
}

void BandProcessor::applyLPFilter (juce::AudioBuffer<float>& buffer, float cutoffHz, double sampleRate) const
{
    filterEveryChannel (buffer, Coefficients::makeLowPass (sampleRate, usableCutoff (cutoffHz, sampleRate), filterQ));
}

void BandProcessor::applyTransientBoost (juce::AudioBuffer<float>& buffer, float boostDb, double sampleRate) const
{
    const auto boost = juce::Decibels::decibelsToGain (boostDb) - 1.0f;
    const auto samplePeriod = 1.0f / (float) sampleRate;
    const auto attack = std::exp (-samplePeriod / attackSeconds);
    const auto release = std::exp (-samplePeriod / releaseSeconds);

    for (int channel = 0; channel < buffer.getNumChannels(); ++channel)
    {
        auto* samples = buffer.getWritePointer (channel);
        auto envelope = 0.0f;

        for (int i = 0; i < buffer.getNumSamples(); ++i)
        {
            const auto level = std::abs (samples[i]);
            envelope = level + (level > envelope ? attack : release) * (envelope - level);

            const auto rise = envelope > silentEnvelope ? (level - envelope) / envelope : 0.0f;
            samples[i] *= 1.0f + juce::jlimit (0.0f, 1.0f, rise) * boost;
        }
    }
}

void BandProcessor::applyFloorGate (juce::AudioBuffer<float>& buffer, float threshold) const
{
    silenceSamples (buffer, [threshold] (float sample) { return std::abs (sample) < threshold; });
}

void BandProcessor::applyCeilingGate (juce::AudioBuffer<float>& buffer, float threshold) const
{
    silenceSamples (buffer, [threshold] (float sample) { return std::abs (sample) > threshold; });
}

} // namespace kv5
