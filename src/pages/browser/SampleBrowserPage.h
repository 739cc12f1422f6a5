#pragma once

#include "core/NamedPage.h"

namespace kv5
{

/** Shows the samples of a folder, or of the drum library, as tiles. */
class SampleBrowserPage : public NamedPage
{
public:
    SampleBrowserPage();

    std::function<void()> onHome;
    std::function<void()> onGridReady;
    std::function<void (const juce::File&)> onOpenInPreview;
    std::function<void (const juce::File&)> onOpenInEditor;

    /** A fresh listing reads the folder itself instead of the platform's search index. */
    void loadFolder (const juce::File& folder, bool fresh);
    void loadBatchResults (const juce::File& folder, const std::map<juce::String, std::vector<juce::File>>& filesBySong);
    void enterLibraryMode();
    void loadLibraryFolder (const juce::File& folder);
    void setDetectedBPM (double bpm);
    void updateSampleAudio (int index, const juce::AudioBuffer<float>& edited, const juce::String& samplePath);

    /** Stops everything the page does on its own while it is out of view. */
    void stopBackgroundWork();

    void logMLStatus();

    const juce::File& getCurrentFolder() const noexcept { return currentFolder_; }
    const juce::File& getLibraryFolder() const noexcept { return currentLibraryFolder_; }
    bool isInLibraryMode() const noexcept { return libraryMode_; }

private:
    juce::String getDetail() const override;

    // Without a parent: it serves every component of the program.
    juce::TooltipWindow tooltipWindow_ { nullptr, 700 };

    bool libraryMode_ = false;
    juce::File currentLibraryFolder_;
    juce::File currentFolder_;
};

} // namespace kv5
