#include "pages/wavepreview/SlicePlan.h"
#include "support/DrumStem.h"

namespace
{
using namespace kv5;
using Granularity = SlicePlan::Granularity;

/** Ten seconds at 120 BPM, with bar lines at 0.25, 2.25 ... and loops of one bar on the first three. */
SlicePlan makePlan()
{
    BeatGridInfo grid;
    grid.audioLength = 10.0;
    grid.downbeatTime = 0.25;
    grid.loops = { { 0.25, 2.25, 0, 1 }, { 2.25, 4.25, 1, 1 }, { 4.25, 6.25, 2, 1 } };

    SlicePlan plan;
    plan.adopt ({ grid });
    return plan;
}

/** Twelve bars at 140 BPM over a drone: kicks that swell for 8 ms, louder on the backbeat, and between them hats
    that rise at once.
*/
PreviewAudio makeDrums (double firstKickSeconds, double looseSeconds = 0.0, bool hasSoftKicks = false)
{
    constexpr double beat = 60.0 / 140.0, twoPi = juce::MathConstants<double>::twoPi;
    juce::AudioBuffer<float> buffer (1, (int) ((firstKickSeconds + 48 * beat) * signals::sampleRate));

    for (int i = 0; i < buffer.getNumSamples(); ++i)
    {
        const auto time = i / signals::sampleRate - firstKickSeconds;
        const auto number = (int) std::floor (time / beat);
        const auto sinceKick = time - number * beat - looseSeconds * (number % 3), sinceHat = time - (number + 0.5) * beat;
        const auto isSoft = hasSoftKicks && number % 2 == 0;
        const auto level = number % 2 == 0 ? 0.55 : 0.9, attack = isSoft ? 0.03 : 0.008, pitch = isSoft ? 50.0 : 300.0;
        const auto kick = sinceKick < 0.0 ? 0.0 : level * std::min (sinceKick / attack, std::exp (-sinceKick / 0.05)) * std::sin (twoPi * pitch * sinceKick);
        const auto hat = sinceHat < 0.0 ? 0.0 : 0.45 * std::exp (-sinceHat / 0.02) * std::sin (twoPi * 8000.0 * sinceHat);
        buffer.setSample (0, i, time < 0.0 ? 0.0f : (float) (kick + hat + 0.03 * std::sin (twoPi * 110.0 * time)));
    }

    return PreviewAudio ({ std::move (buffer), signals::sampleRate });
}

TempoFinding layGridAt (float bpm, const PreviewAudio& audio)
{
    BPMResult result;
    result.bpm = bpm;
    return layGrid (result, audio);
}

PreviewAudio play (const DrumStem& stem)
{
    return PreviewAudio ({ stem.render(), signals::sampleRate });
}

juce::String times (int count, const char* bars)
{
    return juce::String::repeatedString (bars, count);
}

/** The plan of a song whose tempo was heard a little wrong. */
SlicePlan planFor (const DrumStem& stem)
{
    SlicePlan plan;
    plan.adopt (layGridAt ((float) stem.bpm + 0.33f, play (stem)));
    return plan;
}

/** Selects some bars as a hand does, with a little more at both ends. */
void selectAndFit (SlicePlan& plan, SlicePlan::Span bars)
{
    plan.select (bars.expanded (0.1));

    if (plan.needsFit())
        plan.setFit (plan.findFit());
}

juce::String describe (const std::vector<SlicePlan::Span>& slices)
{
    juce::StringArray texts;

    for (const auto slice : slices)
        texts.add (juce::String::formatted ("%.4g-%.4g", slice.getStart(), slice.getEnd()));

    return texts.joinIntoString (" ");
}

juce::String describe (const std::vector<LoopBoundary>& loops)
{
    juce::StringArray texts;

    for (const auto& loop : loops)
        texts.add (juce::String::formatted ("%.2f-%.2f:%d+%d", loop.startTime, loop.endTime, loop.startBar, loop.numBars));

    return texts.joinIntoString (" ");
}

struct SlicePlanTests : juce::UnitTest
{
    SlicePlanTests() : UnitTest ("SlicePlan", "pages") {}

