#pragma once

#include "core/Juce.h"

#include <vector>

namespace BeatThis
{

/** Turns a mono signal into the log-compressed mel frames that the beat-tracking model was trained on.

    Frame t is centred on sample t * hop_length, which makes 50 frames a second.
*/
class MelSpectrogram
{
public:
    static constexpr int sample_rate = 22050;
    static constexpr int n_fft = 1024;
    static constexpr int win_length = n_fft;
    static constexpr int hop_length = 441;
    static constexpr int f_min = 30;
    static constexpr int f_max = 11000;
    static constexpr int n_mels = 128;
    static constexpr float log_multiplier = 1000.0f;
    static constexpr double min_energy = 1e-10;

    MelSpectrogram();

    /** Returns one row of n_mels values a frame. Throws std::runtime_error below n_fft / 2 + 1 samples. */
    std::vector<std::vector<float>> compute (const std::vector<float>& audio) const;

    /** The mel scale that is linear below 1000 Hz and logarithmic above. */
    static float hz_to_mel (float hz);
    static float mel_to_hz (float mel);

    /** The periodic form, which leaves out the closing zero. */
    static std::vector<float> create_hann_window (int length);

private:
    /** A triangle over a few neighbouring bins; all other bins have no weight. */
    struct Band
    {
        int first_bin = 0;
        std::vector<double> weights;
    };

    void create_mel_filterbank();

    std::vector<Band> mel_filterbank;
};

} // namespace BeatThis
