#include "sequencer/library/PatternSetItem.h"

namespace kv5
{

namespace
{
constexpr int plainHeight = 100, firstRowY = 27, rowPitch = 16, rowHeight = 14;

struct RowColour
{
    DrumCategory category;
    juce::uint32 argb;
    const char* label = nullptr;
};

/** The drums that have a line, from the top. */
constexpr RowColour baseRows[] = { { DrumCategory::Kick, 0xffff6b6b, "Kick" }, { DrumCategory::Snare, 0xff4ecdc4, "Snare" },
                                   { DrumCategory::HiHat, 0xffffe66d, "HiHat" }, { DrumCategory::Perc, 0xff95e1d3, "Perc" } };

constexpr RowColour subcategoryColours[] = { { DrumCategory::Kick, 0xffff9999 },   { DrumCategory::Snare, 0xff7fdfdb },
                                             { DrumCategory::HiHat, 0xfffff09e },  { DrumCategory::Tom, 0xffffb366 },
                                             { DrumCategory::Cymbal, 0xffd4a5ff }, { DrumCategory::Perc, 0xffabf0e0 } };

juce::Colour getSubcategoryColour (DrumCategory category)
{
    for (const auto& entry : subcategoryColours)
        if (entry.category == category)
            return juce::Colour (entry.argb);

    return juce::Colour (0xffb19cd9);
}

void drawStepGrid (juce::Graphics& g, const StepRow& steps, juce::Rectangle<int> area, juce::Colour colour)
{
    const auto pitch = (float) area.getWidth() / (float) steps.size();

    for (size_t i = 0; i < steps.size(); ++i)
    {
        g.setColour (steps[i] != 0 ? colour : juce::Colour (0xff252525));
        g.fillRect (area.getX() + (int) ((float) i * pitch), area.getY() + 1, std::max (1, (int) pitch - 2), area.getHeight() - 2);
    }
}
} // namespace

PatternSetItem::PatternSetItem (const PatternSet& set, int index) : set_ (set), index_ (index)
{
    setRepaintsOnMouseActivity (true);
}

juce::String PatternSetItem::getLabel() const
{
    return set_.isUserPattern && ! set_.name.empty() ? juce::String (set_.name) : "Pattern " + juce::String (index_ + 1);
}

bool PatternSetItem::matches (const juce::String& searchText) const
{
    return getLabel().containsIgnoreCase (searchText) || juce::String (set_.name).containsIgnoreCase (searchText);
}

int PatternSetItem::getPreferredHeight() const noexcept
{
    return plainHeight + rowPitch * (int) set_.subcategoryPatterns.size();
}

void PatternSetItem::setSelected (bool shouldBeSelected)
{
    if (std::exchange (selected_, shouldBeSelected) != shouldBeSelected)
        repaint();
}

void PatternSetItem::paint (juce::Graphics& g)
{
    g.fillAll (selected_ ? juce::Colour (0xff00cccc).withAlpha (0.2f) : juce::Colour (isMouseOver() ? 0xff303030 : 0xff1a1a1a));
    g.setColour (juce::Colour (0xff404040));
    g.drawRect (getLocalBounds());
    drawHeading (g);

    const StepRow noSteps;
    auto y = firstRowY;
    g.setFont (10.0f);

    for (const auto& row : baseRows)
    {
        const auto found = set_.basePatterns.find (row.category);
        const auto& steps = found != set_.basePatterns.end() ? found->second.steps : noSteps;

        drawRow (g, y, row.label, 0.8f, steps, juce::Colour (row.argb));
        y += rowPitch;
    }

    for (const auto& [name, row] : set_.subcategoryPatterns)
    {
        drawRow (g, y, ">" + name.substring (0, 6), 0.9f, row.pattern.steps, getSubcategoryColour (row.baseCategory));
        y += rowPitch;
    }
}

void PatternSetItem::drawHeading (juce::Graphics& g) const
{
    g.setFont (14.0f);
    g.setColour (set_.isUserPattern ? juce::Colours::gold : juce::Colours::grey);
    g.drawText (set_.isUserPattern ? "*" : "o", 10, 5, 15, 20, juce::Justification::centredLeft);

    g.setColour (juce::Colours::white);
    g.drawText (getLabel(), 28, 5, getWidth() - 88, 20, juce::Justification::centredLeft);

    g.setColour (juce::Colours::grey);
    g.drawText ("[" + juce::String (set_.getStepCount()) + "]", getWidth() - 55, 5, 50, 20, juce::Justification::centredRight);
}

void PatternSetItem::drawRow (juce::Graphics& g, int y, const juce::String& label, float labelAlpha, const StepRow& steps,
                              juce::Colour colour) const
{
    g.setColour (colour.withAlpha (labelAlpha));
    g.drawText (label + ":", 10, y, 55, rowHeight, juce::Justification::centredLeft);

    if (steps.empty())
    {
        g.setColour (juce::Colours::grey.withAlpha (0.3f));
        g.drawText ("---", 65, y, 100, rowHeight, juce::Justification::centredLeft);
        return;
    }

    drawStepGrid (g, steps, { 66, y, getWidth() - 85, rowHeight }, colour);
}

} // namespace kv5
