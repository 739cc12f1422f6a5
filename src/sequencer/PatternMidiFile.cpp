#include "sequencer/PatternMidiFile.h"

#include "audio/MidiMappingService.h"
#include "core/AppAccess.h"
#include "core/DataPaths.h"
#include "core/TaggedLog.h"
#include "patterns/MidiFileGenerator.h"

namespace kv5
{
namespace
{
    constexpr TaggedLog logLine { "[StepSequencer] " };

    MidiMappingService* findMidiMapping()
    {
        return AppAccess::service<MidiMappingService> ("midi_mapping");
    }

    /** As the generator's map spells it. What is no drum of its own counts as percussion, as it does in a pattern set. */
    const char* getNoteWord (DrumCategory category)
    {
        switch (category)
        {
            case DrumCategory::Kick:   return "kick";
            case DrumCategory::Snare:  return "snare";
            case DrumCategory::HiHat:  return "hat";
            case DrumCategory::Tom:    return "tom";
            case DrumCategory::Cymbal: return "crash";
            case DrumCategory::Ride:   return "ride";
            case DrumCategory::Clap:   return "clap";
            default:                   return "perc";
        }
    }

    /** The row's name if that has a note, else the word for its category. */
    juce::String getNoteName (const SequencerRow& row)
    {
        if (MidiFileGenerator::findDrumNoteForName (row.name))
            return row.name;

        // A row that comes back from a saved state has kept its name, but not its category.
        const auto named = DrumMapping::getCategoryFromName (row.name);
        return getNoteWord (named != DrumCategory::Unknown ? named : row.category);
    }

    /** -1 for a row that is to play the note of its name; empty when all are. */
    std::vector<int> resolveNotes (const SequencerGrid& grid)
    {
        std::vector<int> notes;

        for (const auto& row : grid.rows)
            notes.push_back (registerLaneSampleWithMidiMap (row.file));

        const auto numResolved = (int) std::count_if (notes.begin(), notes.end(), [] (int note) { return note >= 0; });

        if (findMidiMapping() != nullptr)
            logLine ("midiMap override rows resolved: " + juce::String (numResolved) + "/" + juce::String (grid.getNumRows()));

        if (numResolved > 0)
            return notes;

        logLine ("No midiMap overrides - using GM fallback");
        return {};
    }
} // namespace

int registerLaneSampleWithMidiMap (const juce::File& sample)
{
    auto* mapping = findMidiMapping();
    return mapping != nullptr && sample.existsAsFile() ? mapping->registerSampleAtNextFreeNote (sample) : -1;
}

void PatternMidiFile::write (const SequencerGrid& grid)
{
    logLine ("=== REGENERATING MIDI FILE ===");

    if (const auto oldFile = std::exchange (file, juce::File()); oldFile.existsAsFile())
        oldFile.deleteFile();

    if (grid.isEmpty())
        return logLine ("Sequence is empty - clearing drag path");

    MidiFileGenerator::Grid cells;
    juce::StringArray names;

    for (const auto& row : grid.rows)
    {
        cells.push_back (row.steps);
        names.add (getNoteName (row));
    }

    const auto folder = juce::File::getSpecialLocation (juce::File::tempDirectory).getChildFile (DataPaths::folderName).getChildFile ("midi");
    const auto newFile = folder.getChildFile (MidiFileGenerator::generateUniqueFilename());

    if (! MidiFileGenerator::generateMidiFile (cells, names, resolveNotes (grid), grid.tempo, grid.getNumBeats(), newFile.getFullPathName()))
        return logLine ("Failed to generate MIDI file");

    file = newFile;
    logLine ("MIDI file generated: " + file.getFullPathName());
}

} // namespace kv5
