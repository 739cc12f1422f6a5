#include "pages/browser/BrowserColours.h"
#include "pages/browser/tiles/SampleTile.h"
#include "variations/EngineColorManager.h"

namespace kv5
{

static juce::Rectangle<float> discOf (const juce::Component& button)
{
    const auto diameter = (float) std::min (button.getWidth(), button.getHeight());
    return button.getLocalBounds().toFloat().withSizeKeepingCentre (diameter, diameter);
}

/** Leaves the ring's colour set, at full strength, for what is drawn inside. */
static void paintRingedDisc (juce::Graphics& g, juce::Rectangle<float> disc, juce::Colour ringColour, bool highlighted, bool pressed)
{
    const auto colour = ringColour.isTransparent() ? juce::Colour (BrowserColours::cyan) : ringColour;
    const auto thickness = juce::jlimit (1.2f, 2.5f, disc.getWidth() * 0.09f);

    g.setColour (juce::Colours::black.withAlpha (0.9f));
    g.fillEllipse (disc);
    g.setColour (colour.withAlpha (pressed ? 1.0f : highlighted ? 0.9f : 0.8f));
    g.drawEllipse (disc.reduced (thickness / 2.0f), thickness);
    g.setColour (colour.withAlpha (1.0f));
}

/** Three arrows that chase each other clockwise, the first from the top. */
static juce::Path regenerateSymbol (juce::Point<float> centre, float radius)
{
    const auto sweep = juce::degreesToRadians (85.0f);
    const auto headAngle = juce::degreesToRadians (22.0f);
    juce::Path symbol;

    for (const auto startDegrees : { 0.0f, 120.0f, 240.0f })
    {
        const auto start = juce::degreesToRadians (startDegrees);
        const auto tip = centre.getPointOnCircumference (radius, start + sweep);

        symbol.startNewSubPath (centre.getPointOnCircumference (radius, start));
        symbol.quadraticTo (centre.getPointOnCircumference (radius / std::cos (sweep / 2.0f), start + sweep / 2.0f), tip);
        symbol.startNewSubPath (centre.getPointOnCircumference (radius * 1.3f, start + sweep - headAngle));
        symbol.lineTo (tip);
        symbol.lineTo (centre.getPointOnCircumference (radius * 0.65f, start + sweep - headAngle));
    }

    return symbol;
}

//==============================================================================
SampleTile::CircleButton::CircleButton() : Button ("V")
{
    setTooltip ("Generate variations");
}

void SampleTile::CircleButton::mouseUp (const juce::MouseEvent& event)
{
    if (! event.mods.isPopupMenu())
    {
        Button::mouseUp (event);
        return;
    }

    static const std::map<int, juce::String> enginesById { { 1, "Simple" }, { 3, "Creative" }, { 8, "Impact" } };
    constexpr int optionsId = 100;
    juce::PopupMenu menu;

    for (const auto& [id, name] : enginesById)
        menu.addItem (id, name);

    menu.addSeparator();
    menu.addItem (optionsId, "Options");
    setState (buttonNormal);

    showMenuOf (*this, std::move (menu), [button = SafePointer<CircleButton> (this)] (int id)
                {
                    if (button == nullptr)
                        return;

                    if (id == optionsId)
                        callSafely (button->onOptions);
                    else if (const auto engine = enginesById.find (id); engine != enginesById.end())
                        callSafely (button->onChooseEngine, engine->second.toLowerCase());
                });
}

void SampleTile::CircleButton::paintButton (juce::Graphics& g, bool highlighted, bool pressed)
{
    const auto disc = discOf (*this);
    paintRingedDisc (g, disc, ringColour, highlighted, pressed);
    g.setFont (juce::Font (std::max (disc.getWidth() * 0.475f, 9.0f), juce::Font::bold));
    g.drawFittedText (getButtonText(), getLocalBounds().reduced (2), juce::Justification::centred, 1);
}

//==============================================================================
SampleTile::RecycleButton::RecycleButton() : Button ("Recycle")
{
    setTooltip ("Regenerate Variations");
}

void SampleTile::RecycleButton::paintButton (juce::Graphics& g, bool highlighted, bool pressed)
{
    const auto disc = discOf (*this);
    paintRingedDisc (g, disc, ringColour, highlighted, pressed);
    g.strokePath (regenerateSymbol (disc.getCentre(), disc.getWidth() * 0.275f), juce::PathStrokeType (1.5f));
}

//==============================================================================
SampleTile::EngineDotButton::EngineDotButton (const juce::String& engine)
    : Button (engine), colour (EngineColorManager::find (EngineColorManager::typeOf (engine))->argb), engineId (engine)
{
    setTooltip (engine.substring (0, 1).toUpperCase() + engine.substring (1) + " engine");
}

bool SampleTile::EngineDotButton::hitTest (int x, int y)
{
    const auto disc = discOf (*this);
    return disc.getCentre().getDistanceFrom ({ (float) x, (float) y }) <= disc.getWidth() / 2.0f;
}

void SampleTile::EngineDotButton::paintButton (juce::Graphics& g, bool highlighted, bool pressed)
{
    const auto disc = discOf (*this);
    g.setColour (colour.withAlpha (pressed ? 1.0f : highlighted ? 0.95f : 0.8f));
    g.fillEllipse (disc);
    g.setColour (juce::Colours::black.withAlpha (0.55f));
    g.drawEllipse (disc.reduced (0.5f), 1.0f);

    if (active)
    {
        g.setColour (juce::Colours::white.withAlpha (0.9f));
        g.drawEllipse (disc.reduced (1.0f), 1.6f);
    }
}

} // namespace kv5
