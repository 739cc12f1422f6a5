#pragma once

#include "core/Juce.h"

/** A new empty folder that goes with its contents at the end of the scope. */
class TemporaryFolder
{
public:
    TemporaryFolder()
        : folder (juce::File::getSpecialLocation (juce::File::tempDirectory).getNonexistentChildFile ("test", {}, false))
    {
        folder.createDirectory();
    }

    ~TemporaryFolder() { folder.deleteRecursively(); }

    juce::File getChildFile (const juce::String& name) const { return folder.getChildFile (name); }
    const juce::File& get() const noexcept { return folder; }

private:
    const juce::File folder;

    JUCE_DECLARE_NON_COPYABLE (TemporaryFolder)
};
