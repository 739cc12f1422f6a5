#pragma once

#include "analysis/RealFft.h"
#include "slicing/DrumSliceService.h"

namespace kv5
{

/** The spectra of a mono signal: one Hann-windowed frame for each hop, centred on it.

    The signal needs at least one sample and must outlive this object; it is mirrored at both ends.
*/
class DrumSliceSpectrum
{
public:
    DrumSliceSpectrum (const juce::AudioBuffer<float>& mono, const DrumSliceService::Config&);

    int getFftSize() const noexcept { return fft.getSize(); }
    int getHop() const noexcept { return hop; }
    int getNumFrames() const noexcept { return numFrames; }

    /** Returns re² + im² of the bins 0 to fftSize / 2, valid until the next call. */
    std::vector<float>& calculatePower (int frame);

private:
    float sampleAt (juce::int64 position) const noexcept;

    const float* const samples;
    const juce::int64 numSamples;
    const RealFft fft;
    const int hop;
    const int numFrames;
    const std::vector<float> window;
    std::vector<float> windowed, power;
    std::vector<std::complex<float>> spectrum;
};

/** A mel filter bank from 0 Hz to half the sample rate that sums only the bins inside each triangle. */
class DrumSliceMelBank
{
public:
    DrumSliceMelBank (double sampleRate, int fftSize, int numBands);

    /** Writes one value for each band. */
    void apply (const std::vector<float>& spectrum, float* bands) const noexcept;

private:
    struct Band
    {
        size_t firstBin = 0;
        std::vector<float> weights;
    };

    std::vector<Band> bands;
};

/** Collects the bands that supervision judges by, frame after frame. */
class DrumSliceBandCollector
{
public:
    DrumSliceBandCollector (const DrumSliceSpectrum& spectrum, double sampleRate);

    /** Takes the power of the next frame and leaves its magnitudes in that place. */
    void add (std::vector<float>& power);

    DrumSliceService::BandFrames takeFrames() noexcept { return std::move (frames); }

private:
    const DrumSliceMelBank bank;
    DrumSliceService::BandFrames frames;
};

} // namespace kv5
