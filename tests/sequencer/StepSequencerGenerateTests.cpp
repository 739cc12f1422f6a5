#include "patterns/PatternSource.h"
#include "patterns/RhythmicPatternDatabase.h"
#include "patterns/UserPatternDatabase.h"
#include "sequencer/BarGeneratorButton.h"
#include "sequencer/library/PatternLibraryContents.h"
#include "sequencer/SetChannels.h"
#include "support/FullDisk.h"
#include "support/MessageLoop.h"
#include "support/RecordedLog.h"
#include "support/SequencerFixture.h"

namespace
{
using namespace kv5;

RhythmicPattern makePattern (const char* text)
{
    RhythmicPattern pattern;
    pattern.steps = rowFromText (text);
    return pattern;
}

struct StepSequencerGenerateTests : juce::UnitTest
{
    StepSequencerGenerateTests() : UnitTest ("StepSequencerGenerate", "sequencer") {}

    void runTest() override
    {
        for (const auto test : { &StepSequencerGenerateTests::testTiling, &StepSequencerGenerateTests::testClearing, &StepSequencerGenerateTests::testFirstClick,
                                 &StepSequencerGenerateTests::testLearning, &StepSequencerGenerateTests::testShippedPatterns, &StepSequencerGenerateTests::testSets,
                                 &StepSequencerGenerateTests::testRowsOfChannels })
        {
            emptyStores();
            (this->*test)();
        }

        emptyStores();
    }

    static void emptyStores()
    {
        UserPatternDatabase::getInstance().clearAll();
        RhythmicPatternDatabase::getInstance().clear();
    }

    void testTiling()
    {
        beginTest ("a pattern repeats over a longer row with its rolls");
        auto pattern = makePattern ("x.x");
        pattern.stepsPerBar = 8;
        pattern.rollData.resize (3);
        pattern.rollData[1].rollCount = pattern.rollData[2].rollCount = 3;

        SequencerRow row (8, "Kick");
        row.stepData[0].velocity = 0.2f;
        expectEquals (row.tile (pattern, 1), 2);
        expect (row.steps == rowFromText ("x.xx.xx.") && row.stepData[0].velocity == 1.0f && ! row.stepData[1].hasRoll());
        expect (row.stepData[5].rollCount == 3 && row.stepData[5].sourceStepCount == 3 && row.stepData[5].active);

        beginTest ("and at its speed on every grid; one that doesn't know its own is in sixteenths where it can be");
        expect (row.tile (pattern, 2) == 5 && row.stepData[7].rollCount == 3);

        for (const auto& [learned, learnedBars, bars, generated] : {
                 std::tuple { "x.....x.x...x...", 1, 1, "x..xx.x." },
                 { "x.....x.x...x...", 1, 1, "x...x.x..x.." },
                 { "x.....x.x...x...", 1, 1, "x...........x...x.......x......." },
                 { "x.....x.x...x...", 0, 2, "x..xx.x.x..xx.x." },
                 { "x.xx.xx.xx.x", 1, 1, "x.x.x.x.x.x.x.x." },
                 { "x.xx.xx.xx.x", 0, 1, "x.xx.xx.xx.xx.xx" },
                 { "x..x..x..x..x..x..x..x.x", 0, 2, "x..x..x..x..x..x..x..x.x" },
                 { "x...............x.......x.......", 1, 1, "x.......x...x..." },
                 { "x...............x.......x.......", 2, 2, "x...............x.......x......." } })
        {
            UserPattern own ({}, DrumCategory::Kick, rowFromText (learned));
            own.numBars = learnedBars;

            const auto expected = rowFromText (generated);
            SequencerRow kick ((int) expected.size(), "Kick");
            kick.tile (PatternSource::toRhythmicPattern (own), bars);
            expect (kick.steps == expected, juce::String (learned) + " -> " + generated);
        }
    }

    void testClearing()
    {
        beginTest ("Clear takes the hits and their rolls, and leaves a step its velocity, pitch and pan");
        SequencerFixture editor;
        StepData detail;
        detail.velocity = 0.2f;
        detail.rollCount = 3;
        editor.applyRollToCell (0, 4, detail);
        editor.clearUnlockedRows();
        expect (editor.isSequenceEmpty() && ! editor.getStepData (0, 4).hasRoll() && editor.getStepData (0, 4).velocity == 0.2f);
    }

