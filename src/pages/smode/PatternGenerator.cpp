#include "pages/smode/PatternGenerator.h"
#include "core/TaggedLog.h"
#include "core/Text.h"

#include <random>

namespace kv5
{
namespace
{
    using Generator = PatternGenerator;

    constexpr TaggedLog logLine { "[PatternGenerator] " };

    /** In the order of PatternType. The names of the fixed plans are their letters. */
    constexpr struct
    {
        const char* name;
        int numRoles;
    } plans[] { { "AABB", 2 }, { "ABAB", 2 }, { "AAAB", 2 }, { "ABAC", 3 }, { "AABA", 2 }, { "ABCD", 4 }, { "RAND", 4 }, { "EUCLID", 4 } };

    constexpr int numLetters = 4;

    bool isKnown (Generator::PatternType type)
    {
        return juce::isPositiveAndBelow ((int) type, (int) std::size (plans));
    }

    char letterAt (size_t position)
    {
        return (char) ('A' + position % numLetters);
    }

    class Dice
    {
    public:
        explicit Dice (Generator::Seed seed) : engine (seed) {}

        size_t below (size_t count) { return std::uniform_int_distribution<size_t> (0, count - 1) (engine); }

        /** From low to below high. */
        float between (float low, float high) { return low + (high - low) * (float) (engine() >> 8) * 0x1p-24f; }
        float fraction() { return between (0.0f, 1.0f); }

        template <typename Items>
        const auto& oneOf (const Items& items)
        {
            return items[below (std::size (items))];
        }

        template <typename Items>
        void shuffle (Items& items)
        {
            for (size_t i = 0; i + 1 < items.size(); ++i)
                std::swap (items[i], items[i + below (items.size() - i)]);
        }

    private:
        std::mt19937 engine;
    };

    void assign (PatternSlot& slot, const Generator::SegmentRef& segment)
    {
        slot.stemIndex = segment.stemIndex;
        slot.segmentIndex = segment.segmentIndex;
        slot.empty = false;
    }

    std::map<char, Generator::SegmentRef> bindLetters (const std::vector<char>& letters, const Generator::Segments& available, Generator::Seed seed)
    {
        std::map<char, Generator::SegmentRef> bound;

        for (const auto letter : letters)
            bound[letter] = {};

        const auto picks = Generator::pickUniqueSegments (available, (int) bound.size(), seed);
        auto pick = picks.begin();

        for (auto& entry : bound)
            entry.second = *pick++;

        return bound;
    }

    int drawSpan (int cellsLeft, Dice& dice)
    {
        constexpr int spans[] { 1, 1, 1, 2, 2, 3, 4 };
        const auto numThatFit = std::upper_bound (std::begin (spans), std::end (spans), cellsLeft) - std::begin (spans);
        const auto span = spans[dice.below ((size_t) numThatFit)];
        const auto leavesSingleCell = cellsLeft < 5 && cellsLeft - span == 1;
        return leavesSingleCell ? cellsLeft : span;
    }

    Generator::Slots layOutInPieces (int numCells, Dice& dice, const std::function<PatternSlot (size_t position)>& makeSlot)
    {
        Generator::Slots slots;

        for (int cell = 0; cell < numCells; cell += slots.back().cellSpan)
        {
            const auto span = drawSpan (numCells - cell, dice);
            auto& slot = slots.emplace_back (makeSlot (slots.size()));
            slot.startCell = cell;
            slot.cellSpan = span;
        }

        return slots;
    }

