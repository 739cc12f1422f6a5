#pragma once

#include "core/Juce.h"

namespace kv4juce
{

/** A second-order filter with one state for each channel; it passes everything until it is given a shape.

    Any setting gives a stable filter: samples of 8 kHz meet cutoffs that were chosen at 44.1.
*/
class Biquad
{
public:
    void setLowPass (double sampleRate, double hertz, double q) noexcept;
    void setHighPass (double sampleRate, double hertz, double q) noexcept;
    void setLowShelf (double sampleRate, double hertz, double q, double decibels) noexcept;
    void setHighShelf (double sampleRate, double hertz, double q, double decibels) noexcept;
    void setPeak (double sampleRate, double hertz, double q, double decibels) noexcept;

    /** Clears the states. process() takes up to this many channels. */
    void prepare (size_t numChannels) { states.assign (numChannels, {}); }
    void process (juce::AudioBuffer<float>& buffer) noexcept;
    void reset() noexcept;

private:
    struct State
    {
        double first = 0.0, second = 0.0;
    };

    void setCoefficients (const std::array<double, 6>& raw) noexcept;

    double b0 = 1.0, b1 = 0.0, b2 = 0.0, a1 = 0.0, a2 = 0.0;
    std::vector<State> states;
};

} // namespace kv4juce
