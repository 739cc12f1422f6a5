#pragma once

#include "core/Juce.h"

namespace kv5
{

struct ColourOption
{
    int colourId;
    juce::String label;
};

/** The colours of a component that are worth offering: those set under an id below 256, then those of its class. */
std::vector<ColourOption> getApplicableColourOptions (const juce::Component& component);

/** The one colour that stands for a component. */
int getMainColourId (const juce::Component& component);

/** Through the parents and the look-and-feel; transparent where none of them knows the id. */
juce::Colour getCurrentColour (const juce::Component& component, int colourId);

/** Adds the colours that were set on a label, text button or slider itself, as "AARRGGBB" under their ids' names. */
void addExplicitColours (juce::DynamicObject& record, const juce::Component& component);

} // namespace kv5
