#include "pages/smode/SModeTempo.h"

#include "analysis/BeatAnalysisService.h"
#include "analysis/GridFit.h"

namespace kv5::smode
{
namespace
{
    constexpr int usualDrumStem = 2;
    constexpr double longestTapPauseMs = 2000.0;
    constexpr size_t mostTaps = 8;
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

SongGrid detectGrid (const juce::AudioBuffer<float>& drums, double sampleRate)
{
    EventBus ownBus;
    BeatAnalysisService analysis (ownBus);
    analysis.initialise();

    const auto grid = fitGrid (analysis.detectBPM (drums, sampleRate), drums, sampleRate).grid;
    return grid.bpmResult.isPlaceholder() ? SongGrid() : SongGrid { grid.bpmResult.bpm, grid.downbeatTime };
}

int semitonesForSpeed (double ratio) noexcept
{
    return (int) std::round (12.0 * std::log2 (ratio));
}

std::optional<double> addTap (std::vector<double>& tapTimesMs, double nowMs)
{
    if (! tapTimesMs.empty() && nowMs - tapTimesMs.back() > longestTapPauseMs)
        tapTimesMs.clear();

    tapTimesMs.push_back (nowMs);

    if (tapTimesMs.size() > mostTaps)
        tapTimesMs.erase (tapTimesMs.begin());

    if (tapTimesMs.size() < 2)
        return {};

    const auto beatMs = (nowMs - tapTimesMs.front()) / (double) (tapTimesMs.size() - 1);
    return beatMs > 0.0 ? std::clamp (60000.0 / beatMs, slowestBpm, fastestBpm) : fastestBpm;
}

} // namespace kv5::smode
