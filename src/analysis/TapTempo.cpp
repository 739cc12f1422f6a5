#include "analysis/BeatAnalysisService.h"
#include "core/TaggedLog.h"

namespace kv5
{

static constexpr double longestPauseSeconds = 2.0;
static constexpr size_t mostTaps = 8;

static constexpr TaggedLog logLine { "🎵 [BeatAnalysisService] " };

float BeatAnalysisService::addTap (std::vector<double>& tapTimes, double nowSeconds)
{
    if (! tapTimes.empty() && nowSeconds - tapTimes.back() > longestPauseSeconds)
        tapTimes.clear();

    tapTimes.push_back (nowSeconds);

    if (tapTimes.size() > mostTaps)
        tapTimes.erase (tapTimes.begin());

    if (tapTimes.size() < 2 || tapTimes.back() <= tapTimes.front())
        return 0.0f;

    const auto meanInterval = (tapTimes.back() - tapTimes.front()) / (double) (tapTimes.size() - 1);
    const auto bpm = (float) (60.0 / meanInterval);

    logLine ("Tap tempo: " + juce::String (bpm, 1) + " BPM");
    return bpm;
}

float BeatAnalysisService::recordTap()
{
    return addTap (tapTimes, juce::Time::getMillisecondCounterHiRes() * 0.001);
}

void BeatAnalysisService::resetTapTempo()
{
    tapTimes.clear();
    logLine ("Tap tempo reset");
}

} // namespace kv5
