#include "app/ProcessingJob.h"

namespace kv5
{

struct ProcessingJobTests : juce::UnitTest
{
    ProcessingJobTests() : UnitTest ("ProcessingJob", "app") {}

    void runTest() override
    {
        beginTest ("chooses the mode and moves the points into the exported file");

        using Mode = ProcessingMode;
        const std::vector<LoopBoundary> loops { { 1.0, 3.0 }, { 3.0, 5.0 } };

        const struct
        {
            bool isDrumStem, automatic;
            std::vector<double> points;
            std::vector<LoopBoundary> loops;
            double start, speed;
            Mode mode;
            std::vector<double> sent;
        } cases[] = {
            { true, true, {}, loops, 1.0, 1.0, Mode::TempoFirst, {} },
            { false, true, {}, loops, 1.0, 1.0, Mode::FullSong, {} },
            { false, false, { 1.0, 2.0 }, loops, 0.5, 2.0, Mode::GridSlice, { 0.25, 0.75 } },
            { true, true, { 1.0, 2.0 }, {}, 0.5, 1.005, Mode::GridSlice, { 0.5, 1.5 } },
            { true, false, {}, loops, 1.0, 2.0, Mode::GridSlice, { 0.0, 2.0, 4.0 } },
            { true, false, {}, {}, 0.0, 1.0, Mode::GridSlice, {} },
        };

        for (const auto& c : cases)
        {
            PreparedSelection selection { {}, c.isDrumStem, {}, c.automatic, c.points, c.start, 6.0, c.speed };
            selection.grid.loops = c.loops;

            const auto job = planJob (selection);
            expect (job.mode == c.mode && job.slicePoints == c.sent);
            expectEquals (job.grid.selectionOffset, c.start);
        }
    }
};

static ProcessingJobTests processingJobTests;

} // namespace kv5
