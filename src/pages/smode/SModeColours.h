#pragma once

#include "core/Juce.h"

/** The colours that several files of the page use. */
namespace kv5::smode::colours
{

// Of buttons.
constexpr juce::uint32 plain = 0xff2d2d3a;
constexpr juce::uint32 tempoTool = 0xff21262d;
constexpr juce::uint32 go = 0xff2d6d3a;
constexpr juce::uint32 stop = 0xff6d2d2d;

inline juce::Colour ofStem (int stemIndex)
{
    constexpr juce::uint32 stemColours[] { 0xffb388ff, 0xffff7043, 0xff42a5f5, 0xff66bb6a };
    return juce::Colour (stemColours[(size_t) stemIndex % std::size (stemColours)]);
}

} // namespace kv5::smode::colours
