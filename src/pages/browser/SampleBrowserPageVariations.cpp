#include "pages/browser/SampleTile.h"

namespace kv5
{

EngineColorManager::EngineType SampleBrowserPage::engineTypeFromName (const juce::String& engineKey)
{
    for (const auto& engine : EngineColorManager::engines)
        if (engineKey == engine.key)
            return engine.type;

    return EngineColorManager::EngineType::Simple;
}

void SampleBrowserPage::handleEngineChanged (int index, const juce::String& engineKey)
{
    const auto engine = engineTypeFromName (engineKey);
    engineColors_.sampleEngines_[index] = engine;

    if (auto* tile = findTileForIndex (index))
    {
        tile->accentColour_ = tile->variationButton_.ringColour = engineColors_.getColour (engine);
        tile->setEngineName (engineKey);
        tile->repaint();
    }
}

void SampleBrowserPage::toggleExpandFor (int index)
{
    if (expandedIndex_ == index)
        closeVariationExpansion();
    else
        expandAndGenerateFor (index);
}

void SampleBrowserPage::closeVariationExpansion()
{
    expandedIndex_ = -1;

    for (auto* tile : tiles_)
        tile->setExpandedIndex (expandedIndex_);

    resized();
}

void SampleBrowserPage::expandAndGenerateFor (int) {}
void SampleBrowserPage::showVariationOptionsDialog() {}

} // namespace kv5
