#include "pages/smode/PatternGenerator.h"

namespace
{
using namespace kv5;
using Generator = PatternGenerator;

Generator::Segments makeSegments (int count)
{
    Generator::Segments segments;

    for (int i = 0; i < count; ++i)
        segments.push_back ({ 0, i, 100 });

    return segments;
}

juce::String rolesOf (const Generator::Slots& slots)
{
    juce::String roles;

    for (const auto& slot : slots)
        roles << (slot.empty ? '.' : slot.role);

    return roles;
}

struct PatternGeneratorTests : juce::UnitTest
{
    PatternGeneratorTests() : UnitTest ("PatternGenerator", "pages") {}

    void runTest() override
    {
        testPlans();
        testEuclid();
        testVariations();
    }

    void testPlans()
    {
        beginTest ("a plan gives each bar a letter");
        const std::tuple<Generator::PatternType, int, int, int, const char*> cases[] {
            { Generator::AABB, 4, 1, 3, "AABB" },       { Generator::ABAB, 2, 4, 1, "AAAABBBB" }, { Generator::ABCD, 8, 1, 2, "ABCDABCD" },
            { Generator::EUCLID, 2, 4, 6, "ABCDABCD" }, { Generator::ABAC, 4, 1, 0, "...." },     { (Generator::PatternType) 9, 4, 1, 2, "AABB" },
            { Generator::AABA, -2, -2, 2, "" },         { Generator::RAND, 4, 0, 2, "" }
        };

        for (const auto& [plan, bars, slotsPerBar, numSegments, roles] : cases)
            expectEquals (rolesOf (Generator::generate (makeSegments (numSegments), plan, bars, slotsPerBar)), juce::String (roles));

        beginTest ("each letter has a segment of its own, which opens its bars; about three in ten other slots stray");
        int numStrays = 0;

        for (Generator::Seed seed = 0; seed < 20; ++seed)
        {
            const auto slots = Generator::generate (makeSegments (100), Generator::RAND, 8, 6, seed);

            for (size_t i = 0; i < slots.size(); ++i)
                numStrays += slots[i].segmentIndex != slots[i - i % 6].segmentIndex;

            for (size_t i = 6; i < slots.size(); i += 6)
                expect ((slots[i].role == slots[0].role) == (slots[i].segmentIndex == slots[0].segmentIndex));
        }

        expectWithinAbsoluteError (numStrays / 800.0, 0.3, 0.06);

        beginTest ("too few segments are used again in their own order");
        for (Generator::Seed seed = 0; seed < 4; ++seed)
        {
            const auto picks = Generator::pickUniqueSegments (makeSegments (2), 4, seed);
            expect (picks[0].segmentIndex != picks[1].segmentIndex && picks[2].segmentIndex == 0 && picks[3].segmentIndex == 1);
        }
    }

    void testEuclid()
    {
        beginTest ("spreads hits over steps");
        const std::tuple<int, int, const char*> cases[] { { 12, 7, "101101011010" }, { 8, 5, "10110110" }, { 8, 3, "10101000" },
                                                          { 5, 7, "11111" },         { 3, -1, "000" },     { 0, 3, "" } };

        for (const auto& [steps, pulses, expected] : cases)
        {
            juce::String hits;

            for (const bool isHit : Generator::bjorklund (steps, pulses))
                hits << (isHit ? '1' : '0');

            expectEquals (hits, juce::String (expected));
        }

        expectEquals (rolesOf (Generator::generateEuclidean (makeSegments (4), 8, 5, 2)), juce::String ("AB.CD.A."));
    }

    void testVariations()
    {
        const auto original = Generator::generateEuclidean (makeSegments (4), 200, 100, 0, 1);

        beginTest ("slicing fills the cells without a gap and leaves a single one over only after a whole bar");
        for (Generator::Seed seed = 0; seed < 50; ++seed)
        {
            const auto slots = seed % 2 == 0 ? Generator::slice (original, 16, seed) : Generator::fill ({ { 0, 1 }, { 2, 3 } }, 16, seed);
            int cell = 0;

            for (const auto& slot : slots)
                expect (! slot.empty && slot.startCell == std::exchange (cell, cell + slot.cellSpan) && slot.cellSpan <= 4);

            expect (cell == 16 && (slots.back().cellSpan > 1 || slots[slots.size() - 2].cellSpan == 4));
        }

        beginTest ("mutation changes one thing of each filled slot, and none of an empty one");
        auto slots = original;
        Generator::mutate (slots, { { 3, 0, 100 } }, 1.0f, 1);
        std::set<int> kinds;

        for (size_t i = 0; i < slots.size(); ++i)
        {
            const auto& slot = slots[i];
            const auto kind = (slot.stemIndex == 3) + 2 * slot.reverse + 4 * (std::abs (slot.pitch) >= 1.0f) + 8 * (slot.velocity < 1.0f)
                              + 16 * (slot.empty != original[i].empty);
            expect (std::abs (slot.pitch) <= 3.0f && slot.velocity >= 0.4f && (kind == 0 || ! original[i].empty));
            kinds.insert (kind);
        }

        expect (kinds == std::set<int> { 0, 1, 2, 4, 8, 16 });

        beginTest ("velocity curves, also of a single slot");
        const std::pair<const char*, std::vector<float>> curves[] { { "crescendo", { 0.3f, 0.65f, 1.0f } }, { "decrescendo", { 1.0f } },
                                                                    { "accent2", { 1.0f, 0.5f, 1.0f } },    { "accent4", { 1.0f, 0.55f, 0.55f } } };

        for (const auto& [curve, velocities] : curves)
        {
            slots.assign (velocities.size(), {});
            Generator::applyVelocityCurve (slots, curve);

            for (size_t i = 0; i < slots.size(); ++i)
                expectWithinAbsoluteError (slots[i].velocity, velocities[i], 0.0001f);
        }

        beginTest ("random reversing and pitching leave empty slots alone");
        slots = original;
        Generator::randomReverse (slots, 1.0f);
        Generator::randomPitch (slots, 5.0f);

        for (const auto& slot : slots)
            expect (slot.reverse != slot.empty && std::abs (slot.pitch) <= (slot.empty ? 0.0f : 5.0f));
    }
};

PatternGeneratorTests patternGeneratorTests;
} // namespace
