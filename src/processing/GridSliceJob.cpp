#include "core/SafeFiles.h"
#include "core/Text.h"
#include "processing/ProcessingCoordinatorService.h"
#include "processing/ResultPayload.h"
#include "slicing/AttackCuts.h"
#include "slicing/SegmentWriter.h"

namespace kv5
{

namespace
{

constexpr double shortestSliceSeconds = 0.01;
constexpr double duplicateToleranceSeconds = 0.05;
constexpr double slackBeyondEndSeconds = 0.1;

void log (const char* text, const juce::String& rest = {})
{
    juce::Logger::writeToLog (utf8 (text) + rest);
}

juce::String seconds (double value)
{
    return juce::String (value, 3) + "s";
}

} // namespace

/** Cuts the recording at the loops and the slice points of one request. */
class ProcessingCoordinatorService::GridSlicer
{
public:
    GridSlicer (ProcessingCoordinatorService& service, const LoadedAudio& recording, const juce::File& folder, float tempo)
        : owner (service),
          audio (recording),
          writer (audio, folder),
          durationSeconds (audio.buffer.getNumSamples() / audio.sampleRate),
          tempoEnding (tempo > 0.0f ? "_" + juce::String (tempo) + "bpm.wav" : juce::String (".wav"))
    {
    }

    /** False when the service is stopping. */
    bool cutLoops (const BeatGridInfo& grid)
    {
        const auto numLoops = (int) grid.loops.size();
        owner.publishProgress (30, "Slicing detected loops...");
        log ("🔄 [GridSlice] === PHASE 1: SLICING DETECTED LOOPS (WHITE COLOR) ===");
        log ("🔄 [GridSlice] Number of loops: ", juce::String (numLoops));
        log ("🔧 [GridSlice] Selection offset for loops: ", juce::String (grid.selectionOffset, 4) + "s");

        for (int number = 1; number <= numLoops; ++number)
        {
            if (owner.stopping)
                return false;

            const auto& loop = grid.loops[(size_t) number - 1];
            const auto start = loop.startTime - grid.selectionOffset;
            const auto end = loop.endTime - grid.selectionOffset;
            const auto segment = writer.between (start, end);

            if (! segment.isInside)
            {
                log ("⚠️ [GridSlice] Skipping loop ", juce::String (number) + " - invalid bounds (absolute=" + seconds (loop.startTime) + ", relative=" + seconds (start)
                                                           + ", startSample=" + juce::String (segment.start) + ")");
                continue;
            }

            log ("🔄 [GridSlice] Loop ", juce::String (number) + ": ABSOLUTE " + seconds (loop.startTime) + " - " + seconds (loop.endTime) + utf8 (" → RELATIVE ")
                                             + seconds (start) + " - " + seconds (end) + " (" + juce::String (loop.numBars) + " bars)");

            if (write (segment, juce::String::formatted ("LOOP_%03d_%dbar", number, loop.numBars)))
                writtenLoops.emplace_back (start, end);

            owner.publishProgress (30 + number * 30 / numLoops, "Sliced " + juce::String (getNumLoops()) + " loops...");
        }

        log ("✅ [GridSlice] Phase 1 complete: ", juce::String (getNumLoops()) + " loops sliced");
        return true;
    }

    /** False when the service is stopping. Slices that have been written as loops are left out, and those in which the drums rest. */
    bool cutSlices (std::vector<double> points)
    {
        const auto numPoints = (int) points.size();
        owner.publishProgress (60, "Slicing at grid points...");
        log ("🔄 [GridSlice] Phase 2: Slicing ", juce::String (numPoints) + " grid points...");
        std::sort (points.begin(), points.end());
        log ("🔄 [GridSlice] Slice points: ", juce::String (numPoints) + " points, duration: " + juce::String (durationSeconds, 2) + "s");
        const auto findPeak = findPeaksIn (audio.buffer, audio.sampleRate);
        const auto loudest = audio.buffer.getMagnitude (0, audio.buffer.getNumSamples());

        for (int number = 1; number <= numPoints; ++number)
        {
            if (owner.stopping)
                return false;

            const auto start = points[(size_t) number - 1];
            const auto end = number < numPoints ? points[(size_t) number] : durationSeconds;

            if (end - start < shortestSliceSeconds || isWrittenAsLoop (start, end))
                continue;

            const auto segment = writer.between (start, end);

            if (! segment.isInside)
            {
                log ("⚠️ [GridSlice] Skipping slice ", juce::String (number) + " - invalid bounds");
                continue;
            }

            if (! isRest ({ start, end }, findPeak, loudest))
                write (segment, juce::String::formatted ("slice_%03d", number));

            if ((number - 1) % 10 == 0 || number == numPoints)
                owner.publishProgress (60 + number * 30 / numPoints, "Sliced " + juce::String (getNumSlices()) + " samples...");
        }

        log ("✅ [GridSlice] Phase 2 complete: ", juce::String (getNumSlices()) + " slices");
        return true;
    }

