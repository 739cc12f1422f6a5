#pragma once

#include "core/Juce.h"

namespace kv5
{

/** Picks the files of a drag by their extensions, in any letter case. */
struct DropFilter
{
    const char* extensions; ///< Separated by semicolons.

    bool accepts (const juce::String& path) const { return juce::File (path).hasFileExtension (extensions); }

    /** Doesn't touch the disk, since it is asked at every move of a drag. */
    bool acceptsAny (const juce::StringArray& paths) const
    {
        return std::any_of (paths.begin(), paths.end(), [this] (const auto& path) { return accepts (path); });
    }

    /** The accepted files that exist, in their order. */
    std::vector<juce::File> pick (const juce::StringArray& paths) const
    {
        std::vector<juce::File> files;

        for (const auto& path : paths)
            if (accepts (path) && juce::File (path).existsAsFile())
                files.emplace_back (path);

        return files;
    }
};

inline constexpr DropFilter commonAudioFiles { "wav;aif;aiff;mp3;flac;ogg" };

/** Also the formats that only the system's decoders read. */
inline constexpr DropFilter allAudioFiles { "wav;aif;aiff;mp3;flac;ogg;m4a;mp4;wma" };

} // namespace kv5
