#include "community/mentor/MentorPropsStrip.h"
#include "community/mentor/MentorColours.h"
#include "ui/TextWidth.h"

namespace kv5
{

namespace
{
using Prop = MentorPropsStrip::Prop;
using Area = juce::Rectangle<float>;

constexpr float chipHeight = 28.0f, chipGap = 10.0f;

constexpr std::pair<const char*, Prop::Kind> kindWords[] = { { "BTN", Prop::Kind::button },
                                                             { "DROPDOWN", Prop::Kind::dropdown },
                                                             { "ICON", Prop::Kind::icon },
                                                             { "CARD", Prop::Kind::card },
                                                             { "STEM", Prop::Kind::stem } };

/** In the order of the quarters of "ALL", clockwise from the top. */
constexpr std::pair<const char*, juce::uint32> stemColours[] = { { "V", 0xff9c27b0 }, { "D", 0xffe53935 }, { "B", 0xff3a86ff }, { "M", 0xff4caf50 } };

int widthOf (const Prop& prop, const juce::Font& font)
{
    switch (prop.kind)
    {
        case Prop::Kind::dropdown: return getTextWidth (font, prop.label + " v") + 36;
        case Prop::Kind::icon:     return (int) chipHeight;
        case Prop::Kind::card:     return std::max (180, getTextWidth (font, prop.label) + 36);
        case Prop::Kind::stem:     return 32;
        case Prop::Kind::button:
        case Prop::Kind::plain:    break;
    }

    return getTextWidth (font, prop.label) + 24;
}

void paintLabel (juce::Graphics& g, const juce::String& label, Area area, juce::Justification justification = juce::Justification::centred)
{
    g.setColour (juce::Colours::white);
    g.drawFittedText (label, area.toNearestInt(), justification, 1);
}

void paintFrame (juce::Graphics& g, Area chip, const juce::FillType& fill, juce::Colour outline, float radius = 4.0f, float thickness = 1.0f)
{
    g.setFillType (fill);
    g.fillRoundedRectangle (chip, radius);
    g.setColour (outline);
    g.drawRoundedRectangle (chip.reduced (0.5f), radius, thickness);
}

void paintButton (juce::Graphics& g, const juce::String& label, Area chip)
{
    paintFrame (g, chip, juce::Colour (0xff2f2f2f), juce::Colour (0xff4a4a4a));
    paintLabel (g, label, chip);
}

void paintDropdown (juce::Graphics& g, const juce::String& label, Area chip)
{
    paintFrame (g, chip, juce::Colour (0xff2b2b2b), juce::Colour (0xff3a3a3a));
    paintLabel (g, label, chip.withTrimmedLeft (10.0f).withTrimmedRight (28.0f), juce::Justification::centredLeft);

    const auto corner = chip.getTopRight();
    juce::Path arrow;
    arrow.addTriangle (corner.translated (-16.0f, 11.0f), corner.translated (-6.0f, 11.0f), corner.translated (-11.0f, 17.0f));
    g.setColour (juce::Colour (0xffb0b0b0));
    g.fillPath (arrow);
}

void paintIcon (juce::Graphics& g, const juce::String& label, Area circle)
{
    g.setColour (mentorColours::kAccent);
    g.fillEllipse (circle);
    paintLabel (g, label, circle);
}

void paintCard (juce::Graphics& g, const juce::String& label, Area chip)
{
    const auto fill = juce::ColourGradient::vertical (juce::Colour (0xff2a2a3a), juce::Colour (0xff1a1a2a), chip);
    paintFrame (g, chip, fill, mentorColours::kAccent, 6.0f, 1.2f);
    paintLabel (g, label, chip);
}

void fillWithAllStems (juce::Graphics& g, Area circle)
{
    constexpr auto quarter = juce::MathConstants<float>::halfPi;
    auto angle = 0.0f;

    for (const auto& stem : stemColours)
    {
        juce::Path slice;
        slice.addPieSegment (circle, angle, angle + quarter, 0.0f);
        g.setColour (juce::Colour (stem.second));
        g.fillPath (slice);
        angle += quarter;
    }
}

juce::Colour colourOfStem (const juce::String& code)
{
    for (const auto& [letter, colour] : stemColours)
        if (code == letter)
            return juce::Colour (colour);

    return juce::Colour (stemColours[0].second);
}

void paintStem (juce::Graphics& g, const juce::String& code, Area circle)
{
    if (code == "ALL")
    {
        fillWithAllStems (g, circle);
    }
    else
    {
        g.setColour (colourOfStem (code));
        g.fillEllipse (circle);
        paintLabel (g, code, circle);
    }

    g.setColour (juce::Colours::white);
    g.drawEllipse (circle.reduced (0.5f), 1.0f);
}

void paintChip (juce::Graphics& g, const Prop& prop, Area chip)
{
    switch (prop.kind)
    {
        case Prop::Kind::button:
        case Prop::Kind::plain:    return paintButton (g, prop.label, chip);
        case Prop::Kind::dropdown: return paintDropdown (g, prop.label, chip);
        case Prop::Kind::icon:     return paintIcon (g, prop.label, chip);
        case Prop::Kind::card:     return paintCard (g, prop.label, chip);
        case Prop::Kind::stem:     return paintStem (g, prop.label.toUpperCase(), chip.withWidth (chipHeight));
    }
}
} // namespace

Prop Prop::parse (const juce::String& text)
{
    if (! text.containsChar (':'))
        return { Kind::plain, text, {} };

    const auto word = text.upToFirstOccurrenceOf (":", false, false).trim();
    Prop prop { Kind::plain, text.fromFirstOccurrenceOf (":", false, false).trim(), {} };

    for (const auto& [kindWord, kindMeant] : kindWords)
        if (word.equalsIgnoreCase (kindWord))
            prop.kind = kindMeant;

    if (prop.kind == Kind::dropdown)
    {
        prop.options.addTokens (prop.label, "|", {});
        prop.options.trim();
        prop.label = prop.options[0];
    }

    return prop;
}

void MentorPropsStrip::setProps (const juce::StringArray& texts)
{
    props.clear();

    for (const auto& text : texts)
        props.add (Prop::parse (text));

    repaint();
}

void MentorPropsStrip::paint (juce::Graphics& g)
{
    const juce::Font font (12.0f, juce::Font::bold);
    const auto top = (getHeight() - (int) chipHeight) / 2;
    auto x = 0.0f;
    g.setFont (font);

    for (const auto& prop : props)
    {
        const Area chip (x, (float) top, (float) widthOf (prop, font), chipHeight);
        paintChip (g, prop, chip);
        x = chip.getRight() + chipGap;
    }
}

} // namespace kv5
