#pragma once

#include "core/Juce.h"

namespace kv5
{

/** Files that were moved, each from the first path to the second. */
using MovedFiles = std::vector<std::pair<juce::File, juce::File>>;

/** Lets what a map keeps by full path follow moved files. All entries are taken out first, since one file may have moved
    to where another lay. What was left under a new path by a file that is gone is dropped.
*/
template <class ByPath>
void moveEntries (ByPath& entries, const MovedFiles& moves)
{
    std::vector<typename ByPath::node_type> taken;

    for (const auto& move : moves)
        taken.push_back (entries.extract (move.first.getFullPathName()));

    for (size_t i = 0; i < moves.size(); ++i)
    {
        const auto& newPath = moves[i].second.getFullPathName();
        entries.erase (newPath);

        if (taken[i])
        {
            taken[i].key() = newPath;
            entries.insert (std::move (taken[i]));
        }
    }
}

} // namespace kv5
