#pragma once

#include "core/Juce.h"

namespace kv5
{

/** All channels at another rate, with their highs and without noise; the speed is the old rate divided by the new one.
    A song of five minutes takes a second or two.
*/
juce::AudioBuffer<float> convertRate (const juce::AudioBuffer<float>& source, double speed);

} // namespace kv5
