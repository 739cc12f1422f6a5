#include "pages/wavepreview/GridAnalysis.h"

#include "analysis/BeatAnalysisService.h"
#include "analysis/OdfLoops.h"

namespace kv5
{

namespace
{
constexpr float trustedConfidence = 0.3f;
constexpr float odfLoopConfidence = 0.8f;

/** A loop that lacks this much of its last bar still has it. */
constexpr double barShortfall = 0.1;

std::vector<LoopBoundary> takeOdfLoops (const ODFLoopResult& analysis, const BeatGridInfo& grid)
{
    std::vector<LoopBoundary> loops;

    for (const auto& [start, end] : analysis.loops)
        if (start < grid.audioLength)
            loops.push_back ({ start, std::min (end, grid.audioLength), 0, std::max (1, juce::roundToInt ((end - start) / getBarSeconds (grid))), odfLoopConfidence });

    numberBars (loops);
    return loops;
}
} // namespace

TempoFinding layGrid (BPMResult detected, const PreviewAudio& audio)
{
    BeatAnalysisService::applyOctaveCorrection (detected);

    TempoFinding finding { detected };
    finding.attacks = std::make_shared<const AttackMap> (audio.getBuffer(), audio.getSampleRate());

    auto& grid = finding.grid;
    grid.bpmResult = detected;
    grid.audioLength = audio.getSeconds();

    const auto hasOdf = ! detected.odf.empty();
    const auto odf = hasOdf ? BeatAnalysisService::detectLoopsFromODF (detected, audio.getBuffer(), audio.getSampleRate(), grid.beatsPerBar)
                            : ODFLoopResult();

    if (odf.discoveredBPM > 0.0f && odf.confidence > trustedConfidence)
    {
        grid.bpmResult.bpm = finding.secondBpm = odf.discoveredBPM;
        finding.secondConfidence = odf.confidence;
    }

    grid.downbeatTime = std::fmod (finding.attacks->findFirstBeat (grid.bpmResult.bpm).value_or (0.0), getBarSeconds (grid));
    grid.loops = hasOdf ? takeOdfLoops (odf, grid) : findLoops (audio, grid, { 0.0, grid.audioLength });
    grid.recalculateBeats();
    return finding;
}

std::vector<LoopBoundary> findLoops (const PreviewAudio& audio, const BeatGridInfo& grid, juce::Range<double> selection)
{
    const auto bar = getBarSeconds (grid);
    const auto barsBefore = std::ceil ((selection.getStart() - gridToleranceSeconds - grid.downbeatTime) / bar);

    auto gridOfSelection = grid;
    gridOfSelection.downbeatTime = std::max (0.0, grid.downbeatTime + barsBefore * bar - selection.getStart());

    // The detector takes only what is complete to the last frame, so silence makes up for the shortfall.
    const auto frames = audio.toFrames (selection);
    juce::AudioBuffer<float> selected (1, frames.getLength() + (int) (barShortfall * bar * audio.getSampleRate()));
    selected.clear();
    selected.copyFrom (0, 0, audio.getBuffer(), 0, frames.getStart(), frames.getLength());

    std::vector<LoopBoundary> loops;

    for (auto loop : BeatAnalysisService::detectLoops (selected, audio.getSampleRate(), gridOfSelection))
    {
        loop.numBars = (int) std::floor ((std::min (loop.endTime, selection.getLength()) - loop.startTime) / bar + barShortfall);
        loop.startTime += selection.getStart();
        loop.endTime = std::min (loop.startTime + loop.numBars * bar, selection.getEnd());

        if (loop.numBars >= 1)
            loops.push_back (loop);
    }

    numberBars (loops);
    return loops;
}

void numberBars (std::vector<LoopBoundary>& loops)
{
    int bar = 0;

    for (auto& loop : loops)
        loop.startBar = std::exchange (bar, bar + loop.numBars);
}

} // namespace kv5
