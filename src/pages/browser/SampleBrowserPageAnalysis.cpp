#include "pages/browser/SampleBrowserPage.h"
#include "core/TaggedLog.h"
#include "pages/browser/markings/EqDividerComponent.h"
#include "pages/browser/tiles/SampleTile.h"

namespace kv5
{

static constexpr TaggedLog logLine { "[Browser] " };

void SampleBrowserPage::addFrequencyChart()
{
    addAndMakeVisible (*eqDivider_);

    const auto showFirstPage = [this]
    {
        pages_.currentPage_ = 0;
        refreshGrid();
    };

    const auto showOnly = [this, showFirstPage] (const std::set<int>& passing)
    {
        pages_.hasFrequencyFilter_ = eqDivider_->filtersByRangeOrCategory();
        pages_.frequencyFilterIndices_ = pages_.hasFrequencyFilter_ ? passing : std::set<int>();
        showFirstPage();
    };

    eqDivider_->onFrequencyRange = [showOnly] (float, float, const std::set<int>& passing) { showOnly (passing); };
    eqDivider_->onCategory = [showOnly] (DrumCategory, const std::set<int>& passing) { showOnly (passing); };

    eqDivider_->onExcludedColours = [this, showFirstPage] (const std::set<int>& excluded)
    {
        pages_.excludedColours_ = excluded;
        showFirstPage();
    };
}

void SampleBrowserPage::clearChart()
{
    pages_.frequencyFilterIndices_.clear();
    pages_.excludedColours_.clear();
    pages_.hasFrequencyFilter_ = false;
    eqDivider_->clearSamples();
}

void SampleBrowserPage::refillChartFromCache()
{
    auto numAdded = 0;

    for (int index = 0; index < files_.size(); ++index)
        numAdded += showInChart (index) ? 1 : 0;

    completeChart();
    logLine ("Chart refilled with " + juce::String (numAdded) + " samples");
    analyser_.refreshLearnedCategories (files_);
}

bool SampleBrowserPage::showInChart (int index)
{
    const auto& file = files_.getReference (index);
    const auto* analysis = markings_.findAnalysis (file.getFullPathName());

    if (analysis == nullptr || analysis->silent)
        return false;

    eqDivider_->addSampleFrequency (index, analysis->frequency, file.getFileNameWithoutExtension(),
                                    markings_.findColour (file.getFullPathName()).value_or (analysis->colour), analysis->subType);
    eqDivider_->setSampleIsLoop (index, analysis->isLoop);
    eqDivider_->setSampleMLCategory (index, markings_.shownCategoryOf (file.getFullPathName()));
    return true;
}

void SampleBrowserPage::completeChart()
{
    if (! analyser_.isAnalysisRunning())
        eqDivider_->endProgressiveLoading();
}

void SampleBrowserPage::showMarkings (int index)
{
    showInChart (index);

    if (auto* tile = findTileForIndex (index))
        applyStoredMarkings (*tile);
}

void SampleBrowserPage::applyStoredMarkings (Tile& tile) const
{
    const auto& path = tile.file_.getFullPathName();
    const auto learned = markings_.getLearned (path);

    tile.waveformColour_ = markings_.findColour (path).value_or (tile.waveformColour_);
    tile.isManual_ = markings_.isManual (path);
    tile.manualCategory_ = tile.isManual_ ? markings_.shownCategoryOf (path) : DrumCategory::Unknown;
    tile.mlCategory_ = learned.category;
    tile.mlConfidence_ = learned.confidence;
    tile.wasMLConfident_ = learned.confident;
    tile.repaint();
}

//==============================================================================
void SampleBrowserPage::startProgressiveEqDividerLoading()
{
    clearChart();
    listingStage_ = ListingStage::analysing;
    analyser_.analyseListing (files_);
}

void SampleBrowserPage::finishAnalysis()
{
    logLine ("Analysis complete: " + juce::String (files_.size()) + " files, " + juce::String (pages_.silentIndices_.size()) + " silent");
    listingStage_ = ListingStage::complete;
    completeChart();

    dealAroundWorkInProgress(); // only now, because it deals the samples to the pages anew
    rebuildGrid();
    updateBatchInfo();

    // Those that moved before it was their turn were not found in their old places.
    for (const auto& file : files_)
        if (markings_.findAnalysis (file.getFullPathName()) == nullptr)
            analyser_.analyseLater (file);

    markings_.forgetAnalysesOfOtherJobs (currentFolder_);
    analyser_.saveAnalysisCacheToDisk();
    saveFolderCacheToDisk();
}

void SampleBrowserPage::resumeAnalysis()
{
    if (listingStage_ == ListingStage::analysing && ! analyser_.isAnalysisRunning())
        startProgressiveEqDividerLoading();
    else
        analyser_.refreshLearnedCategories (files_);
}

void SampleBrowserPage::followClassifier()
{
    for (auto* page : livingPages_)
        page->analyser_.refreshLearnedCategories (page->files_);
}

} // namespace kv5
