#include "core/Json.h"
#include "core/Text.h"
#include "patterns/UserPatternDatabase.h"
#include "support/FullDisk.h"
#include "support/TemporaryFolder.h"

#include <set>

namespace
{
using namespace kv5;

const auto fourOnTheFloor = rowFromText ("x...x...x...x...");

juce::String namesOf (const std::vector<UserPattern>& patterns)
{
    juce::StringArray names;

    for (const auto& pattern : patterns)
        names.add (pattern.name);

    return names.joinIntoString (" ");
}

struct UserPatternDatabaseTests : juce::UnitTest
{
    UserPatternDatabaseTests() : UnitTest ("UserPatternDatabase", "patterns") {}

    void runTest() override
    {
        testRestart();
        testRepairs();
        testQueries();
        testChanges();
        testUnreadableFiles();
        testThreads();
    }

    void testRestart()
    {
        beginTest ("a learned pattern is there after a restart, with its type, name and rolls");
        const TemporaryFolder folder;
        const auto file = folder.getChildFile ("new/patterns.json");

        std::vector<StepData> details (3);
        details[2].rollStyle = RollStyle::Triplet;
        details[2].rollCount = 3;
        details[2].pan = -0.3f;

        UserPatternDatabase store (file);
        const auto hats = store.learnPatternWithRolls (utf8 ("Fuego 🔥"), DrumCategory::HiHat, StepRow (24, 1), details, "trap", "Open", true);
        store.learnPattern ("Claps", DrumCategory::Clap, rowFromText ("....x.......x..."));

        expect (! file.loadFileAsString().containsChar ('\n'));
        expect (! parseJson (file)["patterns"][1].hasProperty ("rollData"));

        const auto reloaded = UserPatternDatabase (file).getAllPatterns();
        expectEquals ((int) reloaded.size(), 2);
        expectEquals (juce::JSON::toString (reloaded.at (0).toJson()), juce::JSON::toString (hats.toJson()));
        expect (reloaded[0].name == hats.name && reloaded[0].createdAt == hats.createdAt && reloaded[0].gridType == 24);
        expect (reloaded[0].typeClassified && reloaded[0].rhythmicType == RhythmicType::Straight16th);
        expect (reloaded[0].rollData.size() == 24 && reloaded[0].rollData[2].rollCount == 3 && reloaded[0].rollData[2].pan == -0.3f);
        expect (reloaded.at (1).category == DrumCategory::Other && reloaded[1].rollData.size() == 16);
    }

    void testRepairs()
    {
        beginTest ("incomplete records are completed");
        const auto partial = UserPattern::fromJson (
            parseJson (R"({ "steps": [1, 256, 1e20], "velocities": [7], "gridType": 20, "category": "RIM", "typeClassified": true })"));

        expect (partial.steps == StepRow { 1, 0, 255 } && partial.velocities == StepRow { 7, 100, 100 } && partial.rollData.size() == 3);
        expect (partial.gridType == 16 && partial.category == DrumCategory::Snare && ! partial.typeClassified);
        expect (partial.id.length() == 32 && partial.createdAt == juce::Time());

        for (const auto& notAnObject : { juce::var (3), parseJson ("[1]") })
        {
            const auto pattern = UserPattern::fromJson (notAnObject);
            expect (pattern.steps == StepRow (16, 0) && pattern.category == DrumCategory::Kick && pattern.id.length() == 32);
        }
    }

