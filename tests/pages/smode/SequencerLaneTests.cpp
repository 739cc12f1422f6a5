#include "audio/MidiMappingService.h"
#include "core/AppAccess.h"
#include "core/Json.h"
#include "pages/smode/SequencerLaneComponent.h"
#include "support/MessageLoop.h"
#include "support/Stems.h"
#include "support/Widgets.h"

namespace
{
using namespace kv5;
using Keys = juce::ModifierKeys;

/** Sixteen cells of 50 pixels, with undo wired as the page does it. */
struct Arrangement
{
    Arrangement()
    {
        addStem (model, "Vocals", 3000, [] (int frame) { return frame < 2000 ? 0.5f : 0.005f; }).segments = { { 0, 1000 }, { 1000, 2000 }, { 2000, 3000 } };
        addStem (model, "Bass", 1000, [] (int) { return 0.5f; }).segments = { { 0, 5000 }, { 1000, 2000 } };
        model.setExtraStateHooks ([this] { return lane.captureState(); }, [this] (const juce::var& state) { lane.restoreState (state); });

        lane.setStemInfo (2, [] (int) { return juce::Colours::red; });
        lane.setSize (808, 100);
        lane.onLaneChanged = [this] (int) { ++numChanges; };
    }

    void put (std::vector<std::pair<int, int>> startsAndSpans)
    {
        for (const auto& [start, span] : startsAndSpans)
        {
            auto& slot = lane.slots.emplace_back (PatternSlot { 0, 0, 'A', false });
            slot.startCell = start;
            slot.cellSpan = span;
        }

        lane.buildSlotComponents();
    }

    std::vector<SequencerSlotComponent*> getComponents() { return findWidgets<SequencerSlotComponent> (lane); }

    /** On the first slot, in steps of ten pixels as a hand would, for as long as its component lives. */
    void drag (juce::Point<int> press, juce::Point<int> distance, int keys)
    {
        const juce::Component::SafePointer<SequencerSlotComponent> slot (getComponents().front());
        const auto start = press + slot->getPosition();
        const auto numSteps = juce::roundToInt (distance.getDistanceFromOrigin() / 10);
        const auto at = [&] (juce::Point<int> moved) { return mouseEventAt (*slot, start + moved - slot->getPosition(), keys | Keys::leftButtonModifier); };

        slot.getComponent()->mouseDown (at ({}));

        for (int step = 1; step <= numSteps && slot != nullptr; ++step)
            slot.getComponent()->mouseDrag (at (distance * step / numSteps));

        if (slot != nullptr)
            slot.getComponent()->mouseUp (at (distance));
    }

    /** "start+span" of each slot, with what is not plain about it. */
    juce::String describe() const
    {
        juce::StringArray words;

        for (const auto& slot : lane.slots)
        {
            words.add (juce::String (slot.startCell) + "+" + juce::String (slot.cellSpan) + (slot.reverse ? " reverse" : ""));

            for (const auto& [name, value, plain] : { std::tuple ("from", slot.trimStart, 0.0f), { "to", slot.trimEnd, 1.0f }, { "speed", slot.speed, 1.0f },
                                                      { "pitch", slot.pitch, 0.0f }, { "velocity", slot.velocity, 1.0f } })
                if (std::abs (value - plain) > 0.0f)
                    words.add (name + juce::String::formatted ("%g", value));
        }

        return words.joinIntoString (" ");
    }

    void choose (int selector, const juce::String& text) { findWidgets<juce::ComboBox> (lane)[(size_t) selector]->setText (text, juce::sendNotificationSync); }

    SModeSegmentModel model;
    SequencerLaneComponent lane { model, 0 };
    int numChanges = 0;
};

struct SequencerLaneTests : juce::UnitTest
{
    SequencerLaneTests() : UnitTest ("SequencerLane", "pages") {}

    void runTest() override
    {
        testGestures();
        testSlotMenu();
        testGenerating();
        testState();
    }

