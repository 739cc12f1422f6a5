#include "classification/dialogs/AddCategoryDialog.h"

namespace kv5
{

namespace
{
constexpr float unlimited = std::numeric_limits<float>::infinity();

/** Holds the categories that are named for it, and those whose range overlaps its own and lies within its limits. */
struct Group
{
    DrumCategory category;
    float overlapFrom, overlapTo, lowestMin, highestMax; // Hz

    bool holds (const CustomCategory& stored) const
    {
        return stored.name.startsWithIgnoreCase (DrumMapping::getCategoryLabel (category))
            || (stored.minFrequency < overlapTo && stored.maxFrequency > overlapFrom
                && stored.minFrequency >= lowestMin && stored.maxFrequency <= highestMax);
    }
};

constexpr Group groups[] = {
    { DrumCategory::Kick, 0, 300, -unlimited, 300 },
    { DrumCategory::Snare, 250, 1000, 200, 1000 },
    { DrumCategory::HiHat, 3000, 20000, 2000, unlimited },
    { DrumCategory::Tom, 100, 500, 80, 600 },
    { DrumCategory::Cymbal, 2000, 20000, 1500, unlimited },
    { DrumCategory::Perc, 500, 3000, 400, 4000 },
    { DrumCategory::Ride, 3000, 12000, 2500, 15000 },
    { DrumCategory::Clap, 1000, 4000, 800, 5000 },
    { DrumCategory::Discard, 0, 20000, unlimited, -unlimited }, // by name only
};

constexpr int headingHeight = 30, rowHeight = 28, groupGap = 3, scrollBarWidth = 10;
constexpr juce::uint32 hoveredAddColour = 0xff44ff44, hoveredDeleteColour = 0xffff4444;

using SavedRowArea = AddCategoryDialog::SavedRowArea;

SavedRowArea parentRowIn (juce::Rectangle<int> bounds, int parentIndex)
{
    return { bounds, bounds.withWidth (25), bounds.withTrimmedLeft (43), {}, {}, parentIndex, -1 };
}

SavedRowArea subcategoryRowIn (juce::Rectangle<int> bounds, int parentIndex, int subIndex)
{
    const auto addMark = bounds.withLeft (bounds.getRight() - 70).withWidth (30);
    return { bounds, {}, bounds.withTrimmedLeft (30).removeFromLeft (200), addMark, addMark.translated (35, 0), parentIndex, subIndex };
}

juce::Path expanderIn (juce::Rectangle<float> area, bool isExpanded)
{
    const auto box = isExpanded ? area.withSizeKeepingCentre (10.0f, 7.0f) : area.withSizeKeepingCentre (7.0f, 10.0f);
    juce::Path triangle;

    if (isExpanded)
        triangle.addTriangle (box.getTopLeft(), box.getTopRight(), { box.getCentreX(), box.getBottom() });
    else
        triangle.addTriangle (box.getTopLeft(), box.getBottomLeft(), { box.getRight(), box.getCentreY() });

    return triangle;
}

juce::String withoutBase (const juce::String& name)
{
    return name.contains (" - ") ? name.fromFirstOccurrenceOf (" - ", false, false) : name;
}
} // namespace

void AddCategoryDialog::rebuildSavedTree()
{
    savedParents.clear();

    for (const auto& group : groups)
    {
        SavedParentCategory parent { group.category, DrumMapping::getCategoryLabel (group.category), getColorForCategory (group.category), false, {} };

        for (const auto& stored : CustomCategoryManager::getInstance().getCategories())
            if (stored.enabled && group.holds (stored))
                parent.subcategories.push_back (stored);

        if (! parent.subcategories.empty())
            savedParents.push_back (std::move (parent));
    }

    hoveredRow = hoveredAddMark = hoveredDeleteMark = keyboardRow = none;
    layOutSavedTab();
}

const CustomCategory* AddCategoryDialog::findSavedSubcategory (int parentIndex, int subIndex) const
{
    if (! juce::isPositiveAndBelow (parentIndex, (int) savedParents.size()))
        return nullptr;

    const auto& subcategories = savedParents[(size_t) parentIndex].subcategories;
    return juce::isPositiveAndBelow (subIndex, (int) subcategories.size()) ? &subcategories[(size_t) subIndex] : nullptr;
}

//==============================================================================
juce::Rectangle<int> AddCategoryDialog::getSavedListArea() const
{
    return getTabContentArea().withTrimmedTop (headingHeight + 5);
}

/** From the coordinates of the rows, which begin at the top of the list, to those of the dialog. */
juce::Point<int> AddCategoryDialog::getSavedListOffset() const
{
    return getSavedListArea().getPosition().translated (0, -juce::roundToInt (savedScrollBar.getCurrentRangeStart()));
}

void AddCategoryDialog::layOutSavedTab()
{
    const auto list = getSavedListArea();
    juce::Rectangle<int> bounds (list.getWidth(), rowHeight);
    savedRowAreas.clear();

    for (int p = 0; p < (int) savedParents.size(); ++p)
    {
        const auto& parent = savedParents[(size_t) p];
        const auto numShown = parent.expanded ? (int) parent.subcategories.size() : 0;
        savedRowAreas.push_back (parentRowIn (bounds, p));

        for (int s = 0; s < numShown; ++s)
            savedRowAreas.push_back (subcategoryRowIn (bounds.translated (0, (s + 1) * rowHeight), p, s));

        bounds.translate (0, (numShown + 1) * rowHeight + groupGap);
    }

    savedScrollBar.setBounds (list.withX (list.getRight()).withWidth (scrollBarWidth));
    savedScrollBar.setSingleStepSize (rowHeight);
    savedScrollBar.setRangeLimits (0.0, std::max (bounds.getY(), list.getHeight()));
    savedScrollBar.setCurrentRange (savedScrollBar.getCurrentRangeStart(), list.getHeight());
    repaint();
}

void AddCategoryDialog::scrollBarMoved (juce::ScrollBar*, double)
{
    hoveredRow = hoveredAddMark = hoveredDeleteMark = none;
    repaint();
}

void AddCategoryDialog::paintSavedTab (juce::Graphics& g, juce::Rectangle<int> content)
{
    drawCaption (g, "YOUR SAVED SUB-CATEGORIES", content.withHeight (headingHeight), { 14.0f, juce::Font::bold }, Palette::text);

    if (savedParents.empty())
    {
        auto list = getSavedListArea();
        drawCaption (g, "No saved sub-categories yet.", list.removeFromTop (30), 12.0f, Palette::dimText);
        drawCaption (g, "Create them in the CUSTOM tab.", list.removeFromTop (20), 12.0f, Palette::dimText);
        return;
    }

    const juce::Graphics::ScopedSaveState state (g);
    g.reduceClipRegion (getSavedListArea());
    g.setOrigin (getSavedListOffset());

    for (int i = 0; i < (int) savedRowAreas.size(); ++i)
    {
        const auto& row = savedRowAreas[(size_t) i];

        if (i == keyboardRow)
        {
            g.setColour (juce::Colour (Palette::chip));
            g.fillRoundedRectangle (row.bounds.toFloat(), 6.0f);
        }

        if (row.isParent())
            paintSavedParentRow (g, row);
        else
            paintSavedSubcategoryRow (g, i);
    }
}

void AddCategoryDialog::paintSavedParentRow (juce::Graphics& g, const SavedRowArea& row) const
{
    const auto& parent = savedParents[(size_t) row.parentIndex];

    g.setColour (juce::Colour (Palette::dimText));
    g.fillPath (expanderIn (row.expanderArea.toFloat(), parent.expanded));
    g.setColour (parent.color);
    g.fillEllipse (row.bounds.withTrimmedLeft (25).withWidth (12).withSizeKeepingCentre (12, 12).toFloat());
    drawCaption (g, parent.name + " (" + juce::String (parent.subcategories.size()) + ")", row.labelArea, { 13.0f, juce::Font::bold }, Palette::text);
}

void AddCategoryDialog::paintSavedSubcategoryRow (juce::Graphics& g, int rowIndex) const
{
    const auto& row = savedRowAreas[(size_t) rowIndex];
    const auto& subcategory = *findSavedSubcategory (row.parentIndex, row.subIndex);
    const auto isLast = findSavedSubcategory (row.parentIndex, row.subIndex + 1) == nullptr;
    const auto trunkX = row.bounds.getX() + 10;

    g.setColour (juce::Colour (Palette::dimText).withAlpha (0.5f));
    g.fillRect (trunkX, row.bounds.getY(), 1, isLast ? rowHeight / 2 + 1 : rowHeight);
    g.fillRect (trunkX + 1, row.bounds.getCentreY(), 14, 1);

    const juce::Font markFont (14.0f, juce::Font::bold);
    drawCaption (g, withoutBase (subcategory.name), row.labelArea, 12.0f, rowIndex == hoveredRow ? subcategory.color.getARGB() : Palette::text);
    drawCaption (g, "[+]", row.addArea, markFont, rowIndex == hoveredAddMark ? hoveredAddColour : Palette::dimText, juce::Justification::centred);
    drawCaption (g, "[x]", row.deleteArea, markFont, rowIndex == hoveredDeleteMark ? hoveredDeleteColour : Palette::dimText, juce::Justification::centred);
}

//==============================================================================
int AddCategoryDialog::findSavedRow (juce::Rectangle<int> SavedRowArea::*part, juce::Point<int> position) const
{
    if (! getSavedListArea().contains (position))
        return none;

    const auto inList = position - getSavedListOffset();
    const auto found = std::find_if (savedRowAreas.begin(), savedRowAreas.end(), [&] (const auto& row) { return (row.*part).contains (inList); });
    return found != savedRowAreas.end() ? (int) (found - savedRowAreas.begin()) : none;
}

void AddCategoryDialog::hoverOnSavedTab (juce::Point<int> position)
{
    setHighlight (hoveredRow, findSavedRow (&SavedRowArea::labelArea, position));
    setHighlight (hoveredAddMark, findSavedRow (&SavedRowArea::addArea, position));
    setHighlight (hoveredDeleteMark, findSavedRow (&SavedRowArea::deleteArea, position));
}

void AddCategoryDialog::mouseDownOnSavedTab (juce::Point<int> position)
{
    setHighlight (keyboardRow, none);
    const auto rowIndex = findSavedRow (&SavedRowArea::bounds, position);

    if (rowIndex == none)
        return;

    const auto row = savedRowAreas[(size_t) rowIndex];
    const auto inList = position - getSavedListOffset();

    if (row.expanderArea.contains (inList))
        onSavedParentClicked (row.parentIndex);
    else if (row.addArea.contains (inList))
        onSavedSubcategoryAddClicked (row.parentIndex, row.subIndex);
    else if (row.deleteArea.contains (inList))
        onSavedSubcategoryDeleteClicked (row.parentIndex, row.subIndex);
}

bool AddCategoryDialog::keyPressedOnSavedTab (const juce::KeyPress& key)
{
    const auto direction = directionOf (key);

    if (direction.y != 0)
    {
        moveKeyboardToSavedRow (keyboardRow == none ? 0 : keyboardRow + direction.y);
        return true;
    }

    if (! juce::isPositiveAndBelow (keyboardRow, (int) savedRowAreas.size()))
        return false;

    const auto row = savedRowAreas[(size_t) keyboardRow];
    const auto togglingDirection = savedParents[(size_t) row.parentIndex].expanded ? -1 : 1;

    if (row.isParent() && (key == juce::KeyPress::returnKey || direction.x == togglingDirection))
        onSavedParentClicked (row.parentIndex);
    else if (key == juce::KeyPress::returnKey)
        onSavedSubcategoryAddClicked (row.parentIndex, row.subIndex);
    else if (key == juce::KeyPress::deleteKey || key == juce::KeyPress::backspaceKey)
        onSavedSubcategoryDeleteClicked (row.parentIndex, row.subIndex);
    else
        return false;

    return true;
}

void AddCategoryDialog::moveKeyboardToSavedRow (int rowIndex)
{
    if (! juce::isPositiveAndBelow (rowIndex, (int) savedRowAreas.size()))
        return;

    const auto row = savedRowAreas[(size_t) rowIndex].bounds;
    const auto shown = savedScrollBar.getCurrentRange();
    savedScrollBar.setCurrentRangeStart (std::min ((double) row.getY(), std::max (shown.getStart(), row.getBottom() - shown.getLength())));
    setHighlight (keyboardRow, rowIndex);
}

//==============================================================================
void AddCategoryDialog::onSavedParentClicked (int parentIndex)
{
    if (! juce::isPositiveAndBelow (parentIndex, (int) savedParents.size()))
        return;

    auto& parent = savedParents[(size_t) parentIndex];
    parent.expanded = ! parent.expanded;
    layOutSavedTab();
}

void AddCategoryDialog::onSavedSubcategoryAddClicked (int parentIndex, int subIndex)
{
    if (const auto* subcategory = findSavedSubcategory (parentIndex, subIndex))
    {
        logLine ("Added saved subcategory: " + subcategory->name);
        finish (resultFor (*subcategory, savedParents[(size_t) parentIndex].category));
    }
}

void AddCategoryDialog::onSavedSubcategoryDeleteClicked (int parentIndex, int subIndex)
{
    const auto* subcategory = findSavedSubcategory (parentIndex, subIndex);

    if (subcategory == nullptr)
        return;

    juce::AlertWindow::showAsync (juce::MessageBoxOptions()
                                      .withIconType (juce::MessageBoxIconType::WarningIcon)
                                      .withTitle ("Delete Category")
                                      .withMessage ("Delete \"" + subcategory->name + "\" from your saved categories?\n\nThis cannot be undone.")
                                      .withButton ("Delete")
                                      .withButton ("Cancel"),
                                  [dialog = SafePointer<AddCategoryDialog> (this), doomed = *subcategory] (int button)
                                  {
                                      if (dialog == nullptr)
                                          return;

                                      dialog->returnToFront();

                                      if (button == 1)
                                          dialog->onSavedSubcategoryDeletionConfirmed (doomed);
                                  });
}

void AddCategoryDialog::onSavedSubcategoryDeletionConfirmed (const CustomCategory& subcategory)
{
    CustomCategoryManager::getInstance().removeCategory (subcategory.id);
    logLine ("Deleted category: " + subcategory.name);
    rebuildSavedTree();
}

} // namespace kv5
