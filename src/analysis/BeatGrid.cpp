#include "analysis/BeatGrid.h"

namespace kv5
{

// A typed-in tempo may be anything; beats closer than this would only fill the memory.
static constexpr double shortestBeatSeconds = 0.001;

static BeatPosition beatAt (double time, int beatNumber, int barNumber)
{
    return { time, beatNumber, barNumber, beatNumber == 1 };
}

void BeatGridInfo::recalculateBeats()
{
    beats.clear();

    if (! (bpmResult.bpm > 0.0f && audioLength > 0.0))
        return;

    const auto beatSeconds = 60.0 / bpmResult.bpm;

    if (! (std::isfinite (beatSeconds) && beatSeconds >= shortestBeatSeconds
           && std::isfinite (audioLength) && std::isfinite (downbeatTime)))
        return;

    const auto barLength = std::max (1, beatsPerBar);

    for (int k = 1; downbeatTime - k * beatSeconds >= 0.0; ++k)
        beats.push_back (beatAt (downbeatTime - k * beatSeconds,
                                 barLength - (k - 1) % barLength,
                                 -((k - 1) / barLength + 1)));

    std::reverse (beats.begin(), beats.end());

    int beat = 0;

    for (auto time = downbeatTime; time < audioLength; time += beatSeconds, ++beat)
        beats.push_back (beatAt (time, beat % barLength + 1, beat / barLength));
}

} // namespace kv5
