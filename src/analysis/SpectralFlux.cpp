#include "analysis/SpectralFlux.h"

#include <cmath>
#include <limits>

namespace kv5
{

std::vector<float> spectralFlux (const juce::dsp::FFT& fft, const float* samples, int numSamples, int hop, int numBins)
{
    const auto frameLength = fft.getSize();

    if (numSamples < frameLength || hop < 1)
        return {};

    std::vector<float> window ((std::size_t) frameLength);
    juce::dsp::WindowingFunction<float>::fillWindowingTables (window.data(), window.size(), juce::dsp::WindowingFunction<float>::hann, false);

    std::vector<float> flux ((std::size_t) ((numSamples - frameLength) / hop + 1));
    std::vector<float> spectrum ((std::size_t) (2 * frameLength));
    std::vector<float> previous ((std::size_t) numBins, 0.0f);

    for (std::size_t frame = 0; frame < flux.size(); ++frame)
    {
        std::fill (spectrum.begin(), spectrum.end(), 0.0f);
        juce::FloatVectorOperations::multiply (spectrum.data(), samples + frame * (std::size_t) hop, window.data(), frameLength);
        fft.performRealOnlyForwardTransform (spectrum.data(), true);

        for (std::size_t bin = 0; bin < previous.size(); ++bin)
        {
            const auto real = spectrum[2 * bin];
            const auto imaginary = spectrum[2 * bin + 1];
            const auto energy = real * real + imaginary * imaginary;
            const auto magnitude = energy < std::numeric_limits<float>::min() ? 0.0f : std::sqrt (energy);

            flux[frame] += std::max (0.0f, magnitude - previous[bin]);
            previous[bin] = magnitude;
        }
    }

    return flux;
}

} // namespace kv5
