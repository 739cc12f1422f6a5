#include "pages/smode/SModePage.h"

#include "audio/MidiMappingService.h"
#include "pages/smode/SModeColours.h"
#include "separation/SModeService.h"
#include "ui/DragFilesOut.h"

namespace kv5
{

SModePage::SModePage (EventBus& eventBus) : bus (eventBus)
{
    logNote ("=== constructor ===");

    isKeyDown = juce::KeyPress::isKeyCurrentlyDown;
    startFileDrag = [this] (const juce::StringArray& paths) { dragFilesOut (paths, this); };
    showMenu = [this] (juce::PopupMenu menu, juce::Component& target, std::function<void (int)> onChosen)
    {
        menu.showMenuAsync (juce::PopupMenu::Options().withTargetComponent (target),
                            [token = alive.token(), onChosen] (int itemId)
                            {
                                if (token && itemId != 0)
                                    onChosen (itemId);
                            });
    };

    connectParts();
    stateBinding = bindToAppState ({ "smodePage", 1,
                                     [this] (juce::ValueTree& tree) { sequencerLanes.saveLanesTo (tree); },
                                     [this] (const juce::ValueTree& tree) { sequencerLanes.loadLanesFrom (tree); } });

    setUpHeader();
    setUpTempoControls();
    setUpToolbar();
    setUpSwitches();
    setUpFooter();
    addChildComponent (midiLearnOverlay);

    setOpaque (true);
    addKeyListener (this);
    setWantsKeyboardFocus (true);
}

SModePage::~SModePage()
{
    playButton.setLookAndFeel (nullptr);
    stopTimer();

    // The service outlives the window.
    if (model != nullptr)
    {
        model->setExtraStateHooks ({}, {});
        model->onUndoStackChanged = nullptr;
    }
}

/** Who hears of what. */
void SModePage::connectParts()
{
    midiLearnOverlay.onNoteAssigned = [this] (int stem, int segment, int note) { assignLearnedNote (stem, segment, note); };
    waveDrag.startFileDrag = [this] (const juce::StringArray& paths) { startFileDrag (paths); };
    sequencerLanes.onAdded = [this] (SequencerLaneComponent& lane) { wireSequencerLane (lane); };
    sequencerLanes.onRemoved = [this] (const SequencerLaneComponent& lane) { lanePlayback.followRemoved (lane); };
    lanePlayback.silenceOthers = [this] { silenceEverything(); };
    lanePlayback.onAllLanesToggled = [this] (bool isOn)
    { setLook (playAllButton, isOn ? "Stop" : "Play All", isOn ? smode::colours::stop : smode::colours::go); };
}

void SModePage::visibilityChanged()
{
    showVoiceMode();
}

//==============================================================================
void SModePage::onStemsReady (SModeService& service)
{
    logNote ("=== onStemsReady ===");
    leaveSession();
    model = &service.model;

    connectModel();
    subscribeToSampler();
    buildStemLanes();
    callAsyncWhileAlive (alive, [this]
                         {
                             resized();
                             repaint();
                         });
    sequencerLanes.followStems (*model, service.sourceFile);

    // A lock would take this song's tempo for a transposition of the last one's.
    tempo.gridLocked = false;
    tempo.lockedBpm = 0.0;
    setLook (lockButton, "LOCK", smode::colours::tempoTool);

    runBpmDetectionOnDrumStem();
}

void SModePage::connectModel()
{
    model->setExtraStateHooks ([this] { return captureUiExtraState(); }, [this] (const juce::var& state) { restoreUiExtraState (state); });

    model->onUndoStackChanged = [this]
    {
        // This is also how a model tells that it was cleared, by whichever way the user has left.
        if (numStems() == 0)
        {
            leaveSession();
            stemLanes.movePlayhead (0.0);
        }

        sequencerLanes.invalidateRenders();
        updateUndoUi();
    };

    model->clearUndoHistory();

    if (auto* sampler = smode::findSampler())
    {
        sampler->setSModeModel (model);
        logLine ("Wired SModeSegmentModel to MidiMappingService");
    }
}

void SModePage::buildStemLanes()
{
    stemLanes.rebuild (*model, [this] (StemWaveformComponent& lane)
                       {
                           lane.gridDivision = gridDivision;
                           wireStemLane (lane);
                       });

    for (int i = 0; i < numStems(); ++i)
        model->setLinked (i, linkAll);

    // New lanes snap and give hints, and the switches have to say so.
    snapToggle.setToggleState (true, juce::dontSendNotification);
    freeformToggle.setToggleState (false, juce::dontSendNotification);
    tipsToggle.setToggleState (true, juce::dontSendNotification);

    stemLanes.refreshLinkButtons();
    logDone ("Built " + juce::String (stemLanes.getAll().size()) + " stem waveform components");
}

/** Ends what belongs to the stems that were shown so far. */
void SModePage::leaveSession()
{
    stemAnalysis.forgetStems();

    if (lanePlayback.isPlaying())
        lanePlayback.stop();

    if (midiLearnOverlay.isVisible())
        midiLearnOverlay.dismiss();
}

//==============================================================================
juce::Colour SModePage::getStemColour (int stemIndex)
{
    return smode::colours::ofStem (stemIndex);
}

} // namespace kv5
