#pragma once

#include "analysis/BeatGrid.h"
#include "core/NamedPage.h"

namespace kv5
{

/** Prepares a drum stem or loop, or a batch of them, for slicing. */
class WavePreviewPage : public NamedPage
{
public:
    /** One file of a batch, ready to be processed. */
    struct BatchExportItem
    {
        juce::File sourceFile;
        juce::File exportedFile; // the rendered selection
        juce::String songName;
        BeatGridInfo beatGrid;
        std::vector<double> slicePoints; // seconds in the exported file
        int jobMode = 3;                 // a ProcessingMode
        double speed = 1.0;
    };

    WavePreviewPage();

    std::function<void()> onHome;
    std::function<void (const juce::File&)> onExportSelection;
    std::function<void (const std::vector<BatchExportItem>&)> onBatchExport;

    void loadFile (const juce::File& file);
    void loadMultipleFiles (const std::vector<juce::File>& files);

    /** Seconds in the source file; empty while the page slices by itself. */
    std::vector<double> getActiveSlicePoints() const { return {}; }

    /** During onExportSelection its tempo and times are those of the exported audio, still counted from the
        beginning of the source file.
    */
    const BeatGridInfo& getBeatGrid() const { return beatGrid_; }
    bool isAutoSliceMode() const { return true; }

    /** Seconds in the source file. */
    double getLockedSelectionStart() const { return 0.0; }
    double getLockedSelectionEnd() const { return beatGrid_.audioLength; }

    /** 1 is unchanged. */
    double getSpeed() const { return 1.0; }

private:
    juce::String getDetail() const override;

    std::vector<juce::File> files;
    BeatGridInfo beatGrid_;
};

} // namespace kv5
