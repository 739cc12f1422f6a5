#pragma once

namespace kv5
{

/** What a drum sample is. Files store the values. */
enum class DrumCategory
{
    Kick,
    Snare,
    HiHat,
    Tom,
    Cymbal,
    Perc,
    Other,
    Unknown,
    Custom,
    Ride,
    Clap,
    Discard
};

} // namespace kv5
