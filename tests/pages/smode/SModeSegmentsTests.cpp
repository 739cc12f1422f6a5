#include "pages/smode/SegmentCutting.h"
#include "support/SModeFixture.h"

namespace kv5
{
namespace
{
struct SModeSegmentsTests : juce::UnitTest
{
    SModeSegmentsTests() : UnitTest ("SModeSegments", "pages") {}

    void runTest() override
    {
        testGrid();
        testAutoSegment();
        testQuickAssign();
        testLearn();
    }

    static bool waitForButton (SModeFixture& f)
    {
        return pumpMessagesUntil ([&button = f.button ("Analyzing...")] { return button.isEnabled(); });
    }

    void testGrid()
    {
        beginTest ("cuts from the offset on and keeps a tail of more than a quarter");

        const struct
        {
            double offsetSeconds;
            int numFrames;
            smode::Cuts expected;
        } cases[] {
            { 0.0, 88200 + 22050, { { 0, 88200 } } },
            { -2.0, 88200 + 22051, { { 0, 88200 }, { 88200, 110251 } } },
            { -2.5, 160000, { { 66150, 154350 } } },
            { 0.3, 200000, { { 13230, 101430 }, { 101430, 189630 } } },
            { 5.0, 200000, {} },
        };

        for (const auto& each : cases)
            expect (smode::CuttingGrid (4.0, 120.0, each.offsetSeconds, 44100.0).cut (each.numFrames) == each.expected);

        expect (smode::CuttingGrid (4.0, 120.0, 0.3, 44100.0).cutWithLeadIn (110000) == smode::Cuts { { 0, 13230 }, { 13230, 101430 } });
        expect (smode::CuttingGrid (4.0, 120.0, 0.025, 44100.0).cutWithLeadIn (90000) == smode::Cuts { { 1102, 89302 } });
        expect (smode::CuttingGrid (4.0, 120.0, -0.1, 44100.0).cutWithLeadIn (80000) == smode::Cuts { { 0, 80000 } });
        expect (smode::CuttingGrid (1.0, 1.0e9, 0.0, 44100.0).cut (1000).empty());
    }

    void testAutoSegment()
    {
        beginTest ("a right click chooses the mode and cuts nothing");
        SModeFixture f;
        f.loadSong (8 * f.beat);
        juce::Component& button = f.button ("Auto: Beat");
        const auto chooseMode = [&] (int itemId)
        {
            const auto rightClick = mouseEventAt (button, { 5, 5 }, juce::ModifierKeys::rightButtonModifier);
            button.mouseDown (rightClick);
            button.mouseUp (rightClick);
            f.choose (itemId);
        };

        chooseMode (2);
        expect (f.segments (0).empty());
        f.click ("Auto: Bar");
        expect (f.segments (3).size() == 2 && f.segments (3)[1].startSample == 4 * f.beat);

        beginTest ("a grid that is moved to just before the start loses no bar");
        f.stemLane (0).gridOffsetSeconds = -0.01;
        f.click ("Auto: Bar");
        expect (f.segments (3).size() == 2 && f.segments (3)[0].startSample == 0 && f.segments (3)[1].startSample == 4 * f.beat - 441);
        f.stemLane (0).gridOffsetSeconds = 0.0;

        beginTest ("transients cover each stem from hit to hit, and a flam is one hit");
        juce::Random noise (1);
        f.setAudio (2, 3 * f.beat, [&] (int frame)
                    {
                        const auto sinceHit = (float) (frame % f.beat);
                        return (noise.nextFloat() - 0.5f) * (sinceHit < 1000.0f ? 0.1f : std::exp (sinceHit / -2000.0f));
                    });
        chooseMode (4);
        f.click ("Auto: Transient");
        expect (waitForButton (f));

        const auto& hits = f.segments (2);
        expectEquals ((int) hits.size(), 3);
        expect (hits.front().startSample == 0 && hits.back().endSample == 3 * f.beat && hits[0].endSample == hits[1].startSample);
        expect (hits[1].startSample <= f.beat && hits[1].startSample > f.beat - 1024, juce::String (hits[1].startSample - f.beat));

        beginTest ("an analysis that is undone while it runs cuts nothing");
        f.page->autoSegmentByDivision (4.0);
        f.click ("Auto: Transient");
        f.click ("Undo");
        expect (waitForButton (f) && f.segments (2).size() == 1 && ! f.button ("Redo").isEnabled());

        beginTest ("a segment that is drawn while it runs stays");
        f.click ("Auto: Transient");
        f.model.addSegment (2, 10, 20);
        expect (waitForButton (f) && f.segments (2).size() == 4 && f.segments (2)[0].endSample == 20);

        beginTest ("those of the last song only free the button");
        f.click ("Auto: Transient");
        f.loadSong();
        expect (waitForButton (f) && f.segments (2).empty() && f.button ("Auto: Transient").isEnabled());
    }

