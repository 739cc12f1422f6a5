#pragma once

#include "core/TaggedLog.h"
#include "core/Worker.h"
#include "pages/wavepreview/BeatGridOverlay.h"
#include "pages/wavepreview/DynamicsPanel.h"
#include "pages/wavepreview/LengthPanel.h"
#include "pages/wavepreview/PreviewPlayer.h"
#include "pages/wavepreview/SelectionRenderer.h"
#include "pages/wavepreview/SlicePanel.h"
#include "pages/wavepreview/TempoPanel.h"
#include "pages/wavepreview/TooltipOverlay.h"

namespace kv5
{

/** Prepares a drum stem or loop, or a batch of them, for slicing: length, tempo, dynamics, slices.

    All that the user chooses stands in the BatchState of the file shown; the widgets only show it. Message thread only.
*/
class WavePreviewPage : public juce::Component,
                        private juce::ScrollBar::Listener,
                        private juce::MultiTimer
{
public:
    using BatchExportItem = kv5::BatchExportItem;

    WavePreviewPage();
    ~WavePreviewPage() override;

    std::function<void()> onHome;

    /** Gets the rendered selection, or the source file when all of it is taken unedited. */
    std::function<void (const juce::File&)> onExportSelection;
    std::function<void (const std::vector<BatchExportItem>&)> onBatchExport;

    /** Both begin at step 1 with fresh settings. */
    void loadFile (const juce::File& file);
    void loadMultipleFiles (const std::vector<juce::File>& files);

    /** True until the first file comes. */
    bool isEmpty() const { return shown().file == juce::File(); }

    /** Seconds in the source file; empty while the page slices by itself. */
    std::vector<double> getActiveSlicePoints() const { return shown().plan.getActivePoints(); }

    /** During onExportSelection its tempo and times are those of the exported audio, still counted from the
        beginning of the source file.
    */
    const BeatGridInfo& getBeatGrid() const { return exportedGrid_ ? *exportedGrid_ : shown().plan.getGrid(); }
    bool isAutoSliceMode() const { return shown().plan.isAutoMode(); }

    /** Seconds in the source file. */
    double getLockedSelectionStart() const { return shown().plan.getSelection().getStart(); }
    double getLockedSelectionEnd() const { return shown().plan.getSelection().getEnd(); }

    /** 1 is unchanged. */
    double getSpeed() const { return shown().sound.speed; }

    PreparationStep getStep() const noexcept { return step_; }

    /** "128.0 BPM, 2 loops" once the file shown is ready. */
    juce::String getStatusText() const { return statusLabel_.getText(); }

    void paint (juce::Graphics&) override;
    void resized() override;
    void visibilityChanged() override;

protected:
    virtual void showWarning (const juce::String& title, const juce::String& text);

private:
    using Span = SlicePlan::Span;

    enum TimerId
    {
        playheadTimer,
        loopSearchTimer
    };

    static constexpr TaggedLog logLine { "[WavePreviewPage] " };

    BatchState& shown() { return states_[shownIndex_]; }
    const BatchState& shown() const { return states_[shownIndex_]; }

    //==============================================================================
    // WavePreviewPageLayout.cpp
    void addHeader();
    void addTransport();
    void layOutHeader (juce::Rectangle<int> row);
    void layOutTransport (juce::Rectangle<int> row);
    std::array<StepPanel*, numPreparationSteps> getPanels() { return { &lengthPanel_, &tempoPanel_, &dynamicsPanel_, &slicePanel_ }; }

    /** Makes every widget show the state. */
    void refresh();
    void refreshHeader();
    void refreshWaveform();
    juce::String describeStatus() const;
    Span getShownSpan() const;
    bool showsZoom() const;

    //==============================================================================
    // WavePreviewPage.cpp: steps, edits and playback
    void connectPanels();
    void connectOverlay();
    void goToStep (PreparationStep step);
    void goOn();
    void goHome();
    void gridEdited();
    void toggleZoom();
    void scrollBarMoved (juce::ScrollBar*, double newStart) override;
    void timerCallback (int timerId) override;

    void applySound();
    void play (Span span, bool shouldLoop);
    void togglePlayback();
    void selectionEdited();
    void followPlayback();

    //==============================================================================
    // WavePreviewPageLoading.cpp: files, tempo, loops and batches
    void beginWith (const std::vector<juce::File>& files, bool asBatch);
    void showFile (size_t index);
    bool reloadReplacedFiles(); ///< False when there are none. What the user chose stays as far as it fits.
    void audioLoaded (std::shared_ptr<const PreviewAudio> audio, bool detectsTempo);
    void tempoDetected (const BPMResult& result);
    void fileAnalysed (size_t index, const std::optional<TempoFinding>& finding);
    void analyseBatch();
    size_t countWaitingFiles() const;
    void findLoops(); ///< After fitting the grid to the selection, where that is due.
    void fitSelection();
    void cancelLoopSearch();

    //==============================================================================
    // WavePreviewPageExport.cpp
    bool canExport() const;
    void startExport();
    void exportShownFile();
    void exportBatch();
    void handOver (const juce::File& file);
    void handOverBatch (const std::vector<BatchExportItem>& items, const juce::StringArray& unreadable);
    void exportFailed (const juce::File& source);
    void setExportStatus (const juce::String& text);
    bool isExporting() const noexcept { return exportStatus_.isNotEmpty(); }

    //==============================================================================
    std::vector<BatchState> states_ { BatchState() }; ///< Never empty.
    size_t shownIndex_ = 0;
    bool batchMode_ = false, batchPaused_ = false;
    std::shared_ptr<const PreviewAudio> audio_; ///< Of the file shown; null until it is read.

    PreparationStep step_ = PreparationStep::length;
    bool showsGrid_ = true, zoomed_ = false;
    double zoomSeconds_ = 0.0, zoomStart_ = 0.0;
    std::optional<double> playhead_;

    juce::String exportStatus_;
    std::optional<BeatGridInfo> exportedGrid_;

    PreviewPlayer player_;
    SelectionRenderer renderer_;

    //==============================================================================
    WavePreviewLook look_;
    juce::Image backdrop_;
    juce::Rectangle<int> waveformCard_, transportCard_, panelCard_;

    juce::TextButton homeButton_ { "HOME" }, guideButton_ { "?" }, previousButton_ { "<" }, nextButton_ { ">" };
    juce::Label fileLabel_, batchLabel_, analysisLabel_;
    juce::OwnedArray<juce::TextButton> stepButtons_;

    WaveformView waveform_;
    BeatGridOverlay overlay_;
    juce::ScrollBar scrollBar_ { false };

    juce::TextButton playButton_;
    juce::Slider tempoSlider_, pitchSlider_;
    juce::Label speedLabel_ { {}, "SPEED" }, pitchLabel_ { {}, "PITCH" }, statusLabel_;

    LengthPanel lengthPanel_;
    TempoPanel tempoPanel_;
    DynamicsPanel dynamicsPanel_;
    SlicePanel slicePanel_;
    juce::TextButton continueButton_ { "Continue" }, processButton_ { "PROCESS" };
    TooltipOverlay guide_;

    Worker loader_ { "Preview loading" }, gridFitter_ { "Preview fit" }, batchAnalyser_ { "Batch analysis" }, exporter_ { "Selection export" };

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (WavePreviewPage)
};

} // namespace kv5
