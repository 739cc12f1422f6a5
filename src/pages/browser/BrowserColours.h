#pragma once

#include "core/Juce.h"

namespace kv5
{

/** The colours that several files of the sample browser use. */
namespace BrowserColours
{
    struct ButtonColours
    {
        juce::uint32 background, text;

        void applyTo (juce::TextButton& button) const
        {
            button.setColour (juce::TextButton::buttonColourId, juce::Colour (background));
            button.setColour (juce::TextButton::textColourOffId, juce::Colour (text));
        }
    };

    constexpr juce::uint32 gold = 0xffffd700;
    constexpr juce::uint32 cyan = 0xff00ffff;

    constexpr ButtonColours libraryButton { 0xff2a2a2a, gold };
    constexpr ButtonColours libraryButtonLit { gold, 0xff1a1a1a };
    constexpr ButtonColours songButton { 0xff21262d, cyan };
    constexpr ButtonColours triggerButton { 0xff1a2a3a, cyan };
} // namespace BrowserColours

} // namespace kv5
