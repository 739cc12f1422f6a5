#pragma once

#include "core/Juce.h"

/** The button colours that several files of the page set. */
namespace kv5::smode::colours
{

constexpr juce::uint32 plain = 0xff2d2d3a;
constexpr juce::uint32 tempoTool = 0xff21262d;
constexpr juce::uint32 go = 0xff2d6d3a;
constexpr juce::uint32 stop = 0xff6d2d2d;

} // namespace kv5::smode::colours
