#pragma once

#include "core/Juce.h"

namespace kv4juce
{

/** A part of the editor's face: a dark plate with a title, unless it paints itself. */
class BaseSection : public juce::Component
{
public:
    explicit BaseSection (const juce::String& sectionTitle = {}) : title (sectionTitle) {}

    void paint (juce::Graphics&) override;

protected:
    /** A rounded pane through which the page's backdrop shines. */
    struct Glass
    {
        juce::Colour top, bottom;
        double stopPosition;
        float stopAlpha; ///< Of the top colour at that position.
        juce::Colour outline;
        float outlineThickness, cornerRadius;
    };

    void paintGlass (juce::Graphics&, const Glass&) const;

private:
    const juce::String title;
};

} // namespace kv4juce