    void testFirstClick()
    {
        beginTest ("Generate gives a beat before a genre is chosen or anything is learned");
        SequencerFixture editor;
        editor.getPanel().generateButton.onClick();
        expect (pumpMessagesUntil ([&] { return editor.getRowText (0).contains ("x") && editor.getRowText (1).contains ("x"); }));

        beginTest ("and in a genre that only the user's own patterns have");
        PatternSet own;
        own.genre = UserPatternDatabase::genreOfOwnPatterns;
        editor.applyPatternSet (own);
        editor.clearUnlockedRows();
        editor.generatePattern();
        expect (editor.getRowText (1).contains ("x") && editor.getRowText (2).contains ("x"));

        beginTest ("a dropped row keeps its cells until it is told what to generate");
        const juce::String byHand (".x.x.x.x.x.x.x.x");
        editor.filesDropped ({ editor.makeSample ("shaker.wav").getFullPathName() }, 300, 299);
        editor.setRowText (4, byHand);
        editor.generatePattern();
        editor.onChannelGenerate (4);
        editor.generateForCategory (editor.getRowCategory (4));
        expectEquals (editor.getRowText (4), byHand);

        editor.setRowPatternRole (4, PatternRole::HiHat);
        editor.onChannelGenerate (4);
        expect (editor.getRowCategory (4) == DrumCategory::HiHat && editor.getRowText (4) != byHand && editor.getRowText (4).contains ("x"));

        beginTest ("a ride is given a cymbal's pattern, not a kick's");
        editor.addTrackRow ({ 51, "Ride", DrumCategory::Ride });
        editor.onChannelGenerate (5);
        const auto cymbals = RhythmicPatternDatabase::getInstance().getAllPatternsForGenre ("hip_hop", DrumCategory::Cymbal);
        expect (std::any_of (cymbals.begin(), cymbals.end(), [&] (const auto& cymbal) { return cymbal.steps == editor.getGrid()[5].steps; }));

        beginTest ("and so are its beats");
        for (int round = 0; round < 40; ++round)
        {
            editor.clearUnlockedRows();
            editor.onBarGenerate (0, BarPatternGenerator::Mode::Fill);
            expect (editor.getRowText (5).matchesWildcard ("?.?.*", false), "the cymbals keep to eighths: " + editor.getRowText (5));
        }
    }

