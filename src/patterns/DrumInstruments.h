#pragma once

#include "classification/DrumCategory.h"

namespace kv5
{

/** A percussion sound of General MIDI. */
struct DrumInstrument
{
    int midiNote = 0;
    juce::String name, shortName;
    DrumCategory category = DrumCategory::Other;
    int priority = 1; ///< Rank inside the category, from 1 for its main sound to 10.
};

namespace DrumMapping
{
    /** Claps count as Perc here, and rides as Cymbal. */
    const std::vector<DrumInstrument>& getInstrumentLibrary();

    /** Positions in that list by MIDI note. */
    const std::map<int, size_t>& getNoteIndexMap();
} // namespace DrumMapping

} // namespace kv5
