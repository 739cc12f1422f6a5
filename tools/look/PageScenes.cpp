#include "Scene.h"

static void shootEveryPageEmpty (Stage& stage)
{
    for (int page = 0; page < kv5::RootComponent::numPages; ++page)
    {
        stage.getRoot().switchTo (page);
        stage.shoot (stage.getRoot(), "page-" + juce::String (page).paddedLeft ('0', 2));
    }
}

static const Scene pages ("pages", shootEveryPageEmpty);