    void runTest() override
    {
        testPoints();
        testLoopEdits();
        testGrid();
        testAnalysis();
        testPhase();
        testLoopsOfSongs();
        testTempoOfSongs();
        testOctaves();
        testDownbeatOfSongs();
        testParts();
    }

    void testPoints()
    {
        beginTest ("manual points lie on the grid inside the selection");
        const struct
        {
            SlicePlan::Span selection;
            Granularity granularity;
            const char* slices;
        } cases[] {
            { { 1.0, 5.0 }, Granularity::bar, "2.25-4.25 4.25-5" },
            { { 1.0, 3.0 }, Granularity::halfBar, "1.25-2.25 2.25-3" },
            { { 1.2508, 2.255 }, Granularity::beat, "1.251-1.75 1.75-2.255" },// raised to the start; no sliver at the end
            { { 2.258, 6.0 }, Granularity::bar, "2.258-4.25 4.25-6" },        // a hit that lost a little keeps its bar
            { { 0.0, 0.5 }, Granularity::halfBeat, "0-0.25 0.25-0.5" },       // also before the downbeat
            { { 1.0, 1.25 }, Granularity::quarterBeat, "1-1.125 1.125-1.25" },
            { { 0.5, 2.0 }, Granularity::bar, "0.5-2" },                      // no line in the selection
            { { 3.0, 3.04 }, Granularity::bar, "0.25-2.25 2.25-4.25 4.25-6.25 6.25-8.25 8.25-10" },
        };

        for (const auto& row : cases)
        {
            auto plan = makePlan();
            plan.setGranularity (row.granularity);
            plan.select (row.selection);
            expect (plan.getActivePoints().empty());
            plan.setAutoMode (false);
            expectEquals (describe (plan.getSlices()), juce::String (row.slices));
        }

        beginTest ("slices in which the drums rest are counted as they will sound");
        juce::AudioBuffer<float> kicks (1, juce::roundToInt (10.0 * signals::sampleRate));
        kicks.clear();

        for (const auto seconds : { 0.3, 2.3, 4.3, 6.3, 8.3 })
            kicks.setSample (0, juce::roundToInt (seconds * signals::sampleRate), 1.0f);

        const PreviewAudio audio ({ std::move (kicks), signals::sampleRate });
        auto sparse = makePlan();
        sparse.setAutoMode (false);
        expectEquals ((int) sparse.countWrittenSlices (audio, 1.0), 10);
        expectEquals ((int) sparse.countWrittenSlices (audio, 2.0), 15, "a kick is nearer to the slices behind it");

        beginTest ("an erased slice joins the one before");
        auto plan = makePlan();
        plan.setAutoMode (false);
        plan.setGranularity (Granularity::bar);
        plan.erase ({ 3.0, 5.0 });
        plan.erase ({ 9.0, 9.0 });
        expectEquals (describe (plan.getSlices()), juce::String ("0.25-6.25 6.25-10"));
    }

    void testLoopEdits()
    {
        beginTest ("a boundary moves both its loops and passes no other edge; one loop always stays");
        auto plan = makePlan();
        expectEquals (plan.moveBoundary (2.25, 3.5), 3.5);
        expectEquals (describe (plan.getGrid().loops), juce::String ("0.25-3.50:0+2 3.50-4.25:2+1 4.25-6.25:3+1"));
        expectWithinAbsoluteError (plan.moveBoundary (3.5, 9.0), 4.2, 1.0e-9);
        expectEquals (plan.moveBoundary (6.25, 99.0), 10.0);

        plan.erase ({ 4.22, 4.22 });
        expectEquals (plan.moveBoundary (4.25, 0.0), 4.2);
        expectEquals (describe (plan.getGrid().loops), juce::String ("0.25-4.20:0+2 4.20-10.00:2+3"));

        plan.erase ({ 0.0, 10.0 });
        expectEquals ((int) plan.getSlices().size(), 1);

        beginTest ("also when the selection begins a little late in its first bar");
        const DrumStem song { times (20, "x"), 120.0 };
        auto late = planFor (song);
        late.select ({ late.getGrid().downbeatTime + 8.012, 40.0 });
        late.setLoops (findLoops (play (song), late.getGrid(), late.getSelection()));
        const auto& loops = late.getGrid().loops;
        late.moveBoundary (loops[1].startTime, loops[1].startTime + 0.5);
        expectWithinAbsoluteError (loops[1].startTime, loops[0].endTime, 1.0e-9);
        expectGreaterThan (loops[1].startTime, 16.0);
    }

