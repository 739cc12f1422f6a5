#pragma once

#include "core/Juce.h"

namespace kv5
{

/** A page that has nothing to show yet but its name and what it was given to work on. */
class NamedPage : public juce::Component
{
public:
    explicit NamedPage (const juce::String& pageName) : juce::Component (pageName) {}

    void paint (juce::Graphics& g) override
    {
        auto area = getLocalBounds().reduced (16);
        g.setColour (juce::Colours::whitesmoke.withAlpha (0.75f));

        g.setFont (juce::Font (24.0f, juce::Font::bold));
        g.drawFittedText (getName(), area.removeFromTop (area.getHeight() / 2), juce::Justification::centredBottom, 1);

        g.setFont (juce::Font (14.0f));
        g.drawFittedText (getDetail(), area.withTrimmedTop (8), juce::Justification::centredTop, 1);
    }

protected:
    /** The line below the name. */
    virtual juce::String getDetail() const { return {}; }
};

} // namespace kv5
