#pragma once

#include "core/Juce.h"

namespace kv5
{

/** What the start page remembers from run to run, in a file of its own. Every change is saved at once. */
class StartPageSettings
{
public:
    static constexpr int maxRecents = 5;

    StartPageSettings();

    static juce::File getFile();

    /** Whatever number is stored; 0 for none. */
    int getProcessMode() const;
    void setProcessMode (int mode);

    /** Full paths, newest first. */
    const juce::StringArray& getRecentFiles() const noexcept { return recentFiles; }

    void addRecentFiles (const std::vector<juce::File>& files) { moveToFront (recentFiles, files); }
    void addRecentFolder (const juce::File& folder) { moveToFront (recentFolders, { folder }); }
    void clearRecents();

    /** Returns how many entries went. */
    int removeMissingRecents();

private:
    juce::StringArray readList (juce::StringRef key) const;
    void moveToFront (juce::StringArray& list, const std::vector<juce::File>& entries);
    void saveRecents();

    juce::PropertiesFile properties;
    juce::StringArray recentFiles, recentFolders;
};

} // namespace kv5