    void testQuickAssign()
    {
        beginTest ("notes run across the stems, past what is silent or excluded");
        SModeFixture f;
        f.loadSong (3 * f.beat);
        f.setAudio (0, 3 * f.beat, [&] (int frame) { return frame / f.beat == 1 ? 0.0099f : 0.0101f; });
        f.click ("Auto: Beat");
        f.model.addSegment (2, 10 * f.beat, 11 * f.beat);
        f.stemLane (1).excludedFromQuickAssign = true;

        const auto quickAssign = [&] (int itemId)
        {
            f.click ("Quick Assign");
            f.choose (itemId);
            expect (waitForButton (f));
        };

        quickAssign (1);
        expect (f.notes (0) == "36 - 37" && f.notes (1) == "- - -" && f.notes (2) == "38 39 40 -");
        quickAssign (11);
        expectEquals (f.notes (1), juce::String ("36 37 38"));

        beginTest ("by grid it cuts the linked stems, with a lead-in, until the notes run out");
        f.stemLane (2).onLinkToggled (2);
        f.stemLane (2).gridOffsetSeconds = 0.25;
        f.page->gridQuickAssignStem (2, 2.0);
        expect (f.notes (2) == "36 37" && f.segments (2)[0].endSample == f.beat / 2 && f.notes (3) == "41 42 43");

        f.click ("LINK ALL");
        f.page->gridQuickAssignStem (0, 0.1);
        expect (f.notes (3).contains ("126 127 - -"));
    }

    void testLearn()
    {
        beginTest ("the next key becomes the segment's note, on all stems while they are linked");
        SModeFixture f;
        f.loadSong (2 * f.beat);
        f.click ("Auto: Beat");
        auto& overlay = *findWidgets<SModeMidiLearnOverlay> (*f.page).front();

        f.stemLane (1).onMidiLearnRequested (1, 1);
        f.bus.publish ("smode.midi.learn.assigned", makePayload ({ { "noteNumber", 128 } }));
        expect (overlay.isVisible() && f.press ('x'));
        expect (pumpMessagesUntil ([&] { return ! overlay.isVisible(); }));
        expect (f.notes (0) == "- 50" && f.notes (3) == "- 50" && f.model.undoStack.back().label == "MIDI learn");

        f.click ("LINK ALL");
        f.stemLane (1).onMidiLearnRequested (1, 0);
        f.midi.handleNoteOn (1, 0, 1.0f);
        expect (pumpMessagesUntil ([&] { return ! overlay.isVisible(); }));
        expect (f.notes (0) == "- 50" && f.notes (1) == "0 50");

        beginTest ("a click cancels");
        f.stemLane (1).onMidiLearnRequested (1, 0);
        overlay.mouseDown (mouseEventAt (overlay, {}));
        expect (! overlay.isVisible() && ! f.midi.midiLearnMode);
    }
};

SModeSegmentsTests sModeSegmentsTests;
} // namespace
} // namespace kv5
