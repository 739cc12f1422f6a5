#pragma once

#include "core/Juce.h"

namespace kv5
{

/** For a smooth turn of the wheel, of which a Mac's trackpad sends dozens in one swipe: by how many pixels it goes up. */
inline float pixelsOfSwipe (const juce::MouseWheelDetails& wheel) { return 512.0f * wheel.deltaY; } // the framework has divided them by that

} // namespace kv5
