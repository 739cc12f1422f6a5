#pragma once

#include "core/Juce.h"
#include "pages/smode/PatternSlot.h"

namespace kv5
{

class SModeSegmentModel;

/** Arranges segments into the slots of a sequencer lane. A plan gives each bar a letter, and each letter one segment.

    Whatever draws takes a seed, which is a new one for every call unless one is given.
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

    static Seed freshSeed();

    static juce::String getPatternString (PatternType);
    static std::vector<std::pair<PatternType, juce::String>> getAllPatterns();
    static int getRequiredRoles (PatternType);

    /** An unknown plan counts as AABB. */
    static std::vector<char> expandPattern (PatternType, int length, Seed = freshSeed());

    /** Different ones as long as there are enough, then the available ones again. */
    static Segments pickUniqueSegments (const Segments& available, int count, Seed = freshSeed());

    /** The slots come in playing order; giving them cells is up to the caller. */
    static Slots generate (const Segments& available, PatternType, int bars, int slotsPerBar, Seed = freshSeed());
    static Slots generateEuclidean (const Segments& available, int steps, int hits, int rotation, Seed = freshSeed());

    /** Stops pairing earlier than the textbook does: 3 in 8 are 10101000. */
    static std::vector<bool> bjorklund (int steps, int pulses);

    /** The filled slots, drawn at random, laid end to end over all cells in pieces of one to four. */
    static Slots slice (const Slots& slots, int numCells, Seed = freshSeed());

    /** The (stem, segment) pairs, shuffled and taken in turn, laid out likewise. */
    static Slots fill (std::vector<std::pair<int, int>> segments, int numCells, Seed = freshSeed());

    static void mutate (Slots&, const Segments& available, float intensity, Seed = freshSeed());

    /** "crescendo", "decrescendo", "accent2", "accent4" or "random". */
    static void applyVelocityCurve (Slots&, const juce::String& curve, Seed = freshSeed());
    static void randomReverse (Slots&, float probability, Seed = freshSeed());
    static void randomPitch (Slots&, float maxSemitones, Seed = freshSeed());
    static void applySubSlicing (Slots&, const SModeSegmentModel&, double bpm, double, float, Seed = freshSeed());

    PatternGenerator() = delete;
};

} // namespace kv5
