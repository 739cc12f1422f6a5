#include "pages/smode/SModePage.h"

#include "audio/MidiMappingService.h"
#include "core/AppAccess.h"
#include "pages/smode/SModeColours.h"
#include "pages/smode/SegmentAudio.h"
#include "separation/SModeService.h"

namespace kv5
{

SModePage::SModePage (EventBus& eventBus) : bus (eventBus)
{
    logNote ("=== constructor ===");

    isKeyDown = juce::KeyPress::isKeyCurrentlyDown;
    startFileDrag = [this] (const juce::StringArray& paths) { juce::DragAndDropContainer::performExternalDragDropOfFiles (paths, true, this); };
    showMenu = [this] (juce::PopupMenu menu, juce::Component& target, std::function<void (int)> onChosen)
    {
        menu.showMenuAsync (juce::PopupMenu::Options().withTargetComponent (target),
                            [token = alive.token(), onChosen] (int itemId)
                            {
                                if (token && itemId != 0)
                                    onChosen (itemId);
                            });
    };

    timelinePlayer.onEntry = [this] (const smode::SlotPlay& entry) { playEntry (entry); };
    timelinePlayer.onProgress = [this] (const smode::SlotPlay& entry, double progress) { showProgress (entry, progress); };

    stateBinding = bindToAppState ({ "smodePage", 1,
                                     [this] (juce::ValueTree& tree) { saveLanesTo (tree); },
                                     [this] (const juce::ValueTree& tree) { loadLanesFrom (tree); } });

    setUpHeader();
    setUpTempoControls();
    setUpToolbar();
    setUpSwitches();
    setUpFooter();

    midiLearnOverlay.onNoteAssigned = [this] (int stem, int segment, int note) { assignLearnedNote (stem, segment, note); };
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
    if (auto* segments = model())
    {
        segments->setExtraStateHooks ({}, {});
        segments->onUndoStackChanged = nullptr;
    }
}

void SModePage::visibilityChanged()
{
    showVoiceMode();

    if (isShowing())
        grabKeyboardFocus();
}

//==============================================================================
void SModePage::onStemsReady (SModeService& newService)
{
    logNote ("=== onStemsReady ===");
    leaveSession();
    service = &newService;

    connectModel();
    subscribeToSampler();
    buildStemLanes();
    relayout();
    callAsyncWhileAlive (alive, [this] { relayout(); });

    // A host may have restored lanes while there were no stems.
    for (auto& lane : sequencerLanes)
        if ((int) lane->stemDots.size() != numStems())
            lane->setStemInfo (numStems(), getStemColour);

    if (! pendingLaneStates.isEmpty())
        restoreLanes (std::exchange (pendingLaneStates, {}));

    if (sequencerLanes.empty())
        addSequencerLane();

    // A lock would take this song's tempo for a transposition of the last one's.
    gridLocked = false;
    lockedBpm = 0.0;
    setLook (lockButton, "LOCK", smode::colours::tempoTool);

    runBpmDetectionOnDrumStem();
}

void SModePage::connectModel()
{
    auto& segments = service->model;
    segments.setExtraStateHooks ([this] { return captureUiExtraState(); }, [this] (const juce::var& state) { restoreUiExtraState (state); });

    segments.onUndoStackChanged = [this]
    {
        // This is also how a model tells that it was cleared, by whichever way the user has left.
        if (numStems() == 0)
        {
            leaveSession();
            playheadSeconds = 0.0;

            // Their slots would fill with whatever the next song has at those indices.
            for (auto& lane : sequencerLanes)
                lane->clearAll();
        }

        invalidateRenders();
        updateUndoUi();
    };

    segments.clearUndoHistory();

    if (auto* sampler = midi())
    {
        sampler->setSModeModel (&segments);
        logLine ("Wired SModeSegmentModel to MidiMappingService");
    }
}

void SModePage::buildStemLanes()
{
    auto& segments = service->model;

    while (! stemLanes.empty())
        stemLanes.pop_back();

    removedStems.clear();
    focusedStem = -1;

    for (int i = 0; i < numStems(); ++i)
    {
        auto& lane = *stemLanes.emplace_back (std::make_unique<StemWaveformComponent> (segments, i, getStemColour (i)));
        lane.gridDivision = gridDivision;
        wireStemLane (lane, i);
        addAndMakeVisible (lane);

        if (const auto numFrames = segments.getStem (i)->audio->getNumSamples(); numFrames > 0)
            lane.setViewRange (0.0, numFrames / smode::sampleRateOf (segments));

        lane.computeSpectralColorsAsync();
        lane.refreshSoloAndMute();
        segments.setLinked (i, linkAll);
    }

    // New lanes snap and give hints, and the switches have to say so.
    snapToggle.setToggleState (true, juce::dontSendNotification);
    freeformToggle.setToggleState (false, juce::dontSendNotification);
    tipsToggle.setToggleState (true, juce::dontSendNotification);

    refreshLinkButtons();
    logDone ("Built " + juce::String (stemLanes.size()) + " stem waveform components");
}

/** Ends what belongs to the stems that were shown so far. */
void SModePage::leaveSession()
{
    ++sessionGeneration;
    tempoWorker.cancel();

    if (seqPlaying)
        stopAllSequencerPlayback();

    if (midiLearnOverlay.isVisible())
        midiLearnOverlay.dismiss();
}

//==============================================================================
juce::Colour SModePage::getStemColour (int stemIndex)
{
    constexpr juce::uint32 stemColours[] { 0xffb388ff, 0xffff7043, 0xff42a5f5, 0xff66bb6a };
    return juce::Colour (stemColours[(size_t) stemIndex % std::size (stemColours)]);
}

MidiMappingService* SModePage::midi()
{
    return AppAccess::service<MidiMappingService> ("midi_mapping");
}

SModeSegmentModel* SModePage::model() const
{
    return service != nullptr ? &service->model : nullptr;
}

int SModePage::numStems() const
{
    return service != nullptr ? (int) service->model.stems.size() : 0;
}

StemWaveformComponent* SModePage::stemLane (int stemIndex) const
{
    return juce::isPositiveAndBelow (stemIndex, stemLanes.size()) ? stemLanes[(size_t) stemIndex].get() : nullptr;
}

void SModePage::repaintStemLanes()
{
    for (auto& lane : stemLanes)
        lane->repaint();
}

void SModePage::callWhileAliveAfter (int milliseconds, std::function<void()> function)
{
    juce::Timer::callAfterDelay (milliseconds, [token = alive.token(), function]
                                 {
                                     if (token)
                                         function();
                                 });
}

} // namespace kv5
