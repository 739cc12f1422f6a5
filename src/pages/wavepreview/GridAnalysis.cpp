#include "pages/wavepreview/GridAnalysis.h"

#include "analysis/BeatAnalysisService.h"
#include "analysis/BeatPhase.h"
#include "analysis/IOIDetector.h"
#include "analysis/OdfLoops.h"

namespace kv5
{

namespace
{
constexpr float trustedConfidence = 0.3f;
constexpr float odfLoopConfidence = 0.8f;

/** A loop that lacks this much of its last bar still has it. */
constexpr double barShortfall = 0.1;

void fitMissingPhase (BPMResult& result, const PreviewAudio& audio)
{
    if (result.phaseConfidence > 0.0f)
        return;

    const auto& buffer = audio.getBuffer();
    const auto hits = detectBPMFromTransients (buffer.getReadPointer (0), buffer.getNumSamples(), audio.getSampleRate());
    const auto phase = fitBeatPhase (hits.onsetTimes, result.bpm);

    result.optimalPhase = phase.seconds;
    result.phaseConfidence = phase.confidence;
}

double chooseDownbeat (const BPMResult& result, double odfShift)
{
    if (result.phaseConfidence > trustedConfidence && result.optimalPhase > gridToleranceSeconds)
        return result.optimalPhase;

    return std::abs (odfShift) > gridToleranceSeconds ? odfShift : 0.0;
}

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
    fitMissingPhase (detected, audio);

    TempoFinding finding { detected };
    auto& grid = finding.grid;
    grid.bpmResult = detected;
    grid.audioLength = audio.getSeconds();

    const auto hasOdf = ! detected.odf.empty();
    const auto odf = hasOdf ? BeatAnalysisService::detectLoopsFromODF (detected, audio.getBuffer(), audio.getSampleRate(), grid.beatsPerBar)
                            : ODFLoopResult();

    grid.downbeatTime = chooseDownbeat (detected, odf.downbeatShift);
    grid.loops = hasOdf ? takeOdfLoops (odf, grid) : findLoops (audio, grid, { 0.0, grid.audioLength });

    if (odf.discoveredBPM > 0.0f && odf.confidence > trustedConfidence)
    {
        grid.bpmResult.bpm = finding.secondBpm = odf.discoveredBPM;
        finding.secondConfidence = odf.confidence;
    }

    grid.recalculateBeats();
    return finding;
}

std::vector<LoopBoundary> findLoops (const PreviewAudio& audio, const BeatGridInfo& grid, juce::Range<double> selection)
{
    const auto bar = getBarSeconds (grid);
    const auto barsBefore = std::ceil ((selection.getStart() - gridToleranceSeconds - grid.downbeatTime) / bar);

    auto gridOfSelection = grid;
    gridOfSelection.downbeatTime = std::max (0.0, grid.downbeatTime + barsBefore * bar - selection.getStart());

    const auto frames = audio.toFrames (selection);
    juce::AudioBuffer<float> selected (1, frames.getLength());
    selected.copyFrom (0, 0, audio.getBuffer(), 0, frames.getStart(), frames.getLength());

    std::vector<LoopBoundary> loops;

    for (auto loop : BeatAnalysisService::detectLoops (selected, audio.getSampleRate(), gridOfSelection))
    {
        loop.numBars = (int) std::floor ((loop.endTime - loop.startTime) / bar + barShortfall);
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
