#include "core/DataPaths.h"
#include "support/HostedProcessor.h"
#include "support/RecordedLog.h"
#include "support/SModeFixture.h"
#include "support/Signals.h"

namespace kv5
{
namespace
{
juce::String startCells (const SequencerLaneComponent& lane)
{
    juce::StringArray cells;

    for (const auto& slot : lane.slots)
        cells.add (juce::String (slot.startCell));

    return cells.joinIntoString (" ");
}

struct SModePageTests : juce::UnitTest
{
    SModePageTests() : UnitTest ("SModePage", "pages") {}

    void runTest() override
    {
        testLayout();
        testLinking();
        testUndo();
        testHostState();
        testTempoTools();
        testGridLock();
        testTempoDetection();
    }

    void testLayout()
    {
        beginTest ("before the stems every control is harmless");
        SModeFixture f;

        for (auto* button : findWidgets<juce::Button> (*f.page))
            if (button->getButtonText() != "POLY 1SH")
                button->onClick();

        expect (f.lanes().empty() && ! f.midi.isSModeTransportRunning());

        beginTest ("shares the height among the lanes in view");
        f.loadSong();
        f.click ("+ SEQ");

        for (int i = 0; i < 4; ++i)
            expect (f.stemLane (i).getBounds() == juce::Rectangle (8, 58 + 61 * i, 1184, 57));

        expect (f.lanes()[0]->getBounds() == juce::Rectangle (8, 330, 1184, 111) && f.lanes()[1]->getY() == 444);

        f.stemLane (3).onFocusToggled (3);
        expect (f.stemLane (3).isVisible() && f.stemLane (3).getHeight() == 241 && ! f.stemLane (0).isVisible());

        beginTest ("removing the focused stem ends the focus, and undo brings its lane back unmuted");
        const auto muteColour = [&] { return findButton (f.stemLane (3), "M").findColour (juce::TextButton::textColourOffId); };
        f.stemLane (3).onRemoveRequested (3);
        expect (! f.stemLane (3).isVisible() && f.model.getStem (3)->muted && f.stemLane (0).isVisible() && f.stemLane (0).getHeight() == 77);
        expect (muteColour() == juce::Colours::red);
        f.click ("Undo");
        expect (f.stemLane (3).isVisible() && f.stemLane (0).getHeight() == 57 && muteColour() == juce::Colours::grey);
        f.click ("Redo");
        expect (! f.stemLane (3).isVisible());

        beginTest ("a removed stem is in view only while it has the focus");
        for (const auto isFocused : { true, false })
        {
            f.stemLane (3).onFocusToggled (3);
            expect (f.stemLane (3).isVisible() == isFocused && f.stemLane (0).isVisible() != isFocused);
        }

        beginTest ("the sequencer lanes wait for their song to come back");
        f.arrange (1, { f.slot (0, 0, 1) });
        f.loadSong();
        expect (f.lanes()[1]->slots == std::vector { f.slot (0, 0, 1) });

        beginTest ("another song has all stems and empty sequencer lanes, and the switches tell what its lanes do");
        f.song = f.song.getSiblingFile ("other.wav");
        f.click ("Free");
        expect (f.stemLane (1).freeformEnabled && ! f.stemLane (1).snapEnabled);
        f.loadSong();
        expect (f.lanes().size() == 2 && findWidgets<StemWaveformComponent> (*f.page).size() == 4);
        f.stemLane (0).onFocusToggled (0);
        f.stemLane (0).onFocusToggled (0);
        expect (f.stemLane (3).isVisible() && f.lanes()[1]->slots.empty());
        expect (f.stemLane (1).snapEnabled && f.button ("Snap").getToggleState() && ! f.button ("Free").getToggleState());
    }

