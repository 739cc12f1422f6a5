#include "pages/browser/SampleBrowserPage.h"
#include "pages/browser/tiles/SampleTile.h"
#include "pages/browser/variations/VariationOptionsDialog.h"
#include "ui/SecondClick.h"

namespace kv5
{

void SampleBrowserPage::handleEngineChanged (int index, const juce::String& engineKey)
{
    engines_.choose (index, engineTypeFromName (engineKey));

    if (auto* tile = findTileForIndex (index))
        showEngine (*tile);
}

void SampleBrowserPage::setDefaultEngine (const juce::String& engineKey)
{
    engines_.setDefault (engineTypeFromName (engineKey));

    for (auto* tile : grid_.getTiles())
        showEngine (*tile);
}

void SampleBrowserPage::showEngine (Tile& tile)
{
    tile.accentColour_ = engines_.getColour (tile.index_);

    if (engines_.isChosen (tile.index_))
    {
        tile.variationButton_.ringColour = tile.accentColour_;
        tile.setEngineName (VariationManager::engineName (engines_.getEngine (tile.index_)));
    }

    tile.repaint();
}

void SampleBrowserPage::showVariationOptionsDialog()
{
    VariationOptionsDialog::showDialog (this);
}

//==============================================================================
void SampleBrowserPage::toggleExpandFor (int index)
{
    if (variations_.getSampleIndex() == index)
        closeVariationExpansion();
    else
        expandAndGenerateFor (index);

    ignoreSecondClick (*this);
}

void SampleBrowserPage::expandAndGenerateFor (int index)
{
    if (! juce::isPositiveAndBelow (index, files_.size()))
        return;

    closeVariations();
    variations_.open (index, files_[index], shownFile (index), engines_.getEngine (index));

    for (auto* tile : grid_.getTiles())
        tile->setExpandedIndex (index);

    resized();
}

void SampleBrowserPage::closeVariationExpansion()
{
    closeVariations();
    resized();
}

void SampleBrowserPage::closeVariations()
{
    // A variation that loops could not be stopped once its tile is gone.
    if (variations_.getSampleIndex() >= 0 && indexOfFile (playback_.previewedSample) < 0)
        playback_.endPreview();

    variations_.close();

    for (auto* tile : grid_.getTiles())
        tile->setExpandedIndex (-1);
}

} // namespace kv5
