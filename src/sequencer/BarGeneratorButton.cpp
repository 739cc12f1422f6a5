#include "sequencer/BarGeneratorButton.h"

#include "core/TaggedLog.h"

namespace kv5
{

namespace
{
constexpr TaggedLog logLine { "[BarGeneratorButton] " };
constexpr float cornerSize = 2.0f;
constexpr int variationItem = 1, fillItem = 2, breakItem = 3;
} // namespace

BarGeneratorButton::BarGeneratorButton (int barIndex, std::function<void (int, Mode)> onGenerate)
    : barIndex_ (barIndex), onGenerate_ (std::move (onGenerate))
{
    setRepaintsOnMouseActivity (true);
}

void BarGeneratorButton::setShowActive (bool shouldBeActive)
{
    if (std::exchange (active_, shouldBeActive) != shouldBeActive)
        repaint();
}

void BarGeneratorButton::showContextMenu()
{
    logLine ("showContextMenu for bar " + juce::String (barIndex_));

    juce::PopupMenu menu;
    menu.addItem (variationItem, "Variation");
    menu.addItem (fillItem, "Fill");
    menu.addItem (breakItem, "Break");

    menu.showMenuAsync (juce::PopupMenu::Options().withTargetComponent (this).withMinimumWidth (80),
                        [button = SafePointer (this)] (int itemId)
                        {
                            if (button != nullptr)
                                button->handleMenuResult (itemId);
                        });
}

void BarGeneratorButton::handleMenuResult (int itemId)
{
    if (itemId <= 0 || ! onGenerate_)
        return;

    const auto mode = itemId == fillItem ? Mode::Fill : itemId == breakItem ? Mode::Break : Mode::Variation;
    logLine ("Selected mode: " + juce::String (BarPatternGenerator::modeToString (mode)) + " for bar " + juce::String (barIndex_));

    // A copy, because the editor may rebuild its buttons inside the call.
    const auto generate = onGenerate_;
    generate (barIndex_, mode);
}

void BarGeneratorButton::paint (juce::Graphics& g)
{
    const auto face = getLocalBounds().toFloat().reduced (1.0f);

    g.setColour (juce::Colour (hovered_ ? 0xff3a3a3a : 0xff1a1a1a).withAlpha (! active_ ? 0.15f : hovered_ ? 1.0f : 0.6f));
    g.fillRoundedRectangle (face, cornerSize);

    if (active_ && hovered_)
    {
        g.setColour (juce::Colours::cyan.withAlpha (0.7f));
        g.drawRoundedRectangle (face, cornerSize, 1.0f);
        g.setColour (juce::Colours::cyan);
        g.setFont (9.0f);
        g.drawText ("gen", face, juce::Justification::centred);
        return;
    }

    const auto diameter = active_ ? 4.0f : 3.0f;
    g.setColour (active_ ? juce::Colours::whitesmoke.withAlpha (0.5f) : juce::Colours::grey.withAlpha (0.2f));
    g.fillEllipse (face.withSizeKeepingCentre (diameter, diameter));
}

void BarGeneratorButton::mouseDown (const juce::MouseEvent& event)
{
    if (event.mods.isLeftButtonDown())
        showContextMenu();
}

} // namespace kv5