    void testLinking()
    {
        beginTest ("view, grid and segments follow only among linked stems");
        SModeFixture f;
        f.loadSong();
        f.stemLane (0).gridOffsetSeconds = 0.1;
        f.stemLane (0).onViewRangeChanged (0.5, 1.0);
        expect (f.stemLane (3).viewStartSeconds == 0.5 && f.stemLane (3).gridOffsetSeconds == 0.1);

        f.stemLane (1).onLinkToggled (1);
        f.stemLane (2).onLinkToggled (2);
        expect (! f.button ("LINK ALL").getToggleState() && f.model.getLinkedStems() == std::vector { 1, 2 });

        for (const auto stem : { 0, 1 })
        {
            f.model.assignMidiNote (stem, f.model.addSegment (stem, 10, 20), 60 + stem);
            f.stemLane (stem).onSegmentsChanged();
            f.stemLane (stem).onGridOffsetChanged (stem, 0.3);
        }

        expect (f.notes (0) == "60" && f.notes (2) == "61" && f.notes (3).isEmpty());
        expect (f.stemLane (2).gridOffsetSeconds == 0.3 && f.stemLane (3).gridOffsetSeconds == 0.1);

        beginTest ("a deleted segment takes its slots along, and the later ones keep their sound");
        f.click ("Auto: Beat");
        const auto slotOf = [&] (int stem, int segment, int cell) { auto slot = f.slot (stem, cell, 1); slot.segmentIndex = segment; return slot; };
        f.arrange (0, { slotOf (1, 0, 0), slotOf (1, 1, 1), slotOf (2, 1, 2), slotOf (2, 3, 3), slotOf (3, 3, 4) });

        const auto menu = f.stemLane (1).createSegmentMenu (1);

        for (juce::PopupMenu::MenuItemIterator items (menu); items.next();)
            if (items.getItem().text == "Delete Segment")
                items.getItem().action();

        expect (f.lanes()[0]->slots == std::vector { slotOf (1, 0, 0), slotOf (2, 2, 3), slotOf (3, 3, 4) });
    }

    void testUndo()
    {
        beginTest ("undo brings back segments, slots and switches; redo takes them away again");
        SModeFixture f;
        juce::String announced;
        f.bus.subscribe ("smode.undo.applied", [&] (const juce::var& label) { announced = label.toString(); });
        f.loadSong();
        expect (! f.button ("Undo").isEnabled());
        f.click ("Auto: Beat");
        f.lanes()[0]->shuffle();

        f.click ("Clear All");
        f.click ("↻ Loop");
        f.click ("LINK ALL");
        f.click ("+ SEQ");
        f.page->setGridDivision (8);
        f.page->setGridDivision (8);

        for (int i = 0; i < 5; ++i)
            f.click ("Undo");

        expect (announced == "Clear all segments" && hasVisibleLabel (*f.page, "Undid: Clear all segments"));
        expect (f.segments (2).size() == 4 && f.lanes().size() == 1 && f.stemLane (0).gridDivision == 4);
        expectEquals (startCells (*f.lanes()[0]), juce::String ("0 4 8 12"));
        expect (! f.button ("↻ Loop").getToggleState() && ! f.midi.smodeLoopEnabled);
        expect (f.button ("LINK ALL").getToggleState() && f.model.isLinked (0));

        for (int i = 0; i < 4; ++i)
            f.click ("Redo");

        expect (f.press ('y', juce::ModifierKeys::commandModifier));
        expect (pumpMessagesUntil ([&] { return ! f.button ("Redo").isEnabled(); }));
        expect (f.segments (2).empty() && f.lanes().size() == 2 && f.stemLane (0).gridDivision == 8);
        expect (f.midi.smodeLoopEnabled && ! f.button ("LINK ALL").getToggleState());
        expect (f.button ("Undo").getTooltip().startsWith ("Undo: Grid division ("));
    }

