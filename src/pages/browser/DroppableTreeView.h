#pragma once

#include "core/Juce.h"

namespace kv5
{

/** The tree of the library's folders, on which samples can be dropped. */
class DroppableTreeView : public juce::TreeView
{
};

} // namespace kv5