    void testGrid()
    {
        beginTest ("the downbeat stays in the first bar, a lock refuses changes, a late detection keeps the user's tempo");
        auto plan = makePlan();
        expect (! plan.needsLoops());
        plan.setDownbeat (-0.5);
        expectEquals (plan.getGrid().downbeatTime, 1.5);
        plan.setTempo (240.0);
        expectEquals (plan.getGrid().downbeatTime, 0.5);
        expect (plan.needsLoops());

        plan.adopt ({ makePlan().getGrid() });
        plan.setLocked (true);
        plan.setTempo (90.0);
        plan.setDownbeat (0.1);
        plan.setBeatsPerBar (3);
        expect (plan.getGrid().bpmResult.bpm == 240.0f && plan.getGrid().downbeatTime == 0.5 && plan.getGrid().beatsPerBar == 4);

        beginTest ("audio of another length in the file's place gets its own grid");
        auto longer = makePlan().getGrid();
        longer.audioLength *= 2.0;
        plan.adopt ({ longer });
        expect (! plan.isLocked() && plan.selectsAll() && plan.getGrid().bpmResult.bpm == longer.bpmResult.bpm);

        beginTest ("a place-holder becomes a tempo when the user sets or chooses one");
        const std::function<void (SlicePlan&)> choices[] { [] (SlicePlan& p) { p.setTempo (120.0); },
                                                           [] (SlicePlan& p) { p.chooseTempo (120.0); },
                                                           [] (SlicePlan& p) { p.scaleTempo (0.5); } };

        for (const auto& choose : choices)
        {
            TempoFinding nothing;
            nothing.grid.bpmResult.detectorSource = "Default";
            plan = {};
            plan.adopt (nothing);
            expect (plan.getGrid().bpmResult.isPlaceholder());
            choose (plan);
            expect (! plan.getGrid().bpmResult.isPlaceholder());
        }
    }

    void testAnalysis()
    {
        const PreviewAudio audio ({ signals::beats128(), signals::sampleRate });
        BPMResult result;
        result.bpm = 128.0f;

        beginTest ("a tempo without a phase gets one; loops are whole bars from the selection's first bar line");
        const auto grid = layGrid (result, audio).grid;
        expectWithinAbsoluteError (grid.downbeatTime, 0.1, 0.005);
        expectEquals (describe (grid.loops), juce::String ("0.10-7.60:0+4 7.60-15.10:4+4"));
        expectEquals (describe (findLoops (audio, grid, { 2.5, 9.0 })), juce::String ("3.85-7.60:0+2"));
        expectEquals (describe (findLoops (audio, grid, { 0.0, 1.9 })), juce::String ("0.10-1.90:0+1"));
        expect (findLoops (audio, grid, { 0.5, 3.0 }).empty());

        beginTest ("an onset function gives a loop for each bar and a second tempo");
        result.dwtBPM = 128.0f;
        result.odfFrameRate = 128.0;
        result.odf.resize (2560);

        for (size_t frame = 13; frame < result.odf.size(); frame += 60)
            result.odf[frame] = 1.0f;

        const auto finding = layGrid (result, audio);
        expectWithinAbsoluteError (finding.secondBpm, 128.0f, 0.5f);
        expectEquals ((int) finding.grid.loops.size(), 10);
        expectEquals (finding.grid.loops.back().startBar, 9);
    }

    void expectJustBefore (double line, double hit)
    {
        expect (line <= hit && line > hit - gridToleranceSeconds, juce::String (line) + " for a hit at " + juce::String (hit));
    }

