#include "separation/SpectralSeparator.h"
#include "core/ErrorText.h"
#include "core/TaggedLog.h"

#include <pocketfft_hdronly.h>

#include <string_view>

namespace kv5
{

namespace
{
constexpr int fftSize = 4096;
constexpr int hopSize = fftSize / 4;
static_assert (SpectralSeparator::fadeInSamples == fftSize - hopSize);
constexpr int numBins = fftSize / 2 + 1;
constexpr int nyquistBin = fftSize / 2; // belongs to no band
constexpr int shortestAnalysedInput = 256;
constexpr int framesPerBatch = 16; // transformed together, several at a time in one vector register

constexpr TaggedLog logLine { "[SpectralSeparator] " };

bool isEmpty (const juce::AudioBuffer<float>& buffer)
{
    return buffer.getNumSamples() == 0 || buffer.getNumChannels() == 0;
}

juce::uint64 hashOf (const juce::AudioBuffer<float>& buffer)
{
    juce::uint64 hash = 0;

    for (int channel = 0; channel < buffer.getNumChannels(); ++channel)
    {
        const std::string_view bytes (reinterpret_cast<const char*> (buffer.getReadPointer (channel)),
                                      sizeof (float) * (size_t) buffer.getNumSamples());
        hash = hash * 31 + std::hash<std::string_view>() (bytes);
    }

    return hash;
}

/** Rows of floats and rows of bins, as the transform wants them described. */
struct BatchLayout
{
    explicit BatchLayout (int numFrames) : shape { (size_t) numFrames, (size_t) fftSize } {}

