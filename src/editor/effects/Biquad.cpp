#include "editor/effects/Biquad.h"

namespace kv4juce
{
namespace
{
using Shapes = juce::dsp::IIR::ArrayCoefficients<double>;

double belowNyquist (double hertz, double sampleRate) noexcept
{
    return std::min (hertz, 0.49 * sampleRate);
}

/** A factor of 0 would put a pole on the unit circle. */
double toFactor (double decibels) noexcept
{
    return std::pow (10.0, juce::jlimit (-100.0, 100.0, decibels) / 20.0);
}
} // namespace

void Biquad::setLowPass (double sampleRate, double hertz, double q) noexcept
{
    setCoefficients (Shapes::makeLowPass (sampleRate, belowNyquist (hertz, sampleRate), q));
}

void Biquad::setHighPass (double sampleRate, double hertz, double q) noexcept
{
    setCoefficients (Shapes::makeHighPass (sampleRate, belowNyquist (hertz, sampleRate), q));
}

void Biquad::setLowShelf (double sampleRate, double hertz, double q, double decibels) noexcept
{
    setCoefficients (Shapes::makeLowShelf (sampleRate, belowNyquist (hertz, sampleRate), q, toFactor (decibels)));
}

void Biquad::setHighShelf (double sampleRate, double hertz, double q, double decibels) noexcept
{
    setCoefficients (Shapes::makeHighShelf (sampleRate, belowNyquist (hertz, sampleRate), q, toFactor (decibels)));
}

void Biquad::setPeak (double sampleRate, double hertz, double q, double decibels) noexcept
{
    setCoefficients (Shapes::makePeakFilter (sampleRate, belowNyquist (hertz, sampleRate), q, toFactor (decibels)));
}

void Biquad::setCoefficients (const std::array<double, 6>& raw) noexcept
{
    const auto a0 = raw[3];

    b0 = raw[0] / a0;
    b1 = raw[1] / a0;
    b2 = raw[2] / a0;
    a1 = raw[4] / a0;
    a2 = raw[5] / a0;
}

void Biquad::process (juce::AudioBuffer<float>& buffer) noexcept
{
    jassert ((size_t) buffer.getNumChannels() <= states.size());

    for (int channel = 0; channel < buffer.getNumChannels(); ++channel)
    {
        auto* samples = buffer.getWritePointer (channel);
        auto state = states[(size_t) channel];

        for (int i = 0; i < buffer.getNumSamples(); ++i)
        {
            const double input = samples[i];
            const auto output = b0 * input + state.first;

            state = { b1 * input - a1 * output + state.second, b2 * input - a2 * output };
            samples[i] = (float) output;
        }

        states[(size_t) channel] = state;
    }
}

void Biquad::reset() noexcept
{
    std::fill (states.begin(), states.end(), State {});
}

} // namespace kv4juce