    void testPhase()
    {
        beginTest ("the grid begins just before the first kick, not on the hats nor at half tempo on the backbeat, and all bars fit");
        for (const auto& [firstKick, loose] : { std::pair (0.0, 0.0), { 0.1265, 0.0 }, { 1.0, 0.0 }, { 0.0, 0.006 }, { 0.3, 0.006 } })
        {
            const auto audio = makeDrums (firstKick, loose);
            const auto grid = layGridAt (140.0f, audio).grid;
            expectJustBefore (grid.downbeatTime, firstKick + (loose > 0.0 ? 0.002 : 0.0));
            expectEquals (layGridAt (70.0f, audio).grid.downbeatTime, grid.downbeatTime);
            expectEquals ((int) grid.loops.size(), 3);
            expectEquals ((int) findLoops (audio, grid, { 0.0, audio.getSeconds() - 0.01 }).size(), 3);
        }

        beginTest ("slices and loops begin before their kicks also where the first kick was cut off a little late; its loop stays whole");
        constexpr auto beat = 60.0 / 140.0;
        const auto cutLate = makeDrums (-0.004);
        SlicePlan plan;
        plan.adopt (layGridAt (140.0f, cutLate));
        const auto phrases = findLoops (cutLate, plan.getGrid(), { 0.0, 33 * beat });
        expect (phrases.size() == 2 && phrases[0].startTime == 0.0 && std::abs (phrases[0].endTime - 16 * beat) < 1.0e-6);
        expectJustBefore (phrases.back().startTime, 16 * beat - 0.004);
        plan.setAutoMode (false);
        expectJustBefore (plan.getActivePoints()[1], beat - 0.004);

        plan.setDownbeat (4 * beat - AttackMap::cutToleranceSeconds); // the earliest grid there is, slid by a bar
        expectEquals (plan.getActivePoints()[0], 0.0);

        beginTest ("a bar line attracts what is up to a beat away, but nothing from behind the file's end");
        const auto line = plan.getGrid().downbeatTime + 4 * beat, end = cutLate.getSeconds();
        const struct
        {
            double seconds, reach, result;
        } aims[] { { line + 0.9 * beat, 1.0, line }, { line - 0.2, 1.0, line }, { line + 0.2, 0.1, line + 0.2 }, { line + 1.1 * beat, 1.0, line + 1.1 * beat }, { end, 1.0, end } };

        for (const auto& aim : aims)
            expectWithinAbsoluteError (plan.attractToBar (aim.seconds, aim.reach), aim.result, 1.0e-9);

        beginTest ("a file of whole bars is one loop to the last frame, though the off-beats are louder and all hits a little late");
        juce::AudioBuffer<float> fiveBars (1, 10 * 44100);
        fiveBars.clear();

        for (int eighth = 0; eighth < 40; ++eighth)
            for (int i = 0; i < 2000; ++i)
                fiveBars.setSample (0, eighth * 11025 + 220 + i, (eighth % 2 == 0 ? 0.7f : 0.9f) * std::exp ((float) -i / 400.0f) * std::cos (0.1f * (float) i));

        const PreviewAudio cutAgain ({ fiveBars, 44100.0 });
        const auto finding = layGridAt (120.0f, cutAgain);
        const auto& loops = finding.grid.loops;
        expect (loops.size() == 1 && loops.front().numBars == 5 && loops.front().startTime == 0.0 && loops.front().endTime == 10.0);

        plan = {};
        plan.adopt (finding);
        plan.scaleTempo (0.5); // makes two and a half bars of them
        expectEquals (plan.getGrid().downbeatTime, finding.grid.downbeatTime);
        plan.scaleTempo (2.0);
        plan.setDownbeat (0.1);
        expectEquals (findLoops (cutAgain, plan.getGrid(), { 0.0, 10.0 }).front().startTime, 0.1);

        beginTest ("a soft kick is the first hit, too");
        expectWithinAbsoluteError (layGridAt (140.0f, makeDrums (0.3, 0.0, true)).grid.downbeatTime, 0.3, 0.03);

        beginTest ("it is fitted at every tempo, also one typed before the detection, until it is dragged or locked");
        const auto misheard = layGridAt (97.0f, makeDrums (0.1265));
        SlicePlan early, late;
        early.setTempo (140.0);
        early.adopt (misheard);
        expectJustBefore (early.getGrid().downbeatTime, 0.1265);

        late.adopt (misheard);
        late.setDownbeat (0.2);
        late.setTempo (140.0);
        expectEquals (late.getGrid().downbeatTime, 0.2);

        const auto fitted = early.getGrid().downbeatTime;
        auto once = early;
        once.setLocked (true);
        once.setLocked (false);
        once.setTempo (141.0);
        expectEquals (once.getGrid().downbeatTime, fitted);

        early.setTempo (141.0);
        expect (early.getGrid().downbeatTime != fitted);
        early.setTempo (140.0);
        expectEquals (early.getGrid().downbeatTime, fitted);
    }

