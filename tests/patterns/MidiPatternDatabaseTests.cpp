#include "core/DataPaths.h"
#include "patterns/MidiPatternDatabase.h"
#include "support/TemporaryFolder.h"

namespace
{
using namespace kv5;

struct MidiPatternDatabaseTests : juce::UnitTest
{
    MidiPatternDatabaseTests() : UnitTest ("MidiPatternDatabase", "patterns") {}

    void runTest() override
    {
        beginTest ("finds the shipped file");
        MidiPatternDatabase database;
        expect (database.getRandomPattern ("House").tracks.size() >= 3);

        // The program has the shipped file beside it, where no other can take its place.
        if (DataPaths::getExecutableFile().getSiblingFile ("data/midi_patterns.json").exists())
            return;

        const TemporaryFolder folder;
        const auto previousFolder = juce::File::getCurrentWorkingDirectory();
        const auto load = [&] (const char* json)
        {
            folder.getChildFile ("midi_patterns.json").replaceWithText (json);
            folder.get().setAsCurrentWorkingDirectory();
            const auto isLoaded = database.reload();
            previousFolder.setAsCurrentWorkingDirectory();
            return isLoaded;
        };

        beginTest ("wrong types keep the defaults, and silent tracks and patterns are dropped");
        expect (load (R"({ "patterns": [ 5,
            { "name": "trip", "genre": "Trip Hop", "tracks": [ { "steps": [1] } ] },
            { "name": "first", "genre": "Hip Hop", "tempoBpm": 88, "timeSignature": "7/8", "tracks": [ 1, { "steps": [0, 0.5] },
                { "midiNote": 42.9, "name": 3, "steps": [1e20, "x", -1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1] },
                { "midiNote": 1e20, "steps": [1] }, { "category": "PERCUSSION", "steps": [1] } ] },
            { "name": "second", "genre": "hip hop", "timeSignature": "3/4/4", "tracks": [ { "steps": [1] } ] },
            { "name": "exact", "genre": "Hop", "tempoBpm": 77, "tracks": [ { "steps": [1] } ] },
            { "genre": "Silence", "tracks": [] } ] })"));

        expectEquals (database.getGenres().joinIntoString (","), juce::String ("Hip Hop,Hop,Trip Hop"));
        expectEquals (database.getPatternCountForGenre ("HIP HOP"), 2);

        const auto first = database.getPattern ("hip hop", 0);
        expect (first.tempoBpm == 88.0 && first.timeSigNumerator == 7 && first.timeSigDenominator == 8 && first.tracks.size() == 3);
        expect (first.tracks.at (0).name == "Kick" && first.tracks[0].steps == rowFromText ("x.x............."));
        expect (first.tracks.at (0).category == DrumCategory::HiHat && first.tracks.at (1).category == DrumCategory::Other
                && first.tracks.at (2).category == DrumCategory::Perc);
        expect (database.getPattern ("hip hop", 1).timeSigNumerator == 4 && database.getPattern ("hip hop", 2).tracks.empty());

        beginTest ("an exact genre wins over a similar one, and that over the built-in ones");
        expect (database.generatePattern ("hop", 0.0f, 0.0).tempoBpm == 77.0);
        expect (database.generatePattern ("trip", 0.0f, 150.0).name == "trip" && database.generatePattern ("trip", 0.0f, 150.0).tempoBpm == 150.0);
        expectEquals (database.generatePattern ("house", 0.0f, 0.0).name, juce::String ("House (Chicago)"));
        expectEquals (database.generatePattern ("polka", 0.0f, 0.0).name, juce::String ("Techno (Berlin)"));

        beginTest ("a broken file leaves the patterns, and the built-in genres take over");
        for (const auto* json : { "{ \"patterns\": [", "{ \"patterns\": {} }", "[]" })
            expect (! load (json) && database.getPatternCountForGenre ("hop") == 1 && database.getCombinedGenres().size() == 40);
    }
};

MidiPatternDatabaseTests midiPatternDatabaseTests;
} // namespace
