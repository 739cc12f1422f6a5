#include "pages/browser/BrowserLayout.h"

namespace kv5
{

namespace
{
constexpr int numColumns = 5, numRows = 4;
constexpr int tileGap = 3;
constexpr int minTileSize = 50;

constexpr int chartHeight = 120;
constexpr int minContentHeightForChart = 300;
constexpr int minContentHeightForSequencer = 450;

constexpr int libraryPanelWidth = 240;
constexpr int foldButtonWidth = 20, foldButtonHeight = 60;

BrowserLayout::Area placeHomeButton (BrowserLayout::Area page)
{
    constexpr int width = 100, height = 28, margin = 10;
    const auto strip = page.removeFromBottom (40);
    const auto left = strip.getWidth() >= width + 2 * margin ? margin : (strip.getWidth() - width) / 2;

    return { strip.getX() + left, strip.getY() + (strip.getHeight() - height) / 2, width, height };
}

int tileSizeFor (int space, int count)
{
    return std::max (minTileSize, (space - (count + 1) * tileGap) / count);
}
} // namespace

BrowserLayout::BrowserLayout (Area page, LibraryPanel panel, int sequencerHeight, bool sequencerMaximised)
    : homeButton (placeHomeButton (page)),
      midiLearnOverlay (page.reduced (40, page.getHeight() / 3)),
      grid (page.reduced (12))
{
    topRow = grid.removeFromTop (28);
    grid.removeFromTop (8);
    bottomBar = grid.removeFromBottom (34);

    if (sequencerMaximised)
        sequencer = grid;
    else
        takeChartAndSequencer (sequencerHeight);

    takeLibraryPanel (panel);
    tileWidth = tileSizeFor (grid.getWidth(), numColumns);
    tileHeight = tileSizeFor (grid.getHeight(), numRows);
}

void BrowserLayout::takeChartAndSequencer (int sequencerHeight)
{
    const auto contentHeight = grid.getHeight();

    if (contentHeight >= minContentHeightForChart)
        chart = grid.removeFromBottom (chartHeight).reduced (4);

    if (contentHeight >= minContentHeightForSequencer)
        sequencer = grid.removeFromBottom (std::min (sequencerHeight, maxSequencerHeight)).reduced (4);
}

void BrowserLayout::takeLibraryPanel (LibraryPanel panel)
{
    if (panel == LibraryPanel::none)
        return;

    foldButton = Area (grid.getX(), grid.getCentreY() - foldButtonHeight / 2, foldButtonWidth, foldButtonHeight);

    if (panel == LibraryPanel::folded)
    {
        grid.removeFromLeft (foldButtonWidth + 4);
        return;
    }

    auto column = grid.removeFromLeft (libraryPanelWidth);
    grid.removeFromLeft (8);
    foldButton->setX (column.getRight() - foldButtonWidth);

    column.removeFromRight (foldButtonWidth);
    libraryFrame = column.withWidth (column.getWidth() + 4);

    column.removeFromTop (30);
    column.removeFromBottom (6);
    column.removeFromLeft (4);
    addFolderButton = column.removeFromTop (28);
    column.removeFromTop (6);
    folderTree = column;
}

BrowserLayout::Area BrowserLayout::getTileBounds (int position) const
{
    return { tileGap + position % numColumns * (tileWidth + tileGap), tileGap + position / numColumns * (tileHeight + tileGap), tileWidth, tileHeight };
}

int BrowserLayout::getGridContentWidth() const
{
    return numColumns * (tileWidth + tileGap) + tileGap;
}

juce::Point<int> BrowserLayout::getVariationGridOrigin (int position) const
{
    constexpr int firstRowByRowOfTile[numRows] = { 1, 2, 0, 1 };
    const auto firstRow = firstRowByRowOfTile[juce::jlimit (0, numRows - 1, position / numColumns)];

    return grid.getPosition().translated (0, firstRow * (tileHeight + tileGap) - 15);
}

} // namespace kv5
