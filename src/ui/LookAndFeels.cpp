#include "ui/LookAndFeels.h"
#include "ui/DialogWindows.h"

namespace kv5
{

namespace
{
constexpr juce::uint32 buttonColour = 0xff28383a;
constexpr juce::uint32 buttonOutlineColour = 0xff788c91;
constexpr juce::uint32 dropZoneColour = 0xff21262d;
constexpr juce::uint32 dropZoneOutlineColour = 0xff6e7681;

constexpr float buttonCorner = 6.0f;
constexpr float dropZoneCorner = 20.0f;

bool hasOnlyAscii (const juce::String& text)
{
    return text.getNumBytesAsUTF8() == (size_t) text.length();
}
} // namespace

//==============================================================================
Kv5LookAndFeel::Kv5LookAndFeel()
{
    setColour (juce::TextButton::buttonColourId, juce::Colour (buttonColour));
    setColour (juce::TextButton::textColourOffId, juce::Colours::whitesmoke);
    setColour (juce::ProgressBar::backgroundColourId, juce::Colour (0xff11171a));
    setColour (juce::ProgressBar::foregroundColourId, juce::Colour (0xff006b6b));

#if JUCE_LINUX
    // The framework's choice may lack the symbols on the buttons. But where this font is missing, no text at all would show.
    if (const juce::String name = "DejaVu Sans"; juce::Font::findAllTypefaceNames().contains (name))
        setDefaultSansSerifTypefaceName (name);
#endif
}

void Kv5LookAndFeel::drawButtonBackground (juce::Graphics& g, juce::Button& button, const juce::Colour&, bool highlighted, bool down)
{
    const auto bounds = button.getLocalBounds().toFloat();
    const auto base = button.findColour (juce::TextButton::buttonColourId);

    g.setColour (down ? base.darker (0.2f) : highlighted ? base.brighter (0.1f)
                                                         : base);
    g.fillRoundedRectangle (bounds, buttonCorner);

    g.setColour (juce::Colour (buttonOutlineColour).withAlpha (0.6f));
    g.drawRoundedRectangle (bounds, buttonCorner, 1.0f);
}

void Kv5LookAndFeel::drawButtonText (juce::Graphics& g, juce::TextButton& button, bool, bool)
{
    const auto text = button.getButtonText();

    // Emoji need a font that has them, and sit in the button only at a smaller height.
    g.setFont (hasOnlyAscii (text) ? juce::Font (14.0f, juce::Font::bold)
                                   : juce::Font ("Apple Color Emoji", 12.0f, juce::Font::plain));
    g.setColour (button.findColour (button.getToggleState() ? juce::TextButton::textColourOnId
                                                            : juce::TextButton::textColourOffId));
    g.drawFittedText (text, button.getLocalBounds(), juce::Justification::centred, 1);
}

void Kv5LookAndFeel::drawTreeviewPlusMinusBox (juce::Graphics& g, const juce::Rectangle<float>& area, juce::Colour, bool isOpen, bool isMouseOver)
{
    const auto x = area.getX() + 0.2f * area.getWidth();
    const auto y = area.getY() + 0.2f * area.getHeight();
    const auto w = std::max (0.0f, 0.6f * area.getWidth());
    const auto h = std::max (0.0f, 0.6f * area.getHeight());

    juce::Path triangle;

    if (isOpen)
        triangle.addTriangle (x, y, x + w, y, x + w / 2.0f, y + h);
    else
        triangle.addTriangle (x, y, x + w, y + h / 2.0f, x, y + h);

    g.setColour (isMouseOver ? juce::Colours::white : juce::Colour (0xffcccccc));
    g.fillPath (triangle);
}

juce::AlertWindow* Kv5LookAndFeel::createAlertWindow (const juce::String& title, const juce::String& message, const juce::String& button1,
                                                      const juce::String& button2, const juce::String& button3, juce::MessageBoxIconType icon,
                                                      int numButtons, juce::Component* centredOn)
{
    // While another program has the keyboard, the framework finds no window to centre it on, and takes the screen.
    if (centredOn == nullptr && juce::TopLevelWindow::getActiveTopLevelWindow() == nullptr)
        centredOn = juce::TopLevelWindow::getTopLevelWindow (0); // the oldest

    auto* window = LookAndFeel_V4::createAlertWindow (title, message, button1, button2, button3, icon, numButtons, centredOn);
    putOnDesktop (*window);
    return window;
}

//==============================================================================
void DropZoneLookAndFeel::drawButtonBackground (juce::Graphics& g, juce::Button& button, const juce::Colour&, bool highlighted, bool down)
{
    const auto bounds = button.getLocalBounds().toFloat();

    g.setColour (juce::Colour (dropZoneColour).withAlpha (down ? 0.3f : highlighted ? 0.26f
                                                                                    : 0.22f));
    g.fillRoundedRectangle (bounds, dropZoneCorner);

    juce::Path outline, dashes;
    outline.addRoundedRectangle (bounds, dropZoneCorner);
    const juce::PathStrokeType stroke (2.4f);
    const float dashLengths[] = { 12.0f, 8.0f };
    stroke.createDashedStroke (dashes, outline, dashLengths, 2);
    g.setColour (juce::Colour (dropZoneOutlineColour).withAlpha (0.9f));
    g.strokePath (dashes, stroke);

    g.setColour (juce::Colours::white.withAlpha (0.08f));
    g.drawRoundedRectangle (bounds.expanded (1.5f), dropZoneCorner + 1.5f, 3.0f);
}

void DropZoneLookAndFeel::drawButtonText (juce::Graphics& g, juce::TextButton& button, bool, bool)
{
    g.setColour (juce::Colours::whitesmoke);
    g.setFont (juce::Font (18.0f, juce::Font::bold));
    g.drawFittedText (button.getButtonText(), button.getLocalBounds().reduced (16), juce::Justification::centred, 2);
}

//==============================================================================
void TransparentHoverButtonLookAndFeel::drawButtonBackground (juce::Graphics& g, juce::Button& button, const juce::Colour&, bool highlighted, bool down)
{
    if (! highlighted && ! down)
        return;

    const auto bounds = button.getLocalBounds().toFloat();

    g.setColour (juce::Colours::white.withAlpha (down ? 0.14f : 0.08f));
    g.fillRoundedRectangle (bounds, buttonCorner);

    g.setColour (juce::Colours::white.withAlpha (0.15f));
    g.drawRoundedRectangle (bounds, buttonCorner, 1.0f);
}

void TransparentHoverButtonLookAndFeel::drawButtonText (juce::Graphics& g, juce::TextButton& button, bool highlighted, bool down)
{
    g.setColour (juce::Colours::whitesmoke.withAlpha (highlighted || down ? 0.95f : 0.5f));
    g.setFont (juce::Font (13.0f));
    g.drawFittedText (button.getButtonText(), button.getLocalBounds().reduced (8), juce::Justification::centred, 1);
}

} // namespace kv5
