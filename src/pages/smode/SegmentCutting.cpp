#include "pages/smode/SegmentCutting.h"

#include "analysis/SpectralFluxDetector.h"
#include "audio/MonoMix.h"
#include "slicing/AttackCuts.h"

namespace kv5::smode
{
namespace
{
    constexpr double latestOffsetSeconds = 600.0;
    constexpr double longestSegmentFrames = 1.0e15;
    constexpr double longestGapSeconds = 0.05; // that encoders leave before a song
} // namespace

CuttingGrid::CuttingGrid (double beatsPerSegment, double bpm, double offsetSeconds, double sampleRate)
    : segmentFrames ((juce::int64) std::min (beatsPerSegment * 60.0 * sampleRate / bpm, longestSegmentFrames)),
      offsetFrames ((juce::int64) (std::min (offsetSeconds, latestOffsetSeconds) * sampleRate)),
      longestGapFrames ((juce::int64) (longestGapSeconds * sampleRate))
{
    if (offsetFrames < 0 && isUsable())
        offsetFrames = (offsetFrames % segmentFrames + segmentFrames) % segmentFrames;
}

Cuts CuttingGrid::cut (int numFrames) const
{
    Cuts cuts;

    if (! isUsable())
        return cuts;

    auto start = offsetFrames;

    for (; start + segmentFrames <= numFrames; start += segmentFrames)
        cuts.emplace_back ((int) start, (int) (start + segmentFrames));

    if (numFrames - start > segmentFrames / 4)
        cuts.emplace_back ((int) start, numFrames);

    return cuts;
}

Cuts CuttingGrid::cutWithLeadIn (int numFrames) const
{
    auto cuts = cut (numFrames);

    if (const auto end = std::min<juce::int64> (offsetFrames, numFrames); end > longestGapFrames)
        cuts.emplace (cuts.begin(), 0, (int) end);

    return cuts;
}

Cuts cutAtTransients (const juce::AudioBuffer<float>& audio, double sampleRate)
{
    const auto mono = mixAllChannels (audio);
    juce::Array<double> onsets { 0.0 }; // a hit at the start needs no cut

    for (const auto onset : SpectralFluxDetector().detect (mono.data(), audio.getNumSamples(), sampleRate))
        onsets.add ((double) onset / sampleRate);

    auto ends = moveCutsBeforeAttacks (audio, sampleRate, dropCutsInQuietPassages (audio, sampleRate, onsets));
    ends.add (audio.getNumSamples() / sampleRate);

    Cuts cuts;
    int start = 0;

    for (const auto seconds : ends)
        if (const auto end = juce::roundToInt (seconds * sampleRate); end > start)
            cuts.emplace_back (std::exchange (start, end), end);

    return cuts;
}

} // namespace kv5::smode