    void testLearning()
    {
        beginTest ("a learned row comes back from the library with its rolls, and without those of the row before it");
        SequencerFixture learned, applied;
        StepData roll;
        roll.rollCount = 3;
        learned.setRowText (2, "x.x.");
        learned.applyRollToCell (2, 2, roll);
        learned.learnCurrentRowPattern();
        applied.setRowText (2, "x...");
        applied.applyRollToCell (2, 0, roll);
        applied.applyPatternSet (PatternLibraryContents::assembleSets ("custom", UserPatternDatabase::getInstance(), {}).at (0));
        expect (applied.getStepData (2, 2).rollCount == 3 && ! applied.getStepData (2, 0).hasRoll());
        emptyStores();

        beginTest ("so do rows of dropped samples, each beside the four that a new sequencer has");
        SequencerFixture beat, later;
        beat.assignChosenSample (3, beat.makeSample ("Rim.wav"));
        beat.filesDropped ({ beat.makeSample ("808 Clap.wav").getFullPathName(), beat.makeSample ("Snare Rim.wav").getFullPathName() }, 0, 10000);
        beat.setRowPatternRole (5, PatternRole::Perc);

        for (int row = 0; row < 6; ++row)
            beat.setCell (row, row, true);

        {
            const RecordedLog log;
            beat.learnCurrentRowPattern();
            expectEquals (log.count ("SAVING DATABASE"), 1); // all patterns, while the window waits
        }

        for (const auto& set : PatternLibraryContents::assembleSets ("custom", UserPatternDatabase::getInstance(), {}))
            later.applyPatternSet (set);

        expectEquals (later.getNumRows(), 6);

        for (int row = 0; row < 6; ++row)
            expectEquals (later.getRowText (row), beat.getRowText (row));

        expect (later.getRowName (3) == "Clap" && later.getRowName (4) == "808 Clap" && later.getRowName (5) == "Snare Rim");

        emptyStores();

        beginTest ("a learned row is generated again, and a locked row is left alone");
        SequencerFixture editor;
        const juce::String kick ("x..x....x......."), snare ("....x...........");
        editor.setRowText (0, kick);
        editor.learnCurrentRowPattern();
        expectEquals (editor.messages[0], juce::String ("Pattern Learned: 1 pattern(s) saved to your library for custom"));
        expect (UserPatternDatabase::getInstance().getDatabaseFile().loadFileAsString().contains ("Kick - custom"));

        editor.learnCurrentRowPattern();
        expect (UserPatternDatabase::getInstance().findPatternId ("Kick - custom 2", "custom").isNotEmpty());
        editor.messages.remove (1);

        editor.setRowText (1, snare);
        editor.toggleRowLock (1);
        std::set<juce::String> generated;

        for (int round = 0; round < 40; ++round)
        {
            editor.generatePattern();
            generated.insert (editor.getRowText (0));
        }

        expect (generated == std::set { kick });

        editor.onBarGenerate (1, BarPatternGenerator::Mode::Break);
        editor.generateForCategory (DrumCategory::Snare);
        editor.clearUnlockedRows();
        editor.onRequestSampleForCategory = [&] (DrumCategory) { return editor.makeSample ("any.wav"); };
        editor.populateTracks();
        expect (editor.getRowText (1) == snare && editor.getRowName (1) == "Snare" && editor.getRowName (0) == "any");

        beginTest ("a learned channel without a row gets one");
        editor.removeRow (3);
        UserPatternDatabase::getInstance().learnPattern ("Toms", DrumCategory::Tom, rowFromText ("x..."));
        editor.generatePattern();
        editor.generatePattern();
        expect (editor.getNumRows() == 4 && editor.getRowName (3) == "Tom" && editor.getGrid()[3].midiNote == 54);

        beginTest ("what could not be saved is not reported as learned");
        const FullDisk fullDisk (10);
        editor.learnCurrentRowPattern();
        expect (editor.messages[1].startsWith ("Pattern Not Saved"));
    }

    void testShippedPatterns()
    {
        beginTest ("the first row that is generated waits for the shipped patterns; a request meanwhile is dropped");
        SequencerFixture editor;
        PatternSet genre;
        genre.genre = "house";
        editor.applyPatternSet (genre);

        auto secondRequestRan = false;
        editor.onChannelGenerate (0);
        editor.loadPatternDatabaseAsync ([&] { secondRequestRan = true; });
        expect (pumpMessagesUntil ([&] { return ! editor.isSequenceEmpty(); }));
        expect (! secondRequestRan && ! editor.getRowText (1).contains ("x"));

        beginTest ("and so does the first beat");
        RhythmicPatternDatabase::getInstance().clear();
        SequencerFixture fresh;
        findWidgets<BarGeneratorButton> (fresh)[0]->handleMenuResult (2);
        expect (fresh.isSequenceEmpty() && pumpMessagesUntil ([&] { return ! fresh.isSequenceEmpty(); }));

        beginTest ("a generated beat changes only its own steps");
        editor.clearUnlockedRows();

        for (int round = 0; round < 20 && editor.isSequenceEmpty(); ++round)
            editor.onBarGenerate (2, BarPatternGenerator::Mode::Fill);

        expect (! editor.isSequenceEmpty());

        for (int row = 0; row < editor.getNumRows(); ++row)
            expect (editor.getRowText (row).matchesWildcard ("........????....", false));

        beginTest ("an editor may go while the patterns load");
        RhythmicPatternDatabase::getInstance().clear();
        std::make_unique<SequencerFixture>()->onChannelGenerate (0);
        expect (deliverPostedMessages());
    }