    pocketfft::shape_t shape;
    pocketfft::stride_t samples { fftSize * (ptrdiff_t) sizeof (float), (ptrdiff_t) sizeof (float) };
    pocketfft::stride_t bins { numBins * (ptrdiff_t) sizeof (std::complex<float>), (ptrdiff_t) sizeof (std::complex<float>) };
};
} // namespace

SpectralSeparator::SpectralSeparator() : window ((size_t) fftSize)
{
    constexpr auto step = juce::MathConstants<float>::twoPi / (float) fftSize;

    for (int i = 0; i < fftSize; ++i)
        window[(size_t) i] = 0.5f - 0.5f * std::cos ((float) i * step);

    logLine ("Initialized with FFT size: " + juce::String (fftSize) + ", hop size: " + juce::String (hopSize));
}

SpectralSeparator::SeparationResult SpectralSeparator::separate (const juce::AudioBuffer<float>& input,
                                                                 double sampleRate,
                                                                 const CrossoverFrequencies& crossovers)
{
    if (cacheValid && sampleRate == cachedSampleRate && input.getNumChannels() == cachedNumChannels
        && input.getNumSamples() == cachedNumSamples && hashOf (input) == cachedContentHash)
    {
        logLine ("Using cached spectrum for instant separation");
        return separateFromCache (crossovers);
    }

    logLine ("=== STARTING SEPARATION (with caching) ===");
    logLine ("Input: " + juce::String (input.getNumSamples()) + " samples, " + juce::String (input.getNumChannels())
             + " channels");

    SeparationResult result;
    result.sampleRate = sampleRate;

    if (isEmpty (input))
    {
        result.errorMessage = "Input buffer is empty";
        logLine ("ERROR: Empty input buffer");
        return result;
    }

    if (input.getNumSamples() >= shortestAnalysedInput)
    {
        if (cacheSpectrum (input, sampleRate))
            return separateFromCache (crossovers);

        result.errorMessage = "Failed to cache spectrum";
        return result;
    }

    logLine ("Sample too short for FFT, copying to all bands");

    for (auto& band : result.bands)
    {
        band.makeCopyOf (input);
        band.applyGain (1.0f / (float) numBands);
    }

    result.success = true;
    return result;
}

bool SpectralSeparator::cacheSpectrum (const juce::AudioBuffer<float>& input, double sampleRate)
{
    logLine ("=== CACHING SPECTRUM ===");

    if (isEmpty (input))
    {
        logLine ("ERROR: Empty input buffer");
        return false;
    }

    try
    {
        cacheValid = false;
        lastRanges.fill ({});
        cachedSampleRate = sampleRate;
        cachedNumChannels = input.getNumChannels();
        cachedNumSamples = input.getNumSamples();
        cachedNumFrames = (cachedNumSamples - 1) / hopSize + 1;
        cachedContentHash = hashOf (input);
        logLine ("Caching " + juce::String (cachedNumFrames) + " frames, " + juce::String (cachedNumChannels) + " channels");

        analyse (input);
        cacheValid = true;
        logLine ("=== SPECTRUM CACHED SUCCESSFULLY ===");
        return true;
    }
    catch (const std::exception& error)
    {
        clearCache();
        logLine ("ERROR caching spectrum: " + describeError (error));
        return false;
    }
}

void SpectralSeparator::throwIfStopped() const
{
    if (shouldStop && shouldStop())
        throw std::runtime_error ("Stopped");
}

void SpectralSeparator::analyse (const juce::AudioBuffer<float>& input)
{
    spectrumCache.resize ((size_t) cachedNumChannels);
    std::vector<float> frames ((size_t) (framesPerBatch * fftSize));

    for (int channel = 0; channel < cachedNumChannels; ++channel)
    {
        auto& spectrum = spectrumCache[(size_t) channel];
        spectrum.reserve ((size_t) cachedNumFrames * numBins); // grown batch by batch: touching a song's memory at once can't be stopped

        for (int first = 0; first < cachedNumFrames; first += framesPerBatch)
        {
            throwIfStopped();
            const auto numFrames = juce::jmin (framesPerBatch, cachedNumFrames - first);
            spectrum.resize ((size_t) (first + numFrames) * numBins);
            std::fill (frames.begin(), frames.end(), 0.0f);

            for (int i = 0; i < numFrames; ++i)
            {
                const auto start = (first + i) * hopSize;
                juce::FloatVectorOperations::multiply (frames.data() + i * fftSize,
                                                       input.getReadPointer (channel, start),
                                                       window.data(),
                                                       juce::jmin (fftSize, cachedNumSamples - start));
            }

            const BatchLayout layout (numFrames);
            pocketfft::r2c (layout.shape,
                            layout.samples,
                            layout.bins,
                            1,
                            pocketfft::FORWARD,
                            frames.data(),
                            spectrum.data() + (size_t) first * numBins,
                            1.0f);
        }
    }
}

SpectralSeparator::SeparationResult SpectralSeparator::separateFromCache (const CrossoverFrequencies& crossovers)
{
    SeparationResult result;
    result.sampleRate = cachedSampleRate;

    if (! cacheValid)
    {
        result.errorMessage = "No valid spectrum cache";
        logLine ("ERROR: No valid cache for separateFromCache()");
        return result;
    }

    logLine ("=== SEPARATING FROM CACHE (instant) ===");

    const std::array<int, numBands + 1> edges { 0,
                                                frequencyToBin (crossovers.lowToMidLow, cachedSampleRate),
                                                frequencyToBin (crossovers.midLowToMid, cachedSampleRate),
                                                frequencyToBin (crossovers.midToMidHigh, cachedSampleRate),
                                                frequencyToBin (crossovers.midHighToHigh, cachedSampleRate),
                                                nyquistBin };

    try
    {
        for (size_t i = 0; i < (size_t) numBands; ++i)
        {
            const auto range = edges[i] < edges[i + 1] ? BinRange (edges[i], edges[i + 1]) : BinRange();

            if (lastRanges[i] != range)
            {
                lastRanges[i].reset();
                synthesise (range, lastBands[i]);
                lastRanges[i] = range;
            }
        }

        result.bands = lastBands;
        result.success = true;
        logLine ("=== SEPARATION FROM CACHE COMPLETE ===");
    }
    catch (const std::exception& error)
    {
        result.errorMessage = "Exception: " + describeError (error);
        logLine ("ERROR: " + result.errorMessage);
    }

    return result;
}

void SpectralSeparator::synthesise (BinRange bins, juce::AudioBuffer<float>& band) const
{
    band.setSize (cachedNumChannels, cachedNumSamples);
    band.clear();

    if (bins.isEmpty())
        return;

    std::vector<Bin> maskedSpectrum ((size_t) (framesPerBatch * numBins));
    std::vector<float> frames ((size_t) (framesPerBatch * fftSize));

    for (int channel = 0; channel < cachedNumChannels; ++channel)
        for (int first = 0; first < cachedNumFrames; first += framesPerBatch)
        {
            throwIfStopped();
            const auto numFrames = juce::jmin (framesPerBatch, cachedNumFrames - first);
            const auto* spectrum = spectrumCache[(size_t) channel].data() + (size_t) first * numBins;

            for (int i = 0; i < numFrames; ++i)
                std::copy_n (spectrum + i * numBins + bins.getStart(),
                             bins.getLength(),
                             maskedSpectrum.data() + i * numBins + bins.getStart());

            // The bands are half as loud as the overlapping windows would make them.
            const BatchLayout layout (numFrames);
            pocketfft::c2r (layout.shape,
                            layout.bins,
                            layout.samples,
                            1,
                            pocketfft::BACKWARD,
                            maskedSpectrum.data(),
                            frames.data(),
                            0.5f / (float) fftSize);

            for (int i = 0; i < numFrames; ++i)
            {
                const auto start = (first + i) * hopSize;
                juce::FloatVectorOperations::addWithMultiply (band.getWritePointer (channel, start),
                                                              frames.data() + i * fftSize,
                                                              window.data(),
                                                              juce::jmin (fftSize, cachedNumSamples - start));
            }
        }
}

void SpectralSeparator::clearCache()
{
    spectrumCache = {};
    lastBands = {};
    lastRanges.fill ({});
    cachedSampleRate = 0.0;
    cachedNumChannels = 0;
    cachedNumSamples = 0;
    cachedNumFrames = 0;
    cachedContentHash = 0;
    cacheValid = false;
}

int SpectralSeparator::frequencyToBin (float frequency, double sampleRate) const
{
    const auto bin = frequency * (float) fftSize / (float) sampleRate;

    return bin > 0.0f ? (int) std::lround (juce::jmin (bin, (float) nyquistBin)) : 0;
}

} // namespace kv5
