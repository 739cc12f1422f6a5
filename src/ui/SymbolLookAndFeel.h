#pragma once

#include "core/Juce.h"

namespace kv5
{

/** For buttons that show a symbol such as play or stop. The button must drop it before it is destroyed. */
class SymbolLookAndFeel : public juce::LookAndFeel_V4
{
public:
    juce::Font getTextButtonFont (juce::TextButton&, int buttonHeight) override
    {
        return { std::min ((float) buttonHeight * 0.55f, 15.0f), juce::Font::bold };
    }
};

} // namespace kv5
