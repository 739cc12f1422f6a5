#include "patterns/RhythmicPatternDatabase.h"
#include "patterns/ShippedFiles.h"
#include "support/TemporaryFolder.h"

namespace
{
using namespace kv5;

struct RhythmicPatternDatabaseTests : juce::UnitTest
{
    RhythmicPatternDatabaseTests() : UnitTest ("RhythmicPatternDatabase", "patterns") {}

    void runTest() override
    {
        testFormats();
        testShippedFiles();
        testSearch();
    }

    void testFormats()
    {
        const TemporaryFolder folder;
        const auto fileWith = [&] (const char* json)
        {
            const auto file = folder.getChildFile ("patterns.json");
            file.replaceWithText (json);
            return file;
        };

        RhythmicPatternDatabase database;
        const auto pick = [&] (const char* genre, DrumCategory drum, RhythmicType type, int grid)
        {
            return database.getRandomPattern (genre, drum, type, grid);
        };

        beginTest ("rows with rolls are typed by density, and what is malformed is skipped");
        expect (database.loadFromFile (fileWith (R"({ "version": "2.0", "genres": { "techno": 3, "house": {
            "kick": { "patterns": [ 7, { "name": "no steps" },
                { "name": "dense", "steps": [1, 0], "rollData": [ { "rollStyle": 2 } ] },
                { "name": "sparse", "steps": [1, 0, 0, 0, 0, 0, 0, 0] },
                { "name": "syncopated", "steps": [1, 1, 1, 0, 0, 0, 0, 0, 0, 0] },
                { "name": "foundation", "steps": [1, 0, 0, 0], "gridType": 12 } ] },
            "snare": { "patterns": [ { "name": "roll", "steps": [1] } ] },
            "tom": [], "clap": { "patterns": [ { "steps": [1] } ] } } } })")));

        expect (database.isLoaded() && database.getTotalPatternCount() == 5);
        expect (database.getGenres() == std::vector<std::string> { "house", "techno" });

        const auto kicks = database.getAllPatternsForGenre ("house", DrumCategory::Kick);

        for (size_t type = 0; type < 4; ++type)
            expect (kicks.at (type).name == rhythmicTypeToString ((RhythmicType) type)
                    && pick ("house", DrumCategory::Kick, (RhythmicType) type, 0).name == kicks[type].name);

        expect (kicks[0].stepsPerBar == 12);
        expect (kicks[3].rollData.at (0).rollStyle == RollStyle::Triplet && kicks[3].rollData[0].rollCount == 0);

        beginTest ("a pick falls back to another grid, then to the foundation, and never to another genre");
        expect (pick ("house", DrumCategory::Kick, RhythmicType::Dense, 24).name == "dense");
        expect (pick ("house", DrumCategory::Kick, RhythmicType::Rolling, 24).name == "foundation");
        expect (pick ("house", DrumCategory::Clap, RhythmicType::Foundation, 0).name == "foundation");
        expect (pick ("house", DrumCategory::Snare, RhythmicType::Dense, 24).name == "roll");
        expect (pick ("House", DrumCategory::Kick, RhythmicType::Foundation, 0).steps.empty());

        beginTest ("an older file is typed by its keys and merges without listing a genre twice");
        expect (database.loadAdditionalFile (fileWith (R"({ "genres": { "house": {}, "dnb": { "snare": {
            "backbeat": [ { "name": "unread", "steps": [1, 1] } ], "Backbeat": [ { "steps": [1, 1, 1] } ] } } } })")));

        expect (database.getGenres() == std::vector<std::string> { "dnb", "house", "techno" });
        expect (database.getPatterns ("dnb", DrumCategory::Snare, RhythmicType::Backbeat).at (0).name.empty());
        expect (database.getPatterns ("dnb", DrumCategory::Snare, RhythmicType::Foundation).at (0).steps.size() == 3);
        expect (! database.loadAdditionalFile (fileWith (R"({ "genres": {} })")));

        beginTest ("a broken file leaves the contents, and one without genres empties them");
        for (const auto* json : { "", "{ \"genres", "[]" })
            expect (! database.loadFromFile (fileWith (json)) && ! database.loadAdditionalFile (fileWith (json)));

        expect (! database.loadFromFile (folder.getChildFile ("missing")) && database.getTotalPatternCount() == 7);
        expect (! database.loadFromFile (fileWith ("{}")) && database.getTotalPatternCount() == 0 && database.getGenres().empty());
    }

    void testShippedFiles()
    {
        beginTest ("every shipped genre can fill every row, also while it is being loaded");
        RhythmicPatternDatabase database;

        std::thread loader ([&]
        {
            database.loadFromFile (findShippedFile (ShippedFiles::patternsWithRolls));
            database.loadAdditionalFile (findShippedFile (ShippedFiles::latinPatterns));
        });

        for (int i = 0; i < 20; ++i)
            database.getPatterns ("salsa", DrumCategory::Kick, RhythmicType::Foundation);

        loader.join();
        const auto genres = database.getGenres();

        for (const auto* genre : { "hip_hop", "house", "reggaeton", "salsa", "cumbia", "samba" })
            expect (std::count (genres.begin(), genres.end(), genre) == 1, genre);

        for (const auto& genre : genres)
            for (int drum = 0; drum <= (int) DrumCategory::Perc; ++drum)
                expect (database.getPatternsByGrid (genre, (DrumCategory) drum, RhythmicType::Foundation, 16).size() >= 2,
                        RhythmicPatternDatabase::makeKey (genre, (DrumCategory) drum, RhythmicType::Foundation));

        beginTest ("a shipped groove keeps time on the hi-hat, and counts on no velocities, which are not played");

        for (const auto& genre : genres)
        {
            juce::StringArray names;

            for (int drum = 0; drum <= (int) DrumCategory::Perc; ++drum)
            {
                for (const auto& row : database.getAllPatternsForGenre (genre, (DrumCategory) drum))
                {
                    names.add (row.name);
                    expect (std::all_of (row.velocities.begin(), row.velocities.end(), [] (int velocity) { return velocity == 0 || velocity == 100; }), row.name);
                }
            }

            for (const auto& name : names)
                expect (names.contains (name.replace ("_Kick", "_HiHat")), name);
        }
    }

    void testSearch()
    {
        beginTest ("a shipped file is found in the nearest data folder that has it");
        const TemporaryFolder folder;
        const auto executableFolder = folder.getChildFile ("a/b/Korvane.app/Contents/MacOS");

        folder.getChildFile ("data/file.json").create();
        executableFolder.getChildFile ("data/another.json").create();
        expect (findShippedFile ("file.json", executableFolder) == juce::File());

        for (const auto* place : { "../Resources", "../../../..", "..", "." })
        {
            const auto file = executableFolder.getChildFile (place).getChildFile ("data/file.json");
            file.create();
            expect (findShippedFile ("file.json", executableFolder) == file, place);
        }
    }
};

RhythmicPatternDatabaseTests rhythmicPatternDatabaseTests;
} // namespace
