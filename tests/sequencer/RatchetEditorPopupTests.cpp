#include "sequencer/BarGeneratorButton.h"
#include "sequencer/ChannelGenerateButton.h"
#include "sequencer/RatchetEditorPopup.h"
#include "support/Widgets.h"

namespace kv5
{
namespace
{

struct RatchetEditorPopupTests : juce::UnitTest
{
    RatchetEditorPopupTests() : UnitTest ("RatchetEditorPopup", "sequencer") {}

    static juce::String getLitButtons (RatchetEditorPopup& popup)
    {
        juce::StringArray lit;

        for (auto* button : findWidgets<juce::TextButton> (popup))
            if (button->findColour (juce::TextButton::buttonColourId) == juce::Colours::cyan)
                lit.add (button->getButtonText());

        return lit.joinIntoString (" ");
    }

    void runTest() override
    {
        StepData step;
        step.velocity = 0.6f;
        step.pan = -0.3f;
        step.pitchOffset = 5;

        juce::String previews;
        std::optional<StepData> applied;
        auto numCancels = 0;

        RatchetEditorPopup popup (
            step, [&] (const StepData& edited) { applied = edited; }, [&] { ++numCancels; },
            [&] (const StepData& edited) { previews << (int) edited.rollCount << "-RTFDB"[(int) edited.rollStyle]; });

        beginTest ("count and style go together, and every change is previewed");
        {
            const auto press = [&] (int key, int modifiers = 0) { return popup.keyPressed (juce::KeyPress (key, modifiers, 0)); };
            const auto heard = [&] { return std::exchange (previews, {}); };

            expectEquals (getLitButtons (popup), juce::String ("1 - FLAT"));
            expect (press ('6') && heard() == "6R");
            expect (press ('F') && heard() == "6F");
            findButton (popup, "-").onClick();
            expect (heard() == "1-");
            expect (press ('b') && heard() == "2B");
            expect (press ('1') && heard() == "1-");
            expect (press ('t', juce::ModifierKeys::shiftModifier) && heard() == "3R3T");
            expect (! press ('5') && ! press ('-') && ! press ('0' + 12) && heard().isEmpty());
            findButton (popup, "RISE").onClick();
            expect (heard() == "3T");
            expectEquals (getLitButtons (popup), juce::String ("3 T RISE"));
        }

        beginTest ("Return delivers the roll with the rest of the step unchanged, Escape nothing");
        {
            findWidgets<juce::Slider> (popup).front()->setValue (1.25, juce::sendNotificationSync);
            popup.keyPressed (juce::KeyPress (juce::KeyPress::escapeKey));
            expect (previews.isEmpty() && numCancels == 1 && ! applied);

            popup.keyPressed (juce::KeyPress (juce::KeyPress::returnKey));
            expect (applied && applied->rollCount == 3 && applied->velocityShape == VelocityShape::Rise && applied->rollIntensity == 1.25f);
            expect (applied && applied->velocity == 0.6f && applied->pan == -0.3f && applied->pitchOffset == 5);
        }

        beginTest ("stored values that no button has light none and can be drawn");
        {
            step.rollCount = 5;
            step.rollStyle = (RollStyle) 200;
            RatchetEditorPopup odd (step, {}, {}, {});
            odd.createComponentSnapshot (odd.getLocalBounds());
            expectEquals (getLitButtons (odd), juce::String ("FLAT"));
        }
    }
};

struct GenerateButtonTests : juce::UnitTest
{
    GenerateButtonTests() : UnitTest ("GenerateButtons", "sequencer") {}

    void runTest() override
    {
        beginTest ("a row's button answers the left mouse button, and may be destroyed by its own call");
        {
            std::vector<int> rows;
            std::unique_ptr<ChannelGenerateButton> button;
            button = std::make_unique<ChannelGenerateButton> (2, DrumCategory::Ride, [&] (int row) { button.reset(); rows.push_back (row); });

            button->mouseDown (mouseEventAt (*button, {}, juce::ModifierKeys::rightButtonModifier));
            expect (rows.empty());
            button->mouseDown (mouseEventAt (*button, {}));
            expect (rows == std::vector { 2 });
        }

        beginTest ("a bar's button hands on the chosen mode and stays active when the pointer leaves");
        {
            juce::String asked;
            BarGeneratorButton button (3, [&] (int bar, auto mode) { asked << bar << juce::String (BarPatternGenerator::modeToString (mode)); });

            for (const auto itemId : { 0, 1, 2, 3 })
                button.handleMenuResult (itemId);

            expectEquals (asked, juce::String ("3Variation3Fill3Break"));
            button.mouseEnter (mouseEventAt (button, {}));
            button.mouseExit (mouseEventAt (button, {}));
            expect (button.isShownActive());
        }
    }
};

RatchetEditorPopupTests ratchetEditorPopupTests;
GenerateButtonTests generateButtonTests;

} // namespace
} // namespace kv5
