#include "pages/browser/SampleBrowserPage.h"
#include "core/TaggedLog.h"
#include "pages/browser/tiles/SampleTile.h"

namespace kv5
{

static constexpr TaggedLog logLine { "[SampleBrowserPage] " };

void SampleBrowserPage::setSamplesSelected (const std::vector<int>& indices, bool selected)
{
    for (const auto index : indices)
    {
        if (selected)
            pages_.selectedIndices_.insert (index);
        else
            pages_.selectedIndices_.erase (index);
    }

    for (auto* tile : grid_.getTiles())
        tile->setSelected (pages_.selectedIndices_.count (tile->index_) > 0);

    updateSelectionInfo();
}

void SampleBrowserPage::handleTileTick (int index, bool selected)
{
    setSamplesSelected ({ index }, selected);

    // Later, because the tile that is calling goes with the rebuild.
    if (pages_.showSelectedOnly_)
        callAsyncWhileAlive (alive_, [this] { refreshGrid(); });
}

void SampleBrowserPage::handleTileClick (int index, bool shift)
{
    if (! shift || lastClickedIndex_ < 0)
    {
        lastClickedIndex_ = index;
        return;
    }

    logLine ("Shift+click range select: " + juce::String (lastClickedIndex_) + " to " + juce::String (index));
    selectRange (lastClickedIndex_, index);
}

void SampleBrowserPage::selectRange (int anchorIndex, int clickedIndex)
{
    const auto page = pages_.getIndicesOnPage();
    const auto anchor = std::find (page.begin(), page.end(), anchorIndex);
    const auto clicked = std::find (page.begin(), page.end(), clickedIndex);

    if (anchor == page.end() || clicked == page.end())
    {
        logLine ("selectRange: one or both indices not on current page");
        setSamplesSelected ({ clickedIndex }, true);
        return;
    }

    const auto [first, last] = std::minmax (anchor, clicked);
    setSamplesSelected ({ first, last + 1 }, true);
    logLine ("Selected " + juce::String (last - first + 1) + " tiles from position " + juce::String (first - page.begin()) + " to "
             + juce::String (last - page.begin()) + " on current page");
}

void SampleBrowserPage::selectAllOnPage()
{
    const auto page = pages_.getIndicesOnPage();
    setSamplesSelected (page, true);
    logLine ("Selected all " + juce::String (page.size()) + " tiles on page " + juce::String (pages_.currentPage_ + 1));
}

void SampleBrowserPage::selectAllSamples()
{
    setSamplesSelected ({ pages_.getVisibleIndices().begin(), pages_.getVisibleIndices().end() }, true);
    logLine ("Selected all " + juce::String (pages_.getVisibleIndices().size()) + " samples in list");
}

void SampleBrowserPage::deselectAllOnPage()
{
    const auto page = pages_.getIndicesOnPage();
    setSamplesSelected (page, false);
    logLine ("Deselected " + juce::String (page.size()) + " tiles on page " + juce::String (pages_.currentPage_ + 1));
}

void SampleBrowserPage::deselectAll()
{
    const std::vector<int> selected (pages_.selectedIndices_.begin(), pages_.selectedIndices_.end());
    setSamplesSelected (selected, false);
    logLine ("Deselected all " + juce::String (selected.size()) + " samples");
}

void SampleBrowserPage::clearSelection()
{
    deselectAll();

    if (pages_.showSelectedOnly_)
        refreshGrid();
}

bool SampleBrowserPage::requireSelection (const juce::String& refusal)
{
    if (pages_.selectedIndices_.empty())
        showMessage (juce::MessageBoxIconType::InfoIcon, "No Selection", refusal);

    return ! pages_.selectedIndices_.empty();
}

void SampleBrowserPage::toggleShowSelected()
{
    pages_.showSelectedOnly_ = ! pages_.showSelectedOnly_;
    pages_.currentPage_ = 0;
    refreshGrid();
    updateShowSelectedToggle();
}

void SampleBrowserPage::updateShowSelectedToggle()
{
    showSelectedButton_.setButtonText (pages_.showSelectedOnly_ ? "Show All" : "Show Selected");
}

} // namespace kv5
