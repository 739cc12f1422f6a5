#include "slicing/DrumSliceSpectrum.h"

#include "slicing/DrumSliceEvents.h"

#include <numeric>

namespace kv5
{

namespace
{
/** Slaney's mel scale: linear up to 1 kHz, logarithmic above. The constants are kept to the last digit, so
    that onsets don't move by a frame.
*/
constexpr double melAt1kHz = 14.999999999999998;

double toMel (double hz)
{
    const auto positiveHz = std::max (hz, 0.0);
    return positiveHz >= 1000.0 ? melAt1kHz + std::log (positiveHz * 0.001) * 14.54507850578556 : positiveHz * 0.015;
}

double toHz (double mel)
{
    return mel < melAt1kHz ? mel * 66.66666666666669
                           : 1000.0 * std::exp (mel * 0.06875177742094912 - 1.0312766613142368);
}

struct MelTriangle
{
    double lower, centre, upper;
};

std::vector<MelTriangle> melTriangles (int numBands, float lowestHz, float highestHz)
{
    const auto lowestMel = toMel (lowestHz);
    const auto range = toMel (highestHz) - lowestMel;
    const auto edge = [&] (int index) { return toHz (lowestMel + index * range / (numBands + 1)); };

    std::vector<MelTriangle> triangles;
    for (int band = 0; band < numBands; ++band)
        triangles.push_back ({ edge (band), edge (band + 1), edge (band + 2) });

    return triangles;
}

std::vector<float> symmetricHann (int size)
{
    std::vector<float> window ((size_t) size);
    for (int i = 0; i < size; ++i)
        window[(size_t) i] = (float) (0.5 - 0.5 * std::cos (juce::MathConstants<double>::twoPi * i / (size - 1)));

    return window;
}
} // namespace

//==============================================================================
DrumSliceSpectrum::DrumSliceSpectrum (const juce::AudioBuffer<float>& mono, const DrumSliceService::Config& config)
    : samples (mono.getReadPointer (0)),
      numSamples (mono.getNumSamples()),
      fft (juce::nextPowerOfTwo (juce::jlimit (32, 1 << 30, config.windowSize))),
      hop (std::max (config.hopSize, 1)),
      numFrames (mono.getNumSamples() / hop + 1),
      window (symmetricHann (fft.getSize())),
      windowed (window.size()),
      power (window.size() / 2 + 1),
      spectrum (power.size())
{
}

/** Beyond the ends the signal is mirrored: the first sample is repeated, the last one is not. */
float DrumSliceSpectrum::sampleAt (juce::int64 position) const noexcept
{
    const auto mirrored = position < 0           ? -1 - position
                        : position >= numSamples ? 2 * numSamples - 2 - position
                                                 : position;
    return samples[juce::jlimit ((juce::int64) 0, numSamples - 1, mirrored)];
}

std::vector<float>& DrumSliceSpectrum::calculatePower (int frame)
{
    const auto start = (juce::int64) frame * hop - fft.getSize() / 2;

    if (start >= 0 && start + fft.getSize() <= numSamples)
        juce::FloatVectorOperations::multiply (windowed.data(), window.data(), samples + start, fft.getSize());
    else
        for (size_t i = 0; i < windowed.size(); ++i)
            windowed[i] = window[i] * sampleAt (start + (juce::int64) i);

    fft.transform (windowed.data(), spectrum.data());
    std::transform (spectrum.begin(), spectrum.end(), power.begin(), [] (std::complex<float> bin) { return std::norm (bin); });
    return power;
}

//==============================================================================
DrumSliceMelBank::DrumSliceMelBank (double sampleRate, int fftSize, int numBands)
{
    std::vector<std::vector<float>> rows;
    DrumSliceService::buildMelFilterBank (sampleRate, fftSize, numBands, 0.0f, (float) (sampleRate * 0.5), rows);

    const auto isPositive = [] (float weight) { return weight > 0.0f; };

    for (const auto& row : rows)
    {
        const auto first = std::find_if (row.begin(), row.end(), isPositive);
        const auto last = std::find_if (row.rbegin(), std::make_reverse_iterator (first), isPositive).base();
        bands.push_back ({ (size_t) (first - row.begin()), { first, last } });
    }
}

void DrumSliceMelBank::apply (const std::vector<float>& spectrum, float* output) const noexcept
{
    for (const auto& band : bands)
        *output++ = (float) std::inner_product (band.weights.begin(),
                                                band.weights.end(),
                                                spectrum.begin() + (std::ptrdiff_t) band.firstBin,
                                                0.0,
                                                std::plus<>(),
                                                [] (double weight, double value) { return weight * value; });
}

//==============================================================================
DrumSliceBandCollector::DrumSliceBandCollector (const DrumSliceSpectrum& spectrum, double sampleRate)
    : bank (sampleRate, spectrum.getFftSize(), (int) std::tuple_size_v<DrumSliceService::BandFrames::value_type>)
{
    frames.reserve ((size_t) spectrum.getNumFrames());
}

void DrumSliceBandCollector::add (std::vector<float>& power)
{
    for (auto& value : power)
        value = std::sqrt (value);

    bank.apply (power, frames.emplace_back().data());
}

//==============================================================================
void DrumSliceService::buildMelFilterBank (double sampleRate,
                                           int fftSize,
                                           int numBands,
                                           float lowestHz,
                                           float highestHz,
                                           std::vector<std::vector<float>>& bank)
{
    constexpr double narrowest = 1.0e-12;
    bank.clear();

    for (const auto& [lower, centre, upper] : melTriangles (numBands, lowestHz, highestHz))
    {
        auto& row = bank.emplace_back ((size_t) fftSize / 2 + 1);
        const auto equalArea = (float) (2.0 / std::max (upper - lower, narrowest));

        for (size_t bin = 0; bin < row.size(); ++bin)
        {
            const auto hz = (double) bin * sampleRate / fftSize;
            const auto height = hz > centre ? (upper - hz) / std::max (upper - centre, narrowest)
                                            : (hz - lower) / std::max (centre - lower, narrowest);

            row[bin] = (float) std::max (height, 0.0) * equalArea;
        }
    }
}

void DrumSliceService::buildMelFilterBankOptimized (double sampleRate,
                                                    int fftSize,
                                                    int numBands,
                                                    float lowestHz,
                                                    float highestHz,
                                                    std::vector<float>& coefficients,
                                                    std::vector<int>& bandStarts,
                                                    std::vector<int>& bandCounts)
{
    const auto numBins = fftSize / 2 + 1;
    coefficients.clear();
    bandStarts.clear();
    bandCounts.clear();

    for (const auto& [lower, centre, upper] : melTriangles (numBands, lowestHz, highestHz))
    {
        bandStarts.push_back ((int) coefficients.size());

        for (int bin = 0; bin < numBins; ++bin)
        {
            const auto hz = bin * sampleRate / fftSize;
            const auto height = (float) (hz > centre ? (upper - hz) / (upper - centre) : (hz - lower) / (centre - lower));

            if (height > 0.0f)
                coefficients.push_back (height);
        }

        bandCounts.push_back ((int) coefficients.size() - bandStarts.back());
    }

    logDrumSlice (juce::String::formatted (
        "Optimized mel filters: %d total coefficients (vs %d in dense format)",
        (int) coefficients.size(),
        numBins * numBands));
}

void DrumSliceService::computeMelSpectrogramSIMD (const std::vector<float>& spectrum,
                                                  const std::vector<float>& flatBank,
                                                  int numBands,
                                                  int numBins,
                                                  std::vector<float>& output) const
{
    output.assign ((size_t) std::max (numBands, 0), 0.0f);

    if (numBins <= 0)
        return;

    auto row = flatBank.begin();
    for (auto& band : output)
    {
        band = std::inner_product (row, row + numBins, spectrum.begin(), 0.0f);
        row += numBins;
    }
}

} // namespace kv5
