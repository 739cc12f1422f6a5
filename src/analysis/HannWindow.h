#pragma once

#include "core/Juce.h"

namespace kv5
{

/** Fades the first and the last sample to 0. A single sample has no two ends and stays as it is. */
inline void applySymmetricHann (float* samples, int length) noexcept
{
    if (length < 2)
        return;

    for (int i = 0; i < length; ++i)
        samples[i] *= 0.5f - 0.5f * std::cos (juce::MathConstants<float>::twoPi * (float) i / (float) (length - 1));
}

} // namespace kv5
