#include "analysis/SpectralFlux.h"

#include <cmath>
#include <limits>

namespace kv5
{

std::vector<float> spectralFlux (const RealFft& fft, const float* samples, int numSamples, int hop, int numBins)
{
    const auto frameLength = fft.getSize();

    if (numSamples < frameLength || hop < 1)
        return {};

    std::vector<float> window ((std::size_t) frameLength);
    juce::dsp::WindowingFunction<float>::fillWindowingTables (window.data(), window.size(), juce::dsp::WindowingFunction<float>::hann, false);

    std::vector<float> flux ((std::size_t) ((numSamples - frameLength) / hop + 1));
    std::vector<float> frame ((std::size_t) frameLength);
    std::vector<std::complex<float>> spectrum ((std::size_t) frameLength / 2 + 1);
    std::vector<float> previous ((std::size_t) numBins, 0.0f);

    for (auto& rise : flux)
    {
        juce::FloatVectorOperations::multiply (frame.data(), samples, window.data(), frameLength);
        fft.transform (frame.data(), spectrum.data());
        samples += hop;

        for (std::size_t bin = 0; bin < previous.size(); ++bin)
        {
            const auto energy = std::norm (spectrum[bin]);
            const auto magnitude = energy < std::numeric_limits<float>::min() ? 0.0f : std::sqrt (energy);

            rise += std::max (0.0f, magnitude - previous[bin]);
            previous[bin] = magnitude;
        }
    }

    return flux;
}

} // namespace kv5