    void testLoopsOfSongs()
    {
        beginTest ("loops begin where the drums come in, pass over silence and are four bars long at most");
        const struct
        {
            const char* form;
            juce::Range<int> selectedBars;
            const char* loops; ///< first bar + bars
        } cases[] {
            { "---xxxxxxxxxxxx-----", {}, "3+4 7+4 11+4" },
            { "xxxxxxxx------xxxxxxxx", {}, "0+4 4+4 14+4 18+4" },
            { "xxxxx--xxxxxxx-xxxx", {}, "0+4 7+4 11+4 15+4" }, // a last hit is no loop, but a stop belongs to its phrase
            { "x--xxxxxxxx", {}, "0+1 3+4 7+4" },
            { "----xxxx", {}, "0+4 4+4" }, // up to eight bars are taken as they are
            { "ssssssssxxxx", {}, "0+4 4+4 8+4" },
            { "xxxx--qqqqqqqqxxxx", {}, "0+4 14+4" },
            { "xxxx--qqqqqqqqxxxx", { 4, 14 }, "6+4 10+4" },
        };

        for (const auto& row : cases)
        {
            const DrumStem stem { row.form };
            const auto audio = play (stem);
            const auto grid = layGridAt (117.0f, audio).grid;
            const auto selection = stem.getBars (row.selectedBars.getStart(), row.selectedBars.getEnd());
            juce::StringArray loops;

            for (const auto& loop : selection.isEmpty() ? grid.loops : findLoops (audio, grid, selection.movedToStartAt (selection.getStart() - 0.001)))
            {
                const auto first = juce::roundToInt (loop.startTime / getBarSeconds (grid));
                loops.add (juce::String (first) + "+" + juce::String (loop.numBars));
                expectWithinAbsoluteError (loop.startTime, stem.getSecondsOf (4 * first), gridToleranceSeconds);
                expectWithinAbsoluteError (loop.endTime, stem.getSecondsOf (4 * (first + loop.numBars)), gridToleranceSeconds);
            }

            expectEquals (loops.joinIntoString (" "), juce::String (row.loops));
        }
    }

    void testTempoOfSongs()
    {
        beginTest ("every detected tempo is fitted to the last bar, and rounded only where that moves no beat");
        for (const auto& [bpm, isRound] : { std::pair (117.0, true), { 95.5, true }, { 117.013, false } })
        {
            BPMResult heard;
            heard.bpm = (float) bpm + 0.33f;
            heard.ioiBPM = (float) bpm / 2.0f - 0.4f;

            const auto finding = layGrid (heard, play ({ "--" + times (40, "x"), bpm }));
            expectWithinAbsoluteError ((double) finding.grid.bpmResult.bpm, bpm, isRound ? 0.0 : 0.002);
            expectEquals (juce::String (finding.offers.at (1).detector), juce::String ("Onsets"));
            expectWithinAbsoluteError (finding.offers.at (1).bpm, bpm / 2.0, 0.002);
        }

        beginTest ("a tapped tempo is fitted too, also one that was tapped before the detection");
        SlicePlan plan;
        plan.tapTempo (118.0);
        plan.adopt (layGridAt (97.0f, play ({ times (12, "x") })));
        plan.setFit (plan.findFit());
        expectEquals (plan.getGrid().bpmResult.bpm, 117.0f);
        plan.adopt (layGridAt (97.0f, play ({ times (12, "x") })));
        expectEquals (plan.getGrid().bpmResult.bpm, 117.0f, "it stays when the file is loaded again");

        beginTest ("a detection replaces no tempo of the user's, not even one that was halved before the first, and a locked one is not fitted");
        const auto found = layGridAt (117.0f, play ({ times (12, "x") }));
        auto foundNext = found;
        foundNext.grid.bpmResult.bpm = 100.0f;

        const struct
        {
            bool isDetected;
            std::function<void (SlicePlan&)> act;
            float bpm;
        } cases[] { { false, [] (SlicePlan& p) { p.scaleTempo (0.5); }, 60.0f },
                    { true, [] (SlicePlan& p) { p.scaleTempo (0.5); }, 58.5f },
                    { true, [] (SlicePlan& p) { p.setDownbeat (0.1); }, 117.0f },
                    { true, [] (SlicePlan& p) { p.tapTempo (118.0); p.setLocked (true); }, 118.0f },
                    { true, [] (SlicePlan& p) { p.setLocked (true); p.setLocked (false); }, 100.0f } };

        for (const auto& row : cases)
        {
            plan = {};

            if (row.isDetected)
                plan.adopt (found);

            row.act (plan);
            plan.adopt (foundNext);
            expectEquals (plan.getGrid().bpmResult.bpm, row.bpm);
            expect (! plan.needsFit());
        }
    }

