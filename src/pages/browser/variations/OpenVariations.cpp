#include "pages/browser/variations/OpenVariations.h"
#include "variations/VariationExpansionGrid.h"
#include "pages/browser/BrowserLayout.h"

namespace kv5
{

static constexpr int numVariations = 10;

OpenVariations::OpenVariations (juce::Component& page) : page_ (page) {}
OpenVariations::~OpenVariations() = default;

void OpenVariations::createGrid()
{
    grid_ = std::make_unique<VariationExpansionGrid>();
    grid_->onPlayRequested_ = [this] (const juce::File& variation) { onPlay (variation); };
    grid_->onReplaceOriginalRequested_ = [this] (const juce::File& variation) { onReplace (variation); };
    page_.addChildComponent (*grid_);
}

void OpenVariations::open (int sampleIndex, const juce::File& sample, const juce::File& audio, EngineColorManager::EngineType engine)
{
    if (grid_ == nullptr)
        createGrid();

    close();
    sampleIndex_ = sampleIndex;
    grid_->showLoading (numVariations);

    const auto isWanted = [this, isAlive = alive_.token(), requestId = requestId_] { return isAlive && requestId == requestId_; };

    manager_.generateVariationsAsync (
        { sampleIndex, audio, engine, numVariations, {} },
        [this, isWanted, sample] (const auto& result)
        {
            if (isWanted())
                showResult (result, sample);
        },
        [this, isWanted] (int current, int total)
        {
            if (isWanted())
                grid_->setProgress (current, total);
        });
}

void OpenVariations::close()
{
    ++requestId_;
    sampleIndex_ = -1;

    if (grid_ != nullptr)
    {
        grid_->clear();
        grid_->setVisible (false);
    }
}

void OpenVariations::showResult (const VariationManager::VariationResult& result, const juce::File& sample)
{
    if (! result.success)
        return onFailed (result.message);

    grid_->setFiles (result.files, result.engine, sample);
    grid_->setSize (grid_->getWidth(), grid_->preferredHeight (grid_->getWidth()));
}

//==============================================================================
bool OpenVariations::isShown() const noexcept
{
    return sampleIndex_ >= 0 && grid_ != nullptr && grid_->isVisible();
}

void OpenVariations::layOut (const BrowserLayout& layout, int position)
{
    const auto origin = layout.getVariationGridOrigin (position);
    const auto width = layout.getGridContentWidth();

    grid_->tileWidth_ = layout.tileWidth;
    grid_->tileHeight_ = layout.tileHeight;
    grid_->setBounds (origin.x, origin.y, width, grid_->preferredHeight (width));
    grid_->resized(); // the tiles' size may have changed where the grid's has not
    grid_->setVisible (true);
}

std::pair<SamplePreviewCache::SharedBuffer, double> OpenVariations::findDecodedAudio (const juce::File& variation) const
{
    if (grid_ != nullptr)
        if (const auto entry = grid_->cache_.find (variation.getFullPathName()); entry != grid_->cache_.end())
            return { { entry->second, &entry->second->buffer }, entry->second->sampleRate };

    return {};
}

} // namespace kv5