    void testQueries()
    {
        beginTest ("queries by genre, type and channel");
        const TemporaryFolder folder;
        const auto file = folder.getChildFile ("patterns.json");
        file.replaceWithText (R"({ "patterns": [ { "name": "untyped", "genre": "house", "category": "kick" } ] })");

        UserPatternDatabase store (file);
        const auto four = store.learnPattern ("four", DrumCategory::Kick, fourOnTheFloor, "House");
        store.learnPattern ("loose", DrumCategory::Kick, rowFromText ("x..............."));
        store.learnPattern ("rim", DrumCategory::Snare, fourOnTheFloor, "dnb", "Rim", true);

        expectEquals (namesOf (store.getPatternsForGenreAndCategory ("HOUSE", DrumCategory::Kick)), juce::String ("untyped four"));
        expectEquals (namesOf (store.getPatternsForGenreAndCategory ({}, DrumCategory::Kick)), juce::String ("loose"));
        expectEquals (namesOf (store.getPatternsForQuery ({}, DrumCategory::Kick, RhythmicType::Sparse)), juce::String ("untyped loose"));
        expectEquals (namesOf (store.getPatternsForSubcategory ({}, "snare 2")), juce::String ("rim"));
        expectEquals (namesOf (store.getPatternsForSubcategory ("DnB", "rimshot")), juce::String ("rim"));
        expectEquals (namesOf (store.getPatternsForSubcategory ("house", {})), juce::String ("untyped four"));
        expectEquals (store.getPatternForSubcategory ("house", "rim").name, juce::String());
        expectEquals (store.getRandomPattern ("polka", DrumCategory::Snare, RhythmicType::Rolling).name, juce::String ("rim"));
        expectEquals (store.getUniqueSubcategoriesForGenre ({}).joinIntoString (" "), juce::String ("Kick Rim"));
        expectEquals (store.getUniqueGenres().joinIntoString (" ").toLowerCase(), juce::String ("dnb house house"));
        expect (store.findPatternId ("four", "house") == four.id && store.findPatternId ("Four", "House").isEmpty());
        expectEquals (store.getPatternCountByCategory()[DrumCategory::Kick], 3);
    }

    void testChanges()
    {
        beginTest ("deleting and renaming reach the file or change nothing; a use waits for the next save");
        const TemporaryFolder folder;
        const auto file = folder.getChildFile ("patterns.json");
        const auto stored = [&] { return UserPatternDatabase (file).getAllPatterns(); };

        UserPatternDatabase store (file);
        juce::StringArray ids;

        for (const auto* patternName : { "a", "b", "c" })
            ids.add (store.learnPattern (patternName, DrumCategory::Kick, fourOnTheFloor).id);

        expect (store.deletePattern (ids[1]) && store.renamePattern (ids[2], "z"));
        expect (! store.deletePattern (ids[1]) && ! store.renamePattern (ids[1], "y"));
        expectEquals (namesOf (stored()), juce::String ("a z"));

        store.markPatternUsed (ids[0]);
        expect (store.getPatternById (ids[0])->useCount == 1 && stored().at (0).useCount == 0);

        bool isAnythingDone = true;
        {
            const FullDisk fullDisk (100);
            store.learnPattern ("d", DrumCategory::Kick, fourOnTheFloor);
            isAnythingDone = store.deletePattern (ids[0]) || store.renamePattern (ids[0], "y") || store.save();
        }

        expect (! isAnythingDone);
        expectEquals (namesOf (stored()), juce::String ("a z"));
        expect (store.save() && stored().at (0).useCount == 1);
        expectEquals (namesOf (stored()), juce::String ("a z d"));

        store.clearAll();
        expect (stored().empty());
    }

    void testUnreadableFiles()
    {
        beginTest ("a file that can't be understood is kept aside");

        for (const juce::String content : { R"({ "patterns": [ { "name": "cut o)", "[1, 2]", R"({ "patterns": { "a": 1 } })" })
        {
            const TemporaryFolder folder;
            const auto file = folder.getChildFile ("patterns.json");
            file.replaceWithText (content);
            UserPatternDatabase (file).learnPattern ("new", DrumCategory::Kick, fourOnTheFloor);

            expectEquals (folder.get().findChildFiles (juce::File::findFiles, false, "*.unreadable-*")[0].loadFileAsString(), content);
            expectEquals (UserPatternDatabase (file).getPatternCount(), 1);
        }
    }

    void testThreads()
    {
        beginTest ("threads that learn and rename at once lose nothing");
        constexpr int numThreads = 8, numEach = 5;
        const TemporaryFolder folder;
        UserPatternDatabase store (folder.getChildFile ("patterns.json"));
        std::vector<std::thread> threads;

        for (int i = 0; i < numThreads; ++i)
            threads.emplace_back ([&]
            {
                for (int n = 0; n < numEach; ++n)
                    store.renamePattern (store.learnPattern ("new", DrumCategory::Kick, fourOnTheFloor).id, "renamed");
            });

        for (auto& thread : threads)
            thread.join();

        const UserPatternDatabase reloaded (store.getDatabaseFile());
        std::set<juce::String> renamedIds;

        for (const auto& pattern : reloaded.getAllPatterns())
            if (pattern.name == "renamed")
                renamedIds.insert (pattern.id);

        expectEquals ((int) renamedIds.size(), numThreads * numEach);
    }
};

UserPatternDatabaseTests userPatternDatabaseTests;
} // namespace
