#include "patterns/EnhancedPatternLibrary.h"
#include "patterns/PatternLibrary.h"
#include "patterns/SamplePatterns.h"
#include "patterns/UserPatternDatabase.h"

namespace
{
using namespace kv5;

struct PatternLibraryTests : juce::UnitTest
{
    PatternLibraryTests() : UnitTest ("PatternLibrary", "patterns") {}

    void runTest() override
    {
        testRoles();
        testGenres();
        testVariation();
        testLearnedRows();
    }

    void testRoles()
    {
        beginTest ("roles from names and categories");
        for (const auto& [rowName, role] : { std::pair { "Snare and kick", "Kick" }, { "SD 2", "Snare" }, { "Open HH", "HiHat" },
                                             { "Hi-Hat", "HiHat" }, { "Shaker", "Perc" }, { "Ride", "Kick" } })
            expectEquals (PatternLibrary::getRoleName (PatternLibrary::parseRole (rowName)), juce::String (role), rowName);

        expect (PatternLibrary::categoryToRole (DrumCategory::Clap) == PatternRole::Perc);
        expect (PatternLibrary::roleToCategory ((PatternRole) 7) == DrumCategory::Other);
    }

    void testGenres()
    {
        beginTest ("a genre's name chooses the instruments beside its four rows");
        const auto generate = [] (const char* genre)
        {
            return PatternLibrary::generateFlexiblePattern (PatternLibrary::getGenreNames().indexOf (genre), 0.0f, 99.0);
        };

        for (const auto& [genre, further] : { std::pair { "Pop", "" }, { "UK Drill", "Clap,Pedal HH," }, { "Afro House", "Conga,Claves," },
                                              { "Drum & Bass (Neuro)", "Crash,Ride," }, { "Rock", "Tom High,Tom Low,Crash," } })
        {
            juce::String names;

            for (const auto& track : generate (genre).tracks)
                names << track.name << ",";

            expectEquals (names, juce::String ("Kick,Snare,Closed HH,Clap,") + further);
        }

        expect (generate ("UK Drill").tracks.at (5).steps == rowFromText ("x.xx.xx.x.xx.xx."));
        expect (generate ("Polka").name == "Empty" && generate ("Polka").tracks.empty() && generate ("Polka").tempoBpm == 99.0);
        expect (PatternLibrary::getGenreCount() == 40 && PatternLibrary::getGenreByIndex (40) == nullptr);

        beginTest ("the banks fill four tracks in any grid");
        juce::Random random (1);
        const auto disco = EnhancedPatternLibrary::getGenre ("disco")->generate (0.0f, GridType::EighthTriplets, random);
        expect (disco.tracks.size() == 4 && disco.tracks[0].steps == SamplePatterns::DISCO::KICK_FOUNDATION_1);
    }

    void testVariation()
    {
        beginTest ("variation adds and removes hits at the category's rate, up to an amount of 1");
        constexpr int numSteps = 40000;
        const auto shareOfHits = [] (std::uint8_t step, DrumCategory drum, float amount)
        {
            return (float) countHits (EnhancedPatternLibrary::applyVariation (StepRow (numSteps, step), drum, amount)) / numSteps;
        };

        expectWithinAbsoluteError (shareOfHits (0, DrumCategory::HiHat, 5.0f), 0.35f, 0.02f);
        expectWithinAbsoluteError (shareOfHits (90, DrumCategory::HiHat, 1.0f), 0.85f, 0.02f);
        expectWithinAbsoluteError (shareOfHits (0, DrumCategory::Kick, 0.5f), 0.075f, 0.02f);
        expectEquals (shareOfHits (0, DrumCategory::Perc, -1.0f), 0.0f);
        expect (PatternLibrary::applyVariation ({}, (PatternRole) 4, 1.0f) == CorePattern());

        beginTest ("tracks that are varied together don't get the same new hits");
        FlexiblePatternSet set;
        set.tracks.resize (50);
        PatternLibrary::applyFlexibleVariation (set, 1.0f);
        expect (std::any_of (set.tracks.begin(), set.tracks.end(), [&] (const auto& track) { return track.steps != set.tracks[0].steps; }));
    }

    void testLearnedRows()
    {
        beginTest ("a learned row is fitted to the grid, and without one there are rests");
        auto& store = UserPatternDatabase::getInstance();
        store.clearAll();
        store.learnPattern ("kick", DrumCategory::Kick, rowFromText ("x..x....x.x....."), "Mine");
        store.learnPattern ("two bars", DrumCategory::Snare, rowFromText ("x...............xxxxxxxxxxxxxxxx"), "Mine");

        const auto generate = [] (const char* genre, DrumCategory drum, int numSteps, bool useLearned = true)
        {
            return EnhancedPatternLibrary::generateCategoryPattern (genre, drum, (GridType) numSteps, 0.0f, useLearned);
        };

        expect (generate ("mine", DrumCategory::Kick, 32) == rowFromText ("xx....xx........xx..xx.........."));
        expect (generate ("mine", DrumCategory::Kick, 12) == rowFromText ("x.....x.x..."));
        expect (generate ("mine", DrumCategory::Kick, 16, false) == StepRow (16, 0));
        expect (generate ("mine", DrumCategory::Tom, 24) == StepRow (24, 0));
        expectEquals (countHits (generate ("mine", DrumCategory::Snare, 64)), 4);
        expectEquals ((int) generate ("mine", DrumCategory::Snare, 16).size(), 32);

        const auto set = EnhancedPatternLibrary::generateFullPattern ("Mine", GridType::Sixteenths, 0.0f);
        expect (set.genre == "Unknown" && countHits (set.tracks.at (0).steps) == 4);
        expectEquals (EnhancedPatternLibrary::getCombinedGenreNames().indexOf ("Mine"), 10);

        beginTest ("a row of another genre is taken now and then");
        int numTaken = 0;

        for (int i = 0; i < 60; ++i)
            numTaken += countHits (generate ("house", DrumCategory::Kick, 16)) > 0 ? 1 : 0;

        expect (numTaken > 0 && numTaken < 60);
        store.clearAll();
    }
};

PatternLibraryTests patternLibraryTests;
} // namespace
