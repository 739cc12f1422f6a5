#include "core/TaggedLog.h"
#include "pages/browser/SampleTile.h"

namespace kv5
{

static constexpr TaggedLog logLine { "[SampleBrowserPage] " };

void SampleBrowserPage::setSamplesSelected (const std::vector<int>& indices, bool selected)
{
    for (const auto index : indices)
    {
        if (selected)
            selectedIndices_.insert (index);
        else
            selectedIndices_.erase (index);
    }

    for (auto* tile : tiles_)
        tile->setSelected (selectedIndices_.count (tile->index_) > 0);

    updateSelectionInfo();
}

void SampleBrowserPage::handleTileTick (int index, bool selected)
{
    setSamplesSelected ({ index }, selected);

    // Later, because the tile that is calling goes with the rebuild.
    if (showSelectedOnly_)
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
    const auto page = getIndicesOnPage();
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
    const auto page = getIndicesOnPage();
    setSamplesSelected (page, true);
    logLine ("Selected all " + juce::String (page.size()) + " tiles on page " + juce::String (currentPage_ + 1));
}

void SampleBrowserPage::selectAllSamples()
{
    setSamplesSelected ({ visibleIndices_.begin(), visibleIndices_.end() }, true);
    logLine ("Selected all " + juce::String (visibleIndices_.size()) + " samples in list");
}

void SampleBrowserPage::deselectAllOnPage()
{
    const auto page = getIndicesOnPage();
    setSamplesSelected (page, false);
    logLine ("Deselected " + juce::String (page.size()) + " tiles on page " + juce::String (currentPage_ + 1));
}

void SampleBrowserPage::deselectAll()
{
    const std::vector<int> selected (selectedIndices_.begin(), selectedIndices_.end());
    setSamplesSelected (selected, false);
    logLine ("Deselected all " + juce::String (selected.size()) + " samples");
}

void SampleBrowserPage::clearSelection()
{
    deselectAll();

    if (showSelectedOnly_)
        refreshGrid();
}

bool SampleBrowserPage::requireSelection (const juce::String& refusal)
{
    if (selectedIndices_.empty())
        showMessage (juce::MessageBoxIconType::InfoIcon, "No Selection", refusal);

    return ! selectedIndices_.empty();
}

void SampleBrowserPage::toggleShowSelected()
{
    showSelectedOnly_ = ! showSelectedOnly_;
    currentPage_ = 0;
    refreshGrid();
    updateShowSelectedToggle();
}

void SampleBrowserPage::updateShowSelectedToggle()
{
    showSelectedButton_.setButtonText (showSelectedOnly_ ? "Show All" : "Show Selected");
}

} // namespace kv5
