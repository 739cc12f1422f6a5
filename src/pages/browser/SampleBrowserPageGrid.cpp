#include "pages/browser/SampleBrowserPage.h"
#include "core/AppAccess.h"
#include "core/TaggedLog.h"
#include "pages/browser/tiles/SampleTile.h"

namespace kv5
{

static constexpr TaggedLog logLine { "[SampleBrowserPage] " };

static juce::String describe (juce::Range<int> positions)
{
    return juce::String (positions.getStart()) + "-" + juce::String (positions.getEnd());
}

//==============================================================================
void SampleBrowserPage::updateVisible()
{
    pages_.updateVisible (files_.size(),
                          [this] (int index) { return songs_.isShown (files_.getReference (index)); },
                          [this] (int index) { return markings_.findColour (files_.getReference (index).getFullPathName()).value_or (juce::Colour()); });
}

juce::Array<juce::File> SampleBrowserPage::getVisibleSampleFiles() const
{
    juce::Array<juce::File> files;

    for (const auto index : pages_.getIndicesOnPage())
        if (juce::isPositiveAndBelow (index, files_.size()))
            files.add (files_[index]);

    return files;
}

void SampleBrowserPage::turnPage (int step)
{
    if (pages_.turnPage (step))
    {
        rebuildGrid();
        updateSelectionInfo();
    }

    updateBatchInfo();
}

void SampleBrowserPage::dealAroundWorkInProgress()
{
    const auto isTrimming = std::any_of (grid_.getTiles().begin(), grid_.getTiles().end(), [] (const Tile* tile) { return tile->isBeingTrimmed(); });
    const auto dealtBefore = pages_.getVisibleIndices();
    updateVisible();

    if (! isTrimming)
        return pages_.turnToPageOf (variations_.getSampleIndex());

    for (const auto* tile : grid_.getTiles())
        if (tile->isBeingTrimmed() || tile->index_ == variations_.getSampleIndex())
            pages_.putBack (tile->index_, dealtBefore.indexOf (tile->index_));
}

void SampleBrowserPage::updateBatchInfo()
{
    batchLabel_.setText ("Batch " + juce::String (pages_.currentPage_ + 1) + " of " + juce::String (pages_.getPageCount()), juce::dontSendNotification);
    prevPageButton_.setEnabled (pages_.currentPage_ > 0);
    nextPageButton_.setEnabled (pages_.currentPage_ + 1 < pages_.getPageCount());
    silenceLabel_.setVisible (! files_.isEmpty() && (int) pages_.silentIndices_.size() == files_.size());
}

void SampleBrowserPage::updateSelectionInfo()
{
    selectionLabel_.setText (juce::String (pages_.selectedIndices_.size()) + " selected", juce::dontSendNotification);
}

void SampleBrowserPage::refreshGrid()
{
    updateVisible();
    rebuildGrid();
    updateBatchInfo();
    updateSelectionInfo();
}

//==============================================================================
std::unique_ptr<SampleTile> SampleBrowserPage::createTile (int index)
{
    const auto isListed = [this, index] { return juce::isPositiveAndBelow (index, files_.size()); };

    const auto open = [this, index, isListed]
    {
        if (isListed() && onOpenInPreview)
            onOpenInPreview (files_[index]);
    };

    const auto play = [this, index, isListed]
    {
        if (isListed())
            playFileFromCache (files_[index]);
    };

    auto tile = std::make_unique<Tile> (index, files_[index], formatManager_, thumbnailCache_,
                                        [this, index] (bool selected) { handleTileTick (index, selected); },
                                        open, play, [this, index] { expandAndGenerateFor (index); }, engines_.getColour (index));

    tile->onClassifyOverride_ = [this] (int sample, DrumCategory category, bool reset) { applyClassificationOverride (sample, category, reset); };
    tile->onClick_ = [this] (int sample, bool shift) { handleTileClick (sample, shift); };

    applyStoredMarkings (*tile);
    showEngine (*tile);

    if (const auto shown = shownFile (index); shown != tile->file_)
        tile->setDisplayFile (shown);

    tile->setSelected (pages_.selectedIndices_.count (index) > 0);
    playback_.showOn (*tile);
    tile->songName_ = songs_.getSongOf (tile->file_);
    tile->songIndex_ = getSongIndex (tile->songName_);
    return tile;
}

void SampleBrowserPage::rebuildGrid()
{
    const auto endsProgressiveBuild = grid_.isBuildingInParts();
    logLine ("rebuildGrid: tiles " + describe (pages_.getPageRange()));
    grid_.build (pages_.getIndicesOnPage(), [this] (const Tile& tile) { return tile.isBeingTrimmed() && tile.file_ == files_[tile.index_]; });

    for (auto* tile : grid_.getTiles())
    {
        tile->setSelected (pages_.selectedIndices_.count (tile->index_) > 0);
        tile->setExpandedIndex (variations_.getSampleIndex());
    }

    if (variations_.getSampleIndex() >= 0 && findTileForIndex (variations_.getSampleIndex()) == nullptr)
        closeVariations();

    resized();

    if (pads_.assign (getVisibleSampleFiles()))
        logLine ("Auto-mapped " + juce::String (grid_.getTiles().size()) + " tiles to MIDI notes");

    preloadVisibleSamples();

    if (endsProgressiveBuild)
        announceGridReady();

    publishPageChanged();
}

void SampleBrowserPage::rebuildGridProgressive()
{
    logLine ("Progressive build: tiles " + describe (pages_.getPageRange()));

    if (pages_.getPageRange().isEmpty())
        logLine ("No tiles to build");

    grid_.buildInParts (pages_.getIndicesOnPage(), [this]
                        {
                            logLine ("Progressive build COMPLETE - " + juce::String (grid_.getTiles().size()) + " tiles created");
                            preloadVisibleSamples();
                            announceGridReady();
                            publishPageChanged();
                        });
}

void SampleBrowserPage::announceGridReady()
{
    // A copy, because the owner's handler clears the callback while it runs.
    if (const auto ready = onGridReady)
    {
        logLine (grid_.getTiles().isEmpty() ? "Calling onGridReady (0 tiles)" : "Calling onGridReady callback");
        ready();
    }
}

void SampleBrowserPage::publishPageChanged()
{
    auto* bus = AppAccess::bus();

    if (bus == nullptr)
        return;

    juce::Array<juce::var> paths;

    for (const auto* tile : grid_.getTiles())
        paths.add (tile->file_.getFullPathName());

    bus->publish ("browser.page.changed", paths);
    logLine ("Published browser.page.changed with " + juce::String (paths.size()) + " files");
}

void SampleBrowserPage::preloadVisibleSamples()
{
    const auto files = getVisibleSampleFiles();

    if (files.isEmpty())
        return;

    logLine ("Preloading " + juce::String (files.size()) + " visible samples");
    previewCache_->requestPreload (files, true);
}

} // namespace kv5
