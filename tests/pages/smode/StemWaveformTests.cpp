#include "pages/smode/SpectralColours.h"
#include "pages/smode/StemWaveformComponent.h"
#include "support/MessageLoop.h"
#include "support/Stems.h"
#include "support/Widgets.h"

namespace
{
using namespace kv5;
using Keys = juce::ModifierKeys;

/** Ten seconds on 1000 pixels, so x = 32 + 100 * seconds, with segments from 1 to 2 and from 2 to 3 s. */
struct StemLane
{
    StemLane()
    {
        addStem (model, "Bass", 441000, [] (int frame) { return frame == 300000 ? 1.0f : 0.0f; }).segments = { { 44100, 88200 }, { 88200, 132300 } };
        lane = std::make_unique<StemWaveformComponent> (model, 0, juce::Colours::red);
        lane->setSize (1032, 100);

        const auto note = [this] (const char* what) { return [this, what] (int, auto value) { calls << what << juce::String ((double) value) << " "; }; };
        lane->onSegmentSelected = note ("select");
        lane->onSegmentClicked = note ("play");
        lane->onSegmentLoopToggled = note ("loop");
        lane->onSegmentDragOut = note ("out");
        lane->onMultiSegmentDragOut = note ("allOut");
        lane->onMidiLearnRequested = note ("learn");
        lane->onGridQuickAssign = note ("grid");
        lane->onGridOffsetChanged = note ("offset");
        lane->onSegmentsChanged = [this] { calls << "changed "; };
        lane->onViewRangeChanged = [this] (double start, double end) { calls << juce::String::formatted ("view%g-%g ", start, end); };
    }

    /** Presses at the first x, drags through the others and lets go. Returns the calls that it caused. */
    juce::String drag (std::vector<int> path, int keys = 0, int button = Keys::leftButtonModifier)
    {
        const auto at = [&] (int x) { return mouseEventAt (*lane, { path.front(), 50 }, keys | button).withNewPosition (juce::Point (x, 50)); };
        lane->mouseDown (at (path.front()));
        std::for_each (path.begin() + 1, path.end(), [&] (int x) { lane->mouseDrag (at (x)); });
        lane->mouseUp (at (path.back()));
        return takeCalls();
    }

    juce::String wheel (int x, float deltaY, int keys = 0, bool isSmooth = false)
    {
        lane->mouseWheelMove (mouseEventAt (*lane, { x, 50 }, keys), { 0.0f, deltaY, false, isSmooth, false });
        return takeCalls();
    }

    juce::String takeCalls() { return std::exchange (calls, {}).trim(); }

    /** In seconds; the selected ones with a star. */
    juce::String getSegments() const
    {
        juce::String text;

        for (const auto& segment : model.stems[0].segments)
            text << juce::String::formatted ("%.4g-%.4g", segment.startSample / 44100.0, segment.endSample / 44100.0) << (segment.selected ? "* " : " ");

        return text.trim();
    }

    juce::Image shoot() { return lane->createComponentSnapshot (lane->getLocalBounds()); }

    SModeSegmentModel model;
    std::unique_ptr<StemWaveformComponent> lane;
    juce::String calls;
};

juce::PopupMenu::Item findItem (const juce::PopupMenu& menu, const juce::String& start)
{
    for (juce::PopupMenu::MenuItemIterator items (menu, true); items.next();)
        if (items.getItem().text.startsWith (start))
            return items.getItem();

    throw std::logic_error ("No item says " + start.toStdString());
}

struct StemWaveformTests : juce::UnitTest
{
    StemWaveformTests() : UnitTest ("StemWaveform", "pages") {}

    void runTest() override
    {
        testGestures();
        testView();
        testMenusAndButtons();
        testPainting();
        testColours();
    }