    void testHostState()
    {
        beginTest ("lanes that a host restores before the stems wait for them, and are saved meanwhile");
        HostedProcessor processor;
        AppState state (processor);
        const juce::ScopedValueSetter<AppState*> hosted (ServiceLocator::appState_, &state);
        juce::MemoryBlock saved;

        {
            SModeFixture f;
            f.loadSong();
            f.click ("+ SEQ");
            f.arrange (1, { f.slot (0, 3, 2), f.slot (1, 8, 1) });
            state.serialize (saved);
        }

        SModeFixture f;
        state.deserialize (saved.getData(), (int) saved.getSize());
        state.serialize (saved);
        expectEquals ((int) state.getOrCreateChild ("smodePage")["laneCount"], 2);
        f.loadSong();
        expect (f.lanes().size() == 2 && startCells (*f.lanes()[1]) == "3 8");

        auto tree = state.getOrCreateChild ("smodePage");

        for (int i = 0; i < 4; ++i)
            tree.appendChild ({ "lane", { { "state", "no JSON" } } }, nullptr);

        state.restoreAllBindings();
        expect (f.lanes().size() == 4 && startCells (*f.lanes()[1]) == "3 8");

        beginTest ("lanes that were saved without their song stay empty under another one");
        f.service.reset();
        state.serialize (saved);

        for (const auto& [name, cells] : { std::pair { "song.wav", "3 8" }, { "other.wav", "" } })
        {
            SModeFixture later;
            state.deserialize (saved.getData(), (int) saved.getSize());
            later.song = later.song.getSiblingFile (name);
            later.loadSong();
            expectEquals (startCells (*later.lanes().at (1)), juce::String (cells));
        }
    }

    void testTempoTools()
    {
        beginTest ("the tempo tools keep within 30 to 300");
        SModeFixture f;
        f.loadSong();

        const struct
        {
            const char *typed, *tool;
            double expected;
        } cases[] { { "25", nullptr, 120.0 }, { "128.5", nullptr, 128.5 }, { "301", nullptr, 128.5 }, { "126.5", "R", 127.0 },
                    { "50", "Half", 50.0 }, { "61", "Half", 30.5 }, { "160", "Dbl", 160.0 }, { "150", "Dbl", 300.0 } };

        for (const auto& each : cases)
        {
            f.bpmField().setText (each.typed, false);
            f.bpmField().onReturnKey();

            const auto numPoints = f.model.undoStack.size();
            f.bpmField().onFocusLost();
            expect (f.model.undoStack.size() == numPoints);

            if (each.tool != nullptr)
                f.click (each.tool);

            expect (f.model.bpm == each.expected && f.stemLane (3).tempoBpm == each.expected, each.typed);
        }

        beginTest ("the last eight taps of a series give the tempo");
        for (const auto pauseMs : { 0, 1900, 500, 500, 500, 500, 500, 500, 500, 2500 })
        {
            f.clockMs += pauseMs;
            f.click ("TAP");
        }

        expectEquals (f.bpmField().getText(), juce::String ("120.00"));

        beginTest ("follows the host while asked to, where its tempo is sane");
        f.bus.subscribe ("host.tempo.request", [&] (const juce::var&) { f.bus.publish ("host.tempo", 93.0); });
        f.click ("DAW");

        for (const auto tempo : { 0.0, 1.0e12, std::nan ("") })
            f.bus.publish ("host.tempo", tempo);

        f.click ("DAW");
        f.bus.publish ("host.tempo", 140.0);
        expectEquals (f.model.bpm, 93.0);
    }

    void testGridLock()
    {
        beginTest ("under the lock a tempo transposes, also after undo, but not in the next song");
        SModeFixture f;
        f.loadSong();
        f.click ("Auto: Beat");
        f.click ("LOCK");

        for (const auto& [tempo, semitones] : { std::pair { 125.0, 1 }, { 116.6, 0 }, { 113.3, -1 }, { 240.0, 12 }, { 0.0, 12 } })
        {
            f.page->applyBpm (tempo);
            expectEquals (f.segments (3).back().effects.semitones, semitones);
        }

        f.click ("Undo");
        f.click ("Undo");
        expect (f.segments (0)[0].effects.semitones == -1 && f.bpmField().getText() == "113.30");
        expect (f.model.bpm == 120.0 && f.stemLane (0).tempoBpm == 120.0);

        beginTest ("a tempo that was set under the lock outlives it, also when a later edit is undone");
        f.click ("LOCKED");
        f.click ("+ SEQ");
        f.click ("Undo");
        expect (f.bpmField().getText() == "113.30" && f.model.bpm == 120.0);

        beginTest ("and the grid takes it only when it is entered again");
        f.bpmField().onFocusLost();
        expectEquals (f.model.bpm, 120.0);
        f.bpmField().setText ("113.30", false);
        f.bpmField().onReturnKey();
        expectEquals (f.model.bpm, 113.3);

        f.loadSong (f.beat, 90.0);
        expect (f.stemLane (0).tempoBpm == 90.0 && f.button ("LOCK").isVisible());
    }

