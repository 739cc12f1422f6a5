#pragma once

#include "core/TaggedLog.h"
#include "classification/dialogs/AddCategoryDialog.h"
#include "sequencer/learn/HitTrainer.h"
#include "sequencer/learn/LoopGridView.h"
#include "sequencer/learn/SaveControls.h"
#include "sequencer/learn/StepAnalysisPanel.h"

namespace kv5
{

/** "Learn Pattern from Audio": shows a drum loop above rows of steps, which the user fills, hears and saves.

    The rows start empty, whatever the extractor has found. A step that is labelled through a row's name also teaches
    the classifiers. The dialog makes no sound itself: its owner does, through callbacks that may be empty.

    It changes what the user makes of the loop, a LoopTranscription, and asks the workers. Its parts only show that:
    LoopGridView the strip and the grid, StepAnalysisPanel the selected step, SaveControls what is saved. None of them
    knows the dialog: what was pressed comes through callbacks, which connectParts() sets.

    Each section below has its file, PatternPreviewDialog<Section>.cpp. Message thread only.
*/
class PatternPreviewDialog : public juce::Component,
                             public juce::Timer
{
public:
    using RowInfo = LoopTranscription::RowInfo;
    using PatternEntry = LearnedBeat::PatternEntry;
    using HitMarker = LoopTranscription::HitMarker;
    using SpectralSlice = LoopSound::SpectralSlice;
    using ScrollableContent = LoopGridView;
    using Result = LearnedBeat;
    using Extraction = MultiBandPatternExtractor::ExtractionResult;

    using ResultCallback = std::function<void (Result)>;
    using MidiPreviewCallback = std::function<void (DrumCategory, int step)>;
    using AudioPlayCallback = std::function<void (float startSeconds, float endSeconds)>;

    //==============================================================================
    // Entry and result (PatternPreviewDialog.cpp)

    /** Opens a modal window over the parent and returns at once. Only Save and Cancel call onComplete. */
    static void showDialogAsync (juce::Component* parent, const Extraction& extraction, const juce::String& sourceName, juce::AudioBuffer<float> audio,
                                 double sampleRate, const juce::StringArray& genres, ResultCallback onComplete, MidiPreviewCallback onMidiPreview,
                                 AudioPlayCallback onAudioPlay, std::function<void()> onAudioStop);

    /** The same for a dialog that is made already. */
    static void showInWindow (juce::Component* parent, std::unique_ptr<PatternPreviewDialog> dialog);

    PatternPreviewDialog (const Extraction& extraction, const juce::String& sourceName, juce::AudioBuffer<float> audio, double sampleRate);
    ~PatternPreviewDialog() override;

    void setCallbacks (ResultCallback onComplete, MidiPreviewCallback onMidiPreview, AudioPlayCallback onAudioPlay, std::function<void()> onAudioStop);
    void setAvailableGenres (const juce::StringArray& genres) { saveControls_.setGenres (genres); }
    void onSaveClicked();
    void onCancelClicked();

    const LoopTranscription& getTranscription() const noexcept { return grid_; }

    /** True while a worker runs. Its result may still be on its way afterwards. */
    bool isWorking() const { return tempoWorker_.isBusy() || worker_.isBusy() || trainer_.isBusy(); }

    //==============================================================================
    // Layout

    void resized() override;

    /** The strip and the grid, in whose coordinates the next is. */
    juce::Component& getContent() noexcept { return content_; }
    LearnGridGeometry getGeometry() const noexcept { return content_.getGeometry(); }

    /** In a strip with that area; -1 for none. */
    int getStepAtPosition (juce::Point<int> position, juce::Rectangle<int> area) const noexcept { return content_.getStepAtPosition (position, area); }
    int getHitMarkerAtPosition (juce::Point<int> position, juce::Rectangle<int> area) const noexcept { return content_.getMarkers().getHitMarkerAtPosition (position, area); }

    //==============================================================================
    // Grid

    void toggleCell (int row, int step);

    /** Analyses the step and plays it. One outside the grid ends the selection. */
    void onStepSelected (int step);

    /** Labels the selected step as a hit of that row, or takes the hit away. */
    void onRowLabelClicked (int row);
    void onClearAllClicked();

    void onAddCategoryClicked();
    void addChosenCategory (const AddCategoryDialog::Result& choice);

    /** A named sub-category is stored at once, and stays when the dialog is cancelled. */
    void addNewCategoryRow (DrumCategory category, const juce::String& name, const juce::String& subcategoryName, bool isSubcategory);
    void showSubcategoryNamingDialog (DrumCategory category, const juce::String& parentName);

    /** Also removes the row's stored sub-category. The six basic rows stay. */
    void removeRow (int row);

    /** Only the velocity reaches the cell: rows hold no rolls. */
    void showRatchetEditorForCell (int row, int step, juce::Point<int> screenPosition);

    void mouseMove (const juce::MouseEvent&) override { content_.setHover ({}, -1); }

    //==============================================================================
    // Tempo

    /** Returns at once. When the analysis arrives, the standard rows start again, empty. */
    void reanalyzeWithNewBpm (float newBpm);

    /** Replaces what the rows hold by the extractor's hits, as every change of the steps or the subdivision does. */
    void requantizePatterns();

    float calculateBinaryAlignmentScore() const { return getAlignment().binary; }
    float calculateTripletAlignmentScore() const { return getAlignment().triplet; }

    /** The shift is where the preview's audio starts. */
    void onShiftGridLeft();
    void onShiftGridRight();
    float getGridShiftSeconds() const noexcept { return gridShiftSeconds_; }

    /** These two only tell the log. */
    void onBarsChanged() const;
    void recalculateBpmFromGrid() const;

    //==============================================================================
    // Playback

    void onPreviewClicked();
    void startPreview();
    void stopPreview();
    void timerCallback() override;

    void paint (juce::Graphics&) override;
    void drawPatternGrid (juce::Graphics& g, const LearnGridGeometry& geometry) const { content_.drawPatternGrid (g, geometry); }

    //==============================================================================
    // Spectral

    void applySpectralSeparationResult (const std::vector<std::vector<bool>>& patterns, const std::vector<std::string>& names);

    /** Ways to show the markers in a strip, beside that of the spectral view. The first puts a legend below the area. */
    void drawHitMarkers (juce::Graphics& g, juce::Rectangle<int> area) const { content_.getMarkers().drawHitMarkers (g, area); }
    void drawClusterHitMarkers (juce::Graphics& g, juce::Rectangle<int> area) const { content_.getMarkers().drawClusterHitMarkers (g, area); }
    void drawClusterLegend (juce::Graphics& g, juce::Rectangle<int> area) const { content_.getMarkers().drawClusterLegend (g, area); }

    //==============================================================================
    // Hits: for callers that work on single hits. No control leads here.

    /** Returns at once; then rows and markers are replaced by the groups that the hit classifier has found. */
    void runIntelligentClassification();

    juce::PopupMenu createHitMenu (int hit) const;
    void showHitContextMenu (int hit, juce::Point<int> screenPosition);
    void handleHitMenuResult (int hit, int itemId);

    void changeHitCategory (int hit, DrumCategory category);
    void changeHitSuggestedCategory (int hit, SuggestedCategory instrument);
    void assignHitToCustomRow (int hit, int row);
    void deleteHit (int hit);
    void addHitAtTime (float seconds, DrumCategory category);
    void addHitAtTimeWithCategory (float seconds, SuggestedCategory instrument);

    //==============================================================================
    // Steps

    /** Teaches the classifiers that the step sounds like the row's category. */
    void saveClassificationForStep (int step, int row);

    /** Returns at once; then the steps that sound like the selected one have its hits, and are taught. */
    void applyClassificationToSimilarSteps();

protected:
    virtual double getClockMs() const { return juce::Time::getMillisecondCounterHiRes(); }

private:
    using ViewMode = ScrollableContent::ViewMode;

    static constexpr TaggedLog logLine { "[PatternPreviewDialog] " };
    static constexpr double longestLessonSeconds = 0.05;

    // Entry and result
    void takeBpmFromName();
    void close (Result result);

    // Layout
    void addControls();
    void addLabels();
    void addButtons();
    void addBoxes();
    void addBpmEditor();
    void connectParts();
    void rebuildSaveToggles (bool showsFlags);
    void rowsChanged();

    // Grid
    void showNewRow();

    // Tempo
    void onBpmEntered();
    void keepTempo (const juce::String& reason);
    void takeExtraction (const Extraction& extraction);
    void onStepsChanged();
    void onSubdivisionChanged();
    void onGridTypeChanged();
    void returnToSixteenths();
    void gridSizeChanged();
    void showTempoAndGrid();
    void showNearestSteps();
    void updateInfoLabel();
    timing::Alignment getAlignment() const;

    // Playback
    void playLoop();

    // Spectral
    void setViewMode (ViewMode mode);
    void openBandSplitter();

    // Hits
    void rebuildHitMarkers();
    void applyClassificationToPatterns (const LoopTranscription::Classification& found);
    void showPlacement (const LoopTranscription::Placement& placement);
    void toggleDiscard (int hit);

    // Steps
    void updateStepAnalysisPanel();
    void addLesson (std::vector<HitTrainer::Lesson>& lessons, int step, const RowInfo& row) const;
    void applyToSteps (int sourceStep, const LoopSound::SimilarSteps& found);

    //==============================================================================
    const juce::String sourceName_; ///< Without the file's extension.
    const LoopSound sound_;
    timing::Hits extractedHits_;
    float bpm_;
    int numBars_;
    LoopTranscription grid_;
    float gridShiftSeconds_ = 0.0f;
    std::optional<float> pendingBpm_; ///< Of the analysis that is on its way.

    bool isPlaying_ = false, isClosing_ = false;
    int loopsStarted_ = 0;
    double playStartMs_ = 0.0;

    ResultCallback onComplete_;
    MidiPreviewCallback onMidiPreview_;
    AudioPlayCallback onAudioPlay_;
    std::function<void()> onAudioStop_;

    juce::Label bpmLabel_ { {}, "BPM:" }, gridInfoLabel_;
    juce::Label stepsLabel_ { {}, "Steps:" }, gridTypeLabel_ { {}, "Type:" }, subdivisionLabel_ { {}, "Subdiv:" };
    juce::Label swingLabel_ { {}, "Swing:" }, swingValueLabel_;
    juce::TextEditor bpmEditor_;
    juce::ComboBox stepsCombo_, gridTypeCombo_, subdivisionCombo_;
    juce::TextButton waveformViewButton_ { "WAVEFORM" }, spectralViewButton_ { "SPECTRAL" };
    juce::TextButton playButton_ { "Play Both" }, clearAllButton_ { "Clear All" }, addCategoryButton_ { "+ Add Category" };
    juce::TextButton spectralSeparateButton_ { "Spectral", "Split audio into 5 frequency bands and detect patterns" };
    ScrollableContent content_ { sound_, grid_ };
    juce::Viewport viewport_;
    StepAnalysisPanel stepPanel_;
    SaveControls saveControls_ { *this, sourceName_ };

    // Last, so that their threads end first. Of the members they read only sound_.
    HitTrainer trainer_ { sourceName_, sound_.sampleRate };
    Worker worker_ { "LearnDialog" }; ///< Cancelled by a new analysis, which makes its results stale.
    Worker tempoWorker_ { "LearnDialogTempo" };

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (PatternPreviewDialog)
};

} // namespace kv5
