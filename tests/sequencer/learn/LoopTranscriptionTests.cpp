#include "sequencer/learn/LoopSound.h"
#include "sequencer/learn/LoopTranscription.h"
#include "support/DrumLoopGenerator.h"
#include "support/Signals.h"

namespace kv5
{
namespace
{
LoopTranscription oneBar()
{
    LoopTranscription grid;
    grid.durationSeconds = 2.0f;
    grid.createStandardRows();
    return grid;
}

juce::String rowNames (const LoopTranscription& grid)
{
    juce::StringArray names;

    for (const auto& row : grid.rows)
        names.add (row.name);

    return names.joinIntoString (" ");
}

struct LoopTranscriptionTests : juce::UnitTest
{
    LoopTranscriptionTests() : UnitTest ("LoopTranscription", "sequencer") {}

    void runTest() override
    {
        testTiming();
        testRows();
        testMarkers();
        testSound();
    }

    void testTiming()
    {
        beginTest ("a name gives a tempo only where it states a usable one");
        for (const auto& [name, bpm] : { std::pair<const char*, double> { "Funk_96bpm", 96 }, { "loop 120 BPM", 120 }, { "BPM-140 break", 140 },
                                         { "beat_30bpm_bpm150", 150 }, { "kick_loop_42bpm_bpm 128", 128 }, { "4294967416bpm", 0 }, { "loop 120", 0 },
                                         { "LOOP_002_4bar_139.6bpm", 139.6 }, { "slice_007_97.125bpm", 97.125 }, { "bpm 87.5", 87.5 }, { "Funk.02.120bpm", 120 },
                                         { "Funk_90bpm_LOOP_001_4bar_99.0bpm", 99 } })
            expectEquals (timing::findBpmInName (name).value_or (timing::NamedTempo {}).bpm, (float) bpm, name);

        beginTest ("a loop keeps the supposed tempo where that gives whole bars, also three, else its length tells");
        for (const auto& [seconds, bpm] : { std::pair { 4.01, 120.0 }, { 6.0, 120.0 }, { 16.0 / 3.0, 90.0 }, { 5.5172, 174.0 }, { 1.7143, 140.0 }, { 0.4, 120.0 } })
            expectWithinAbsoluteError (timing::findBpmOfLength ((float) seconds, 120.0f), (float) bpm, 0.01f);

        beginTest ("sixteenths are straight, triplets swing, and quarters could be either");
        for (const auto& [numHits, binary, triplet, swing] : { std::tuple { 16, 100.0f, 25.0f, 50 }, { 12, 33.3f, 100.0f, 66 }, { 4, 100.0f, 100.0f, 55 }, { 0, 0.0f, 0.0f, 55 } })
        {
            timing::Hits hits;

            for (int i = 0; i < numHits; ++i)
                hits.push_back ({ 2.0f * (float) i / (float) numHits });

            const auto alignment = timing::Alignment::of (hits, 120.0f);
            expectWithinAbsoluteError (alignment.binary, binary, 0.1f);
            expectWithinAbsoluteError (alignment.triplet, triplet, 0.1f);
            expectEquals ((int) alignment.getSwingPercent(), swing);
        }
    }

    void testRows()
    {
        beginTest ("hits that come a little early land on their step, and never with velocity 0");
        auto grid = oneBar();
        grid.toggleCell (2, 1);
        grid.requantize ({ { 0.47f, DrumCategory::Kick, 1.0f }, { 1.99f, DrumCategory::Kick, 0.004f }, { 1.0f, DrumCategory::Other, 1.0f } });
        expect (grid.rows[0].steps[4] == 127 && grid.rows[0].steps[15] == 1);
        expectEquals ((int) grid.getPatternsToSave().size(), 1);

        beginTest ("bands become rows of built-in and of the user's categories, and no band three empty rows");
        const std::vector<bool> rests (8), hits { true, false, true };
        grid.takeBands ({ hits, rests, rests, hits }, { "kick", "Kick", "zzz", "shaker" }, { { "Shaker", 1.0f, 2.0f, juce::Colours::pink } });
        expectEquals (rowNames (grid), juce::String ("KICK KICK ZZZ SHAKER"));
        expect (grid.rows[0].steps == StepRow { 1, 0, 1 } && grid.rows[0].saveEnabled && ! grid.rows[1].saveEnabled);
        expect (grid.rows[2].category == DrumCategory::Unknown && grid.rows[2].colour == juce::Colour (0xff666666));
        expect (grid.rows[3].category == DrumCategory::Perc && grid.rows[3].colour == juce::Colours::pink);

        grid.takeBands ({ hits, hits, hits }, { "Perc", "Shaker", "Sub" }, { { "Shaker" }, { "Sub" } });
        const auto set = LearnedBeat { true, grid.getPatternsToSave() }.toPatternSet().value();
        expect (set.basePatterns.size() == 1 && set.subcategoryPatterns.size() == 2, "the user's categories are merged");

        grid.toggleCell (0, 9); // inside the grid, beyond the row
        expect (! grid.toggleLabel (0, 9) && grid.rows[0].steps.size() == 3);

        grid.takeBands ({}, {}, {});
        expectEquals (rowNames (grid), juce::String ("LOW MID HIGH"));

        beginTest ("a crash gets a hi-hat row but percussion markers, and a group without hits no row");
        LoopTranscription::Classification found { { { 0, 0.5f }, { 1, 1.0f } }, { { 7, { 0 } }, { 8 } } };
        found.hits[0].clusterId = 7;
        found.clusters[0].suggestedCategory = SuggestedCategory::Crash;
        found.clusters[0].pattern.steps = { -1, 4, 16 };
        grid.takeMarkers (found);
        grid.takeClusters (found);
        expect (rowNames (grid) == "CRASH" && grid.rows[0].category == DrumCategory::HiHat && grid.rows[0].steps[4] == 100 && countHits (grid.rows[0].steps) == 1);
        expect (grid.hitMarkers[0].category == DrumCategory::Perc && grid.hitMarkers[1].suggestedCategory == SuggestedCategory::None);
    }

