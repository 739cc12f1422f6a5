#pragma once

#include "patterns/extraction/MultiBandPatternExtractor.h"

/** What the name and the hits of a loop say about its tempo and its feel. */
namespace kv5::timing
{

using Hits = std::vector<MultiBandPatternExtractor::DetectedHit>;

/** False for what is not a number. */
constexpr bool isUsableBpm (float bpm) noexcept
{
    return bpm >= 50.0f && bpm <= 300.0f;
}

struct NamedTempo
{
    float bpm;
    juce::String text; ///< The part of the name that says so.
};

/** The last usable number before "bpm", else the last one after it: a loop that was cut at another speed has its song's
    tempo before its own. It may have a fraction: "139.6bpm".
*/
std::optional<NamedTempo> findBpmInName (const juce::String& name);

/** For a loop whose name states no tempo: the supposed one, unless the loop has no whole bars at it; then that of a loop
    of one, two, four or eight bars. The length of a single hit tells nothing.
*/
float findBpmOfLength (float seconds, float supposedBpm) noexcept;

/** The second at which the last whole bar of a loop ends, if anything follows, but no hit: its tail. */
std::optional<double> findTail (const MultiBandPatternExtractor::ExtractionResult& extraction, float bpm) noexcept;

/** Whether the hits fit a tempo better than the extracted grid, which divides all of the loop. */
bool fitsBetter (const MultiBandPatternExtractor::ExtractionResult& extraction, double sampleRate, float bpm);

/** The extractor gives a hit the time at which its frame begins; the attack lies in the middle of that frame. */
Hits movedToAttacks (Hits hits, double sampleRate);

/** How near the hits lie to sixteenths and to eighth triplets, each from 0 to 100. */
struct Alignment
{
    enum class Feel
    {
        Straight,
        Mixed,
        Triplet
    };

    static Alignment of (const Hits& hits, float bpm) noexcept;

    Feel getFeel() const noexcept;

    /** From 50 for straight sixteenths to 66 for triplets. */
    float getSwingPercent() const noexcept;

    float binary = 0.0f, triplet = 0.0f;
};

} // namespace kv5::timing