    void testOctaves()
    {
        beginTest ("drums play in one octave, a short file is whole bars, a bar is known by its repetition, and the beat model is believed");
        const struct
        {
            const char* form;
            double bpm, heardBpm; ///< Nothing is heard at 0.
            bool heardByModel;
            double settledBpm;
        } cases[] {
            { "xxxxxxxxxxxx", 117.0, 58.5, false, 117.0 },
            { "xxxxxxxxxxxx", 95.0, 190.0, false, 95.0 },
            { "xxxxxxxxxxxx", 142.0, 142.0, false, 142.0 },
            { "xxxxxxxxxxxx", 117.0, 58.5, true, 58.5 },
            { "xxxxxxxxxxxx", 170.0, 173.9, false, 170.0 },
            { "pppppppppppp", 75.0, 150.0, false, 75.0 },
            { "pppppppppppp", 117.0, 156.0, false, 117.0 },
            { "pppppppppppp", 117.0, 0.0, false, 117.0 },
            { "pppppppppppp", 169.0, 0.0, false, 169.0 },
            { "xx", 117.0, 97.0, false, 117.0 },
            { "xx", 97.0, 150.0, false, 97.0 }, // too short for a fit that reaches further
            { "x", 140.0, 0.0, false, 140.0 },
            { "x", 174.0, 0.0, false, 174.0 },
            { "xxx", 117.0, 117.0, false, 117.0 }, // not four bars at 156
            { "-----", 140.0, 0.0, false, 120.0 }, // the place-holder
        };

        for (const auto& row : cases)
        {
            BPMResult heard;
            heard.beatThisUsed = row.heardByModel;

            if (row.heardBpm > 0.0)
                heard.bpm = (float) row.heardBpm;
            else
                heard.detectorSource = "Default";

            const auto finding = layGrid (heard, play ({ row.form, row.bpm }));
            expectWithinAbsoluteError ((double) finding.grid.bpmResult.bpm, row.settledBpm, 0.01, row.form);
            expect (finding.offers.empty() == (row.settledBpm == 120.0) && finding.grid.loops.empty() == finding.offers.empty(), row.form);
        }

        // Three beats played, two of rest
        const DrumStem stem { "x-", 132.0 };
        const auto audio = stem.render();
        const auto start = (int) (stem.getSecondsOf (1.0) * signals::sampleRate), bar = (int) (stem.getSecondsOf (5.0) * signals::sampleRate);
        juce::AudioBuffer<float> fiveFour (1, 8 * bar);

        for (int i = 0; i < 8; ++i)
            fiveFour.copyFrom (0, i * bar, audio, 0, start, bar);

        expectWithinAbsoluteError (layGridAt (132.0f, PreviewAudio ({ fiveFour, signals::sampleRate })).grid.bpmResult.bpm, 132.0f, 0.01f);
    }

