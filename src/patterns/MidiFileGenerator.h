#pragma once

#include "patterns/StepPattern.h"

namespace kv5
{

/** Writes a step grid as a Standard MIDI File: one track, on the drum channel. */
class MidiFileGenerator
{
public:
    using Grid = std::vector<StepRow>;

    /** Notes by lower-case name, in the program's own layout and not that of General MIDI. */
    static const std::map<juce::String, int> kDrumNoteMap;

    /** The note of the name, else of the first name in the map that it contains. */
    static std::optional<int> findDrumNoteForName (const juce::String& name);

    /** The same, and the kick's for a name that has none. */
    static int getDrumNoteForName (const juce::String& name);

    /** The first row gives the number of steps, which span `beats` quarter notes. A row plays its override when that
        is a MIDI note, else the note of its name. After a false, a file at the path is as it was.
    */
    static bool generateMidiFile (const Grid& grid, const juce::StringArray& rowNames, const std::vector<int>& noteOverrides, double bpm,
                                  int beats, const juce::String& outputPath);

    static bool generateMidiFile (const Grid& grid, const juce::StringArray& rowNames, double bpm, int beats, const juce::String& outputPath);

    static bool hasActiveSteps (const Grid& grid);

    /** "kv5_pattern_142530_042.mid" */
    static juce::String generateUniqueFilename();

    MidiFileGenerator() = delete;
};

} // namespace kv5