    void testGestures()
    {
        constexpr int shift = Keys::shiftModifier, command = Keys::commandModifier, alt = Keys::altModifier;

        const struct
        {
            const char* name;
            double bpm;
            std::vector<int> path;
            int keys;
            const char *calls, *segments, *undoLabel;
        } cases[] {
            { "a click plays", 0, { 182, 190 }, 0, "select0 play0", "1-2* 2-3", "" },
            { "a longer drag takes the segment out, once", 0, { 182, 191, 400 }, 0, "select0 play0 out0", "1-2* 2-3", "" },
            { "Alt loops", 0, { 282 }, alt, "select1 loop1", "1-2 2-3*", "" },
            { "Command and Shift take all selected out, also with a tempo", 120, { 182, 400 }, command | shift, "select0 allOut0", "1-2* 2-3", "" },
            { "with a tempo Command moves the grid, also on an edge", 120, { 232, 207 }, command, "offset-0.25 view0-10", "1-2 2-3", "" },
            { "by whole beats where that is meant", 120, { 232, 286 }, command, "offset0.5 view0-10", "1-2 2-3", "" },
            { "four pixels make no segment", 0, { 532, 536 }, 0, "", "1-2 2-3", "Create segment" },
            { "five do, also backwards", 0, { 537, 532 }, 0, "changed", "1-2 2-3 5-5.05", "Create segment" },
            { "a new segment snaps", 120, { 540, 610 }, 0, "changed", "1-2 2-3 5-6", "Create segment" },
            { "but not to nothing", 120, { 520, 540 }, 0, "", "1-2 2-3", "Create segment" },
            { "a click beside an edge plays what it is on, though the hand trembles", 0, { 228, 230 }, 0, "select0 play0", "1-2* 2-3", "" },
            { "so does a drag that snaps back", 120, { 234, 245 }, 0, "select1 play1", "1-2 2-3*", "" },
            { "also to a line that the cut strays from", 120.1, { 234, 245 }, 0, "select1 play1", "1-2 2-3*", "" },
            { "an edge that is put back changes no other stem", 120, { 232, 282, 232 }, 0, "", "1-2 2-3", "Resize segment" },
            { "Command and Shift move no edge", 0, { 228, 400 }, command | shift, "select0 allOut0", "1-2* 2-3", "" },
            { "a shared edge is the later segment's, and stops before the other", 0, { 232, 282, 500 }, 0, "changed", "1-2 2.5-3", "Resize segment" },
            { "an end follows to the end of the view", 120, { 338, 2000 }, 0, "changed", "1-2 2-10", "Resize segment" }
        };

        for (const auto& gesture : cases)
        {
            beginTest (gesture.name);
            StemLane stem;
            stem.lane->tempoBpm = gesture.bpm;
            expectEquals (stem.drag (gesture.path, gesture.keys), juce::String (gesture.calls));
            expectEquals (stem.getSegments(), juce::String (gesture.segments));
            expectEquals (stem.model.undoStack.empty() ? juce::String() : stem.model.undoStack.back().label, juce::String (gesture.undoLabel));
        }

        beginTest ("a closer look brings an edge to a line that it lies a little beside");
        StemLane closeUp;
        closeUp.lane->tempoBpm = 120.4;
        closeUp.lane->setViewRange (1.9, 2.1);
        expectEquals (closeUp.drag ({ 532, 500 }), juce::String ("changed"));
        expectEquals (closeUp.getSegments(), juce::String ("1-2 1.993-3"));

        beginTest ("Shift adds to the selection and takes from it");
        StemLane stem;
        stem.drag ({ 182 });
        expectEquals (stem.drag ({ 282 }, shift), juce::String ("select1"));
        stem.drag ({ 282 }, shift | command);
        expectEquals (stem.getSegments(), juce::String ("1-2* 2-3*"));
        expectEquals (stem.drag ({ 182 }, shift), juce::String());
        expectEquals (stem.getSegments(), juce::String ("1-2 2-3*"));

        beginTest ("a segment too narrow for its edges plays and is dragged out wherever it is pressed, also beside a wide one");
        stem.model.resizeSegment (0, 1, 2 * 44100, 9 * 44100);
        stem.lane->setViewRange (0.0, 100.0);
        expectEquals (stem.drag ({ 43, 60 }), juce::String ("select0 play0 out0"));
        expectEquals (stem.drag ({ 49, 60 }), juce::String ("select0 play0 out0"));

        beginTest ("over a whole song the grid slides by whole beats only, and not at all with a slip");
        stem.lane->tempoBpm = 120.0;
        expectEquals (stem.drag ({ 400, 402 }, command), juce::String ("offset0 view0-100"));
        expectEquals (stem.drag ({ 400, 406 }, command), juce::String ("offset0.5 view0-100"));
    }