    void testMarkers()
    {
        beginTest ("a cell brings a marker to the middle of its step and takes all unclassified ones of the step away");
        auto grid = oneBar();
        grid.takeMarkers (timing::Hits { { 0.51f, DrumCategory::HiHat }, { 0.625f, DrumCategory::HiHat } });
        grid.toggleCell (0, 4);
        expectEquals (grid.hitMarkers.back().timeSeconds, 0.5625f);
        grid.toggleCell (0, 4);
        expect (grid.hitMarkers.size() == 1 && grid.hitMarkers[0].index == 0 && grid.hitMarkers[0].timeSeconds == 0.625f);

        beginTest ("deleting or relabelling a snare leaves the kick on its step alone, and empty rows go");
        for (const auto deletes : { true, false })
        {
            grid = oneBar();
            grid.toggleCell (0, 4);
            grid.toggleCell (1, 4);

            if (deletes)
                grid.deleteHit (1);
            else
                expectEquals (grid.changeHitSuggestedCategory (1, SuggestedCategory::Clap)->row, 1);

            expectEquals (rowNames (grid), juce::String (deletes ? "KICK" : "KICK CLAP"));
            expect (grid.rows.front().isOn (4) && grid.rows.back().isOn (4));
        }

        expect (! grid.changeHitSuggestedCategory (1, SuggestedCategory::Clap) && ! grid.changeHitSuggestedCategory (2, SuggestedCategory::Tom));

        beginTest ("a hit that is moved to a row is there alone; an added one finds its instrument's row");
        grid.addCustomRow (DrumCategory::Tom, "FLOOR", {}, false);
        grid.assignHitToCustomRow (0, 2);
        expect (! grid.rows[0].isOn (4) && ! grid.rows[1].isOn (4) && grid.rows[2].isOn (4));
        expect (! grid.addHitAtTimeWithCategory (9.0f, SuggestedCategory::Clap).isNewRow && grid.rows[1].isOn (15));
    }

    void testSound()
    {
        beginTest ("a step's shape is measured as worked out by hand");
        juce::AudioBuffer<float> audio (2, 2000);
        audio.clear();
        audio.setSample (0, 1250, 1.0f);
        audio.setSample (0, 1251, -0.5f);
        audio.setSample (0, 1750, 0.5f);
        const LoopSound sound (audio, 8000.0);

        const auto hit = sound.computeFingerprintForStep (1, 2).value();
        const auto rest = sound.computeFingerprintForStep (0, 2).value();

        for (const auto& [measured, wanted] : { std::pair { hit.attackTimeMs, 0.25f }, { hit.crestFactor, 1.0f }, { hit.zeroCrossingRate, 0.002f },
                                                { hit.decayFactor, 0.8f }, { hit.temporalCentroid, 0.3335f }, { hit.transientStrength, 1.0f },
                                                { hit.bandEnergies[4], 1.0f }, { hit.bandEnergies[5], 0.0f }, { rest.temporalCentroid, 0.5f },
                                                { rest.decayFactor + rest.crestFactor + rest.transientStrength, 0.0f } })
            expectWithinAbsoluteError (measured, wanted, 0.0002f);

        expect (! sound.computeFingerprintForStep (0, 32));
        expect (sound.cutAround (0.0f, 0.05).getNumSamples() == 400 && sound.cutAround (0.25f, 0.05).getNumSamples() == 200);
        expectEquals (sound.cutAround (1.0f, 0.05).getNumSamples(), 0);

        beginTest ("the steps in which a hit begins sound like one, not those in which it rings on, and a kick hides no hat");
        juce::AudioBuffer<float> kicks (1, 88200);
        kicks.clear();

        for (const auto start : { 0, 22050, 66150 })
            kicks.copyFrom (0, start, signals::kick(), 0, 0, 22050);

        auto beat = kicks;
        beat.copyFrom (0, 44100, signals::kick(), 0, 0, 22050);

        for (const auto start : { 11025, 33075, 55125, 77175 })
            beat.addFrom (0, start, signals::hat(), 0, 0, 11025, 0.05f);

        for (const auto& [loop, reference, similar] : { std::tuple { &kicks, 4, "0 12" }, { &beat, 2, "6 10 14" } })
        {
            juce::StringArray found;

            for (const auto& [step, distance] : LoopSound (*loop, signals::sampleRate).findStepsLike (reference, 16, [] { return false; }).similar)
                found.add (juce::String (step));

            expectEquals (found.joinIntoString (" "), juce::String (similar));
        }

        beginTest ("the shortest loops give finite slices, and none gives none");
        for (const auto length : { 0, 1, 256 })
        {
            const auto slices = LoopSound (DrumLoopGenerator (1).make (120.0, (length + 0.5) / 44100.0), 44100.0).computeSpectralSlices();
            expectEquals ((int) slices.size(), length == 0 ? 0 : 256);
            expect (std::all_of (slices.begin(), slices.end(), [] (auto slice) { return slice.bands[3] >= 0.0f && slice.bands[3] <= 1.0f; }));
        }
    }
};

LoopTranscriptionTests loopTranscriptionTests;
} // namespace
} // namespace kv5
