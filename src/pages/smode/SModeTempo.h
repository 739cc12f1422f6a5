#pragma once

#include "analysis/AttackMap.h"
#include "model/SModeSegmentModel.h"

namespace kv5::smode
{

/** What the page's own controls allow. */
constexpr double slowestBpm = 30.0, fastestBpm = 300.0;

/** The tempo that the page shows and plays by. While the grid is locked the song keeps its own, and the segments are transposed. */
struct PageTempo
{
    double bpm = 0.0; ///< 0 until there is one.
    bool gridLocked = false;
    double lockedBpm = 0.0;

    bool isTransposing() const noexcept { return gridLocked && lockedBpm > 0.0; }
    void toggleLock() noexcept;
};

/** The stem to take the tempo from: the first one named for drums, else the one where a separation puts them. */
int findDrumStem (const SModeSegmentModel& model);

/** What the drums tell of a song's beats. */
struct SongGrid
{
    double bpm = 0.0; ///< 0 when there is none.
    std::shared_ptr<const AttackMap> attacks;
};

/** Loads the beat model and takes seconds: for workers. */
SongGrid detectGrid (const juce::AudioBuffer<float>& drums, double sampleRate, const std::function<bool()>& shouldStop);

/** The second of the first bar line at a tempo. It may lie a little below 0 where the song was cut on one. */
double findFirstBar (const AttackMap& attacks, double bpm);

/** The nearest interval to playing that many times as fast. */
int semitonesForSpeed (double ratio) noexcept;

} // namespace kv5::smode