    void testView()
    {
        beginTest ("zooms around the pointer and pans within the stem");
        StemLane stem;
        expectEquals (stem.wheel (532, -1.0f), juce::String ("view0-10"));
        expectEquals (stem.wheel (532, 0.4f, 0, true), juce::String ("view1.8-8.2"));
        expectEquals (stem.wheel (532, -0.4f, 0, true), juce::String ("view0-10"));
        expectEquals (stem.wheel (782, 0.01f), juce::String ("view1.5-9.5"));
        expectEquals (stem.wheel (782, 1.0f, Keys::altModifier), juce::String ("view0.7-8.7"));
        expectEquals (stem.drag ({ 500, 900, 100 }, 0, Keys::middleButtonModifier), juce::String ("view0-8 view2-10"));

        for (int i = 0; i < 40; ++i)
            stem.wheel (32, 1.0f);

        expectEquals (stem.wheel (32, 1.0f), juce::String ("view2-2.05"));

        beginTest ("grid lines begin at the offset; snapping goes on before it");
        auto& lane = *stem.lane;
        lane.setViewRange (0.0, 10.0);
        expect (! lane.isNearGridLine (32) && lane.snapToGrid (11025) == 11025);
        lane.tempoBpm = 120.0;
        expect (lane.snapToGrid (11025) == 22050 && lane.snapToGrid (11024) == 0);
        lane.gridOffsetSeconds = 1.0;
        expect (! lane.isNearGridLine (82) && lane.isNearGridLine (127) && ! lane.isNearGridLine (126) && lane.snapToGrid (20000) == 22050);
        lane.freeformEnabled = true;
        expect (lane.snapToGrid (20000) == 20000);

        beginTest ("a grid that is put back counts as unmoved");
        lane.gridOffsetSeconds = 0.1;
        stem.drag ({ 777, 900, 777 }, Keys::commandModifier);
        expect (lane.gridOffsetSeconds == 0.1);
    }

    void testMenusAndButtons()
    {
        beginTest ("the menus edit behind an undo point, and do nothing once the lane is gone");
        StemLane stem;
        stem.model.assignMidiNote (0, 1, 61);
        const auto menu = stem.lane->createSegmentMenu (1);

        for (const auto* text : { "Assigned to C#4", "Clear MIDI", "Select", "Delete" })
            findItem (menu, text).action();

        findItem (stem.lane->createEmptyAreaMenu(), "1/8").action();
        findItem (stem.lane->createButtonStripMenu(), "Exclude").action();
        expectEquals (stem.takeCalls(), juce::String ("learn1 changed grid0.5"));
        expect (stem.lane->excludedFromQuickAssign && stem.getSegments() == "1-2");
        expect (stem.model.undo() && stem.getSegments() == "1-2 2-3*" && stem.model.getSegment (0, 1)->midiNote == -1);

        findButton (*stem.lane, "M").onClick();
        expect (stem.model.stems[0].muted && stem.model.undo() && ! stem.model.stems[0].muted);

        stem.lane.reset();
        findItem (menu, "Delete").action();
        expectEquals (stem.getSegments(), juce::String ("1-2 2-3*"));
    }

