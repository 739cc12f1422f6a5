#pragma once

#include "core/Juce.h"

namespace kv5
{

/** How alike two spans of equal length are, whatever their levels: 1 for the same shape. Empty when one of them is silent. */
std::optional<float> normalisedCorrelation (const float* first, const float* second, size_t length);

} // namespace kv5
