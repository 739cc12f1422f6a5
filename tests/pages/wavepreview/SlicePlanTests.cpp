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
    plan.adopt (grid);
    return plan;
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

        plan.adopt (makePlan().getGrid());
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
};

SlicePlanTests slicePlanTests;
} // namespace
