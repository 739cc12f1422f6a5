#pragma once

#include "core/AppState.h"
#include "core/Subscriptions.h"
#include "core/TaggedLog.h"
#include "pages/smode/LanePlayback.h"
#include "pages/smode/SModeMidiLearnOverlay.h"
#include "pages/smode/StemAnalysis.h"
#include "pages/smode/StemLanes.h"
#include "pages/smode/WaveDrag.h"
#include "ui/HeldKeys.h"

namespace kv5
{

class SModeService;

/** Plays the stems of a song as a sampler: a lane for each stem, cut into segments, over lanes that arrange them.

    The page holds the controls, decides what an edit does to the service's model and records it for undo. The rest is
    the matter of its parts: StemLanes shows the stems and SequencerLanes the lanes below them, SegmentPlayer and
    LanePlayback play what they hold, StemAnalysis listens to the stems and WaveDrag takes audio out of the window.
    None of them knows the page: their news comes through callbacks, which connectParts() sets.

    All of this belongs to the message thread; workers share the stems' read-only audio. The headings below name the files.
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
    /** Shows the stems of the service's model, which must outlive the page. The sequencer lanes stay, emptied for another song. */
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
    void focusOfChildComponentChanged (FocusChangeType) override;

    void startTransport (double startSeconds);
    void stopTransport();
    void timerCallback() override;
    void mouseDown (const juce::MouseEvent&) override;
    void mouseDrag (const juce::MouseEvent&) override;

    void playLoopedSegment (int stemIndex, int segmentIndex);
    void stopLoop() { segmentPlayer.stopLoop(); }

    //== SModePageLaneActions.cpp ==================================================
    /** Brings the lanes that are linked to this one to its view and its grid offset. */
    void syncViewRange (int stemIndex, double start, double end) { stemLanes.shareView (stemIndex, start, end); }

    SequencerLaneComponent* addSequencerLane() { return sequencerLanes.add(); }
    void removeSequencerLane (int position) { sequencerLanes.remove (position); }
    void smartFill() { sequencerLanes.fill(); }

    void playSequencerLane (int position);
    void playAllLanesSimultaneous() { lanePlayback.playAll(); }
    void playLanesChained();
    void stopAllSequencerPlayback() { lanePlayback.stop(); }

    /** Drags the slots of all lanes out, end to end, as one file. */
    void dragSequencerAsWav();

private:
    static constexpr TaggedLog logLine { "[SModePage] " };
    static constexpr TaggedLog logNote { "🎵 [SModePage] " };
    static constexpr TaggedLog logDone { "✅ [SModePage] " };

    // SModePage.cpp
    void connectParts();
    int numStems() const { return model != nullptr ? (int) model->stems.size() : 0; }
    void connectModel();
    void buildStemLanes();
    void leaveSession();

    // SModePageLayout.cpp
    void layOutHeader (juce::Rectangle<int> header);
    void layOutToolbar (juce::Rectangle<int> toolbar);
    void layOutLanes (juce::Rectangle<int> area);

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

    // SModePageSegments.cpp
    void autoSegment();
    void dropTransientsIfUndone (const juce::String& undoneLabel);
    void showAutoSegmentMenu();
    void showQuickAssignMenu();
    void quickAssign (const std::vector<int>& stemIndices);
    void clearAllSegments();
    void copySegmentsToLinkedStems (int stemIndex);
    void assignLearnedNote (int stemIndex, int segmentIndex, int note);
    std::vector<int> allOrOnly (int stemIndex) const;
    void editAllEffects (const std::function<void (SegmentEffects&)>& edit);
    void followNewCuts();

    // SModePageTempo.cpp
    void applyBpmWithoutUndo (double newBpm);
    void adoptSongTempo (double songBpm);
    void showBpm (double newBpm);
    void setModelTempo (double gridBpm);
    void showGridTempo (double gridBpm);
    bool isBpmUntouched() const;
    void applyTypedBpm();
    void toggleGridLock();
    void tapTempo();
    void followHostTempo (bool shouldFollow);

    // SModePagePlayback.cpp
    void subscribeToSampler();
    bool playKey (const juce::KeyPress& key);
    void releaseKey (int keyCode);
    void clickPlay (int stemIndex, int segmentIndex);
    void silenceEverything();
    void toggleTransport();

    // SModePageLaneActions.cpp
    void wireStemLane (StemWaveformComponent& lane);
    void wireSequencerLane (SequencerLaneComponent& lane);
    void toggleLink (int stemIndex);
    void removeStem (int stemIndex);

    //==============================================================================
    EventBus& bus;
    SModeSegmentModel* model = nullptr; ///< The service's, from the first stems on.

    smode::PageTempo tempo;
    std::shared_ptr<const AttackMap> attacks; ///< Of the drums. None until the song's tempo was looked for.

    // Controls
    juce::Label titleLabel { {}, "S-MODE" };
    juce::ToggleButton dawSyncToggle { "DAW" };
    juce::TextButton homeButton { "HOME" };
    juce::TextButton playButton;
    juce::ToggleButton loopToggle;
    SymbolLookAndFeel symbolLookAndFeel;

    ModeButton autoSegmentButton { "Auto: Beat" }; ///< Its text is the mode.
    bool awaitsTransients = false;
    juce::ToggleButton snapToggle { "Snap" }, freeformToggle { "Free" }, fadeToggle { "Fade" };
    juce::TextButton quickAssignButton { "Quick Assign" }, clearAllButton { "Clear All" };
    juce::TextButton undoButton { "Undo" }, redoButton { "Redo" };
    juce::ToggleButton tipsToggle { "Tips" };
    juce::TextButton midiModeButton, linkAllButton { "LINK ALL" };
    bool linkAll = true; ///< Then the model links every stem.

    juce::Label bpmLabel { {}, "BPM:" };
    juce::TextEditor bpmEditor;
    juce::TextButton roundBpmButton { "R" }, halfBpmButton { "Half" }, doubleBpmButton { "Dbl" }, lockButton { "LOCK" }, tapButton { "TAP" };
    juce::ComboBox gridMenu;
    int gridDivision = 4; ///< Grid lines in four beats.
    juce::Label undoStatusLabel;
    std::vector<double> tapTimes; ///< In seconds.

    juce::TextButton addLaneButton { "+ SEQ" }, smartFillButton { "Smart Fill" }, playAllButton { "Play All" };
    SModeMidiLearnOverlay midiLearnOverlay { bus };
    HeldKeys heldKeys { [this] (int keyCode) { return isKeyDown (keyCode); }, [this] (int keyCode) { releaseKey (keyCode); } };
    bool transportRunning = false;

    // Lanes, and what plays them. Below the controls, which their callbacks use.
    smode::StemLanes stemLanes { *this };
    smode::SegmentPlayer segmentPlayer { stemLanes };
    smode::SequencerLanes sequencerLanes { *this, tempo };
    smode::LanePlayback lanePlayback { sequencerLanes, segmentPlayer };

    // With workers, whose answers use all of the above.
    smode::StemAnalysis stemAnalysis;
    smode::WaveDrag waveDrag;

    std::unique_ptr<ScopedStateBinding> stateBinding;
    juce::TooltipWindow tooltipWindow { this, 500 };
    Subscriptions samplerSubscriptions, hostTempoSubscription;
    Liveness alive;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (SModePage)
};

} // namespace kv5
