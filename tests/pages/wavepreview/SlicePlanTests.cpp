#include "pages/wavepreview/SlicePlan.h"
#include "support/Signals.h"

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
    plan.adopt ({ {}, grid });
    return plan;
}

/** Twelve bars at 140 BPM over a drone: kicks that swell for 8 ms, louder on the backbeat, and between them hats
    that rise at once.
*/
PreviewAudio makeDrums (double firstKickSeconds, double looseSeconds = 0.0)
{
    constexpr double beat = 60.0 / 140.0, twoPi = juce::MathConstants<double>::twoPi;
    juce::AudioBuffer<float> buffer (1, (int) ((firstKickSeconds + 48 * beat) * signals::sampleRate));

    for (int i = 0; i < buffer.getNumSamples(); ++i)
    {
        const auto time = i / signals::sampleRate - firstKickSeconds;
        const auto number = (int) std::floor (time / beat);
        const auto sinceKick = time - number * beat - looseSeconds * (number % 3), sinceHat = time - (number + 0.5) * beat;
        const auto level = number % 2 == 0 ? 0.55 : 0.9;
        const auto kick = sinceKick < 0.0 ? 0.0 : level * std::min (sinceKick / 0.008, std::exp (-sinceKick / 0.05)) * std::sin (twoPi * 300.0 * sinceKick);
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

        plan.adopt ({ {}, makePlan().getGrid() });
        plan.setLocked (true);
        plan.setTempo (90.0);
        plan.setDownbeat (0.1);
        plan.setBeatsPerBar (3);
        expect (plan.getGrid().bpmResult.bpm == 240.0f && plan.getGrid().downbeatTime == 0.5 && plan.getGrid().beatsPerBar == 4);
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
};

SlicePlanTests slicePlanTests;
} // namespace
