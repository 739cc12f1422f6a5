#pragma once

#include "core/AppState.h"
#include "core/Subscriptions.h"
#include "core/TaggedLog.h"
#include "core/Worker.h"
#include "pages/smode/ArrangementRender.h"
#include "pages/smode/SModeMidiLearnOverlay.h"
#include "pages/smode/SequencerLaneComponent.h"
#include "pages/smode/StemWaveformComponent.h"
#include "pages/smode/TimelinePlayer.h"
#include "sequencer/WaveDragArea.h"
#include "ui/HeldKeys.h"
#include "ui/ModeButton.h"
#include "ui/SymbolLookAndFeel.h"

#include <set>

namespace kv5
{

class MidiMappingService;
class SModeService;

/** Plays the stems of a song as a sampler: a lane for each stem, cut into segments, over lanes that arrange them.

    The segments live in the service's model and sound through the MIDI mapping service. All of this belongs to the
    message thread; workers share the stems' read-only audio. The headings below name the files.
*/
class SModePage : public juce::Component,
                  public juce::Timer,
                  public juce::KeyListener
{
public:
    explicit SModePage (EventBus&);
    ~SModePage() override;

    std::function<void()> onBack;

    /** What the page asks of the desktop. Tests put their own in their place. */
    std::function<bool (int keyCode)> isKeyDown;
    std::function<void (const juce::StringArray& paths)> startFileDrag;
    std::function<void (juce::PopupMenu, juce::Component& target, std::function<void (int)> onChosen)> showMenu;
    std::function<double()> nowMs = juce::Time::getMillisecondCounterHiRes;

    //== SModePage.cpp =============================================================
    /** Shows the stems of the service's model, which must outlive the page. The sequencer lanes stay, emptied when the model was cleared. */
    void onStemsReady (SModeService& service);

    static juce::Colour getStemColour (int stemIndex);
    void visibilityChanged() override;

    //== SModePageLayout.cpp =======================================================
    void resized() override;
    void paint (juce::Graphics&) override;

    //== SModePageControls.cpp =====================================================
    void setGridDivision (int division);
    void updateSnapState();

    //== SModePageState.cpp ========================================================
    /** What undo keeps of the page, beside the model's own data. */
    juce::var captureUiExtraState() const;
    void restoreUiExtraState (const juce::var& state);
    void updateUndoUi();
    void flashUndoStatus (const juce::String& text);

    //== SModePageSegments.cpp =====================================================
    void autoSegmentByDivision (double beatsPerSegment);
    void autoSegmentByTransient();

    /** Cuts the stem and those linked to it on the grid and gives what is audible the next notes. */
    void gridQuickAssignStem (int stemIndex, double beatsPerSegment);

    //== SModePageTempo.cpp ========================================================
    void runBpmDetectionOnDrumStem();

    /** Moves the grid or, while that is locked, transposes the segments. */
    void applyBpm (double newBpm);

    //== SModePagePlayback.cpp =====================================================
    using juce::Component::keyPressed;
    using juce::Component::keyStateChanged;
    bool keyPressed (const juce::KeyPress&, juce::Component*) override;
    bool keyStateChanged (bool, juce::Component*) override;

    void playLoopedSegment (int stemIndex, int segmentIndex);
    void stopLoop();

    //== SModePageTransport.cpp ====================================================
    void startTransport (double startSeconds);
    void stopTransport();
    void timerCallback() override;
    void mouseDown (const juce::MouseEvent&) override;
    void mouseDrag (const juce::MouseEvent&) override;

    //== SModePageLaneActions.cpp ==================================================
    /** Brings the lanes that are linked to this one to its view and its grid offset. */
    void syncViewRange (int stemIndex, double startSeconds, double endSeconds);

    //== SModePageSequencer.cpp ====================================================
    /** Null before the first stems, and when there are four already. */
    SequencerLaneComponent* addSequencerLane();
    void removeSequencerLane (int position);
    void smartFill();

    void playSequencerLane (int position);
    void playAllLanesSimultaneous();
    void playLanesChained();
    void stopAllSequencerPlayback();

    //== SModePageExport.cpp =======================================================
    /** Drags the slots of all lanes out, end to end, as one file. */
    void dragSequencerAsWav();

private:
    static constexpr TaggedLog logLine { "[SModePage] " };
    static constexpr TaggedLog logNote { "🎵 [SModePage] " };
    static constexpr TaggedLog logDone { "✅ [SModePage] " };

    static constexpr int noLane = -1, allLanes = -2;
    static constexpr int playheadHalfWidth = 5;

    // SModePage.cpp
    static MidiMappingService* midi();
    SModeSegmentModel* model() const;
    int numStems() const;
    StemWaveformComponent* stemLane (int stemIndex) const;
    void connectModel();
    void buildStemLanes();
    void leaveSession();
    void repaintStemLanes();
    void callWhileAliveAfter (int milliseconds, std::function<void()> function);

    /** Runs `compute` on the worker, then `apply` here with its result: an empty one after a failure, none when the
        stems have gone meanwhile.
    */
    template <class Result>
    void analyse (Worker& worker, std::function<Result (const Worker::Job&)> compute, std::function<void (std::optional<Result>)> apply);

    // SModePageLayout.cpp
    void layOutHeader (juce::Rectangle<int> header);
    void layOutToolbar (juce::Rectangle<int> toolbar);
    void layOutLanes (juce::Rectangle<int> area);
    void layOutStemLanes (juce::Rectangle<int> area);
    void relayout();
    juce::Rectangle<int> rulerScale() const;
    std::optional<int> playheadX() const;
    int stemLanesBottom() const;

    // SModePageControls.cpp
    void setUpHeader();
    void setUpTempoControls();
    void setUpToolbar();
    void setUpSwitches();
    void setUpFooter();
    void addButton (juce::Button& button, const juce::String& tooltip, std::function<void()> onClick);
    void addButton (juce::TextButton& button, juce::uint32 colour, const juce::String& tooltip, std::function<void()> onClick);
    static void setLook (juce::TextButton& button, const juce::String& text, juce::uint32 colour);
    void goBack();
    void loopToggled();
    void showLoop (bool isOn);
    void tipsToggled();
    void fadeToggled();
    void cycleVoiceMode();
    void showVoiceMode();
    void linkAllToggled();
    void showLinkAll (juce::uint32 colourWhenOff);
    void showGridDivision();

    // SModePageState.cpp
    static juce::String withShortcut (const juce::String& text, int commandKey);
    void pushUndo (const juce::String& label);
    void stepThroughHistory (bool isUndo);
    void followRestoredTempo();
    void restoreLanes (const juce::Array<juce::var>& states);
    void saveLanesTo (juce::ValueTree& tree) const;
    void loadLanesFrom (const juce::ValueTree& tree);
    juce::Array<juce::var> captureLanes() const;

    // SModePageSegments.cpp
    void autoSegment();
    void dropTransientsIfUndone (const juce::String& undoneLabel);
    void showAutoSegmentMenu();
    void showQuickAssignMenu();
    void quickAssign (const std::vector<int>& stemIndices);
    double gridOffsetOf (int stemIndex) const;
    void clearAllSegments();
    void assignLearnedNote (int stemIndex, int segmentIndex, int note);
    void editAllEffects (const std::function<void (SegmentEffects&)>& edit);

    // SModePageTempo.cpp
    bool isTransposing() const noexcept { return gridLocked && lockedBpm > 0.0; }
    void applyBpmWithoutUndo (double newBpm);
    void adoptSongTempo (double songBpm);
    void showBpm (double newBpm);
    void setModelTempo (double gridBpm);
    void showGridTempo (double gridBpm);
    void applyTypedBpm();
    void toggleGridLock();
    void tapTempo();
    void followHostTempo (bool shouldFollow);

    // SModePagePlayback.cpp
    void subscribeToSampler();
    bool playKey (const juce::KeyPress& key);
    void releaseKey (int keyCode);
    void clickPlay (int stemIndex, int segmentIndex);
    void toggleLoop (int stemIndex, int segmentIndex);
    bool playSegment (int stemIndex, int segmentIndex, bool loops, bool animationLoops);
    void stopAllVoices();
    void stopLoopingAnimations();

    // SModePageTransport.cpp
    void toggleTransport();
    void movePlayhead (double seconds);
    void repaintPlayhead();
    void scrubTo (int x);

    // SModePageLaneActions.cpp
    void wireStemLane (StemWaveformComponent& lane, int stemIndex);
    std::vector<int> stemsLinkedWith (int stemIndex) const;
    std::vector<StemWaveformComponent*> lanesFollowing (int stemIndex) const;
    void copySegmentsToLinkedStems (int stemIndex);
    void copyGridOffsetToLinkedLanes (int stemIndex, double offsetSeconds);
    void toggleLink (int stemIndex);
    void toggleFocus (int stemIndex);
    void removeStem (int stemIndex);
    void showStemLanes();
    void refreshLinkButtons();

    // SModePageSequencer.cpp
    void wireSequencerLane (SequencerLaneComponent& lane);
    int positionOf (const SequencerLaneComponent& lane) const;
    void togglePlayAll();
    void enterPlayback (int position);
    void silenceEverything();
    void playEntry (const smode::SlotPlay& entry);
    void showProgress (const smode::SlotPlay& entry, double progress);
    void restartPlayback();
    void followNewCuts();
    void previewSegment (int stemIndex, int segmentIndex);
    void highlightStem (int stemIndex);

    // SModePageExport.cpp
    struct WaveExport
    {
        juce::String fileName;
        std::shared_ptr<const juce::AudioBuffer<float>> audio;
    };

    /** Of all lanes, or of one alone, which then counts as unmuted. */
    smode::Arrangement takeArrangement (const SequencerLaneComponent* onlyLane = nullptr) const;
    void wireDragArea (WaveDragArea& area, const SequencerLaneComponent* onlyLane);
    void invalidateRenders();
    std::optional<WaveExport> exportOfSegment (int stemIndex, int segmentIndex) const;
    void dragSegment (int stemIndex, int segmentIndex);
    void dragSelectedSegments();
    void writeAndDragOne (const WaveExport& wave, const juce::String& lineBeforePath);
    void writeAndDrag (const std::vector<WaveExport>& waves, std::function<void (const juce::StringArray& written)> report);

    //==============================================================================
    EventBus& bus;
    SModeService* service = nullptr;
    int sessionGeneration = 0; ///< Goes up whenever stems come or go.

    juce::Label titleLabel { {}, "S-MODE" };
    juce::ToggleButton dawSyncToggle { "DAW" };
    juce::TextButton homeButton { "HOME" };
    juce::TextButton playButton;
    juce::ToggleButton loopToggle;
    SymbolLookAndFeel symbolLookAndFeel;

    std::vector<std::unique_ptr<StemWaveformComponent>> stemLanes; ///< By stem index.

    ModeButton autoSegmentButton { "Auto: Beat" }; ///< Its text is the mode.
    bool awaitsTransients = false;
    juce::ToggleButton snapToggle { "Snap" }, freeformToggle { "Free" }, fadeToggle { "Fade" };
    juce::TextButton quickAssignButton { "Quick Assign" }, clearAllButton { "Clear All" };
    juce::TextButton undoButton { "Undo" }, redoButton { "Redo" };
    juce::ToggleButton tipsToggle { "Tips" };
    juce::TextButton midiModeButton, linkAllButton { "LINK ALL" };
    bool linkAll = true;

    juce::Label bpmLabel { {}, "BPM:" };
    juce::TextEditor bpmEditor;
    juce::TextButton roundBpmButton { "R" }, halfBpmButton { "Half" }, doubleBpmButton { "Dbl" }, lockButton { "LOCK" }, tapButton { "TAP" };
    juce::ComboBox gridMenu;
    int gridDivision = 4; ///< Grid lines in four beats.
    bool gridLocked = false;
    double bpm = 0.0; ///< 0 until there is one. Leaves the model's tempo while the grid is locked.
    double lockedBpm = 0.0;
    juce::Label undoStatusLabel;
    std::vector<double> tapTimes; ///< In milliseconds.

    SModeMidiLearnOverlay midiLearnOverlay { bus };

    std::vector<std::unique_ptr<SequencerLaneComponent>> sequencerLanes;
    std::vector<std::unique_ptr<SequencerLaneComponent>> removedLanes; ///< Until the click that removed them is over.
    juce::Array<juce::var> pendingLaneStates;                          ///< What a host restored before there were stems.
    std::unique_ptr<ScopedStateBinding> stateBinding;
    juce::TextButton addLaneButton { "+ SEQ" }, smartFillButton { "Smart Fill" }, playAllButton { "Play All" };
    WaveDragArea arrangementDragArea;

    bool transportRunning = false;
    double playheadSeconds = 0.0;
    HeldKeys heldKeys { [this] (int keyCode) { return isKeyDown (keyCode); }, [this] (int keyCode) { releaseKey (keyCode); } };

    bool seqPlaying = false; ///< Also when the lanes had nothing to play: the next change starts them.
    int playingSeqLane = noLane;
    std::vector<juce::Range<int>> playingSegments; ///< What the playing lanes were rendered from.
    bool restarting = false;
    smode::TimelinePlayer timelinePlayer { [this] { return nowMs(); } };

    bool loopActive = false;
    int loopStem = -1, loopSegment = -1;
    std::vector<std::pair<int, int>> loopingAnimations; ///< By stem and segment.

    juce::Rectangle<int> rulerBounds;
    std::set<int> removedStems;
    int focusedStem = -1;

    juce::TooltipWindow tooltipWindow { this, 500 };
    Subscriptions samplerSubscriptions, hostTempoSubscription;
    Liveness alive;
    Worker tempoWorker { "S-Mode tempo" }, segmentWorker { "S-Mode segments" }, fileWorker { "S-Mode files" };

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (SModePage)
};

template <class Result>
void SModePage::analyse (Worker& worker, std::function<Result (const Worker::Job&)> compute, std::function<void (std::optional<Result>)> apply)
{
    worker.add ([this, compute, apply, generation = sessionGeneration] (const Worker::Job& job)
                {
                    Result result {};

                    // Also while an exception is on its way to the worker, which logs it.
                    const juce::ScopeGuard answer { [&]
                                                    {
                                                        job.post ([this, apply, generation, result]
                                                                  { apply (generation == sessionGeneration ? std::optional (result) : std::nullopt); });
                                                    } };

                    if (! job.shouldStop())
                        result = compute (job);
                });
}

} // namespace kv5
