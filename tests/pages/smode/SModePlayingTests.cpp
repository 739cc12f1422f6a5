#include "support/RecordedLog.h"
#include "support/SModeFixture.h"

namespace kv5
{
namespace
{
constexpr auto& levels = SModeFixture::levels;
constexpr auto allLevels = levels[0] + levels[1] + levels[2] + levels[3];

struct SModePlayingTests : juce::UnitTest
{
    SModePlayingTests() : UnitTest ("SModePlaying", "pages") {}

    void runTest() override
    {
        testKeys();
        testClicks();
        testTransport();
        testOneLane();
        testAllLanes();
    }

    /** Until that much has been played in all and the lane's marker has followed. */
    void advanceTo (SModeFixture& f, double playedMs, int position = 0)
    {
        const auto& marker = f.lanes().at ((size_t) position)->playheadPosition;
        f.listen ((int) std::ceil ((playedMs - f.midi.getPlayedMs()) * 44.1));
        expect (pumpMessagesUntil ([&marker, before = marker] { return marker != before; }));
    }

    void testKeys()
    {
        beginTest ("a key sounds in the next block, once however long it is held, and under the gate until it is up");
        SModeFixture f;
        f.loadSong();
        f.model.assignMidiNote (3, f.model.addSegment (3, 0, f.beat), 48);
        f.click ("POLY 1SH");

        expect (! f.press ('q', juce::ModifierKeys::commandModifier) && ! f.press ('a'));
        f.keysDown = { 'Z' };
        expect (f.press ('z') && f.press ('Z', juce::ModifierKeys::shiftModifier) && ! f.page->keyStateChanged (true, nullptr));
        expectWithinAbsoluteError (f.listen(), 0.8f * levels[3], 1.0e-6f);
        expect (deliverPostedMessages() && f.stemLane (3).getAnimations().count (0) == 1);

        f.keysDown.clear();
        f.page->keyStateChanged (false, nullptr); // a repeat, as X11 reports it
        expect (f.listen() > 0.0f && f.press ('z'));
        expectWithinAbsoluteError (f.listen(), 0.8f * levels[3], 1.0e-6f);

        expect (f.page->keyStateChanged (false, nullptr));
        expect (pumpMessagesUntil ([&] { return f.stemLane (3).getAnimations().empty(); }) && f.listen() == 0.0f);

        beginTest ("a key that is let go in another window ends its note");
        f.keysDown = { 'Z' };
        expect (f.press ('z') && f.listen() > 0.0f);
        f.page->focusOfChildComponentChanged (juce::Component::focusChangedDirectly);
        expectEquals (f.listen(), 0.0f);

        beginTest ("the voice mode goes round");
        f.click ("POLY GATE");
        expect (f.midi.mono && ! f.midi.sampleGate);
        f.click ("MONO 1SH");
        f.click ("MONO GATE");
        expect (! f.midi.mono && ! f.midi.sampleGate);

        beginTest ("under Loop a segment that was cut later repeats too, until the switch is off");
        f.click ("↻ Loop");
        f.model.assignMidiNote (2, f.model.addSegment (2, 0, 256), 50);
        f.midi.handleNoteOn (1, 50, 1.0f);
        expect (f.listen (256) < 0.1f * levels[2] && f.listen (128) == levels[2], "each round fades");
        f.click ("↻ Loop");
        expectEquals (f.listen(), 0.0f);

        beginTest ("the button shows a mode that was chosen on another page, and goes on from there");
        f.midi.mono = true;
        f.page->setVisible (true);
        f.click ("MONO 1SH");
        expect (f.midi.mono && f.midi.sampleGate);
    }

