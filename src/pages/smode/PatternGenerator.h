#pragma once

#include "core/Juce.h"
#include "pages/smode/PatternSlot.h"

namespace kv5
{

class SModeSegmentModel;

/** Arranges segments into the slots of a sequencer lane. A plan gives each bar a letter, and each letter one segment.

    Whatever draws takes a seed, which is the clock unless one is given.
*/
class PatternGenerator
{
public:
    enum PatternType : int
    {
        AABB,
        ABAB,
        AAAB,
        ABAC,
        AABA,
        ABCD,
        RAND,
        EUCLID
    };

    struct SegmentRef
    {
        int stemIndex = -1;
        int segmentIndex = -1;
        juce::int64 lengthSamples = 0;
    };

    using Seed = juce::uint32;
    using Segments = std::vector<SegmentRef>;
    using Slots = std::vector<PatternSlot>;

    static Seed seedFromClock() { return (Seed) juce::Time::currentTimeMillis(); }

    static juce::String getPatternString (PatternType);
    static std::vector<std::pair<PatternType, juce::String>> getAllPatterns();
    static int getRequiredRoles (PatternType);

    /** An unknown plan counts as AABB. */
    static std::vector<char> expandPattern (PatternType, int length, Seed = seedFromClock());

    /** Different ones as long as there are enough, then the available ones again. */
    static Segments pickUniqueSegments (const Segments& available, int count, Seed = seedFromClock());

    /** The slots come in playing order; giving them cells is up to the caller. */
    static Slots generate (const Segments& available, PatternType, int bars, int slotsPerBar, Seed = seedFromClock());
    static Slots generateEuclidean (const Segments& available, int steps, int hits, int rotation, Seed = seedFromClock());

    /** Stops pairing earlier than the textbook does: 3 in 8 are 10101000. */
    static std::vector<bool> bjorklund (int steps, int pulses);

    /** The filled slots, drawn at random, laid end to end over all cells in pieces of one to four. */
    static Slots slice (const Slots& slots, int numCells, Seed = seedFromClock());

    /** The (stem, segment) pairs, shuffled and taken in turn, laid out likewise. */
    static Slots fill (std::vector<std::pair<int, int>> segments, int numCells, Seed = seedFromClock());

    static void mutate (Slots&, const Segments& available, float intensity, Seed = seedFromClock());

    /** "crescendo", "decrescendo", "accent2", "accent4" or "random". */
    static void applyVelocityCurve (Slots&, const juce::String& curve, Seed = seedFromClock());
    static void randomReverse (Slots&, float probability, Seed = seedFromClock());
    static void randomPitch (Slots&, float maxSemitones, Seed = seedFromClock());
    static void applySubSlicing (Slots&, const SModeSegmentModel&, double bpm, double, float, Seed = seedFromClock());

    PatternGenerator() = delete;
};

} // namespace kv5
