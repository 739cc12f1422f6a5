#include "analysis/beatmodel/Postprocessor.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace BeatThis
{

namespace
{

float nearest (const std::vector<float>& times, float time)
{
    return *std::min_element (times.begin(), times.end(), [time] (float a, float b)
                              { return std::abs (a - time) < std::abs (b - time); });
}

} // namespace

Postprocessor::Postprocessor (float frames_per_second)
    : fps (frames_per_second)
{
}

std::pair<std::vector<float>, std::vector<float>> Postprocessor::process (const std::vector<float>& beat_logits, const std::vector<float>& downbeat_logits) const
{
    // The maximum is taken over both lists joined, as the model expects: a strong first downbeat can mask
    // a beat in the last frames.
    auto logits = beat_logits;
    logits.insert (logits.end(), downbeat_logits.begin(), downbeat_logits.end());
    const auto highest = max_pool1d_equivalent (logits, 7, 1, 3);

    const auto peak_times = [&] (std::size_t first, std::size_t last)
    {
        std::vector<int> peaks;

        for (auto i = first; i < last; ++i)
            if (logits[i] > 0.0f && logits[i] >= highest[i])
                peaks.push_back ((int) (i - first));

        std::vector<float> times;

        for (const auto frame : deduplicate_peaks (peaks, 1))
            times.push_back ((float) frame * (1.0f / fps));

        return times;
    };

    auto beats = peak_times (0, beat_logits.size());
    auto downbeats = peak_times (beat_logits.size(), logits.size());

    if (! beats.empty())
        for (auto& downbeat : downbeats)
            downbeat = nearest (beats, downbeat);

    std::sort (downbeats.begin(), downbeats.end());
    downbeats.erase (std::unique (downbeats.begin(), downbeats.end()), downbeats.end());

    return { std::move (beats), std::move (downbeats) };
}

std::vector<int> Postprocessor::deduplicate_peaks (const std::vector<int>& peaks, int width)
{
    std::vector<int> merged;
    double mean = 0.0;
    int count = 0;

    for (const auto peak : peaks)
    {
        if (count > 0 && peak - mean > width)
        {
            merged.push_back ((int) std::lround (mean));
            count = 0;
        }

        ++count;
        mean = count == 1 ? peak : mean + (peak - mean) / count;
    }

    if (count > 0)
        merged.push_back ((int) std::lround (mean));

    return merged;
}

std::vector<float> Postprocessor::max_pool1d_equivalent (const std::vector<float>& values, int kernel_size, int, int)
{
    const auto length = (int) values.size();
    const auto reach = kernel_size / 2;
    std::vector<float> highest (values.size(), -std::numeric_limits<float>::infinity());

    for (int i = 0; i < length; ++i)
        for (int k = std::max (0, i - reach); k <= std::min (length - 1, i + reach); ++k)
            highest[(std::size_t) i] = std::max (highest[(std::size_t) i], values[(std::size_t) k]);

    return highest;
}

} // namespace BeatThis