    void testClicks()
    {
        beginTest ("a click plays the segment of all linked stems that aren't muted, or its note");
        SModeFixture f;
        f.loadSong();
        f.click ("Auto: Beat");
        f.model.setMute (0, true);
        f.page->startTransport (0.0);
        f.stemLane (1).onSegmentClicked (1, 2);
        expectEquals (f.listen(), allLevels - levels[0]);

        f.model.assignMidiNote (1, 0, 40);
        f.model.assignMidiNote (2, 3, 40);
        f.stemLane (1).onSegmentClicked (1, 0);
        expectEquals (f.listen(), levels[1] + levels[2]);

        beginTest ("what loops goes on until it is stopped, and its sweep with it");
        f.stemLane (3).onSegmentLoopToggled (3, 1);
        expect (f.listen (f.beat) < 0.1f * levels[3] && f.listen (500) == levels[3], "each round fades");
        f.stemLane (3).onSegmentLoopToggled (3, 1);
        expectEquals (f.listen(), 0.0f);

        f.click ("LINK ALL");
        f.click ("↻ Loop");
        f.stemLane (2).onSegmentClicked (2, 1);
        expect (f.listen (f.beat + 500) == levels[2] && f.stemLane (2).getAnimations().at (1).looping);
        f.click ("↻ Loop");
        expect (f.listen() == 0.0f && f.stemLane (2).getAnimations().count (1) == 0);

        beginTest ("a slot's preview fades in, because a segment may begin in the middle of a sound");
        f.lanes()[0]->onPreviewSegment (2, 1);
        expect (f.listen (1) < 0.5f * levels[2] && f.listen() == levels[2]);
    }

    void testTransport()
    {
        beginTest ("the transport plays from where the ruler was clicked, and from the start once it has run out");
        SModeFixture f;
        f.loadSong();
        f.page->mouseDown (mouseEventAt (*f.page, { (40 + 1192) / 2, 48 }));
        expect (f.press (juce::KeyPress::spaceKey));
        expectEquals (f.listen (f.beat), allLevels);
        f.page->timerCallback();
        expectEquals (f.stemLane (2).playheadSeconds, 1.5);

        f.page->mouseDrag (mouseEventAt (*f.page, { 1190, 48 }));
        f.listen (f.beat);
        expect (pumpMessagesUntil ([&] { return ! f.page->isTimerRunning(); }));
        f.click ("▶");
        expect (f.midi.getSModeTransportPositionSeconds() == 0.0 && f.listen() == allLevels);
        f.click ("■");
        expectEquals (f.listen(), 0.0f);
    }

