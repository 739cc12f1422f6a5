#include "audio/AudioFileIO.h"
#include "variations/VariationExpansionGrid.h"
#include "pages/browser/BrowserLayout.h"
#include "pages/browser/SampleTile.h"
#include "pages/browser/VariationOptionsDialog.h"

namespace kv5
{

static constexpr int numVariations = 10;

EngineColorManager::EngineType SampleBrowserPage::engineTypeFromName (const juce::String& engineKey)
{
    return EngineColorManager::typeOf (engineKey);
}

void SampleBrowserPage::handleEngineChanged (int index, const juce::String& engineKey)
{
    engineColors_.sampleEngines_[index] = chosenEngines_[index] = engineTypeFromName (engineKey);

    if (auto* tile = findTileForIndex (index))
        showEngine (*tile);
}

void SampleBrowserPage::setDefaultEngine (const juce::String& engineKey)
{
    engineColors_.setDefaultEngine (engineTypeFromName (engineKey));
    engineColors_.sampleEngines_ = chosenEngines_;

    for (auto* tile : tiles_)
        showEngine (*tile);
}

void SampleBrowserPage::showEngine (Tile& tile)
{
    const auto engine = engineColors_.getAssignedEngine (tile.index_);
    tile.accentColour_ = engineColors_.getColour (engine);

    if (chosenEngines_.count (tile.index_) > 0)
    {
        tile.variationButton_.ringColour = tile.accentColour_;
        tile.setEngineName (EngineColorManager::find (engine)->key);
    }

    tile.repaint();
}

void SampleBrowserPage::showVariationOptionsDialog()
{
    VariationOptionsDialog::showDialog (this);
}

//==============================================================================
bool SampleBrowserPage::isVariationGridOpen() const noexcept
{
    return expandedIndex_ >= 0 && variationGrid_ != nullptr && variationGrid_->isVisible();
}

void SampleBrowserPage::toggleExpandFor (int index)
{
    if (expandedIndex_ == index)
        closeVariationExpansion();
    else
        expandAndGenerateFor (index);
}

void SampleBrowserPage::expandAndGenerateFor (int index)
{
    if (! juce::isPositiveAndBelow (index, files_.size()))
        return;

    if (variationGrid_ == nullptr)
        createVariationGrid();

    setExpandedIndex (index);
    variationGrid_->showLoading (numVariations);
    resized();

    const auto isWanted = [this, isAlive = alive_.token(), requestId = variationRequestId_] { return isAlive && requestId == variationRequestId_; };

    variationManager_.generateVariationsAsync (
        { index, shownFile (index), engineColors_.getAssignedEngine (index), numVariations, {} },
        [this, isWanted] (const auto& result)
        {
            if (isWanted())
                showVariations (result);
        },
        [this, isWanted] (int current, int total)
        {
            if (isWanted())
                variationGrid_->setProgress (current, total);
        });
}

void SampleBrowserPage::closeVariationExpansion()
{
    setExpandedIndex (-1);
    resized();
}

void SampleBrowserPage::createVariationGrid()
{
    variationGrid_ = std::make_unique<VariationExpansionGrid>();
    variationGrid_->onPlayRequested_ = [this] (const juce::File& file) { playFileFromCache (file); };
    variationGrid_->onReplaceOriginalRequested_ = [this] (const juce::File& file) { replaceWithVariation (files_[expandedIndex_], file); };
    addChildComponent (*variationGrid_);
}

void SampleBrowserPage::setExpandedIndex (int index)
{
    ++variationRequestId_;

    // A variation that loops could not be stopped once its tile is gone.
    if (expandedIndex_ >= 0 && indexOfFile (playingFilePath_) < 0)
        endPreview();

    expandedIndex_ = index;

    for (auto* tile : tiles_)
        tile->setExpandedIndex (index);

    if (variationGrid_ != nullptr)
    {
        variationGrid_->clear();
        variationGrid_->setVisible (false);
    }
}

void SampleBrowserPage::showVariations (const VariationManager::VariationResult& result)
{
    if (result.success)
    {
        variationGrid_->setFiles (result.files, result.engine, files_[expandedIndex_]);
        resized();
        return;
    }

    const auto name = files_[expandedIndex_].getFileName();
    closeVariationExpansion();
    showMessage (juce::MessageBoxIconType::WarningIcon, "Variations Failed", name + ": " + result.message);
}

void SampleBrowserPage::layOutVariationGrid (const BrowserLayout& layout)
{
    const auto indices = pages_.getIndicesOnPage();
    const auto expanded = std::find (indices.begin(), indices.end(), expandedIndex_);

    if (variationGrid_ == nullptr || expanded == indices.end())
        return;

    const auto origin = layout.getVariationGridOrigin ((int) (expanded - indices.begin()));
    const auto width = layout.getGridContentWidth();

    variationGrid_->tileWidth_ = layout.tileWidth;
    variationGrid_->tileHeight_ = layout.tileHeight;
    variationGrid_->setBounds (origin.x, origin.y, width, variationGrid_->preferredHeight (width));
    variationGrid_->resized(); // the tiles' size may have changed where the grid's has not
    variationGrid_->setVisible (true);
}

std::pair<SamplePreviewCache::SharedBuffer, double> SampleBrowserPage::findDecodedAudio (const juce::File& file)
{
    if (variationGrid_ != nullptr)
        if (const auto entry = variationGrid_->cache_.find (file.getFullPathName()); entry != variationGrid_->cache_.end())
            return { { entry->second, &entry->second->buffer }, entry->second->sampleRate };

    return previewCache_->getSharedBuffer (file);
}

//==============================================================================
void SampleBrowserPage::replaceWithVariation (const juce::File& sample, const juce::File& variation)
{
    const auto replace = [this, sample, variation] (std::optional<LoadedAudio> audio)
    {
        if (! audio)
            return showMessage (juce::MessageBoxIconType::WarningIcon, "Replace Failed", "Could not read " + variation.getFullPathName());

        edits_.rewriteSample (sample, std::move (audio->buffer), audio->sampleRate);
    };

    fileWorker_.add ([variation, replace] (const Worker::Job& job)
                     {
                         const auto audio = std::make_shared<std::optional<LoadedAudio>> (readWholeFile (variation, job.stopCheck()));
                         job.post ([replace, audio] { replace (std::move (*audio)); });
                     });
}

} // namespace kv5
