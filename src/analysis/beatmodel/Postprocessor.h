#pragma once

#include "core/Juce.h"

#include <utility>
#include <vector>

namespace BeatThis
{

/** Picks beat and downbeat times out of the model's logits. */
class Postprocessor
{
public:
    explicit Postprocessor (float frames_per_second);

    /** Returns beat times and downbeat times in seconds. Both inputs hold one logit a frame. */
    std::pair<std::vector<float>, std::vector<float>> process (const std::vector<float>& beat_logits, const std::vector<float>& downbeat_logits) const;

    /** Replaces peaks that lie within a width of their running mean by that mean. */
    static std::vector<int> deduplicate_peaks (const std::vector<int>& peaks, int width);

    /** The maximum around every value. The stride is always 1 and the padding half the kernel. */
    static std::vector<float> max_pool1d_equivalent (const std::vector<float>& values, int kernel_size, int stride, int padding);

private:
    float fps;
};

} // namespace BeatThis