    const juce::Array<juce::File>& getFiles() const noexcept { return writer.getFiles(); }
    int getNumLoops() const noexcept { return (int) writtenLoops.size(); }
    int getNumSlices() const noexcept { return getFiles().size() - getNumLoops(); }
    int getNumUnwritten() const noexcept { return writer.getNumUnwritten(); }

    /** True when there was something to cut and no file could be written. */
    bool hasFailed() const noexcept { return getNumUnwritten() > 0 && getFiles().isEmpty(); }

private:
    bool write (const SegmentWriter::Segment& segment, const juce::String& stem) { return writer.write (segment, stem + tempoEnding); }

    bool isWrittenAsLoop (double start, double end) const
    {
        return std::any_of (writtenLoops.begin(), writtenLoops.end(),
                            [&] (juce::Range<double> loop)
                            {
                                return std::abs (start - loop.getStart()) < duplicateToleranceSeconds
                                    && std::abs (end - loop.getEnd()) < duplicateToleranceSeconds;
                            });
    }

    ProcessingCoordinatorService& owner;
    const LoadedAudio& audio;
    SegmentWriter writer;
    const double durationSeconds;
    const juce::String tempoEnding;
    std::vector<juce::Range<double>> writtenLoops; // in seconds of the recording
};

void ProcessingCoordinatorService::processGridSlice (const juce::File& input)
{
    const auto numLoops = jobGrid ? jobGrid->loops.size() : 0;
    log ("🎵 [ProcessingCoordinator] === GRIDSLICE PIPELINE ===");
    log ("🎵 [ProcessingCoordinator] Input: ", input.getFileName());
    log ("🎵 [ProcessingCoordinator] Detected loops: ", juce::String (numLoops));
    log ("🎵 [ProcessingCoordinator] Grid slice points: ", juce::String (jobPoints.size()));

    if (numLoops == 0 && jobPoints.empty())
    {
        log ("❌ [ProcessingCoordinator] ERROR: No loops or slice points provided");
        return publishError ("no_slice_data", "No loops or slice points provided for GridSlice mode");
    }

    // A place-holder is good for cutting where the user sees the lines, but no tempo to write into names.
    const auto hasTempo = jobGrid && ! jobGrid->bpmResult.isPlaceholder();
    const auto bpm = hasTempo ? jobGrid->bpmResult.bpm : 0.0f;

    if (hasTempo)
        log ("🎵 [ProcessingCoordinator] Using BPM from beat grid: ", juce::String (bpm, 1));

    publishProgress (10, "Loading audio file...");
    const auto audio = readWholeFile (input);

    if (! audio)
    {
        log ("❌ [ProcessingCoordinator] Failed to load audio file");
        return publishError ("audio_load_failed", "Could not load audio file for slicing");
    }

    const auto duration = audio->buffer.getNumSamples() / audio->sampleRate;
    log ("🎵 [ProcessingCoordinator] Audio: ", juce::String (audio->sampleRate) + " Hz, " + juce::String (duration, 2) + "s, " + juce::String (audio->buffer.getNumChannels()) + " ch");

    if (! jobPoints.empty() && *std::max_element (jobPoints.begin(), jobPoints.end()) > duration + slackBeyondEndSeconds)
        log ("⚠️ [GridSlice] WARNING: Slice points extend beyond file duration");

    // Never that of an earlier run, whose slices may have been edited, classified or put into a song since.
    const auto folder = nextFreeFile (input.getParentDirectory(), input.getFileNameWithoutExtension() + "_slices", {});
    folder.createDirectory();

    GridSlicer slicer (*this, *audio, folder, bpm);

    if ((numLoops > 0 && ! slicer.cutLoops (*jobGrid)) || (! jobPoints.empty() && ! slicer.cutSlices (jobPoints)))
        return;

    if (slicer.hasFailed())
    {
        folder.deleteFile(); // it is empty, and each try would leave one more
        log ("❌ [GridSlice] Could not write to: ", folder.getFullPathName());
        return publishError ("slice_failed", "Could not write slices to " + folder.getFullPathName());
    }

    const auto& files = slicer.getFiles();
    publishProgress (95, "Finalizing...");
    log ("✅ [GridSlice] TOTAL: ", juce::String (slicer.getNumLoops()) + " loops + " + juce::String (slicer.getNumSlices()) + " slices = " + juce::String (files.size()) + " files");

    const auto result = makeResultPayload (files, folder);
    result->setProperty ("bpm", (double) bpm);
    result->setProperty ("totalLoops", slicer.getNumLoops());
    result->setProperty ("totalSlices", slicer.getNumSlices());
    result->setProperty ("mode", "GridSlice");

    {
        // Before the result is out: its receiver may answer with the next request, whose points must stay.
        const std::lock_guard lock (requestMutex);
        gridSlicePoints.clear();
    }

    finish (result, slicer.getNumUnwritten());
    log ("✅ [ProcessingCoordinator] GridSlice pipeline complete: ", juce::String (files.size()) + " samples");
}

} // namespace kv5
