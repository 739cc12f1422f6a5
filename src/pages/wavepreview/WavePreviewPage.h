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
    };

    WavePreviewPage();

    std::function<void()> onHome;
    std::function<void (const juce::File&)> onExportSelection;
    std::function<void (const std::vector<BatchExportItem>&)> onBatchExport;

    void loadFile (const juce::File& file);
    void loadMultipleFiles (const std::vector<juce::File>& files);

    /** Seconds in the source file; empty while the page slices by itself. */
    std::vector<double> getActiveSlicePoints() const { return {}; }

private:
    juce::String getDetail() const override;

    std::vector<juce::File> files;
};

} // namespace kv5
