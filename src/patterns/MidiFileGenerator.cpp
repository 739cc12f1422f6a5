#include "patterns/MidiFileGenerator.h"

#include "core/SafeFiles.h"
#include "core/TaggedLog.h"

namespace kv5
{

namespace
{
constexpr TaggedLog logLine { "[MidiFileGenerator] " };

constexpr int ticksPerQuarterNote = 480;
constexpr int releaseTicks = 10; ///< Between a note's end and the next step.
constexpr int drumChannel = 10;
constexpr int kickNote = 72;
constexpr double minBpm = 20.0, maxBpm = 400.0;

juce::MidiMessage tempoEvent (double bpm)
{
    constexpr double microsecondsPerMinute = 60.0e6;
    return juce::MidiMessage::tempoMetaEvent ((int) (microsecondsPerMinute / (bpm >= minBpm ? std::min (bpm, maxBpm) : minBpm)));
}

std::vector<int> notesOfRows (int numRows, const juce::StringArray& rowNames, std::vector<int> overrides)
{
    overrides.resize ((size_t) numRows, -1);

    for (int row = 0; row < numRows; ++row)
        if (auto& note = overrides[(size_t) row]; ! juce::isPositiveAndBelow (note, 128))
            note = MidiFileGenerator::getDrumNoteForName (rowNames[row]);

    return overrides;
}

juce::MidiMessageSequence makeTrack (const MidiFileGenerator::Grid& grid, const std::vector<int>& notes, double bpm, int beats)
{
    const auto numSteps = grid.front().size();
    const auto ticksPerStep = std::max (1.0, std::floor ((double) std::max (beats, 1) * ticksPerQuarterNote / (double) numSteps));
    const auto noteTicks = std::max (1.0, ticksPerStep - releaseTicks);
    logLine ("Ticks per step: " + juce::String ((juce::int64) ticksPerStep));

    juce::MidiMessageSequence track;
    track.addEvent (tempoEvent (bpm));
    int numNotes = 0;

    for (size_t row = 0; row < grid.size(); ++row)
    {
        for (size_t step = 0; step < std::min (numSteps, grid[row].size()); ++step)
        {
            if (grid[row][step] == 0)
                continue;

            const auto tick = (double) step * ticksPerStep;
            track.addEvent (juce::MidiMessage::noteOn (drumChannel, notes[row], defaultStepVelocity), tick);
            track.addEvent (juce::MidiMessage::noteOff (drumChannel, notes[row]), tick + noteTicks);
            ++numNotes;
        }
    }

    logLine ("Notes added: " + juce::String (numNotes));
    track.addEvent (juce::MidiMessage::endOfTrack(), ticksPerStep * (double) numSteps);
    track.updateMatchedPairs(); // where rows share a note, ends the first before the second begins
    return track;
}

bool writeTrack (const juce::MidiMessageSequence& track, const juce::File& file)
{
    const auto fail = [] (const char* text) { logLine (text); return false; };

    juce::MidiFile midi;
    midi.setTicksPerQuarterNote (ticksPerQuarterNote);
    midi.addTrack (track);

    file.getParentDirectory().createDirectory();
    const juce::TemporaryFile temporary (file);

    {
        juce::FileOutputStream stream (temporary.getFile());

        if (! stream.openedOk())
            return fail ("Failed to open output file");

        if (! midi.writeTo (stream, 1) || ! isWrittenCompletely (stream))
            return fail ("Failed to write MIDI file");
    }

    if (! temporary.overwriteTargetFileWithTemporary())
        return fail ("Failed to write MIDI file");

    logLine ("MIDI file written: " + juce::String (file.getSize()) + " bytes");
    return true;
}
} // namespace

const std::map<juce::String, int> MidiFileGenerator::kDrumNoteMap {
    { "clap", 75 },   { "crash", 85 },  { "hat", 78 },    { "hi-hat", 78 }, { "hihat", 78 }, { "kick", kickNote }, { "perc", 75 },  { "perc 1", 75 },
    { "perc 2", 90 }, { "perc 3", 92 }, { "perc 4", 91 }, { "perc 5", 93 }, { "ride", 87 },  { "rim", 73 },        { "snare", 74 }, { "tom", 81 },
};

std::optional<int> MidiFileGenerator::findDrumNoteForName (const juce::String& name)
{
    const auto plainName = name.toLowerCase().trim();

    if (const auto found = kDrumNoteMap.find (plainName); found != kDrumNoteMap.end())
        return found->second;

    for (const auto& [word, note] : kDrumNoteMap)
        if (plainName.contains (word))
            return note;

    return std::nullopt;
}

int MidiFileGenerator::getDrumNoteForName (const juce::String& name)
{
    return findDrumNoteForName (name).value_or (kickNote);
}

bool MidiFileGenerator::generateMidiFile (const Grid& grid, const juce::StringArray& rowNames, const std::vector<int>& noteOverrides, double bpm,
                                          int beats, const juce::String& outputPath)
{
    logLine ("=== GENERATING MIDI FILE ===");
    logLine ("Output: " + outputPath);
    logLine ("Tempo: " + juce::String (bpm) + " BPM");
    logLine ("Overrides provided: " + juce::String (noteOverrides.size()));

    if (grid.empty() || grid.front().empty())
    {
        logLine ("Empty grid - skipping");
        return false;
    }

    logLine ("Grid: " + juce::String (grid.size()) + " rows x " + juce::String (grid.front().size()) + " steps");
    return writeTrack (makeTrack (grid, notesOfRows ((int) grid.size(), rowNames, noteOverrides), bpm, beats), juce::File (outputPath));
}

bool MidiFileGenerator::generateMidiFile (const Grid& grid, const juce::StringArray& rowNames, double bpm, int beats, const juce::String& outputPath)
{
    return generateMidiFile (grid, rowNames, {}, bpm, beats, outputPath);
}

bool MidiFileGenerator::hasActiveSteps (const Grid& grid)
{
    return std::any_of (grid.begin(), grid.end(), [] (const auto& row) { return countHits (row) > 0; });
}

juce::String MidiFileGenerator::generateUniqueFilename()
{
    const auto digits = juce::String (juce::Random::getSystemRandom().nextInt (999)).paddedLeft ('0', 3);
    return "kv5_pattern_" + juce::Time::getCurrentTime().formatted ("%H%M%S") + "_" + digits + ".mid";
}

} // namespace kv5