    void testSets()
    {
        beginTest ("a set sizes the grid and fills its rows, locked or not; what has no row of its own takes none from others");
        SequencerFixture editor;
        editor.setRowText (2, "x..x");
        editor.setRowText (3, "x");
        editor.toggleRowLock (0);

        PatternSet set;
        set.genre = "drum_and_bass";
        set.basePatterns[DrumCategory::Kick] = makePattern ("x...............................");
        set.basePatterns[DrumCategory::HiHat] = makePattern ("xxxxxxxx");
        set.subcategoryPatterns["open HAT"].pattern = makePattern (".x");
        editor.applyPatternSet (set);

        expect (editor.getBars() == 2 && editor.getCell (0, 0) && editor.getRowText (2).startsWith ("xxxxxxxx.") && editor.getRowText (3).startsWith ("x.."));
        expectEquals (findWidgets<AccordionPanelHeader> (editor)[1]->getPreviewText(), juce::String ("drum_an..."));

        beginTest ("a flexible set replaces the rows, at a tempo that can be played");
        FlexiblePatternSet flexible;
        flexible.tempoBpm = 0.0;
        flexible.tracks.emplace_back (32).steps.assign (32, 1);
        editor.applyFlexiblePattern (flexible);
        expect (editor.getNumRows() == 1 && editor.getTempo() == 20.0 && editor.getCell (0, 15) && ! editor.getCell (0, 16));
    }

    void testRowsOfChannels()
    {
        beginTest ("a word in a sample's name gives a row to a sub-category only where the row's own category can spare it");
        using C = DrumCategory;
        PatternSet set;

        for (const auto category : { C::Kick, C::Snare, C::HiHat, C::Cymbal })
            set.basePatterns[category] = makePattern ("x");

        for (const auto& [name, category] : { std::pair { "Ride", C::Cymbal }, { "Clap", C::Perc }, { "Open Hat", C::HiHat } })
            set.subcategoryPatterns[name] = { category, name, makePattern ("x") };

        const std::vector<std::tuple<const char*, C, const char*>> kits[] {
            { { "Nightrider_kick", C::Kick, "Kick" }, { "Nightrider_808", C::Kick, "Kick" }, { "Nightrider_snare", C::Snare, "Snare" },
              { "Nightrider_hat", C::HiHat, "HiHat" }, { "Nightrider_crash", C::Cymbal, "Cymbal" } },
            { { "clap", C::Snare, "Snare" }, { "clap 2", C::Other, "Clap" }, { "clap 3", C::Perc, "Clap" } },
            { { "ride 1", C::Cymbal, "Ride" }, { "crash 1", C::Cymbal, "Cymbal" }, { "909 open hat", C::HiHat, "Open Hat" }, { "tick", C::HiHat, "HiHat" } },
        };

        for (const auto& kit : kits)
        {
            std::vector<SequencerRow> rows;

            for (const auto& [sample, category, channelName] : kit)
            {
                auto& row = rows.emplace_back (16, "Row");
                row.name = sample;
                row.file = juce::File::getCurrentWorkingDirectory().getChildFile (row.name + ".wav");
                row.category = category;
            }

            std::vector<juce::String> played (rows.size());

            for (const auto& channel : findRowsForChannels (set, rows))
                for (const auto row : channel.rows)
                    played[(size_t) row] = channel.name;

            for (size_t row = 0; row < rows.size(); ++row)
                expectEquals (played[row], juce::String (std::get<2> (kit[row])), rows[row].name);
        }

        beginTest ("a clap of another name plays on the clap's row in a beat without one, else in a row of its own");
        for (const auto& [drums, playedBy] : { std::pair<std::map<const char*, C>, const char*> { { { "Hand Clap", C::Perc }, { "Shaker", C::Perc } }, "Clap Shaker" },
                                               { { { "Hand Clap", C::HiHat }, { "Shaker", C::Perc } }, "Clap Shaker" },
                                               { { { "Clap", C::Perc }, { "Hand Clap", C::Perc } }, "Clap Hand Clap" },
                                               { { { "808 Clap", C::Perc } }, "808 Clap" },
                                               { { { "Snare Rim", C::Perc } }, "Snare Rim" } })
        {
            PatternSet beat;
            beat.isUserPattern = true;

            for (const auto& [name, category] : drums)
                beat.subcategoryPatterns[name] = { category, name, makePattern ("x") };

            SequencerFixture editor;
            juce::StringArray rows;

            for (const auto row : editor.applyPatternSet (beat))
                rows.add (editor.getRowName (row));

            expectEquals (rows.joinIntoString (" "), juce::String (playedBy));
        }
    }
};

StepSequencerGenerateTests stepSequencerGenerateTests;
} // namespace
