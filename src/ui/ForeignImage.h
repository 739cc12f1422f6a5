#pragma once

#include "core/Juce.h"

namespace kv5
{

/** Decodes a PNG, JPEG or GIF that didn't come with the program; invalid when that fails. Any thread. */
juce::Image decodeForeignImage (const juce::MemoryBlock& bytes);
juce::Image decodeForeignImage (const juce::File& file);

} // namespace kv5