    void testGestures()
    {
        const std::tuple<const char*, juce::Point<int>, juce::Point<int>, int, const char*> cases[] {
            { "trims the start", { 8, 5 }, { 50, 0 }, 0, "3+3 from0.25 12+2" },
            { "extends the start no further than the lane", { 8, 5 }, { -500, 0 }, 0, "0+6 12+2" },
            { "trims the end", { 192, 5 }, { -100, 0 }, 0, "2+2 to0.5 12+2" },
            { "stretches", { 192, 60 }, { 200, 0 }, 0, "2+8 speed0.5 12+2" },
            { "squeezes to no less than a cell", { 0, 60 }, { 500, 0 }, 0, "5+1 speed4 12+2" },
            { "moves up to its neighbour", { 100, 5 }, { 600, 0 }, 0, "8+4 12+2" },
            { "pitches", { 100, 5 }, { 0, -60 }, Keys::commandModifier, "2+4 pitch2 12+2" },
            { "pitches an octave at most", { 100, 5 }, { 0, 600 }, Keys::commandModifier, "2+4 pitch-12 12+2" },
            { "copies once, clear of its source", { 100, 5 }, { 400, 0 }, Keys::shiftModifier | Keys::commandModifier, "2+4 12+2 6+4" }
        };

        for (const auto& [name, press, distance, keys, expected] : cases)
        {
            beginTest (juce::String ("the mouse ") + name);
            Arrangement arrangement;
            arrangement.put ({ { 2, 4 }, { 12, 2 } });
            arrangement.drag (press, distance, keys);

            const auto& slot = arrangement.lane.slots[0];
            expectEquals (arrangement.describe(), juce::String (expected));
            expect (arrangement.getComponents()[0]->getBounds() == juce::Rectangle<int> (4 + 50 * slot.startCell, 30, 50 * slot.cellSpan, 66));
            expect (arrangement.numChanges > 1);
            expect (arrangement.model.undoStack.size() == 1 && arrangement.model.undo() && arrangement.describe() == "2+4 12+2");
        }

        beginTest ("a stretch starts from the speed that the slot has, and a mere click is no edit");
        Arrangement arrangement;
        arrangement.put ({ { 2, 4 } });
        arrangement.drag ({ 192, 60 }, { 200, 0 }, 0);
        arrangement.drag ({ 392, 60 }, { -200, 0 }, 0);
        arrangement.drag ({ 8, 5 }, {}, 0);
        expect (arrangement.describe() == "2+4" && arrangement.model.undoStack.size() == 2);

        beginTest ("a trim starts from what an earlier one has left");
        arrangement.drag ({ 8, 5 }, { 50, 0 }, 0);
        arrangement.drag ({ 8, 5 }, { 50, 0 }, 0);
        arrangement.drag ({ 8, 5 }, { 10, 0 }, 0); // a slip within a click
        expectEquals (arrangement.describe(), juce::String ("4+2 from0.5"));
    }

    void testSlotMenu()
    {
        beginTest ("a slot's menu edits it, unless it would then overlap another");
        const std::pair<std::vector<int>, const char*> cases[] {
            { { 12, 12, 12, 12, 12, 32 }, "0+1 pitch15 velocity0.5 3+2" }, { { 22, 11, 14, 0 }, "0+3 3+2" }, { { 23, 1 }, "0+1 reverse 3+2" },
            { { 52 }, "0+2 speed0.5 3+2" },                                { { 53 }, "0+1 3+2" },            { { 40, 57 }, "3+1 speed4" }
        };

        for (const auto& [itemIds, expected] : cases)
        {
            Arrangement arrangement;
            arrangement.put ({ { 0, 1 }, { 3, 2 } });

            for (const auto itemId : itemIds)
                arrangement.getComponents()[0]->handleMenuResult (itemId);

            expectEquals (arrangement.describe(), juce::String (expected));
        }

        beginTest ("a speed starts from the span at speed 1, however an earlier one was rounded or cut by the lane's end");
        const std::tuple<int, int, std::vector<int>, const char*> speedCases[] {
            { 0, 4, { 55, 54 }, "0+3 speed1.5" }, { 0, 4, { 55, 55 }, "0+2 speed2" }, { 0, 4, { 54, 56, 50 }, "0+4" },
            { 0, 1, { 57, 50 }, "0+1" },          { 12, 4, { 52, 50 }, "12+4" },      { 0, 4, { 55, 20, 50 }, "0+2" }
        };

        for (const auto& [start, span, itemIds, expected] : speedCases)
        {
            Arrangement arrangement;
            arrangement.put ({ { start, span } });

            for (const auto itemId : itemIds)
                arrangement.getComponents()[0]->handleMenuResult (itemId);

            expectEquals (arrangement.describe(), juce::String (expected));

            expect (arrangement.model.undo() && deliverPostedMessages());
            arrangement.getComponents()[0]->handleMenuResult (itemIds.back());
            expectEquals (arrangement.describe(), juce::String (expected), "after an undo");
        }

        beginTest ("a double click plays the slot and marks it for that long");
        ServiceRegistry registry;
        auto* sampler = new MidiMappingService();
        registry.registerService ("midi_mapping", std::unique_ptr<IService> (sampler));
        const juce::ScopedValueSetter<ServiceRegistry*> located (ServiceLocator::registry_, &registry);
        sampler->prepareToPlay (512, 44100.0);

        Arrangement arrangement;
        arrangement.put ({ { 0, 1 } });
        auto& slot = *arrangement.getComponents()[0];
        slot.mouseDoubleClick (mouseEventAt (slot, { 20, 20 }));
        expect (slot.playing && pumpMessagesUntil ([&] { return ! slot.playing; }));

        juce::AudioBuffer<float> output (2, 512);
        output.clear();
        sampler->getNextAudioBlock (juce::AudioSourceChannelInfo (output));
        expectWithinAbsoluteError (output.getSample (0, 500), 0.5f, 0.001f);
    }