    void testTempoDetection()
    {
        beginTest ("takes the tempo from the drums");
        RecordedLog log;
        SModeFixture f;
        const auto beats = signals::beats128();
        const auto lateFrames = 41344; // two beats
        const auto detectInBeats = [&]
        {
            f.model.bpm = 0.0;
            f.setAudio (2, beats.getNumSamples(), [&] (int frame) { return frame < lateFrames ? 0.0f : beats.getSample (0, frame - lateFrames); });
            f.page->onStemsReady (f.service);
        };

        f.loadSong();
        detectInBeats();
        expect (f.bpmField().getText() == "..." && ! f.button ("Undo").isEnabled());
        f.click ("+ SEQ");
        expect (pumpMessagesUntil ([&] { return f.model.bpm > 0.0; }, 120000));
        f.click ("Undo");
        expect (f.lanes().size() == 1 && ! f.button ("Undo").isEnabled(), "the tempo is no undo point, and no undo takes it away");
        expectEquals (f.stemLane (0).tempoBpm, 128.0);

        beginTest ("it cuts on the beats, from the first to the last, and what comes before them too");
        f.click ("Auto: Beat");
        const auto& cuts = f.segments (2);
        expect (cuts.size() == 44 && cuts[0].startSample == 0);

        for (const auto beat : { 0, 42 })
            expectWithinAbsoluteError ((double) cuts.at ((size_t) beat + 1).startSample / signals::sampleRate, 0.1 + 0.46875 * beat, 0.003);

        f.page->gridQuickAssignStem (2, 1.0);
        expectEquals ((int) cuts.size(), 44);

        beginTest ("a tempo that is set instead begins its bars on the first hit too, and a tapped one keeps time with the drums");
        f.page->applyBpm (256.0);
        expectWithinAbsoluteError (f.stemLane (2).gridOffsetSeconds, 0.1, 0.003);

        for (int i = 0; i < 8; ++i, f.clockMs += 472.0)
            f.click ("TAP");

        expect (pumpMessagesUntil ([&] { return f.model.bpm == 128.0; }, 10000));
        expectWithinAbsoluteError (f.stemLane (2).gridOffsetSeconds, 1.0375, 0.003);
        f.click ("Undo");
        expect (f.model.bpm < 128.0, "a fit is no undo point");

        beginTest ("a tempo that was typed meanwhile comes back by undo, and a grid that was moved stays");
        detectInBeats();
        f.stemLane (0).gridOffsetSeconds = 0.3;
        f.bpmField().setText ("90", false);
        f.bpmField().onReturnKey();
        expect (pumpMessagesUntil ([&] { return f.model.bpm != 90.0; }, 120000));
        expect (f.stemLane (0).gridOffsetSeconds == 0.3 && f.stemLane (1).gridOffsetSeconds > 1.0);
        f.click ("Undo");
        expectEquals (f.model.bpm, 90.0);
        f.click ("Undo");
        expectWithinAbsoluteError (f.model.bpm, 128.0, 1.0);

        beginTest ("a tempo found after the user has left is not the next song's");
        detectInBeats();
        f.loadSong (100, 0.0);
        expect (pumpMessagesUntil ([&] { return f.model.bpm > 0.0; }, 120000));
        expect (f.model.bpm == 120.0 && log.count ("[SModePage] BPM detected") == 3);

        f.loadSong (0, 0.0);
        expectEquals (f.bpmField().getText(), juce::String ("N/A"));
        DataPaths::getUserDataDirectory().getChildFile ("tempo_cache").deleteRecursively();
    }
};

SModePageTests sModePageTests;
} // namespace
} // namespace kv5