    void testDownbeatOfSongs()
    {
        beginTest ("a song that was cut on a bar line has its first bar there, at half and double tempo too; any other at its first beat");
        const struct
        {
            const char* intro;
            double leadSeconds, downbeat;
        } cases[] { { "-p", 0.0, 0.0 }, { "-p", -0.005, -0.005 }, { "--", 0.7, 0.7 }, { "", 120.0 / 117.0, 120.0 / 117.0 } };

        for (const auto& row : cases)
        {
            auto plan = planFor ({ row.intro + times (12, "x"), 117.0, row.leadSeconds });
            plan.setAutoMode (false);
            plan.setGranularity (Granularity::bar);

            for (const auto factor : { 1.0, 0.5, 2.0 })
            {
                plan.scaleTempo (factor);
                const auto& grid = plan.getGrid();
                expectWithinAbsoluteError (std::remainder (grid.downbeatTime - row.downbeat, 240.0 / 117.0), -0.0015, 0.0015);

                if (row.downbeat <= 0.0)
                    expect (grid.downbeatTime < 0.0 && grid.beats.front().barNumber == 0 && plan.getActivePoints().front() == 0.0);
            }
        }
    }

    void testParts()
    {
        const DrumStem played { times (48, "x"), 117.0, 0.0, 0.015 };
        const auto whole = planFor (played);
        const auto isGridOf = [] (const SlicePlan& plan, const SlicePlan& other)
        { return plan.getGrid().bpmResult.bpm == other.getGrid().bpmResult.bpm && plan.getGrid().downbeatTime == other.getGrid().downbeatTime; };

        const auto expectOnBars = [&] (SlicePlan plan, int first, int stride)
        {
            plan.setAutoMode (false);
            plan.setGranularity (Granularity::bar);

            for (int i = 0; i < 4 / stride; ++i)
                expectWithinAbsoluteError (plan.getActivePoints().at ((size_t) i), played.getSecondsOf (4 * (first + i * stride)), 0.015);
        };

        beginTest ("a part of a played song gets a grid of its own, which Half keeps; all of it has the first one again");
        auto plan = whole;

        for (const auto first : { 5, 14, 30 })
        {
            selectAndFit (plan, played.getBars (first, first + 4));
            expectOnBars (plan, first, 1);
        }

        plan.adopt (layGridAt ((float) played.bpm + 0.33f, play (played))); // loaded again
        selectAndFit (plan, played.getBars (30, 34));
        expectOnBars (plan, 30, 1);

        plan.scaleTempo (0.5);
        expectOnBars (plan, 30, 2);
        selectAndFit (plan, played.getBars (14, 18));
        expectOnBars (plan, 14, 2);
        plan.scaleTempo (2.0);
        plan.selectAll();
        expect (isGridOf (plan, whole) && ! plan.needsFit());

        beginTest ("that grid leaves nothing to another recording in the file's place, though its tempo is typed before the detection");
        const DrumStem other { "-p" + times (12, "x") };
        selectAndFit (plan, played.getBars (14, 18));
        plan.setAudioLength (play (other).getSeconds());
        plan.setTempo (other.bpm);
        plan.adopt (layGridAt (117.0f, play (other)));
        expect (isGridOf (plan, planFor (other)));

        beginTest ("a grid that was set by hand or locked is not fitted, not even by a fit that is under way");
        const std::function<void (SlicePlan&)> interventions[] { [] (SlicePlan& p) { p.setTempo (117.0); },
                                                                 [] (SlicePlan& p) { p.setDownbeat (0.2); },
                                                                 [] (SlicePlan& p) { p.setLocked (true); } };

        for (const auto& intervene : interventions)
        {
            plan = whole;
            plan.select (played.getBars (14, 18));
            const auto fit = plan.findFit();
            intervene (plan);

            const auto chosen = plan;
            plan.setFit (fit);
            selectAndFit (plan, played.getBars (30, 34));
            expect (fit.has_value() && isGridOf (plan, chosen));
        }

        beginTest ("a machine's grid stays with its bar lines, in a sparse passage and in a rest too");
        const DrumStem programmed { times (12, "x") + "pppp----" + times (12, "x") };
        const auto steady = planFor (programmed);

        for (const auto first : { 4, 12, 16 })
        {
            plan = steady;
            selectAndFit (plan, programmed.getBars (first, first + 3) + 1.0);
            expect (isGridOf (plan, steady), "from bar " + juce::String (first));
        }
    }
};

SlicePlanTests slicePlanTests;
} // namespace
