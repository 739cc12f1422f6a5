#pragma once

#include "core/Juce.h"

#include <complex>

namespace kv5
{

/** The transform of real signals, for work through minutes of audio: where no vendor's FFT stands behind it, the
    framework's own takes five times as long.
*/
class RealFft
{
public:
    explicit RealFft (int numSamples) : size (numSamples) {}

    int getSize() const noexcept { return size; }

    /** Writes the bins 0 to getSize() / 2, not scaled. */
    void transform (const float* samples, std::complex<float>* bins) const;

    /** The same for frames that follow one another, and so do their bins. Several at once fill the processor's vector lanes. */
    void transformFrames (const float* frames, int numFrames, std::complex<float>* bins) const;

private:
    const int size;
};

} // namespace kv5
