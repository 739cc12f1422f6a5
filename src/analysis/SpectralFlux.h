#pragma once

#include "analysis/RealFft.h"

#include <vector>

namespace kv5
{

/** How much the magnitudes of the first numBins bins rise from frame to frame, summed up for every frame.

    The frames are as long as the transform and lie hop samples apart, each under a Hann window; only whole
    frames count. The first frame rises from silence.
*/
std::vector<float> spectralFlux (const RealFft& fft, const float* samples, int numSamples, int hop, int numBins);

/** Scales the largest value to 1, unless it is 0. */
void scalePeakToOne (std::vector<float>& flux) noexcept;

/** The flux with its peak at 1. Empty below two frames: a single one has nothing to rise from. */
std::vector<float> onsetEnvelopeOf (std::vector<float> flux);

/** The flux of a signal that comes piece by piece, so that it need not exist as a whole. The hop must be positive. */
class SpectralFluxMeter
{
public:
    enum class Sum
    {
        ofRises,
        rootOfSquares ///< Favours a strong rise in few bins over noise in many.
    };

    SpectralFluxMeter (const RealFft& fft, int hop, int numBins, Sum sum);

    void push (const float* samples, int numSamples);

    /** One value for every whole frame that was pushed. */
    std::vector<float> finish() &&;

private:
    static constexpr int framesPerBatch = 8;

    int getNumPendingFrames() const noexcept;
    void measureFrames (int numFrames);
    float measureRise (const std::complex<float>* bins) noexcept;

    const RealFft fft;
    const int hop;
    const Sum sum;

    std::vector<float> pending;
    std::size_t nextFrameStart = 0; ///< In pending; beyond its end when the hop is longer than a frame.
    std::vector<float> window, frames, previous, flux;
    std::vector<std::complex<float>> spectra;
};

} // namespace kv5
