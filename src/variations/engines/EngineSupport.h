#pragma once

#include "core/Juce.h"

#include <random>

/** What several variation engines do alike. */
namespace kv5::engine
{

//==============================================================================
/** The calling thread's own generator, seeded by the system: jobs run side by side. */
std::mt19937& randomGenerator();

/** Uniform from low up to high. */
double randomUniform (double low = 0.0, double high = 1.0);

/** Uniform from low to high, both included. */
int randomInt (int low, int high);

/** White noise between -1 and 1. */
void fillWithNoise (float* samples, int numSamples);

//==============================================================================
/** A filter designed at or above half the sample rate is unstable, so every design takes its frequency from here. */
inline float safeCutoff (double frequency, double sampleRate) noexcept
{
    return (float) std::min (frequency, 0.49 * sampleRate);
}

using FilterDesign = juce::dsp::IIR::Coefficients<float>::Ptr;

/** Second-order designs, at the safeCutoff() of the frequency. */
FilterDesign lowPass (double frequency, double sampleRate);
FilterDesign highPass (double frequency, double sampleRate);
FilterDesign bandPass (double frequency, double sampleRate, float q);

/** Filters in place, starting from silence. */
void applyFilter (const FilterDesign& design, float* samples, int numSamples);
void applyFilter (const FilterDesign& design, juce::AudioBuffer<float>& buffer);

//==============================================================================
/** Reads between the samples of one channel. Past the end it holds a value just short of the last sample. */
inline float interpolate (const float* samples, int numSamples, double position) noexcept
{
    if (numSamples < 2)
        return numSamples == 1 ? samples[0] : 0.0f;

    position = position < numSamples - 1 ? std::max (0.0, position) : numSamples - 1.001;

    const auto index = (int) position;
    const double before = samples[index];
    return (float) (before + (position - index) * (samples[index + 1] - before));
}

/** Reads all channels at positionOf (0), positionOf (1)... It is asked once for each index, in rising order, so it
    may keep a running sum.
*/
template <typename PositionOf>
juce::AudioBuffer<float> readAtPositions (const juce::AudioBuffer<float>& source, int numPositions, PositionOf&& positionOf)
{
    juce::AudioBuffer<float> result (source.getNumChannels(), numPositions);
    const auto* const* from = source.getArrayOfReadPointers();
    auto* const* to = result.getArrayOfWritePointers();

    for (int i = 0; i < numPositions; ++i)
    {
        const double position = positionOf (i);

        for (int channel = 0; channel < source.getNumChannels(); ++channel)
            to[channel][i] = interpolate (from[channel], source.getNumSamples(), position);
    }

    return result;
}

/** The same for a list of positions. */
juce::AudioBuffer<float> stereoInterp (const juce::AudioBuffer<float>& source, const std::vector<double>& positions);

/** Plays the buffer at another speed within its own length: a faster sound ends in silence, a slower one is cut. */
void resampleWithinLength (juce::AudioBuffer<float>& buffer, double ratio);

//==============================================================================
/** The largest absolute sample of all channels; 0 without any. */
float peakOf (const juce::AudioBuffer<float>& buffer) noexcept;

/** The root mean square of all samples of all channels; 0 without any. */
double rmsOf (const juce::AudioBuffer<float>& buffer) noexcept;

/** Scales a buffer whose peak is above 0.95 to the safe peak. Quieter ones stay as they are. */
void guardPeak (juce::AudioBuffer<float>& buffer, float safePeak) noexcept;

/** Scales a buffer whose peak is below the lowest one up to it. Silence stays silent. */
void keepAudible (juce::AudioBuffer<float>& buffer, float lowestPeak) noexcept;

/** One level for each sample: the RMS of the mono mix in windows a hop apart, spread evenly over the length. */
std::vector<float> rmsEnvelope (const juce::AudioBuffer<float>& source, int window, int hop);

/** Fades an end that stands away from silence, briefly enough for an attack to keep its bite. */
void declickEnds (juce::AudioBuffer<float>& buffer, double sampleRate) noexcept;

} // namespace kv5::engine