    void testOneLane()
    {
        beginTest ("a lane loops its slots and gaps, whatever keeps the window busy, and shows where it is");
        RecordedLog log;
        SModeFixture f;
        f.loadSong();
        f.page->autoSegmentByDivision (4.0);
        f.arrange (0, { f.slot (1, 4, 2), f.slot (0, 0, 1) });
        f.page->playSequencerLane (0);

        for (const auto& [numFrames, level] : { std::pair { f.beat - 100, levels[0] }, { 200, 0.0f }, { 3 * f.beat - 200, 0.0f }, { 200, levels[1] },
                                                { 2 * f.beat - 200, levels[1] }, { 200, levels[0] } })
            expectEquals (f.listen (numFrames), level);

        advanceTo (f, 8250.0);
        expectWithinAbsoluteError (f.lanes()[0]->playheadPosition, 4.5f / 16.0f, 0.001f);
        expectEquals (f.listen(), levels[1]);

        beginTest ("after a sound that took its place it goes on with the next slot");
        f.midi.stopAllVoices();
        expectEquals (f.listen(), 0.0f);
        advanceTo (f, 9010.0);
        expect (f.listen() == levels[0] && log.count ("playBufferDirect: samples=132300 looping=YES") == 2);

        beginTest ("it starts again when it changes, and goes on when another lane does or goes");
        f.click ("+ SEQ");
        f.click ("+ SEQ");
        f.page->playSequencerLane (1);
        f.arrange (1, { f.slot (2, 0, 1), f.slot (3, 1, 1) });
        expectEquals (f.listen(), levels[2]);

        f.arrange (2, { f.slot (0, 0, 1) });
        findButton (*f.lanes()[0], "X").onClick();
        advanceTo (f, 9600.0);
        expect (f.listen() == levels[3] && log.count ("Playing seq lane") == 2);

        findButton (*f.lanes()[0], "X").onClick();
        expect (f.listen() == 0.0f && log.count ("Stopped all sequencer playback") == 1);

        beginTest ("it plays no slots beyond its bars, and none after CLR");
        f.arrange (0, { f.slot (1, 8, 1) });
        f.page->playSequencerLane (0);
        advanceTo (f, f.midi.getPlayedMs() + 4100.0);
        expectEquals (f.listen(), levels[1]);
        findWidgets<juce::ComboBox> (*f.lanes()[0])[1]->setText ("2 bars", juce::sendNotificationSync);
        expect (f.listen() == 0.0f && f.lanes()[0]->playheadPosition < 0.0f);

        f.arrange (0, { f.slot (0, 0, 1) });
        findButton (*f.lanes()[0], "CLR").onClick();
        expectEquals (f.listen(), 0.0f);
        f.click ("Undo");

        beginTest ("it follows the cuts of its slots, and goes on when others change");
        f.arrange (0, { f.slot (0, 0, 4) });
        f.page->playSequencerLane (0);
        const auto numStarts = log.count ("Playing seq lane");
        f.model.addSegment (0, f.beat, 2 * f.beat);
        f.stemLane (0).onSegmentsChanged();
        expectEquals (log.count ("Playing seq lane"), numStarts);

        f.click ("Clear All");
        expectEquals (f.listen(), 0.0f);
        f.page->autoSegmentByDivision (1.0);
        expect (f.listen() == levels[0] && f.listen (f.beat) == 0.0f);

        beginTest ("it ends with the session, whichever way that is left");
        for (const auto byHomeButton : { true, false })
        {
            f.page->playSequencerLane (0);
            expectEquals (f.listen(), levels[0]);
            byHomeButton ? f.click ("HOME") : f.service.reset();
            expect (f.listen() == 0.0f && f.lanes()[0]->playheadPosition < 0.0f);
        }
    }

    void testAllLanes()
    {
        beginTest ("Smart Fill makes a lane for each stem, and they loop together unless muted");
        SModeFixture f;
        f.loadSong();
        f.page->autoSegmentByDivision (4.0);
        f.page->removeSequencerLane (0);
        f.click ("Smart Fill");
        expect (f.page->addSequencerLane() == nullptr);

        f.press (juce::KeyPress::spaceKey, juce::ModifierKeys::shiftModifier);
        expectEquals (f.listen(), allLevels);
        findButton (*f.lanes()[1], "M").onClick();
        expectEquals (f.listen(), allLevels - levels[1]);

        expectEquals (f.listen (17 * f.beat), allLevels - levels[1]);
        advanceTo (f, f.midi.getPlayedMs() + 100.0, 3);

        f.click ("Undo");
        expectEquals (f.listen(), allLevels);
        f.click ("Stop");
        expect (f.listen() == 0.0f && f.lanes()[3]->playheadPosition < 0.0f && f.button ("Play All").isVisible());

        beginTest ("chained, their segments follow each other");
        f.page->playLanesChained();
        expect (f.listen (15 * f.beat) == levels[0] && f.listen (2 * f.beat) == levels[1]);

        beginTest ("lanes that are shuffled in the same instant get patterns of their own");
        f.page->autoSegmentByDivision (0.05);
        std::set<std::vector<int>> patterns;
        f.page->smartFill();

        for (const auto* lane : f.lanes())
            patterns.insert ({ lane->slots[0].segmentIndex, lane->slots[2].segmentIndex });

        expect (patterns.size() > 2);
    }
};

SModePlayingTests sModePlayingTests;
} // namespace
} // namespace kv5
