#pragma once

#include "core/Juce.h"

namespace kv5
{

/** A slider that also tells when the number that it shows is typed: a fitted tempo has more digits than its box. */
class TempoSlider : public juce::Slider
{
public:
    TempoSlider() : Slider (LinearHorizontal, TextBoxLeft) {}

    std::function<void()> onValueRetyped;

private:
    void childrenChanged() override;

    juce::String typedText;
};

} // namespace kv5