    void testGenerating()
    {
        beginTest ("offers the audible segments of the stems that are neither muted nor switched off");
        Arrangement arrangement;
        auto& lane = arrangement.lane;

        const auto offered = [&]
        {
            PatternGenerator::Segments segments;
            lane.collectAvailableSegments (segments);
            juce::String text;

            for (const auto& segment : segments)
                text << segment.stemIndex << "." << segment.segmentIndex << " ";

            return text.trim();
        };

        expectEquals (offered(), juce::String ("0.0 0.1 1.0"));
        lane.mouseDown (mouseEventAt (lane, { 30, 15 }));
        arrangement.model.resizeSegment (0, 2, 1500, 3000);
        expectEquals (offered(), juce::String ("0.0 0.1 0.2"));
        arrangement.model.setMute (0, true);
        expectEquals (offered(), juce::String());
        arrangement.model.setMute (0, false);

        beginTest ("a shuffle shares the cells out; slots beyond the last bar are kept but not shown");
        findButton (lane, "SHUFFLE").onClick();
        expectEquals (arrangement.describe(), juce::String ("0+4 4+4 8+4 12+4"));

        arrangement.choose (1, "2 bars");
        arrangement.choose (2, "x8 (8th)");
        lane.shuffle();
        const auto components = arrangement.getComponents();
        expect (components.size() == 16 && components[7]->isVisible() && components[7]->getRight() == 804 && ! components[8]->isVisible());

        lane.setGeneratorMode (SequencerLaneComponent::GeneratorMode::Slice);
        findButton (lane, "SLICE").onClick();
        expectEquals (lane.slots.back().startCell + lane.slots.back().cellSpan, 8);
    }

    void testState()
    {
        beginTest ("every control can be undone, and slots return to their cells and speeds");
        Arrangement arrangement;
        auto& lane = arrangement.lane;
        arrangement.put ({ { 9, 2 }, { 1, 3 } });
        arrangement.getComponents()[0]->handleMenuResult (52);
        expectEquals ((int) std::exchange (arrangement.model.undoStack, {}).size(), 1);
        const auto before = juce::JSON::toString (lane.captureState());

        arrangement.getComponents()[0]->handleMenuResult (1);
        arrangement.getComponents()[1]->handleMenuResult (40);
        arrangement.choose (0, "EUCLID");
        arrangement.choose (1, "16 bars");
        findButton (lane, "M").onClick();
        lane.mutate();
        lane.setSlot (0, 1, 0);
        lane.fillWithSegments ({ { 0, 1 } });
        findButton (lane, "CLR").onClick();
        expect (lane.slots.empty() && arrangement.getComponents().empty() && ! lane.dragArea.canRender());
        expectEquals ((int) arrangement.model.undoStack.size(), 9);

        while (arrangement.model.undo()) {}

        expect (deliverPostedMessages());
        expectEquals (arrangement.describe(), juce::String ("9+4 speed0.5 1+3"));
        expectEquals (juce::JSON::toString (lane.captureState()), before);
        expect (findWidgets<juce::ComboBox> (lane)[1]->getText() == "4 bars" && arrangement.model.redoStack.size() == 9);

        beginTest ("slots stored without their cells stand end to end; an odd state is shown without harm");
        lane.restoreState (parseJson (R"({ "patternType": 42, "slots": [ { "cellSpan": 3, "velocity": 1, "trimEnd": 1 }, 7, { "cellSpan": 2, "stemIndex": -3 } ] })"));
        expectEquals (arrangement.describe(), juce::String ("0+3 0+1 4+2 to0 velocity0"));
        expect (lane.createComponentSnapshot (lane.getLocalBounds()).isValid() && arrangement.getComponents().size() == 2);
        lane.shuffle();
        expect (lane.slots.empty());
    }
};

SequencerLaneTests sequencerLaneTests;
} // namespace
