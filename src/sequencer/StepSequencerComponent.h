#pragma once

#include "core/TaggedLog.h"
#include "sequencer/GridButtons.h"
#include "sequencer/GridGenerator.h"
#include "sequencer/PatternDatabaseLoader.h"
#include "sequencer/PatternMidiFile.h"
#include "sequencer/PatternRender.h"
#include "sequencer/SequencerPainter.h"

namespace kv5
{

class SequencerControlPanel;
struct PatternSet;

/** The step sequencer under the sample browser: rows of samples against steps, with the controls to fill, play and export them.

    It makes no sound itself: its owner answers the callbacks, of which an empty one is skipped. Readers give a default
    for a row or step that doesn't exist, writers do nothing. For the message thread, but for renderPatternToAudio().

    It holds the grid, lets its parts work on it and then tells everybody: cellsChanged(), rowsChanged(), shapeChanged()
    and gridReplaced() do that. SequencerGrid knows the rows and cells, SequencerGeometry where they lie, SequencerPainter
    how they look and GridGenerator what fills them; PatternDatabaseLoader reads the shipped patterns for it. GridButtons
    are the controls within the grid. None of them knows the editor.

    Each section below has its file, StepSequencer<Section>.cpp.
*/
class StepSequencerComponent : public juce::Component,
                               public juce::FileDragAndDropTarget,
                               public juce::DragAndDropTarget,
                               public juce::ScrollBar::Listener,
                               public juce::Timer
{
public:
    struct Config
    {
        int numRows = 4;
        int numSteps = 16; ///< Over all bars.
        int beatsPerBar = 4;
        juce::StringArray rowNames { "Kick", "Snare", "Hat", "Clap" };

        /** The second fills cells that are off, the third draws lines. */
        std::array<juce::Colour, 4> palette { juce::Colour (0xff0e0e0e), juce::Colour (0xff303030), juce::Colour (0xff505050), juce::Colour (0xff1a1a1a) };
        juce::Colour cellOnColour { 0xff00ffff }; ///< In rows without a sample.
        juce::Colour textColour = juce::Colours::whitesmoke.withAlpha (0.85f);
    };

    StepSequencerComponent();
    ~StepSequencerComponent() override;

    /** Starts anew with empty rows. */
    void initialise (const Config& config);

    //==============================================================================
    // What the owner answers.

    std::function<void (int row, int step, bool on)> onCellToggled;
    std::function<void (int row, const juce::File&)> onRowSampleChanged;
    std::function<void (int row, const juce::File&, float gain, float pan)> onPlayRowSample; ///< A pan of 0.5 is the centre.
    std::function<void (const juce::File&, const StepData&)> onPreviewRoll;
    std::function<juce::File (DrumCategory)> onRequestSampleForCategory;
    std::function<void (int samples)> onBufferSizeChanged;
    std::function<int()> onGetBufferSize;
    std::function<juce::Array<int>()> onGetAvailableBufferSizes;
    std::function<void (const juce::Array<juce::File>&)> onPreloadSamples;
    std::function<void (const juce::File&)> onEditInWaveEditor;
    std::function<juce::Colour (const juce::File&)> onGetSampleColour;
    std::function<int (const juce::File&)> onGetSampleIndex;
    std::function<void (float dB)> onVolumeChanged;
    std::function<void (int row, float gain)> onRowVolumeChanged;
    std::function<void()> onStartPlayback;
    std::function<void()> onStopPlayback;

    /** The engine should take the pattern anew. Doesn't follow a knob, nor precede the Play button's onStartPlayback. */
    std::function<void()> onPatternChanged;

    /** With all three the playhead follows the engine; else the editor's own clock plays through onPlayRowSample. */
    std::function<int()> onGetPlaybackStep;
    std::function<float()> onGetPlaybackPhase;
    std::function<bool()> onGetIsPlaying;

    std::function<void (int height)> onPanelHeightChanged;
    std::function<void (bool expanded)> onExpandedChanged;

    //==============================================================================
    // Model

    const SequencerGrid& getGrid() const noexcept { return grid_; }
    int getNumRows() const noexcept { return grid_.getNumRows(); }
    int getNumSteps() const noexcept { return grid_.numSteps; }
    int getStepsPerBar() const noexcept { return grid_.getStepsPerBar(); }
    int getBars() const noexcept { return grid_.bars; }
    double getTempo() const noexcept { return grid_.tempo; }

    bool getCell (int row, int step) const noexcept { return grid_.getRow (row).isOn (step); }
    const StepData& getStepData (int row, int step) const noexcept;
    StepData& getStepDataMutable (int row, int step) noexcept;
    bool isSequenceEmpty() const noexcept { return grid_.isEmpty(); }

    juce::String getRowName (int row) const { return grid_.getRow (row).name; }
    juce::File getFileForRow (int row) const { return grid_.getRow (row).file; }

    /** Of the first row of that category whose file exists. */
    juce::File getFileForCategory (DrumCategory category) const;

    DrumCategory getRowCategory (int row) const noexcept { return grid_.getRow (row).category; }
    PatternRole getRowPatternRole (int row) const noexcept { return grid_.getRow (row).role; }
    float getRowVolume (int row) const noexcept { return grid_.getRow (row).getGain(); }
    bool isRowLocked (int row) const noexcept { return grid_.getRow (row).locked; }
    bool isRowSoloed (int row) const noexcept { return grid_.getRow (row).soloed; }
    bool hasAnySoloed() const noexcept { return grid_.hasAnySoloed(); }

    void setCell (int row, int step, bool on, bool repaintCell = true);
    void applyRollToCell (int row, int step, const StepData& data);

    /** Between 30 and 300. */
    void setTempo (double bpm);
    void setSteps (int steps);
    void setBars (int bars);

    /** Empties all cells and files; the other settings stay with the rows that stay. */
    void setRows (int count, const juce::StringArray& names);
    void addTrackRow (const DrumTrack& track);
    void removeRow (int row);
    void swapRows (int first, int second);

    /** The category follows, and with it what is generated and populated for the row. */
    void setRowPatternRole (int row, PatternRole role);
    void toggleRowLock (int row);
    void toggleRowSolo (int row);
    void highlightRows (const std::vector<int>& rows);

    void writeToTree (juce::ValueTree& tree) const;
    void readFromTree (const juce::ValueTree& tree);

    /** Reserved: the state travels in the tree alone. */
    juce::File stateFile() const;
    void saveState() const {}
    void loadState() {}

    //==============================================================================
    // Layout

    int getPanelHeight() const noexcept { return panelHeight_; }
    bool isExpanded() const noexcept { return expanded_; }
    void setExpanded (bool shouldBeExpanded);

    SequencerGeometry getGeometry() const noexcept;
    juce::Rectangle<int> cellBounds (int row, int step) const noexcept { return getGeometry().cellBounds (row, step); }
    int rowAtPosition (juce::Point<int> position) const noexcept { return getGeometry().rowAt (position.y); }
    int getBarIndexAtPosition (juce::Point<int> position) const noexcept { return getGeometry().barAt (position); }
    int getLineForStep (int step) const noexcept { return step / getGeometry().getStepsPerLine(); }
    int getVisualRowIndex (int row, int step) const noexcept { return row + getLineForStep (step) * getNumRows(); }

    void resized() override;
    void scrollBarMoved (juce::ScrollBar*, double newRangeStart) override;

    void paint (juce::Graphics&) override;
    void paintOverChildren (juce::Graphics&) override;

    //==============================================================================
    // Playback

    bool isPlaying() const noexcept { return playhead_.isPlaying_; }
    int getCurrentStep() const noexcept { return playhead_.currentStep_; }

    /** Space starts and stops. */
    bool handleKeyPress (const juce::KeyPress& key);
    bool keyPressed (const juce::KeyPress& key) override { return handleKeyPress (key); }
    void timerCallback() override;

    //==============================================================================
    // Editing

    void mouseDown (const juce::MouseEvent&) override;
    void mouseDrag (const juce::MouseEvent&) override;
    void mouseUp (const juce::MouseEvent&) override;
    void mouseWheelMove (const juce::MouseEvent&, const juce::MouseWheelDetails&) override;
    void mouseEnter (const juce::MouseEvent&) override;
    void mouseMove (const juce::MouseEvent&) override;
    void mouseExit (const juce::MouseEvent&) override;

    //==============================================================================
    // Menus

    /** The role, removal and place of the row. */
    void showRowMenu (int row);
    void handleRowMenuResult (int row, int itemId);

    /** What can be done with the row's sample. */
    void showRowContextMenu (int row, juce::Point<int> screenPosition);
    void handleSampleMenuResult (int row, int itemId, bool hadFile);
    void assignChosenSample (int row, const juce::File& file);

    void showRatchetEditor (int row, int step, juce::Point<int> screenPosition);

    //==============================================================================
    // Generate: none of the first six touches a locked row.

    void generatePattern();
    void onChannelGenerate (int row);
    void generateForCategory (DrumCategory category);
    void onBarGenerate (int beatIndex, BarPatternGenerator::Mode mode);
    void clearUnlockedRows();
    void populateTracks();

    /** Calls back on the message thread, also when nothing could be loaded. A request during a load is dropped. */
    void loadPatternDatabaseAsync (std::function<void()> onComplete) { patternLoader_.load (isShowing(), std::move (onComplete)); }
    void openPatternLibraryDialog();

    /** Takes the set's grid, and adds the rows that a set of the user's needs. Returns the rows that were written. */
    std::vector<int> applyPatternSet (const PatternSet& set);

    /** Replaces all rows by the set's tracks. */
    void applyFlexiblePattern (const FlexiblePatternSet& set);

    /** Learns every row that has a hit. */
    void learnCurrentRowPattern();

    //==============================================================================
    // Export

    void regenerateMidiFile();

    /** File() while the grid is empty. Its notes are those of the last edit of the grid or press on "Drag MIDI". */
    const juce::File& getMidiFile() const noexcept { return midiFile_.getFile(); }

    bool canRenderPattern() const;

    /** On the message thread it renders the grid as it is; on another, as it was when "Drag Wave" was clicked. */
    std::unique_ptr<juce::AudioBuffer<float>> renderPatternToAudio (double& sampleRate, std::function<void (float)> progress);

    //==============================================================================
    // Drops

    bool isInterestedInFileDrag (const juce::StringArray& files) override;
    void fileDragEnter (const juce::StringArray& files, int x, int y) override { fileDragMove (files, x, y); }
    void fileDragMove (const juce::StringArray& files, int x, int y) override;
    void fileDragExit (const juce::StringArray&) override { showDropMark ({}); }
    void filesDropped (const juce::StringArray& files, int x, int y) override;

    bool isInterestedInDragSource (const SourceDetails&) override;
    void itemDragEnter (const SourceDetails&) override;
    void itemDragMove (const SourceDetails&) override;
    void itemDragExit (const SourceDetails&) override { showDropMark ({}); }
    void itemDropped (const SourceDetails&) override;

    /** Gives the row the waveform, colour and browser index of its file. */
    void updateRowThumbnail (int row, const juce::File& file);

    /** Rows with that sample keep it, but show and export its edited version. */
    void updateThumbnailForFile (const juce::String& samplePath, const juce::File& displayFile);

    /** The row's sample has been moved there. The row keeps its name. */
    void relocateRowSample (int row, const juce::File& file);

protected:
    // What the editor asks of the world around it, so that tests can answer.

    virtual void showMessage (juce::MessageBoxIconType icon, const juce::String& title, const juce::String& text);

    /** The answer is the id of an item, 0 for none. It doesn't come once the editor is gone. */
    virtual void showMenu (juce::PopupMenu menu, const juce::PopupMenu::Options& options, std::function<void (int)> onChosen);

    virtual double getClockMs() const { return juce::Time::getMillisecondCounterHiRes(); }

private:
    static constexpr int labelWidth_ = 120, rightPanelWidth_ = 120;
    static constexpr int scrollBarThickness_ = 10, gridRightMargin_ = 18, scrollBarHideDelayMs_ = 700;
    static constexpr int engineTimerHz = 30;
    static constexpr float centrePan = 0.5f;
    static constexpr TaggedLog logLine { "[StepSequencer] " };

    // Model
    void pushPattern();

    /** For other cells. The next two, for other rows or steps, leave pushPattern() to the caller. */
    void cellsChanged();
    void rowsChanged();
    void shapeChanged();

    /** All of it, once. */
    void gridReplaced();
    void changeTempo (double bpm);

    // Layout
    void createButtons();
    void connectTempoField();
    void connectControls();
    void showShapeInControls();
    void showTempo (int numDecimals);
    void updateSectionPreviews();
    void setRowVolumeFromKnob (int row, float dB);
    void layOutScrollBar();
    void layOutTransportAndPanel();
    void scrollTo (int y);

    // Playback
    bool hasEngineControl() const noexcept { return onStartPlayback && onStopPlayback && onPatternChanged; }
    bool hasEngineClock() const noexcept { return onGetIsPlaying && onGetPlaybackStep && onGetPlaybackPhase; }
    void startPlayback();
    void stopPlayback();
    void preloadSamples();
    void advanceOwnClock();
    void playStep (int step);
    void movePlayhead (Playhead playhead);
    void fadeHighlights();

    // Editing
    bool pressLabel (const juce::MouseEvent&);
    void paintCellsTo (juce::Point<int> position);
    void paintCellAt (juce::Point<int> position);
    void openPopupAt (const juce::MouseEvent&);
    void pressTopHandle (const juce::MouseEvent&);
    void dragTopHandle (const juce::MouseEvent&);
    void releaseTopHandle (const juce::MouseEvent&);

    // Menus
    static void manageCategories();
    void chooseSample (int row);
    void removeSample (int row);
    void swapSampleForCategory (int row, DrumCategory category, const juce::String& categoryName);
    void applyCustomCategory (int row, int indexAmongEnabled);

    // Generate
    void generateChannel (int row, DrumCategory category);
    void showPatternLibrary();

    // Export
    void connectWaveDragArea();
    void invalidateRender();
    RenderSnapshot takeRenderSnapshot() const;

    // Drops
    void showDropMark (SequencerGeometry::DropMark mark);
    void setRowSample (int row, const juce::File& file);

    //==============================================================================
    SequencerGrid grid_;
    StepData scratchDetail_; ///< What a write outside the grid goes to.
    GridGenerator generator_;
    RowSamples samples_ { [this] { repaint (0, 0, labelWidth_, getHeight()); } };
    PatternMidiFile midiFile_;

    /** Written before a render starts and left alone until it has ended. */
    RenderSnapshot renderSnapshot_ = std::make_shared<const SequencerGrid>();

    SequencerPainter painter_;
    Playhead playhead_;
    double lastStepTimeMs_ = 0.0; ///< Of the own clock, like the next.
    int stepIntervalMs_ = 0;

    int panelHeight_ = 120, scrollY_ = 0;
    bool expanded_ = false;
    bool isMouseDown_ = false;
    std::optional<bool> paintValue_; ///< What a drag gives all its cells, from the first one on.
    juce::Point<int> paintedTo_;
    bool resizingPanel_ = false;
    int resizeStartY_ = 0, resizeStartHeight_ = 0;
    SequencerGeometry::DropMark dropMark_;

    juce::TextButton playButton_, stopButton_, populateButton_ { "Populate" };
    juce::ScrollBar scrollBar_ { true };
    GridButtons gridButtons_ { *this };
    std::unique_ptr<SequencerControlPanel> controlsPanel_;
    std::unique_ptr<juce::FileChooser> sampleChooser_;
    PatternDatabaseLoader patternLoader_;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (StepSequencerComponent)
};

} // namespace kv5
