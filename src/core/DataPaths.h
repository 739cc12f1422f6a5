#pragma once

#include "core/Juce.h"

namespace kv5
{

/** Where the program keeps its data and finds what ships with it. Asks the file system on every call, from any thread. */
class DataPaths
{
public:
    static constexpr auto folderName = "Korvane5"; ///< Of the program's own folders, wherever they lie.

    /** "Korvane5" in the per-user application-data folder, created on demand. */
    static juce::File getUserDataDirectory();

    /** For what is dragged into other programs, created on demand. Their projects may refer to it for years. */
    static juce::File getDraggedFilesDirectory();

    /** The running program's file, however it was started. */
    static juce::File getExecutableFile();

    /** The bundle on macOS, else the executable. */
    static juce::File getApplicationFile();

    /** The folder that holds the shipped "models", "data" and support folders; the executable's when none does. */
    static juce::File getAppDirectory();

    /** Takes precedence in getAppDirectory() while it names something that exists. */
    inline static juce::File sOverrideAppDir;
};

/** The folder of the trace files of single features, created on demand. */
juce::File getLogDirectory();

} // namespace kv5
