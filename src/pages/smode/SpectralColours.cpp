#include "pages/smode/SpectralColours.h"
#include "analysis/RealFft.h"

namespace kv5::smode
{
namespace
{
    constexpr int sliceFrames = 2048;
    constexpr int numBins = sliceFrames / 2 + 1;
    constexpr int slicesPerTransform = 16;
    constexpr double silentPower = 1.0e-10;

    constexpr struct
    {
        float belowHz;
        juce::uint32 colour;
    } bands[] { { 150.0f, 0xffff2222 },
                { 400.0f, 0xffff6600 },
                { 1500.0f, 0xffffee00 },
                { 4000.0f, 0xff44ff66 },
                { std::numeric_limits<float>::max(), 0xff00ddff } };

    /** A periodic Hann window that also averages the channels. */
    std::vector<float> makeWindow (int length, int numChannels)
    {
        std::vector<float> window;

        for (int i = 0; i < length; ++i)
            window.push_back ((0.5f - 0.5f * std::cos (juce::MathConstants<float>::twoPi * (float) i / (float) length)) / (float) numChannels);

        return window;
    }

    /** Adds to a slice of zeros. One that the audio's end cuts short gets a window of its own length. */
    void readSlice (const juce::AudioBuffer<float>& audio, int start, const std::vector<float>& fullWindow, float* slice)
    {
        const auto length = std::min (sliceFrames, audio.getNumSamples() - start);

        if (length <= 0)
            return;

        const auto shortWindow = makeWindow (length < sliceFrames ? length : 0, audio.getNumChannels());
        const auto& window = length < sliceFrames ? shortWindow : fullWindow;

        for (int channel = 0; channel < audio.getNumChannels(); ++channel)
            juce::FloatVectorOperations::addWithMultiply (slice, audio.getReadPointer (channel, start), window.data(), length);
    }

    juce::Colour colourOfSpectrum (const std::complex<float>* bins, float hertzPerBin)
    {
        double total = 0.0, red = 0.0, green = 0.0, blue = 0.0;
        int bin = 1;

        for (const auto& band : bands)
        {
            auto power = 0.0f;

            for (; bin < numBins - 1 && (float) bin * hertzPerBin < band.belowHz; ++bin)
                power += bins[bin].real() * bins[bin].real() + bins[bin].imag() * bins[bin].imag();

            const juce::Colour colour (band.colour);
            total += power;
            red += power * colour.getFloatRed();
            green += power * colour.getFloatGreen();
            blue += power * colour.getFloatBlue();
        }

        if (! std::isfinite (total) || total <= silentPower)
            return juce::Colours::darkgrey;

        return juce::Colour::fromFloatRGBA ((float) (red / total), (float) (green / total), (float) (blue / total), 1.0f);
    }
} // namespace

std::vector<juce::Colour> computeSpectralColours (const juce::AudioBuffer<float>& audio, double sampleRate, const std::function<bool()>& shouldStop)
{
    const auto numSlices = (int) (audio.getNumSamples() / sampleRate * spectralColoursPerSecond) + 1;
    const auto hop = (int) (sampleRate / spectralColoursPerSecond);
    const auto window = makeWindow (sliceFrames, audio.getNumChannels());
    const RealFft fft (sliceFrames);

    std::vector<float> slices (slicesPerTransform * sliceFrames);
    std::vector<std::complex<float>> spectra (slicesPerTransform * numBins);
    std::vector<juce::Colour> colours;
    colours.reserve ((size_t) numSlices);

    for (int first = 0; first < numSlices; first += slicesPerTransform)
    {
        if (shouldStop != nullptr && shouldStop())
            return {};

        const auto count = std::min (slicesPerTransform, numSlices - first);
        std::fill (slices.begin(), slices.end(), 0.0f);

        for (int i = 0; i < count; ++i)
            readSlice (audio, (first + i) * hop, window, slices.data() + i * sliceFrames);

        fft.transformFrames (slices.data(), count, spectra.data());

        for (int i = 0; i < count; ++i)
            colours.push_back (colourOfSpectrum (spectra.data() + i * numBins, (float) sampleRate / sliceFrames));
    }

    return colours;
}

} // namespace kv5::smode
