#include "support/Signals.h"

namespace signals
{

static juce::AudioBuffer<float> silence (int numFrames)
{
    juce::AudioBuffer<float> buffer (1, numFrames);
    buffer.clear();
    return buffer;
}

static constexpr double twoPi = juce::MathConstants<double>::twoPi;

juce::AudioBuffer<float> beats128()
{
    auto buffer = silence (20 * 44100);

    for (int beat = 0; beat < 43; ++beat)
    {
        const auto start = (int) std::lround ((0.1 + 0.46875 * beat) * sampleRate);

        for (int j = 0; j < 4410 && start + j < buffer.getNumSamples(); ++j)
            buffer.addSample (0, start + j, (float) (0.8 * std::exp (-j / 600.0) * std::sin (twoPi * 6000.0 * j / sampleRate)));
    }

    return buffer;
}

juce::AudioBuffer<float> kick()
{
    auto buffer = silence (22050);

    for (int i = 0; i < buffer.getNumSamples(); ++i)
        buffer.setSample (0, i, (float) (std::exp (-i / 4410.0) * std::sin (twoPi * 60.0 * i / sampleRate)));

    return buffer;
}

juce::AudioBuffer<float> hat()
{
    auto buffer = silence (22050);
    juce::uint32 state = 1;
    double previous = 0.0;

    for (int i = 0; i < buffer.getNumSamples(); ++i)
    {
        state = state * 1664525u + 1013904223u;
        const auto white = state / 2147483648.0 - 1.0;
        buffer.setSample (0, i, (float) (0.5 * (white - previous) * std::exp (-i / 4000.0) * std::min (1.0, i / 132.0)));
        previous = white;
    }

    return buffer;
}

juce::AudioBuffer<float> loopA()
{
    auto buffer = silence (88200);

    const auto addBurst = [&buffer] (int step, double frequency, double gain, double decaySeconds)
    {
        const auto start = (int) (5512.5 * step);

        for (int i = 0; i < 8820 && start + i < buffer.getNumSamples(); ++i)
            buffer.addSample (0, start + i, (float) (gain * std::sin (twoPi * frequency * i / sampleRate) * std::exp (-i / (sampleRate * decaySeconds))));
    };

    for (int step : { 2, 8 })
        addBurst (step, 60.0, 0.9, 0.05);

    for (int step : { 4, 12 })
        addBurst (step, 500.0, 0.7, 0.03);

    for (int step : { 6, 10, 14 })
        addBurst (step, 10000.0, 0.4, 0.01);

    return buffer;
}

} // namespace signals
