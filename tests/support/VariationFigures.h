#pragma once

#include "analysis/RealFft.h"
#include "audio/MonoMix.h"
#include "variations/engines/EngineSupport.h"

/** Drum hits to try the variation engines on, and the figures by which their results are judged. */
namespace variations
{

struct Hit
{
    const char* name;
    double toneHz;
    float noiseShare;
    double decayPerSecond;

    /** The same every time, with a peak of 0.8 at most. */
    juce::AudioBuffer<float> render (double seconds, double sampleRate, int numChannels) const
    {
        juce::Random random (1);
        juce::AudioBuffer<float> hit (numChannels, (int) (seconds * sampleRate));

        for (int i = 0; i < hit.getNumSamples(); ++i)
        {
            const auto time = i / sampleRate;
            const auto tone = (float) std::sin (juce::MathConstants<double>::twoPi * toneHz * time);
            const auto level = 0.8f * (float) std::exp (-decayPerSecond * time);

            for (int channel = 0; channel < numChannels; ++channel)
                hit.setSample (channel, i, level * juce::jmap (noiseShare, tone, 2.0f * random.nextFloat() - 1.0f));
        }

        return hit;
    }
};

constexpr Hit kick { "kick", 60.0, 0.02f, 12.0 }, snare { "snare", 190.0, 0.5f, 18.0 }, hat { "hat", 3000.0, 0.95f, 35.0 };

/** The share of the energy in each of nine octaves below half the sample rate, in dB and not below -60. */
using Spectrum = std::array<double, 9>;

inline Spectrum spectrumOf (const juce::AudioBuffer<float>& audio)
{
    constexpr size_t frameSize = 1024;
    const kv5::RealFft fft (frameSize);

    // Padding on both sides lets the windows weigh every sample alike, the attack's too.
    auto mono = kv5::mixAllChannels (audio);
    mono.insert (mono.begin(), frameSize / 2, 0.0f);
    mono.resize (mono.size() + frameSize);

    const juce::dsp::WindowingFunction<float> window (frameSize, juce::dsp::WindowingFunction<float>::hann);
    std::array<float, frameSize> frame;
    std::array<std::complex<float>, frameSize / 2 + 1> bins;
    Spectrum octaves {};

    for (size_t start = 0; start + frameSize <= mono.size(); start += frameSize / 2)
    {
        std::copy_n (mono.data() + start, frameSize, frame.data());
        window.multiplyWithWindowingTable (frame.data(), frameSize);
        fft.transform (frame.data(), bins.data());

        for (juce::uint32 bin = 1; bin < frameSize / 2; ++bin)
            octaves[(size_t) juce::findHighestSetBit (bin)] += std::norm (bins[bin]);
    }

    const auto total = std::accumulate (octaves.begin(), octaves.end(), 1.0e-30);

    for (auto& octave : octaves)
        octave = 10.0 * std::log10 (std::max (octave / total, 1.0e-6));

    return octaves;
}

/** The root mean square of the differences, in dB. */
inline double spectralDistance (const Spectrum& a, const Spectrum& b)
{
    const auto squaredDifference = [] (double x, double y) { return juce::square (x - y); };
    return std::sqrt (std::inner_product (a.begin(), a.end(), b.begin(), 0.0, std::plus<>(), squaredDifference) / (double) a.size());
}

} // namespace variations
