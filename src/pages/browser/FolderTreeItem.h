#pragma once

#include "core/Juce.h"

namespace kv5
{

/** One folder of the library's tree. */
class FolderTreeItem : public juce::TreeViewItem
{
};

} // namespace kv5
