#pragma once

#include "core/Juce.h"

namespace kv5
{

/** Shows the tooltips of the whole program, except on pages that have a tooltip window of their own. */
class FallbackTooltipWindow : public juce::TooltipWindow
{
public:
    explicit FallbackTooltipWindow (int delayMs) : juce::TooltipWindow (nullptr, delayMs) {}

    juce::String getTipFor (juce::Component& component) override
    {
        for (auto* parent = component.getParentComponent(); parent != nullptr; parent = parent->getParentComponent())
            for (auto* child : parent->getChildren())
                if (dynamic_cast<juce::TooltipWindow*> (child) != nullptr)
                    return {};

        return juce::TooltipWindow::getTipFor (component);
    }
};

} // namespace kv5
