#pragma once

#include "core/Juce.h"

namespace kv5::ml
{

/** The labels a user put on a hit or a training sample: a set of HitTag bits. Files store the number. */
using HitTags = std::uint16_t;

namespace HitTag
{
    inline constexpr HitTags None = 0;
    inline constexpr HitTags K = 0x0001;       ///< Kick
    inline constexpr HitTags S = 0x0002;       ///< Snare
    inline constexpr HitTags H = 0x0004;       ///< Hi-hat
    inline constexpr HitTags C = 0x0008;       ///< Crash or cymbal
    inline constexpr HitTags P = 0x0010;       ///< Percussion
    inline constexpr HitTags R = 0x0020;       ///< Ride
    inline constexpr HitTags CL = 0x0040;      ///< Clap
    inline constexpr HitTags T = 0x0080;       ///< Tom
    inline constexpr HitTags DISCARD = 0x0100; ///< Rejected; overrides every other bit.
    inline constexpr HitTags CUSTOM = 0x0200;  ///< Belongs to one of the user's own categories.
} // namespace HitTag

/** "DISCARD", else the instruments as in "K&CL", else "?". */
juce::String getCompoundTagString (HitTags tags);

/** The same, but "CUSTOM" stands in place of the instruments when that bit is set. */
juce::String getTagString (HitTags tags);

} // namespace kv5::ml
