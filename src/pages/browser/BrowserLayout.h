#pragma once

#include "core/Juce.h"

namespace kv5
{

/** Where the areas of the sample browser lie at one size of the page. An area without a value isn't shown. */
struct BrowserLayout
{
    using Area = juce::Rectangle<int>;

    enum class LibraryPanel
    {
        none,
        folded,
        open
    };

    static constexpr int maxSequencerHeight = 120;

    BrowserLayout (Area page, LibraryPanel panel, int sequencerHeight, bool sequencerMaximised);

    /** Within the grid's content, for a position on the page. */
    Area getTileBounds (int position) const;
    int getGridContentWidth() const;

    /** The top left corner, on the page, of the variations of the tile at that position: clear of the tile's own row. */
    juce::Point<int> getVariationGridOrigin (int position) const;

    Area topRow, bottomBar, homeButton, midiLearnOverlay, grid;
    Area libraryFrame; ///< What the open library panel is drawn on.
    std::optional<Area> chart, sequencer, foldButton, addFolderButton, folderTree;
    int tileWidth = 0, tileHeight = 0;

private:
    void takeChartAndSequencer (int sequencerHeight);
    void takeLibraryPanel (LibraryPanel panel);
};

} // namespace kv5
