#pragma once

#include "core/FileVersion.h"

namespace kv5
{

/** How the samples in use were last seen on the disk, which tells when another program has changed one.
    A sample that is absent keeps its version: its drive may come back.
*/
class SeenSamples
{
public:
    struct Change
    {
        juce::File sample;
        bool isReplaced; ///< Else it is back from an absence, unchanged.
    };

    using VersionsByPath = std::map<juce::String, FileVersion>;

    /** Takes the place of all that was seen before. A sample that is new here has not changed. */
    std::vector<Change> look (const VersionsByPath& present)
    {
        std::vector<Change> changes;
        auto known = std::exchange (versionsInUse_, {});

        for (const auto& [path, version] : present)
        {
            const auto before = known[path];
            const auto now = versionsInUse_[path] = before.updatedTo (version);
            const auto isReplaced = before.version.exists() && now.version != before.version;

            if (isReplaced || (before.isAbsent && ! now.isAbsent))
                changes.push_back ({ juce::File (path), isReplaced });
        }

        return changes;
    }

    /** After a change of one's own. */
    void update (const juce::File& sample)
    {
        auto& known = versionsInUse_[sample.getFullPathName()];
        known = known.updatedTo (FileVersion::of (sample));
    }

    void forget (const juce::File& sample) { versionsInUse_.erase (sample.getFullPathName()); }

private:
    struct Seen
    {
        Seen updatedTo (const FileVersion& present) const { return { present.exists() ? present : version, ! present.exists() }; }

        FileVersion version;
        bool isAbsent = false;
    };

    std::map<juce::String, Seen> versionsInUse_;
};

} // namespace kv5
