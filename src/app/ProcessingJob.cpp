#include "app/ProcessingJob.h"
#include "core/AppAccess.h"
#include "core/TaggedLog.h"

namespace kv5
{

namespace
{
constexpr TaggedLog logDiagnostic { "🔍 [GRIDSLICE] " };
constexpr TaggedLog logAdjustment { "🔧 [GRIDSLICE] " };
constexpr TaggedLog logChoice { "🎵 [GRIDSLICE] " };

constexpr double unchangedSpeedTolerance = 0.01;

juce::String describeFirstPoints (const std::vector<double>& points)
{
    juce::StringArray texts;

    for (size_t i = 0; i < std::min<size_t> (3, points.size()); ++i)
        texts.add (juce::String (points[i], 4) + "s");

    return texts.joinIntoString (", ");
}

void logSelection (const PreparedSelection& selection)
{
    logDiagnostic ("=== SLICE COORDINATE DIAGNOSTIC ===");
    logDiagnostic ("Selection: " + juce::String (selection.startSeconds, 4) + "s - " + juce::String (selection.endSeconds, 4) + "s, duration "
                   + juce::String (selection.endSeconds - selection.startSeconds, 4) + "s");
    logDiagnostic ("Exported file: " + selection.exportedFile.getFullPathName());
    logDiagnostic (juce::String (selection.slicePoints.size()) + " slice points, first: " + describeFirstPoints (selection.slicePoints));
    logDiagnostic ("Tempo scale: " + juce::String (selection.speed, 3));
}

std::vector<double> pointsInExportedFile (const PreparedSelection& selection)
{
    auto points = selection.slicePoints;

    if (points.empty())
    {
        logAdjustment ("No slice points to adjust");
        return points;
    }

    if (selection.startSeconds > 0.0)
    {
        logAdjustment ("Step 1: Subtracting selection offset: " + juce::String (selection.startSeconds) + "s");

        for (auto& point : points)
            point -= selection.startSeconds;
    }

    if (std::abs (selection.speed - 1.0) > unchangedSpeedTolerance)
    {
        const auto factor = 1.0 / selection.speed;
        logAdjustment ("Step 2: Scaling slice points by 1/tempo (" + juce::String (factor) + ")");

        for (auto& point : points)
            point *= factor;
    }

    logAdjustment ("Final points, first: " + describeFirstPoints (points));
    return points;
}

/** The grid is already that of the exported speed, so its times are only shifted. */
std::vector<double> pointsAtLoopEdges (const BeatGridInfo& grid)
{
    logAdjustment ("No slice points but detected loops exist - using loop boundaries");
    std::vector<double> points;

    for (const auto& loop : grid.loops)
        points.push_back (loop.startTime - grid.selectionOffset);

    points.push_back (grid.loops.back().endTime - grid.selectionOffset);
    logAdjustment ("Generated " + juce::String (points.size()) + " slice points from " + juce::String (grid.loops.size()) + " detected loops (offset adjusted)");
    return points;
}
} // namespace

ProcessingJob planJob (const PreparedSelection& selection)
{
    logSelection (selection);

    ProcessingJob job { selection.exportedFile, selection.isDrumStem ? ProcessingMode::TempoFirst : ProcessingMode::FullSong,
                        selection.grid, pointsInExportedFile (selection) };
    job.grid.selectionOffset = selection.startSeconds;

    if (job.slicePoints.empty() && selection.slicesAutomatically)
        return job;

    job.mode = ProcessingMode::GridSlice;
    logChoice ("Manual slice mode - " + juce::String (job.slicePoints.size()) + " slice points - using GridSlice mode");

    if (job.slicePoints.empty() && ! job.grid.loops.empty())
        job.slicePoints = pointsAtLoopEdges (job.grid);

    return job;
}

void ProcessingJob::enqueue() const
{
    auto* coordinator = AppAccess::service<ProcessingCoordinatorService> ("processing.coordinator");

    if (coordinator == nullptr)
    {
        juce::Logger::writeToLog ("???? [TRACE] ERROR: Failed to get processing coordinator service!");

        if (auto* bus = AppAccess::bus())
            bus->publish ("processing.error", makePayload ({ { "code", "no_coordinator" }, { "msg", "Processing is not available" } }));
    }
    else if (slicePoints.empty())
    {
        coordinator->enqueue (input, (int) mode, grid);
    }
    else
    {
        coordinator->enqueue (input, (int) mode, grid, slicePoints);
    }
}

} // namespace kv5
