#include "classification/ClassificationService.h"

#include "analysis/RealFft.h"
#include "audio/Levels.h"

#include <numeric>

namespace kv5
{

namespace
{
constexpr int frameSize = 2048;
constexpr int samplesBeforeHit = 512;
constexpr int numBins = frameSize / 2;

constexpr double longestAttackSeconds = 0.05;
constexpr float highestCrestFactor = 10.0f;
constexpr double lowestCentroidHz = 100.0, highestCentroidHz = 10000.0;
constexpr double silentLevel = 0.0001; ///< For RMS values and for sums of squares alike.

using Samples = std::vector<float>;

/** The mean of all channels; silence after the end of the buffer, and in place of what is not a number. */
Samples mixRange (const juce::AudioBuffer<float>& buffer, int start, int length)
{
    Samples mono ((size_t) length, 0.0f);
    const auto numAvailable = std::min (length, buffer.getNumSamples() - start);

    for (int channel = 0; channel < buffer.getNumChannels(); ++channel)
        juce::FloatVectorOperations::add (mono.data(), buffer.getReadPointer (channel, start), numAvailable);

    for (auto& sample : mono)
        sample = std::isfinite (sample) ? sample / (float) buffer.getNumChannels() : 0.0f;

    return mono;
}

Samples magnitudesAround (const juce::AudioBuffer<float>& buffer, int hitStart)
{
    const auto start = std::min (std::max (hitStart - samplesBeforeHit, 0), std::max (buffer.getNumSamples() - frameSize, 0));
    auto frame = mixRange (buffer, start, frameSize);

    using Window = juce::dsp::WindowingFunction<float>;
    Window (frameSize, Window::hann, false).multiplyWithWindowingTable (frame.data(), frameSize);

    std::vector<std::complex<float>> bins (numBins + 1);
    RealFft (frameSize).transform (frame.data(), bins.data());

    Samples magnitudes (numBins);
    std::transform (bins.begin(), bins.end() - 1, magnitudes.begin(), [] (auto bin) { return std::abs (bin); });
    return magnitudes;
}

SpectralFingerprint::Bands bandLevels (const Samples& magnitudes, double sampleRate)
{
    const auto binOf = [sampleRate] (double hz) { return (size_t) std::min (hz * frameSize / sampleRate, numBins - 1.0); };
    SpectralFingerprint::Bands levels;

    for (size_t band = 0; band < levels.size(); ++band)
    {
        const auto begin = binOf (SpectralFingerprint::bandFreqLow[band]);
        const auto end = binOf (SpectralFingerprint::bandFreqHigh[band]) + 1;
        levels[band] = (float) std::sqrt (sumOfSquares (magnitudes.data() + begin, (int) (end - begin)) / (double) (end - begin));
    }

    return levels;
}

/** The mean index, weighted by the function of each value; 0 unless the weights sum to more than the floor. */
template <typename Weight>
double centreOf (const Samples& values, double floor, Weight weightOf)
{
    double moment = 0.0, total = 0.0;

    for (size_t i = 0; i < values.size(); ++i)
    {
        moment += (double) i * weightOf (values[i]);
        total += weightOf (values[i]);
    }

    return total > floor ? moment / total : 0.0;
}

float brightness (const Samples& magnitudes, double sampleRate)
{
    const auto centroidHz = centreOf (magnitudes, 0.0, [] (double magnitude) { return magnitude; }) * sampleRate / frameSize;
    return (float) std::clamp ((centroidHz - lowestCentroidHz) / (highestCentroidHz - lowestCentroidHz), 0.0, 1.0);
}

int countZeroCrossings (const Samples& samples)
{
    int count = 0;

    for (size_t i = 1; i < samples.size(); ++i)
        if ((samples[i - 1] < 0.0f) != (samples[i] < 0.0f))
            ++count;

    return count;
}

/** How much quieter the second half of what follows the peak is than the first. */
float decayAfter (const Samples& hit, size_t peakIndex)
{
    const auto middle = peakIndex + (hit.size() - peakIndex) / 2;
    const auto early = sumOfSquares (hit.data() + peakIndex, (int) (middle - peakIndex));
    return early > silentLevel ? (float) (1.0 - std::sqrt (sumOfSquares (hit.data() + middle, (int) (hit.size() - middle)) / early)) : 0.0f;
}

void measureShape (const Samples& hit, double sampleRate, ml::SpectralFingerprint& fingerprint)
{
    const auto loudest = std::max_element (hit.begin(), hit.end(), [] (float a, float b) { return std::abs (a) < std::abs (b); });
    const auto peakIndex = (size_t) (loudest - hit.begin());
    const auto peak = std::abs (*loudest);
    const auto length = (double) hit.size();
    const auto rms = std::sqrt (sumOfSquares (hit.data(), (int) hit.size()) / length);

    fingerprint.attackTimeMs = (float) std::min ((double) peakIndex / sampleRate / longestAttackSeconds, 1.0);
    fingerprint.zeroCrossingRate = (float) std::min (2.0 * countZeroCrossings (hit) / length, 1.0);
    fingerprint.decayFactor = decayAfter (hit, peakIndex);
    fingerprint.temporalCentroid = (float) (centreOf (hit, silentLevel, [] (double sample) { return sample * sample; }) / length);

    if (rms > silentLevel)
        fingerprint.crestFactor = std::min (((float) (peak / rms) - 1.0f) / (highestCrestFactor - 1.0f), 1.0f);

    if (peakIndex > 0 && peakIndex + 1 < hit.size())
        fingerprint.transientStrength = std::min (2.0f * (peak - std::abs (hit[peakIndex - 1])) / peak, 1.0f);
}
} // namespace

ml::SpectralFingerprint ClassificationService::extractFingerprint (const juce::AudioBuffer<float>& buffer, double sampleRate, int hitStart,
                                                                   float windowMs)
{
    if (buffer.getNumChannels() == 0 || buffer.getNumSamples() == 0 || ! (sampleRate > 0.0))
        return {};

    const auto start = std::max (hitStart, 0);
    const auto magnitudes = magnitudesAround (buffer, start);
    ml::SpectralFingerprint fingerprint { bandLevels (magnitudes, sampleRate) };
    auto& bands = fingerprint.bandEnergies;

    if (const auto sum = std::accumulate (bands.begin(), bands.end(), 0.0f); sum > silentBandSum)
        for (auto& energy : bands)
            energy /= sum;

    if (const auto length = std::min (sampleRate * 0.001 * windowMs, (double) (buffer.getNumSamples() - start)); length >= 1.0)
    {
        measureShape (mixRange (buffer, start, (int) length), sampleRate, fingerprint);
        fingerprint.spectralCentroid = brightness (magnitudes, sampleRate);
    }

    return fingerprint;
}

} // namespace kv5
