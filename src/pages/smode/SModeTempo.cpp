#include "pages/smode/SModeTempo.h"

#include "analysis/BeatAnalysisService.h"
#include "analysis/GridFit.h"

namespace kv5::smode
{
namespace
{
    constexpr int usualDrumStem = 2;
} // namespace

void PageTempo::toggleLock() noexcept
{
    gridLocked = ! gridLocked;

    if (gridLocked)
        lockedBpm = bpm;
}

int findDrumStem (const SModeSegmentModel& model)
{
    const auto& stems = model.stems;
    const auto named = std::find_if (stems.begin(), stems.end(), [] (const StemData& stem) { return stem.name.containsIgnoreCase ("drum"); });

    if (named != stems.end())
        return (int) (named - stems.begin());

    return model.getStem (usualDrumStem) != nullptr ? usualDrumStem : 0;
}

SongGrid detectGrid (const juce::AudioBuffer<float>& drums, double sampleRate, const std::function<bool()>& shouldStop)
{
    EventBus ownBus;
    BeatAnalysisService analysis (ownBus);
    analysis.initialise();

    const auto finding = fitGrid (analysis.detectBPM (drums, sampleRate, shouldStop), drums, sampleRate);
    const auto& found = finding.grid.bpmResult;
    return { found.isPlaceholder() ? 0.0 : found.bpm, finding.attacks };
}

double findFirstBar (const AttackMap& attacks, double bpm)
{
    BeatGridInfo grid;
    grid.bpmResult.bpm = (float) bpm;
    return wrapIntoFirstBar (grid, attacks.findDownbeat (bpm));
}

int semitonesForSpeed (double ratio) noexcept
{
    return (int) std::round (12.0 * std::log2 (ratio));
}

} // namespace kv5::smode
