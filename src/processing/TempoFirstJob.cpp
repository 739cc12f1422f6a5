#include "analysis/LoopDetector.h"
#include "core/Text.h"
#include "audio/MonoMix.h"
#include "analysis/MiniBpm.h"
#include "processing/ProcessingCoordinatorService.h"
#include "processing/ResultPayload.h"
#include "slicing/SegmentWriter.h"

namespace kv5
{

namespace
{

constexpr int estimatedLoopBars = 4;
constexpr int estimatedBeatsPerBar = 4;

void log (const char* text, const juce::String& rest = {})
{
    juce::Logger::writeToLog (utf8 (text) + rest);
}

juce::String loopFileName (int number, int bars, float bpm)
{
    return juce::String::formatted ("LOOP_%03d_%dbar_", number, bars) + juce::String (bpm, 1) + "bpm.wav";
}

void cutGridLoops (const BeatGridInfo& grid, SegmentWriter& writer)
{
    int number = 0;

    for (const auto& loop : grid.loops)
    {
        ++number; // skipped loops keep theirs

        // The grid counts from the start of the source, the recording is the selection made there.
        const auto start = loop.startTime - grid.selectionOffset;
        const auto end = loop.endTime - grid.selectionOffset;
        const auto segment = writer.between (start, end);

        if (! segment.isInside)
        {
            log ("⚠️ [LoopSlicer] Skipping loop ", juce::String (number) + " - invalid bounds (start=" + juce::String (start, 3) + "s, end=" + juce::String (end, 3) + "s)");
            continue;
        }

        log ("🔄 [LoopSlicer] Loop ", juce::String (number) + ": " + juce::String (start, 3) + "s - " + juce::String (end, 3) + "s (" + juce::String (loop.numBars) + " bars)");
        const auto name = loopFileName (number, loop.numBars, grid.bpmResult.bpm);

        if (writer.write (segment, name))
            log ("✅ [LoopSlicer] Saved: ", name);
    }

    log ("✅ [LoopSlicer] Slicing complete! ", juce::String (writer.getFiles().size()) + " loops from WavePreviewPage (source of truth)");
}

/** Cuts from each boundary to the next, the last one to the end. */
void cutLoopsBetween (const std::vector<juce::int64>& boundaries, double barSamples, float bpm, SegmentWriter& writer)
{
    for (size_t i = 0; i < boundaries.size(); ++i)
    {
        const auto segment = writer.between (boundaries[i], i + 1 < boundaries.size() ? boundaries[i + 1] : writer.getNumSamples());
        const auto numBars = juce::roundToInt ((double) (segment.end - segment.start) / barSamples);
        const auto name = loopFileName ((int) i + 1, juce::jmax (1, numBars), bpm);

        if (writer.write (segment, name))
            log ("✅ [LoopSlicer] Saved LOOP: ", name);
    }
}

/** Returns 0 when the recording has no tempo. */
float estimateTempo (const juce::AudioBuffer<float>& mono, double sampleRate)
{
    log ("🎵 [MiniBPM] Running MiniBPM tempo estimation...");
    breakfastquay::MiniBPM estimator ((float) sampleRate);
    estimator.setBPMRange (50.0, 200.0);
    const auto tempo = estimator.estimateTempoOfSamples (mono.getReadPointer (0), mono.getNumSamples());

    log ("🎵 [MiniBPM] Top candidates:");
    const auto candidates = estimator.getTempoCandidates();

    for (size_t i = 0; i < juce::jmin ((size_t) 5, candidates.size()); ++i)
        log ("🎵 [MiniBPM]   #", juce::String (i + 1) + ": " + juce::String (candidates[i], 1) + " BPM");

    if (! (tempo > 0.0))
    {
        log ("❌ [MiniBPM] Could not detect tempo (clip too short?)");
        return 0.0f;
    }

    log ("✅ [MiniBPM] FINAL BPM: ", juce::String ((float) tempo, 3));
    return (float) tempo;
}

} // namespace

void ProcessingCoordinatorService::publishTempo (float bpm, const juce::String& message)
{
    bus.publish ("processing.progress", makePayload ({ { "pct", 85 }, { "msg", message }, { "bpm", (double) bpm }, { "step", "tempo" } }));
}

void ProcessingCoordinatorService::processTempoFirst (const juce::File& input)
{
    log ("🎵 [ProcessingCoordinator] === TEMPO-FIRST PIPELINE (Slice-Based BPM) ===");
    log ("🎵 [ProcessingCoordinator] Input: ", input.getFileName());

    const auto hasTempo = jobGrid && ! jobGrid->bpmResult.isPlaceholder();

    if (hasTempo)
    {
        log ("✅ [ProcessingCoordinator] Using beat grid from WavePreviewPage (source of truth)");
        log ("🎵 [ProcessingCoordinator] Pre-computed BPM: ", juce::String (jobGrid->bpmResult.bpm, 2));
        log ("🎵 [ProcessingCoordinator] Pre-computed loops: ", juce::String (jobGrid->loops.size()));
    }
    else
    {
        log ("🎵 [ProcessingCoordinator] No pre-computed beat grid - will use MiniBPM");
    }

    const auto hits = sliceHits (input);

    if (! hits)
        return;

    const auto loops = hasTempo ? cutLoopsOfGrid (input, hits->outputDir) : cutEstimatedLoops (input, hits->outputDir);

    if (! loops)
        return;

    publishProgress (90, "Finalizing...");
    auto files = hits->files;
    files.addArray (loops->files);

    const auto result = makeResultPayload (files, hits->outputDir);
    result->setProperty ("bpm", (double) loops->bpm);
    result->setProperty ("totalSlices", files.size());
    finish (result, hits->numUnwritten + loops->numUnwritten);

    log ("✅ [ProcessingCoordinator] Tempo-First pipeline complete: ", juce::String (files.size()) + " samples, " + juce::String (loops->bpm, 1) + " BPM");
}

std::optional<ProcessingCoordinatorService::TempoAndLoops> ProcessingCoordinatorService::cutLoopsOfGrid (const juce::File& input, const juce::File& folder)
{
    const auto bpm = jobGrid->bpmResult.bpm;
    log ("✅ [ProcessingCoordinator] Using pre-computed BPM from WavePreviewPage: ", juce::String (bpm, 1) + " BPM");
    publishTempo (bpm, "Tempo: " + juce::String (bpm, 1) + " BPM (from preview)");
    publishProgress (80, "Slicing loops from preview...");
    log ("🔄 [LoopSlicer] === SLICING PRE-COMPUTED LOOPS FROM WAVEPREVIEWPAGE ===");
    log ("🔄 [LoopSlicer] Number of loops: ", juce::String (jobGrid->loops.size()));

    const auto audio = readWholeFile (input);

    if (! audio)
    {
        log ("❌ [LoopSlicer] Failed to load audio file for slicing");
        publishError ("audio_load_failed", "Could not load audio file for loop slicing");
        return {};
    }

    log ("🔄 [LoopSlicer] Audio: ", juce::String (audio->sampleRate) + " Hz, " + juce::String (audio->buffer.getNumSamples() / audio->sampleRate, 2) + "s, "
                                        + juce::String (audio->buffer.getNumChannels()) + " ch");

    SegmentWriter writer (*audio, folder);
    cutGridLoops (*jobGrid, writer);
    return TempoAndLoops { bpm, writer.getFiles(), writer.getNumUnwritten() };
}

std::optional<ProcessingCoordinatorService::TempoAndLoops> ProcessingCoordinatorService::cutEstimatedLoops (const juce::File& input, const juce::File& folder)
{
    log ("🎵 [MiniBPM] === AUTOCORRELATION TEMPO DETECTION ===");
    log ("🎵 [MiniBPM] Loading audio file: ", input.getFileName());
    const auto audio = readWholeFile (input);

    if (! audio)
    {
        log ("❌ [MiniBPM] Failed to load audio file for tempo detection");
        return TempoAndLoops();
    }

    log ("🎵 [MiniBPM] Sample rate: ", juce::String (audio->sampleRate) + " Hz");
    log ("🎵 [MiniBPM] Duration: ", juce::String (audio->buffer.getNumSamples() / audio->sampleRate, 2) + " seconds");
    log ("🎵 [MiniBPM] Channels: ", juce::String (audio->buffer.getNumChannels()));

    const auto mono = mixFirstTwoChannels (audio->buffer);
    const auto bpm = estimateTempo (mono, audio->sampleRate);

    if (bpm <= 0.0f)
        return TempoAndLoops();

    publishTempo (bpm, "Tempo: " + juce::String (bpm, 3) + " BPM");
    publishProgress (75, "Detecting loops...");

    LoopDetector detector;
    detector.targetBars = estimatedLoopBars;
    detector.beatsPerBar = estimatedBeatsPerBar;
    const auto found = detector.analyze (mono.getReadPointer (0), mono.getNumSamples(), audio->sampleRate, bpm);
    log ("🔄 [LoopSlicer] Found ", juce::String (found.loopBoundaries.size()) + " loop boundaries, " + juce::String (found.sampleOnsets.size()) + " sample onsets");

    publishProgress (80, "Slicing loops and samples...");
    SegmentWriter writer (*audio, folder);

    log ("🔄 [LoopSlicer] === SLICING 4-BAR LOOPS ===");
    cutLoopsBetween (found.loopBoundaries, estimatedBeatsPerBar * 60.0 / bpm * audio->sampleRate, bpm, writer);

    log ("✅ [LoopSlicer] Slicing complete!");
    log ("✅ [LoopSlicer] LOOPS: ", juce::String (writer.getFiles().size()) + " x 4-bar loops (WHITE in browser)");
    return TempoAndLoops { bpm, writer.getFiles(), writer.getNumUnwritten() };
}

} // namespace kv5
