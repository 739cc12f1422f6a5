#include "core/AppAccess.h"
#include "core/TaggedLog.h"
#include "audio/MidiMappingService.h"
#include "pages/browser/ColourBalance.h"
#include "pages/browser/SampleListing.h"
#include "pages/browser/SampleTile.h"

namespace kv5
{

static constexpr TaggedLog logLine { "[SampleBrowserPage] " };

static constexpr int tilesPerBatch = 4;

static juce::String describe (juce::Range<int> positions)
{
    return juce::String (positions.getStart()) + "-" + juce::String (positions.getEnd());
}

//==============================================================================
bool SampleBrowserPage::passesFilters (int index) const
{
    if (silentIndices_.count (index) > 0 || excludedColours_.count (index) > 0
        || (showSelectedOnly_ && selectedIndices_.count (index) == 0)
        || (hasFrequencyFilter_ && frequencyFilterIndices_.count (index) == 0))
        return false;

    if (songFilter_.isEmpty())
        return true;

    const auto& file = files_.getReference (index);
    const auto recorded = songByFilePath_.find (file.getFullPathName());
    return songFilter_ == (recorded != songByFilePath_.end() ? recorded->second : songBeforePreferredMarker (file));
}

void SampleBrowserPage::updateVisible()
{
    visibleIndices_.clearQuick();

    for (int index = 0; index < files_.size(); ++index)
        if (passesFilters (index))
            visibleIndices_.add (index);

    pageCount_ = std::max (1, (visibleIndices_.size() + tilesPerPage_ - 1) / tilesPerPage_);
    currentPage_ = juce::jlimit (0, pageCount_ - 1, currentPage_);
    redistributeForVisualParity();
}

void SampleBrowserPage::redistributeForVisualParity()
{
    if (visibleIndices_.isEmpty())
        return;

    ColourBalance balance;

    for (const auto index : visibleIndices_)
    {
        const auto colour = eqWaveColorsByPath_.find (files_.getReference (index).getFullPathName());
        balance.add (index, colour != eqWaveColorsByPath_.end() ? colour->second : juce::Colour());
    }

    visibleIndices_ = balance.deal (tilesPerPage_, juce::Time::currentTimeMillis());
    juce::Logger::writeToLog ("[Browser] [CREATIVE] Visual parity with randomized positions complete - " + juce::String (visibleIndices_.size())
                              + " samples redistributed across " + juce::String (pageCount_) + " pages");
}

//==============================================================================
juce::Range<int> SampleBrowserPage::getPageRange() const
{
    return juce::Range (0, visibleIndices_.size()).getIntersectionWith (juce::Range<int>::withStartAndLength (currentPage_ * tilesPerPage_, tilesPerPage_));
}

std::vector<int> SampleBrowserPage::getIndicesOnPage() const
{
    const auto positions = getPageRange();

    if (positions.isEmpty())
        return {};

    return { visibleIndices_.begin() + positions.getStart(), visibleIndices_.begin() + positions.getEnd() };
}

juce::Array<juce::File> SampleBrowserPage::getVisibleSampleFiles() const
{
    juce::Array<juce::File> files;

    for (const auto index : getIndicesOnPage())
        if (juce::isPositiveAndBelow (index, files_.size()))
            files.add (files_[index]);

    return files;
}

SampleBrowserPage::Tile* SampleBrowserPage::findTileForIndex (int index) const
{
    const auto found = std::find_if (tiles_.begin(), tiles_.end(), [index] (const Tile* tile) { return tile->index_ == index; });
    return found != tiles_.end() ? *found : nullptr;
}

void SampleBrowserPage::turnPage (int step)
{
    if (step < 0 ? currentPage_ > 0 : currentPage_ + 1 < pageCount_)
    {
        currentPage_ += step;

        // While only the selected are shown, the pages are the selection.
        if (! showSelectedOnly_)
            selectedIndices_.clear();

        rebuildGrid();
        updateSelectionInfo();
    }

    updateBatchInfo();
}

void SampleBrowserPage::turnToPageOf (int index)
{
    if (const auto position = visibleIndices_.indexOf (index); position >= 0)
        currentPage_ = position / tilesPerPage_;
}

void SampleBrowserPage::dealAroundWorkInProgress()
{
    const auto isTrimming = std::any_of (tiles_.begin(), tiles_.end(), [] (const Tile* tile) { return tile->isBeingTrimmed(); });
    const auto dealtBefore = visibleIndices_;
    updateVisible();

    if (! isTrimming)
        return turnToPageOf (expandedIndex_);

    for (const auto* tile : tiles_)
    {
        const auto position = visibleIndices_.indexOf (tile->index_);

        if (position < 0 || ! (tile->isBeingTrimmed() || tile->index_ == expandedIndex_))
            continue;

        // Without the silent samples the pages may end before its place.
        visibleIndices_.swap (position, std::min (dealtBefore.indexOf (tile->index_), visibleIndices_.size() - 1));
        turnToPageOf (tile->index_);
    }
}

void SampleBrowserPage::updateBatchInfo()
{
    batchLabel_.setText ("Batch " + juce::String (currentPage_ + 1) + " of " + juce::String (pageCount_), juce::dontSendNotification);
    prevPageButton_.setEnabled (currentPage_ > 0);
    nextPageButton_.setEnabled (currentPage_ + 1 < pageCount_);
    silenceLabel_.setVisible (! files_.isEmpty() && (int) silentIndices_.size() == files_.size());
}

void SampleBrowserPage::updateSelectionInfo()
{
    selectionLabel_.setText (juce::String (selectedIndices_.size()) + " selected", juce::dontSendNotification);
}

void SampleBrowserPage::refreshGrid()
{
    updateVisible();
    rebuildGrid();
    updateBatchInfo();
    updateSelectionInfo();
}

//==============================================================================
void SampleBrowserPage::clearTiles()
{
    progressiveBuildActive_ = false;
    tiles_.clear();
}

SampleBrowserPage::Tile& SampleBrowserPage::addTile (int position)
{
    const auto index = visibleIndices_[position];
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

    auto& tile = *tiles_.add (std::make_unique<Tile> (index, files_[index], formatManager_, thumbnailCache_,
                                                      [this, index] (bool selected) { handleTileTick (index, selected); },
                                                      open, play, [this, index] { expandAndGenerateFor (index); },
                                                      engineColors_.getColour (engineColors_.getAssignedEngine (index))));

    tile.onClassifyOverride_ = [this] (int sample, DrumCategory category, bool reset) { applyClassificationOverride (sample, category, reset); };
    tile.onClick_ = [this] (int sample, bool shift) { handleTileClick (sample, shift); };

    applyStoredMarkings (tile);
    showEngine (tile);

    if (const auto shown = shownFile (index); shown != tile.file_)
        tile.setDisplayFile (shown);

    tile.setSelected (selectedIndices_.count (index) > 0);
    showPlaybackState (tile);
    tagWithSong (tile);
    gridContent_.addAndMakeVisible (tile);
    return tile;
}

void SampleBrowserPage::showPlaybackState (Tile& tile) const
{
    const auto playing = playback_.playing && playback_.playingIndex == tile.index_;
    const auto fading = playback_.fading && playback_.fadingIndex == tile.index_;
    const auto restingPosition = fading ? playback_.fadeStartPosition : 0.0f;

    tile.setPlaybackState (playing, playing ? playback_.progress : restingPosition, fading, fading ? playback_.fadeLevel : 0.0f);
}

void SampleBrowserPage::rebuildGrid()
{
    const auto endsProgressiveBuild = progressiveBuildActive_;
    const auto positions = getPageRange();
    std::map<int, std::unique_ptr<Tile>> beingTrimmed;

    for (auto i = tiles_.size(); --i >= 0;)
        if (const auto* tile = tiles_[i]; tile->isBeingTrimmed() && tile->file_ == files_[tile->index_])
            beingTrimmed[tile->index_].reset (tiles_.removeAndReturn (i));

    clearTiles();
    logLine ("rebuildGrid: tiles " + describe (positions));

    for (auto position = positions.getStart(); position < positions.getEnd(); ++position)
    {
        const auto kept = beingTrimmed.extract (visibleIndices_[position]);
        auto& tile = kept ? *tiles_.add (std::move (kept.mapped())) : addTile (position);
        tile.setSelected (selectedIndices_.count (tile.index_) > 0);
        tile.setExpandedIndex (expandedIndex_);
    }

    if (expandedIndex_ >= 0 && findTileForIndex (expandedIndex_) == nullptr)
        setExpandedIndex (-1);

    resized();

    // The sampler shares the buffers of the preview cache, so it needs no copies of them.
    if (midiService_ != nullptr)
    {
        midiService_->autoMapBrowserPage (getVisibleSampleFiles());
        logLine ("Auto-mapped " + juce::String (tiles_.size()) + " tiles to MIDI notes");
    }

    preloadVisibleSamples();

    if (endsProgressiveBuild)
        announceGridReady();

    publishPageChanged();
}

void SampleBrowserPage::rebuildGridProgressive()
{
    const auto positions = getPageRange();
    clearTiles();
    logLine ("Progressive build: tiles " + describe (positions));

    if (positions.isEmpty())
        logLine ("No tiles to build");

    progressiveNextIndex_ = positions.getStart();
    progressiveEndIndex_ = positions.getEnd();
    progressiveBuildActive_ = true;
    buildNextTileBatch();
}

void SampleBrowserPage::buildNextTileBatch()
{
    if (! progressiveBuildActive_)
        return;

    for (int count = 0; count < tilesPerBatch && progressiveNextIndex_ < progressiveEndIndex_; ++count)
        addTile (progressiveNextIndex_++);

    resized();

    if (progressiveNextIndex_ < progressiveEndIndex_)
    {
        callAsyncWhileAlive (alive_, [this] { buildNextTileBatch(); });
        return;
    }

    progressiveBuildActive_ = false;
    logLine ("Progressive build COMPLETE - " + juce::String (tiles_.size()) + " tiles created");
    preloadVisibleSamples();
    announceGridReady();
    publishPageChanged();
}

void SampleBrowserPage::announceGridReady()
{
    // A copy, because the owner's handler clears the callback while it runs.
    if (const auto ready = onGridReady)
    {
        logLine (tiles_.isEmpty() ? "Calling onGridReady (0 tiles)" : "Calling onGridReady callback");
        ready();
    }
}

void SampleBrowserPage::publishPageChanged()
{
    auto* bus = AppAccess::bus();

    if (bus == nullptr)
        return;

    juce::Array<juce::var> paths;

    for (const auto* tile : tiles_)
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