    void testPainting()
    {
        beginTest ("the picture follows the model and the fields, though nobody announces them");
        StemLane stem;
        auto& lane = *stem.lane;
        expect (stem.shoot().getPixelAt (712, 12).getAlpha() > 200, "a single loud sample is shown");

        const std::pair<std::function<void()>, juce::Point<int>> changes[] {
            { [&] { stem.model.stems[0].segments[0].selected = true; }, { 182, 30 } },
            { [&] { stem.model.assignMidiNote (0, 1, 60); }, { 268, 92 } },
            { [&] { stem.model.stems[0].segments[1].effects.semitones = 1; }, { 326, 5 } },
            { [&] { stem.model.setMute (0, true); }, { 900, 30 } },
            { [&] { lane.tempoBpm = 120.0; }, { 432, 30 } },
            { [&] { lane.gridOffsetSeconds = 0.25; }, { 457, 30 } },
            { [&] { lane.playheadSeconds = 10.0; }, { 1031, 30 } },
            { [&] { lane.startSegmentAnimation (1, 0.0, true); }, { 282, 0 } },
            { [&] { lane.mouseMove (mouseEventAt (lane, { 182, 50 }, 0)); }, { 182, 23 } },
            { [&] { lane.computeSpectralColors(); }, { 900, 50 } },
            { [&] { stem.model.clear(); }, { 712, 12 } }
        };

        for (const auto& [change, pixel] : changes)
        {
            const auto before = stem.shoot().getPixelAt (pixel.x, pixel.y);
            change();
            expect (stem.shoot().getPixelAt (pixel.x, pixel.y) != before, pixel.toString());
        }

        beginTest ("a one-shot animation ends by itself, a looping one when it is stopped");
        lane.startSegmentAnimation (0, 0.0, false);
        expect (pumpMessagesUntil ([&] { return lane.getAnimations().count (0) == 0; }) && lane.getAnimations().count (1) == 1);
        lane.stopSegmentAnimation (1);
        expect (! lane.isTimerRunning());

        beginTest ("the peak table answers as the samples would");
        juce::Random random (1);
        const auto audio = addStem (stem.model, "Noise", 3000, [&] (int) { return random.nextFloat() - 0.5f; }).audio;
        const smode::PeakTable peaks (audio);

        for (int i = 0; i < 300; ++i)
        {
            const auto start = random.nextInt (3000), length = 1 + random.nextInt (3000 - start);
            expect (peaks.getPeaks (start, start + length) == audio->findMinMax (0, start, length).getUnionWith (0.0f));
        }
    }

    void testColours()
    {
        beginTest ("colours show where the power lies");
        const std::tuple<std::function<float (int)>, juce::uint32> cases[] {
            { [] (int i) { return sineAt (i, 1000.0) + sineAt (i, 10000.0); }, 0xff7fe67f },
            { [] (int i) { return 0.5f * sineAt (i, 250.0) + 0.25f * sineAt (i, 2500.0); }, 0xffda8514 },
            { [] (int) { return 0.0f; }, 0xff555555 }
        };

        SModeSegmentModel model;

        for (const auto& [signal, argb] : cases)
        {
            const auto colours = smode::computeSpectralColours (*addStem (model, "Tones", 44100, signal).audio, 44100.0);
            expect (colours.size() == 101 && colours.back() == juce::Colours::darkgrey);

            for (const auto shift : { 0, 8, 16 })
                expectWithinAbsoluteError ((int) (colours[10].getARGB() >> shift & 0xff), (int) (argb >> shift & 0xff), 2);
        }

        expectEquals ((int) smode::computeSpectralColours (juce::AudioBuffer<float> (0, 12789), 44100.0).size(), 29);

        beginTest ("they are kept in the model for the next lane, but never for another song");
        StemWaveformComponent first (model, 0, {}), second (model, 0, {}), stale (model, 1, {});
        StemWaveformComponent (model, 2, {}).computeSpectralColorsAsync();
        first.computeSpectralColorsAsync();
        stale.computeSpectralColorsAsync();
        model.stems[1].audio = model.stems[2].audio;

        expect (pumpMessagesUntil ([&] { return ! first.getSpectralColours().empty() && ! stale.getSpectralColours().empty(); }));
        second.computeSpectralColorsAsync();
        expect (second.getSpectralColours() == first.getSpectralColours());
        expect (! model.stems[1].spectralColoursValid && ! model.stems[2].spectralColoursValid);
    }
};

StemWaveformTests stemWaveformTests;
} // namespace
