#pragma once

#include "core/AppSettings.h"
#include "support/MessageLoop.h"
#include "support/Widgets.h"
#include "variations/GeneratorService.h"
#include "variations/VariationItem.h"
#include "variations/VariationService.h"

namespace kv5
{

/** The two variation services at work on a bus. Their settings are wiped afterwards. */
struct VariationServices
{
    explicit VariationServices (EventBus& bus) : generator (bus), service (bus, &generator)
    {
        generator.initialise();
        service.initialise();
    }

    ~VariationServices()
    {
        withAppSettings ([] (juce::PropertiesFile& settings)
                         {
                             for (const auto& key : juce::StringArray (settings.getAllProperties().getAllKeys()))
                                 if (key.startsWith ("variation") || key.contains ("_effect_") || key.startsWith ("intelligent_") || key == "impact_reverb_mix")
                                     settings.removeValue (key);
                         });
    }

    GeneratorService generator;
    VariationService service;
};

/** The variation tiles below the parent, once there are some and all show their waveforms. */
inline std::vector<VariationExpansionGrid::Item*> waitForVariationTiles (juce::Component& parent)
{
    std::vector<VariationExpansionGrid::Item*> tiles;

    pumpMessagesUntil ([&]
                       {
                           tiles = findWidgets<VariationExpansionGrid::Item> (parent);
                           return ! tiles.empty() && std::all_of (tiles.begin(), tiles.end(), [] (auto* tile) { return tile->hasWaveform(); });
                       });

    return tiles;
}

inline void clickToPlay (VariationExpansionGrid::Item& tile)
{
    tile.mouseUp (mouseEventAt (tile, { 10, 30 }));
}

inline void clickToReplace (VariationExpansionGrid::Item& tile)
{
    tile.mouseUp (mouseEventAt (tile, { tile.getWidth() - 10, 10 }));
}

} // namespace kv5
