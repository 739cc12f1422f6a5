#include "analysis/beatmodel/MelSpectrogram.h"

#include "analysis/RealFft.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>
#include <stdexcept>

namespace BeatThis
{

namespace
{

constexpr auto num_bins = MelSpectrogram::n_fft / 2 + 1;

// 1000 Hz divided by 200/3 Hz a mel, as doubles give it.
constexpr auto break_mel = 14.999999999999998;

/** Continues the signal by its mirror image on both sides, without repeating the outermost samples. */
std::vector<float> reflect_edges (const std::vector<float>& audio, int length)
{
    std::vector<float> padded;
    padded.reserve (audio.size() + (std::size_t) (2 * length));
    padded.insert (padded.end(), audio.rend() - length - 1, audio.rend() - 1);
    padded.insert (padded.end(), audio.begin(), audio.end());
    padded.insert (padded.end(), audio.rbegin() + 1, audio.rbegin() + 1 + length);
    return padded;
}

} // namespace

MelSpectrogram::MelSpectrogram()
{
    create_mel_filterbank();
}

std::vector<std::vector<float>> MelSpectrogram::compute (const std::vector<float>& audio) const
{
    constexpr auto padding = n_fft / 2;

    if (audio.size() < (std::size_t) padding + 1)
        throw std::runtime_error ("Audio too short");

    const auto padded = reflect_edges (audio, padding);
    const auto window = create_hann_window (win_length);
    const auto scale = 1.0 / std::sqrt ((double) win_length);
    const kv5::RealFft fft (n_fft);

    std::vector<std::vector<float>> frames (audio.size() / hop_length + 1, std::vector<float> (n_mels));
    std::array<float, n_fft> windowed {};
    std::array<std::complex<float>, num_bins> spectrum {};
    std::array<double, num_bins> magnitudes {};
    const auto* samples = padded.data();

    for (auto& frame : frames)
    {
        std::transform (window.begin(), window.end(), samples, windowed.begin(), std::multiplies<>());
        samples += hop_length;

        fft.transform (windowed.data(), spectrum.data());

        std::transform (spectrum.begin(), spectrum.end(), magnitudes.begin(), [scale] (std::complex<float> bin)
                        { return std::sqrt ((double) bin.real() * bin.real() + (double) bin.imag() * bin.imag()) * scale; });

        std::transform (mel_filterbank.begin(), mel_filterbank.end(), frame.begin(), [&magnitudes] (const Band& band)
                        {
                            const auto energy = std::inner_product (band.weights.begin(), band.weights.end(), magnitudes.begin() + band.first_bin, 0.0);
                            return (float) std::log1p (log_multiplier * std::max (energy, min_energy)); });
    }

    return frames;
}

void MelSpectrogram::create_mel_filterbank()
{
    const auto lowest = hz_to_mel (f_min);
    const auto highest = hz_to_mel (f_max);
    std::array<double, n_mels + 2> edges {};

    for (std::size_t i = 0; i < edges.size(); ++i)
        edges[i] = mel_to_hz ((float) (lowest + (double) i * ((double) highest - lowest) / (n_mels + 1)));

    mel_filterbank.resize (n_mels);

    for (std::size_t i = 0; i < n_mels; ++i)
    {
        const auto lower = edges[i], centre = edges[i + 1], upper = edges[i + 2];
        auto& band = mel_filterbank[i];

        for (int bin = 0; bin < num_bins; ++bin)
        {
            const auto frequency = (double) sample_rate * bin / n_fft;
            const auto weight = std::min ((frequency - lower) / (centre - lower), (upper - frequency) / (upper - centre));

            if (weight <= 0.0)
                continue;

            if (band.weights.empty())
                band.first_bin = bin;

            band.weights.push_back (weight);
        }
    }
}

float MelSpectrogram::hz_to_mel (float hz)
{
    return (float) (hz >= 1000.0f ? break_mel + std::log (hz * 0.001) * 14.54507850578556
                                  : hz * 0.015);
}

float MelSpectrogram::mel_to_hz (float mel)
{
    return (float) (mel >= break_mel ? 1000.0 * std::exp (mel * 0.06875177742094912 - 1.0312766613142368)
                                     : mel * 66.66666666666667);
}

std::vector<float> MelSpectrogram::create_hann_window (int length)
{
    std::vector<float> window ((std::size_t) length);

    for (int i = 0; i < length; ++i)
        window[(std::size_t) i] = 0.5f - 0.5f * std::cos ((float) i * juce::MathConstants<float>::twoPi / (float) length);

    return window;
}

} // namespace BeatThis
