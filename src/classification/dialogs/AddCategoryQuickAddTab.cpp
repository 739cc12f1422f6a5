#include "classification/dialogs/AddCategoryDialog.h"

namespace kv5
{

namespace
{
constexpr AddCategoryDialog::StandardCategoryDef standardChips[] = {
    { DrumCategory::Cymbal, "CRASH", "CRASH", 0xff66ff00 },
    { DrumCategory::Tom, "TOM", "TOM", 0xffffff00 },
    { DrumCategory::Ride, "RIDE", "RIDE", 0xffaa66ff },
    { DrumCategory::Clap, "CLAP", "CLAP", 0xffff9966 },
    { DrumCategory::HiHat, "OPEN HAT", "OPEN HAT", 0xff00ff66 },
    { DrumCategory::HiHat, "CLOSED HAT", "CLOSED HAT", 0xff00ff66 },
    { DrumCategory::Perc, "SHAKER", "SHAKER", 0xffffdd44 },
    { DrumCategory::Discard, "DISCARD", "DISCARD (X)", 0xff444444 },
};

constexpr int numStandardChips = (int) std::size (standardChips), maxRecentChips = 6;
constexpr int numColumns = 4, chipHeight = 32, chipGap = 8;
constexpr juce::uint32 unknownRecentColour = 0xffaaaaaa;

struct Layout
{
    Layout (juce::Rectangle<int> area, bool hasRecent)
    {
        standardHeading = area.removeFromTop (25);
        standardGrid = area.removeFromTop (90);
        area.removeFromTop (15);
        recentHeading = area.removeFromTop (25);
        recentGrid = area.removeFromTop (hasRecent ? 80 : 30);
        area.removeFromTop (20);
        hint = area.removeFromTop (20);
    }

    juce::Rectangle<int> standardHeading, standardGrid, recentHeading, recentGrid, hint;
};

juce::Rectangle<int> chipIn (juce::Rectangle<int> grid, int index)
{
    const auto width = (grid.getWidth() - (numColumns - 1) * chipGap) / numColumns;
    return { grid.getX() + index % numColumns * (width + chipGap), grid.getY() + index / numColumns * (chipHeight + chipGap), width, chipHeight };
}

DrumCategory categoryOfRange (const CustomCategory& stored)
{
    if (stored.maxFrequency <= 300.0f)
        return DrumCategory::Kick;

    if (stored.maxFrequency <= 1000.0f)
        return DrumCategory::Snare;

    return stored.minFrequency < 3000.0f ? DrumCategory::Perc : DrumCategory::HiHat;
}
} // namespace

void AddCategoryDialog::setRecentlyUsed (const std::vector<juce::String>& names)
{
    recentlyUsed = names;
    layOutQuickAddTab();
    repaint();
}

void AddCategoryDialog::layOutQuickAddTab()
{
    const Layout layout (getTabContentArea(), ! recentlyUsed.empty());
    chipAreas.clear();

    for (int i = 0; i < numStandardChips; ++i)
        chipAreas.push_back (chipIn (layout.standardGrid, i));

    for (int i = 0; i < std::min ((int) recentlyUsed.size(), maxRecentChips); ++i)
        chipAreas.push_back (chipIn (layout.recentGrid, i));
}

void AddCategoryDialog::paintQuickAddTab (juce::Graphics& g, juce::Rectangle<int> content)
{
    const Layout layout (content, ! recentlyUsed.empty());
    const juce::Font headingFont (12.0f, juce::Font::bold);

    drawCaption (g, "STANDARD", layout.standardHeading, headingFont, Palette::sectionHeading);
    drawCaption (g, "RECENTLY USED", layout.recentHeading, headingFont, Palette::sectionHeading);
    drawCaption (g, "Click any category to add it instantly", layout.hint, 11.0f, Palette::dimText, juce::Justification::centred);

    if (recentlyUsed.empty())
        drawCaption (g, "(No recent categories)", layout.recentGrid, 12.0f, Palette::dimText);

    for (int i = 0; i < numStandardChips; ++i)
        paintChip (g, i, standardChips[i].label, juce::Colour (standardChips[i].color));

    for (int i = numStandardChips; i < (int) chipAreas.size(); ++i)
    {
        const auto& name = recentlyUsed[(size_t) (i - numStandardChips)];
        const auto* stored = CustomCategoryManager::getInstance().getCategoryByName (name);
        paintChip (g, i, name, stored != nullptr ? stored->color : juce::Colour (unknownRecentColour));
    }
}

void AddCategoryDialog::paintChip (juce::Graphics& g, int index, const juce::String& label, juce::Colour dotColour) const
{
    const auto area = chipAreas[(size_t) index];

    g.setColour (juce::Colour (index == hoveredChip ? Palette::hoveredChip : Palette::chip));
    g.fillRoundedRectangle (area.toFloat(), 6.0f);
    g.setColour (dotColour);
    g.fillEllipse (area.translated (8, 10).withSize (12, 12).toFloat());
    drawCaption (g, label, area.withTrimmedLeft (26), { 11.0f, juce::Font::bold }, Palette::text);
}

bool AddCategoryDialog::keyPressedOnQuickAddTab (const juce::KeyPress& key)
{
    if (key == juce::KeyPress::returnKey)
    {
        chooseChip (hoveredChip);
        return true;
    }

    const auto direction = directionOf (key);

    if (direction.isOrigin())
        return false;

    const auto next = hoveredChip == none ? 0 : hoveredChip + direction.x + direction.y * numColumns;

    if (juce::isPositiveAndBelow (next, (int) chipAreas.size()))
        setHighlight (hoveredChip, next);

    return true;
}

void AddCategoryDialog::chooseChip (int index)
{
    if (index < numStandardChips)
        onStandardChipClicked (index);
    else
        onRecentChipClicked (index - numStandardChips);
}

void AddCategoryDialog::onStandardChipClicked (int index)
{
    if (! juce::isPositiveAndBelow (index, numStandardChips))
        return;

    const auto& chip = standardChips[index];
    logLine ("Standard chip clicked: " + juce::String (chip.name));
    finish ({ true, chip.category, chip.name, {}, false, juce::Colour (chip.color), result.customCategoryId });
}

void AddCategoryDialog::onRecentChipClicked (int index)
{
    if (! juce::isPositiveAndBelow (index, (int) recentlyUsed.size()))
        return;

    const auto& name = recentlyUsed[(size_t) index];

    if (const auto* stored = CustomCategoryManager::getInstance().getCategoryByName (name))
    {
        logLine ("Recent chip clicked: " + name);
        finish (resultFor (*stored, categoryOfRange (*stored)));
    }
}

} // namespace kv5
