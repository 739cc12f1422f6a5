#include "pages/smode/SModePage.h"

#include "audio/MicroFade.h"
#include "audio/MidiMappingService.h"
#include "core/Text.h"
#include "pages/smode/SModeColours.h"
#include "ui/NumberFilter.h"

namespace kv5
{
namespace
{
    namespace colours = smode::colours;

    constexpr int gridDivisions[] { 1, 2, 4, 8, 16 };

    struct VoiceMode
    {
        const char* name;
        bool mono, gate;
    };

    constexpr VoiceMode voiceModes[] { { "POLY 1SH", false, false }, { "POLY GATE", false, true }, { "MONO 1SH", true, false }, { "MONO GATE", true, true } };

    /** Asked of the sampler, whose switches the sample browser works too. */
    size_t findVoiceMode (const MidiMappingService* sampler)
    {
        for (size_t i = 0; sampler != nullptr && i < std::size (voiceModes); ++i)
            if (voiceModes[i].mono == sampler->mono && voiceModes[i].gate == sampler->sampleGate)
                return i;

        return 0;
    }
} // namespace

void SModePage::addButton (juce::Button& button, const juce::String& tooltip, std::function<void()> onClick)
{
    button.setTooltip (tooltip);
    button.onClick = std::move (onClick);
    addAndMakeVisible (button);
}

void SModePage::addButton (juce::TextButton& button, juce::uint32 colour, const juce::String& tooltip, std::function<void()> onClick)
{
    button.setColour (juce::TextButton::buttonColourId, juce::Colour (colour));
    addButton (button, tooltip, std::move (onClick));
}

void SModePage::setLook (juce::TextButton& button, const juce::String& text, juce::uint32 colour)
{
    button.setButtonText (text);
    button.setColour (juce::TextButton::buttonColourId, juce::Colour (colour));
}

//==============================================================================
void SModePage::setUpHeader()
{
    titleLabel.setFont ({ 18.0f, juce::Font::bold });
    titleLabel.setColour (juce::Label::textColourId, juce::Colours::white);
    addAndMakeVisible (titleLabel);

    playButton.setButtonText (utf8 ("▶"));
    playButton.setLookAndFeel (&symbolLookAndFeel);
    addButton (playButton, colours::go, "Play / Stop transport (Spacebar)", [this] { toggleTransport(); });

    loopToggle.setButtonText (utf8 ("↻ Loop"));
    loopToggle.setColour (juce::ToggleButton::tickColourId, juce::Colours::cyan);
    addButton (loopToggle, "Loop: transport wraps at end, segments repeat when triggered", [this] { loopToggled(); });

    addButton (undoButton, colours::plain, withShortcut ("Undo last action", 'Z'), [this] { stepThroughHistory (true); });
    addButton (redoButton, colours::plain, withShortcut ("Redo last undone action", 'Y'), [this] { stepThroughHistory (false); });

    dawSyncToggle.setColour (juce::ToggleButton::tickColourId, juce::Colours::orange);
    addButton (dawSyncToggle, "Sync tempo to DAW host BPM (VST3 only)", [this]
               {
                   logLine ("DAW tempo sync: " + onOrOff (dawSyncToggle.getToggleState()));
                   followHostTempo (dawSyncToggle.getToggleState());
               });

    for (const auto division : gridDivisions)
        gridMenu.addItem ("1/" + juce::String (division), division);

    gridMenu.setColour (juce::ComboBox::backgroundColourId, juce::Colour (colours::tempoTool));
    gridMenu.setColour (juce::ComboBox::outlineColourId, juce::Colour (0xff30363d));
    gridMenu.setTooltip (utf8 ("Grid subdivision — controls grid line density and snap"));
    gridMenu.onChange = [this]
    {
        if (gridMenu.getSelectedId() > 0)
            setGridDivision (gridMenu.getSelectedId());
    };
    showGridDivision();
    addAndMakeVisible (gridMenu);

    addButton (homeButton, colours::plain, "Go back to the main page", [this] { goBack(); });
}

void SModePage::setUpTempoControls()
{
    bpmLabel.setFont ({ 13.0f, juce::Font::bold });
    bpmLabel.setColour (juce::Label::textColourId, juce::Colours::cyan);
    addAndMakeVisible (bpmLabel);

    bpmEditor.setColour (juce::TextEditor::backgroundColourId, juce::Colour (colours::tempoTool));
    bpmEditor.setColour (juce::TextEditor::textColourId, juce::Colours::white);
    bpmEditor.setColour (juce::TextEditor::outlineColourId, juce::Colours::cyan);
    bpmEditor.setInputFilter (new NumberFilter (7), true);
    bpmEditor.setJustification (juce::Justification::centred);
    bpmEditor.setText ("...", false);
    bpmEditor.setTooltip ("Type BPM value and press Enter");
    bpmEditor.onReturnKey = [this] { applyTypedBpm(); }; // also what the field shows, which the grid may lack after a lock
    bpmEditor.onFocusLost = [this]
    {
        if (! isBpmUntouched())
            applyTypedBpm();
    };
    addAndMakeVisible (bpmEditor);

    const auto applyUnlessTooSlow = [this] (double newBpm)
    {
        if (newBpm >= smode::slowestBpm)
            applyBpm (newBpm);
    };

    addButton (roundBpmButton, 0xff30363d, "Round BPM to nearest whole number", [this, applyUnlessTooSlow] { applyUnlessTooSlow (std::round (tempo.bpm)); });
    addButton (halfBpmButton, colours::tempoTool, "Halve the tempo (wider grid)", [this, applyUnlessTooSlow] { applyUnlessTooSlow (tempo.bpm * 0.5); });
    addButton (doubleBpmButton, colours::tempoTool, "Double the tempo (tighter grid)", [this]
               {
                   if (tempo.bpm > 0.0 && tempo.bpm * 2.0 <= smode::fastestBpm)
                       applyBpm (tempo.bpm * 2.0);
               });
    addButton (lockButton, colours::tempoTool, "Lock grid: BPM changes transpose pitch instead of re-segmenting", [this] { toggleGridLock(); });
    addButton (tapButton, colours::tempoTool, "Tap repeatedly to set tempo by rhythm", [this] { tapTempo(); });
}

void SModePage::setUpToolbar()
{
    addButton (addLaneButton, 0xff3d3d6a, "Add a new sequencer lane", [this]
               {
                   pushUndo ("Add lane");
                   addSequencerLane();
               });
    addButton (playAllButton, colours::go, "Play/Stop all sequencer lanes simultaneously", [this] { lanePlayback.togglePlayAll(); });

    autoSegmentButton.onMenuRequested = [this] { showAutoSegmentMenu(); };
    addButton (autoSegmentButton, colours::plain, "Left-click: auto-segment  |  Right-click to switch mode: Beat / Bar / 2-Bar / Transient",
               [this] { autoSegment(); });

    quickAssignButton.setColour (juce::TextButton::textColourOffId, juce::Colour (0xff00e5cc));
    quickAssignButton.setWantsKeyboardFocus (false); // it is disabled while it works, which can leave the keyboard with nobody
    addButton (quickAssignButton, 0xff1a3d4a, "Auto-assign MIDI notes (C1+) to all segments", [this] { showQuickAssignMenu(); });

    showVoiceMode();
    addButton (midiModeButton, colours::plain, "Toggle monophonic (one voice) / polyphonic (multiple voices)", [this] { cycleVoiceMode(); });

    linkAllButton.setClickingTogglesState (true);
    linkAllButton.setToggleState (linkAll, juce::dontSendNotification);
    addButton (linkAllButton, colours::go, "Link all stems: zoom, scroll, and segment together", [this] { linkAllToggled(); });

    clearAllButton.setColour (juce::TextButton::buttonOnColourId, juce::Colour (0xffdd3333));
    addButton (clearAllButton, 0xffaa1f1f, "Remove all segments from all stems", [this] { clearAllSegments(); });
}

void SModePage::setUpSwitches()
{
    const auto excluding = [this] (juce::ToggleButton& clicked, juce::ToggleButton& other)
    {
        return [this, &clicked, &other]
        {
            if (clicked.getToggleState())
                other.setToggleState (false, juce::dontSendNotification);

            updateSnapState();
        };
    };

    snapToggle.setToggleState (true, juce::dontSendNotification);
    addButton (snapToggle, "Snap segment edges to grid lines", excluding (snapToggle, freeformToggle));
    addButton (freeformToggle, "Draw segments freely without snapping", excluding (freeformToggle, snapToggle));

    fadeToggle.setToggleState (microFadeEnabledFlag(), juce::dontSendNotification);
    addButton (fadeToggle, "Anti-click micro-fade on sample start/end (playback and export)", [this] { fadeToggled(); });

    tipsToggle.setToggleState (true, juce::dontSendNotification);
    tipsToggle.setColour (juce::ToggleButton::textColourId, juce::Colours::grey);
    tipsToggle.setColour (juce::ToggleButton::tickColourId, juce::Colours::cyan);
    addButton (tipsToggle, "Show/hide hover tooltips on waveforms", [this] { tipsToggled(); });
}

void SModePage::setUpFooter()
{
    addButton (smartFillButton, 0xff2d5a3d, "Analyze segment audio and auto-fill 3 lanes (Drums / Bass / Melodic)", [this]
               {
                   pushUndo ("Smart fill");
                   smartFill();
               });

    addAndMakeVisible (sequencerLanes.arrangementDragArea);

    undoStatusLabel.setFont (11.0f);
    undoStatusLabel.setColour (juce::Label::textColourId, juce::Colour (0xff00d4b8));
    undoStatusLabel.setJustificationType (juce::Justification::centredLeft);
    undoStatusLabel.setInterceptsMouseClicks (false, false);
    addChildComponent (undoStatusLabel);
}

//==============================================================================
void SModePage::goBack()
{
    logLine ("Back button clicked, onBack=" + yesOrNo (onBack != nullptr));

    if (lanePlayback.isPlaying())
        lanePlayback.stop();

    if (onBack != nullptr)
        onBack();
}

void SModePage::loopToggled()
{
    const auto isOn = loopToggle.getToggleState();

    // The undo point reads the switch, which has flipped already.
    loopToggle.setToggleState (! isOn, juce::dontSendNotification);
    pushUndo ("Loop toggle");
    showLoop (isOn);

    logLine ("Loop toggled: " + onOrOff (isOn));
    editAllEffects ([isOn] (SegmentEffects& effects) { effects.loop = isOn; });
}

void SModePage::showLoop (bool isOn)
{
    loopToggle.setToggleState (isOn, juce::dontSendNotification);

    auto* sampler = smode::findSampler();
    const auto wasOn = sampler != nullptr && sampler->smodeLoopEnabled.exchange (isOn);

    if (wasOn && ! isOn)
    {
        sampler->stopLoopingNotes();
        segmentPlayer.stopRepeating();
    }
}

void SModePage::fadeToggled()
{
    microFadeEnabledFlag() = fadeToggle.getToggleState();
    logLine ("Micro-fade " + onOrOff (fadeToggle.getToggleState()));

    // The fades are part of what the lanes have rendered.
    sequencerLanes.invalidateRenders();
    lanePlayback.restartPlayback();
}

void SModePage::tipsToggled()
{
    for (auto& lane : stemLanes.getAll())
        lane->tooltipsEnabled = tipsToggle.getToggleState();

    stemLanes.repaint();
    logLine ("Tooltips " + onOrOff (tipsToggle.getToggleState()));
}

void SModePage::updateSnapState()
{
    for (auto& lane : stemLanes.getAll())
    {
        lane->snapEnabled = snapToggle.getToggleState();
        lane->freeformEnabled = freeformToggle.getToggleState();
    }
}

void SModePage::cycleVoiceMode()
{
    if (auto* sampler = smode::findSampler())
    {
        const auto& mode = voiceModes[(findVoiceMode (sampler) + 1) % std::size (voiceModes)];
        sampler->mono = mode.mono;
        sampler->sampleGate = mode.gate;
        logLine ("MIDI mode: " + juce::String (mode.name));
    }

    showVoiceMode();
}

void SModePage::showVoiceMode()
{
    midiModeButton.setButtonText (voiceModes[findVoiceMode (smode::findSampler())].name);
}

void SModePage::linkAllToggled()
{
    pushUndo ("Link all stems");
    linkAll = linkAllButton.getToggleState();
    showLinkAll (colours::plain);

    for (int i = 0; i < numStems(); ++i)
        model->setLinked (i, linkAll);

    stemLanes.refreshLinkButtons();
    logLine ("Link All: " + onOrOff (linkAll));
}

void SModePage::showLinkAll (juce::uint32 colourWhenOff)
{
    linkAllButton.setToggleState (linkAll, juce::dontSendNotification);
    linkAllButton.setColour (juce::TextButton::buttonColourId, juce::Colour (linkAll ? colours::go : colourWhenOff));
}

void SModePage::setGridDivision (int division)
{
    const auto isOffered = std::count (std::begin (gridDivisions), std::end (gridDivisions), division) > 0;
    const auto newDivision = isOffered ? division : 4;

    if (newDivision == gridDivision)
        return;

    pushUndo ("Grid division");
    gridDivision = newDivision;
    showGridDivision();
    logLine ("Grid division set to 1/" + juce::String (gridDivision));
}

void SModePage::showGridDivision()
{
    gridMenu.setSelectedId (gridDivision, juce::dontSendNotification);

    for (auto& lane : stemLanes.getAll())
        lane->gridDivision = gridDivision;

    stemLanes.repaint();
}

} // namespace kv5