    void mutateOne (PatternSlot& slot, const Generator::Segments& available, Dice& dice)
    {
        switch (dice.below (5))
        {
            case 0:
                if (! available.empty())
                    assign (slot, dice.oneOf (available));
                break;

            case 1: slot.reverse = ! slot.reverse; break;
            case 2: slot.pitch = std::round (dice.between (-3.0f, 3.0f)); break;
            case 3: slot.velocity = dice.between (0.4f, 1.0f); break;

            default:
                slot.empty = true;
                slot.stemIndex = slot.segmentIndex = -1;
                break;
        }
    }
} // namespace

PatternGenerator::Seed PatternGenerator::freshSeed()
{
    return std::random_device()();
}

juce::String PatternGenerator::getPatternString (PatternType type)
{
    return isKnown (type) ? plans[type].name : "???";
}

std::vector<std::pair<PatternGenerator::PatternType, juce::String>> PatternGenerator::getAllPatterns()
{
    std::vector<std::pair<PatternType, juce::String>> all;

    for (const auto& plan : plans)
        all.emplace_back ((PatternType) all.size(), plan.name);

    return all;
}

int PatternGenerator::getRequiredRoles (PatternType type)
{
    return plans[isKnown (type) ? type : AABB].numRoles;
}

std::vector<char> PatternGenerator::expandPattern (PatternType type, int length, Seed seed)
{
    const auto isRandom = type == RAND || type == EUCLID;
    const auto* fixedLetters = plans[isKnown (type) ? type : AABB].name;
    Dice dice (seed);
    std::vector<char> letters;

    for (int i = 0; i < length; ++i)
        letters.push_back (isRandom ? letterAt (dice.below (numLetters)) : fixedLetters[i % numLetters]);

    return letters;
}

PatternGenerator::Segments PatternGenerator::pickUniqueSegments (const Segments& available, int count, Seed seed)
{
    if (available.empty() || count <= 0)
        return {};

    auto picks = available;
    Dice (seed).shuffle (picks);
    picks.resize ((size_t) count);

    for (auto i = available.size(); i < picks.size(); ++i)
        picks[i] = available[i % available.size()];

    return picks;
}

PatternGenerator::Slots PatternGenerator::generate (const Segments& available, PatternType type, int bars, int slotsPerBar, Seed seed)
{
    logLine ("=== generate START ===");
    logLine ("  pattern=" + getPatternString (type) + " bars=" + juce::String (bars) + " slotsPerBar=" + juce::String (slotsPerBar)
             + " available=" + juce::String (available.size()));

    const auto total = std::max (0, bars) * std::max (0, slotsPerBar);

    if (type == EUCLID)
        return generateEuclidean (available, total, total, 0, seed);

    Slots slots ((size_t) total);

    if (available.empty())
    {
        logLine (utf8 ("  No segments available — returning empty"));
        return slots;
    }

    const auto letters = expandPattern (type, bars, seed);
    const auto segmentOfLetter = bindLetters (letters, available, seed);
    Dice dice (seed + 7);

    for (int i = 0; i < total; ++i)
    {
        auto& slot = slots[(size_t) i];
        slot.role = letters[(size_t) (i / slotsPerBar)];

        const auto strays = i % slotsPerBar != 0 && available.size() >= 2 && dice.below (10) < 3;
        assign (slot, strays ? dice.oneOf (available) : segmentOfLetter.at (slot.role));
    }

    logLine ("  Generated " + juce::String (total) + " slots");
    return slots;
}

PatternGenerator::Slots PatternGenerator::generateEuclidean (const Segments& available, int steps, int hits, int rotation, Seed seed)
{
    logLine ("=== generateEuclidean ===");
    logLine ("  steps=" + juce::String (steps) + " hits=" + juce::String (hits) + " rotation=" + juce::String (rotation));

    const auto isHit = bjorklund (steps, hits);
    Slots slots (isHit.size());

    if (available.empty())
        return slots;

    const auto picks = pickUniqueSegments (available, std::min ((int) available.size(), numLetters), seed);
    size_t numPlaced = 0;

    for (size_t step = 0; step < slots.size(); ++step)
    {
        if (isHit[(step + (size_t) std::max (0, rotation)) % isHit.size()])
        {
            assign (slots[step], picks[numPlaced % picks.size()]);
            slots[step].role = letterAt (numPlaced++);
        }
    }

    logLine ("  Euclidean: " + juce::String (hits) + " hits placed across " + juce::String (steps) + " steps");
    return slots;
}

std::vector<bool> PatternGenerator::bjorklund (int steps, int pulses)
{
    std::vector<std::vector<bool>> groups;

    for (int step = 0; step < steps; ++step)
        groups.push_back ({ step < pulses });

    for (;;)
    {
        const auto endingInHit = (size_t) std::count_if (groups.begin(), groups.end(), [] (const auto& group) { return group.back(); });
        const auto numPairs = std::min (endingInHit, groups.size() - endingInHit);

        if (numPairs < 2)
            break;

        for (size_t i = 0; i < numPairs; ++i)
        {
            groups[i].insert (groups[i].end(), groups.back().begin(), groups.back().end());
            groups.pop_back();
        }
    }

    std::vector<bool> pattern;

    for (const auto& group : groups)
        pattern.insert (pattern.end(), group.begin(), group.end());

    return pattern;
}

PatternGenerator::Slots PatternGenerator::slice (const Slots& slots, int numCells, Seed seed)
{
    Slots sources;
    std::copy_if (slots.begin(), slots.end(), std::back_inserter (sources), [] (const auto& slot) { return ! slot.empty; });

    if (sources.empty())
        return {};

    Dice dice (seed);
    return layOutInPieces (numCells, dice, [&] (size_t) { return dice.oneOf (sources); });
}

PatternGenerator::Slots PatternGenerator::fill (std::vector<std::pair<int, int>> segments, int numCells, Seed seed)
{
    if (segments.empty())
        return {};

    Dice dice (seed);
    dice.shuffle (segments);

    return layOutInPieces (numCells, dice, [&] (size_t position)
    {
        const auto [stemIndex, segmentIndex] = segments[position % segments.size()];
        return PatternSlot { stemIndex, segmentIndex, letterAt (position), false };
    });
}

void PatternGenerator::mutate (Slots& slots, const Segments& available, float intensity, Seed seed)
{
    if (slots.empty())
        return;

    Dice dice (seed);
    int numMutated = 0;

    for (auto& slot : slots)
    {
        if (dice.fraction() <= intensity && ! slot.empty)
        {
            mutateOne (slot, available, dice);
            ++numMutated;
        }
    }

    logLine ("Mutated " + juce::String (numMutated) + " of " + juce::String (slots.size()) + " slots (intensity=" + juce::String (intensity, 2) + ")");
}

void PatternGenerator::applyVelocityCurve (Slots& slots, const juce::String& curve, Seed seed)
{
    if (slots.empty())
        return;

    Dice dice (seed);

    for (size_t i = 0; i < slots.size(); ++i)
    {
        const auto rise = 0.7f * (float) i / (float) std::max<size_t> (1, slots.size() - 1);
        auto& velocity = slots[i].velocity;

        if (curve == "crescendo")
            velocity = 0.3f + rise;
        else if (curve == "decrescendo")
            velocity = 1.0f - rise;
        else if (curve == "accent2")
            velocity = i % 2 == 0 ? 1.0f : 0.5f;
        else if (curve == "accent4")
            velocity = i % 4 == 0 ? 1.0f : 0.55f;
        else if (curve == "random")
            velocity = dice.between (0.3f, 1.0f);
    }

    logLine ("Applied velocity curve: " + curve);
}

void PatternGenerator::randomReverse (Slots& slots, float probability, Seed seed)
{
    Dice dice (seed);
    int numReversed = 0;

    for (auto& slot : slots)
    {
        if (! slot.empty && dice.fraction() < probability)
        {
            slot.reverse = true;
            ++numReversed;
        }
    }

    logLine ("Random reverse: " + juce::String (numReversed) + " slots reversed (prob=" + juce::String (probability, 2) + ")");
}

void PatternGenerator::randomPitch (Slots& slots, float maxSemitones, Seed seed)
{
    Dice dice (seed);

    for (auto& slot : slots)
        if (! slot.empty)
            slot.pitch = std::round (dice.between (-maxSemitones, maxSemitones));

    logLine ("Random pitch: max=" + juce::String (maxSemitones, 1) + " st");
}

void PatternGenerator::applySubSlicing (Slots& slots, const SModeSegmentModel&, double bpm, double, float, Seed seed)
{
    if (! (bpm > 0.0))
        return;

    constexpr int spans[] { 1, 1, 1, 2, 2, 4 };
    Dice dice (seed);
    int numSliced = 0;

    for (auto& slot : slots)
    {
        if (! slot.empty && dice.fraction() <= 0.6f)
        {
            slot.cellSpan = dice.oneOf (spans);
            ++numSliced;
        }
    }

    logLine ("Sub-sliced " + juce::String (numSliced) + " of " + juce::String (slots.size()) + " slots with varied cellSpans (BPM="
             + juce::String (bpm, 1) + ")");
}

} // namespace kv5
