#pragma once

#include "sequencer/SequencerGrid.h"

namespace kv5
{

/** The one MIDI file in the temporary folder that holds a sequencer's pattern, ready to be dragged out. */
class PatternMidiFile
{
public:
    /** Replaces the file by one of a new name. Gives a note of the MIDI mapping to every row's sample that has none. */
    void write (const SequencerGrid& grid);

    /** File() when the grid was empty or could not be written. */
    const juce::File& getFile() const noexcept { return file; }

private:
    juce::File file;
};

/** The note on which the MIDI mapping plays the sample, a free one if it had none. -1 without the file, the mapping or a free note. */
int registerLaneSampleWithMidiMap (const juce::File& sample);

} // namespace kv5
