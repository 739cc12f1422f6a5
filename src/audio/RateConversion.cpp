#include "audio/RateConversion.h"

namespace kv5
{

/** Filters there and back, so that nothing comes late. The limit is a share of the rate. */
static void removeAbove (double limit, std::vector<float>& samples)
{
    const juce::ScopedNoDenormals noDenormals;

    for (int direction = 0; direction < 2; ++direction)
    {
        for (auto* section : juce::dsp::FilterDesign<float>::designIIRLowpassHighOrderButterworthMethod ((float) limit, 1.0, 8))
        {
            juce::dsp::IIR::Filter<float> filter (section);

            for (auto& sample : samples)
                sample = filter.processSample (sample);
        }

        std::reverse (samples.begin(), samples.end());
    }
}

std::vector<float> convertRate (const float* samples, int numSamples, double speed)
{
    using Interpolator = juce::Interpolators::WindowedSinc;

    // The interpolator answers late, so it first gets that much of the sound, and silence after its end.
    const auto newNumSamples = (int) std::round (numSamples / speed);
    const auto latency = (int) Interpolator::getBaseLatency();
    std::vector<float> source ((size_t) (numSamples + 2 * latency)), converted ((size_t) std::max (newNumSamples, latency));
    std::copy_n (samples, numSamples, source.begin());

    // What the new rate can't hold would come back as noise among the highs. Of 48 kHz that lies beyond hearing.
    if (speed > 1.5)
        removeAbove (0.45 / speed, source);

    Interpolator interpolator;
    interpolator.process (1.0, source.data(), converted.data(), latency);
    interpolator.process (speed, source.data() + latency, converted.data(), newNumSamples, numSamples + latency, 0);
    converted.resize ((size_t) newNumSamples);
    return converted;
}

} // namespace kv5
