#pragma once

#include "app/RootComponent.h"

/** What a scene is given: the window's content with the application's services behind it, and a camera. */
class Stage
{
public:
    virtual ~Stage() = default;

    /** New for every scene. */
    virtual kv5::RootComponent& getRoot() = 0;

    /** Writes the component as "<name>.png". */
    virtual void shoot (juce::Component& component, const juce::String& name) = 0;
};

/** Brings pages or dialogs into a state worth looking at and shoots them. A static object that registers itself. */
struct Scene
{
    Scene (const char* sceneName, std::function<void (Stage&)> playScene) : name (sceneName), play (std::move (playScene))
    {
        getAll().push_back (this);
    }

    static std::vector<const Scene*>& getAll()
    {
        static std::vector<const Scene*> all;
        return all;
    }

    const juce::String name;
    const std::function<void (Stage&)> play;
};
