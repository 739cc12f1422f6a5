#include "model/RollCalculator.h"

namespace
{

using kv5::RollCalculator;
using kv5::RollStyle;
using kv5::VelocityShape;

struct RollCalculatorTests : juce::UnitTest
{
    RollCalculatorTests() : UnitTest ("RollCalculator", "model") {}

    void expectClose (const std::vector<float>& actual, const std::vector<float>& expected)
    {
        expectEquals (actual.size(), expected.size());

        for (size_t i = 0; i < std::min (actual.size(), expected.size()); ++i)
            expectWithinAbsoluteError (actual[i], expected[i], 1.0e-6f);
    }

    void runTest() override
    {
        beginTest ("each style places its hits");

        const struct { RollStyle style; int count; std::vector<float> positions; } styles[] {
            { RollStyle::Roll, 4, { 0.0f, 0.25f, 0.5f, 0.75f } },
            { RollStyle::Triplet, 2, { 0.0f, 0.67f } },
            { RollStyle::Triplet, 3, { 0.0f, 0.33f, 0.67f } },
            { RollStyle::Triplet, 4, { 0.0f, 0.2925f, 0.5f, 0.7925f } },
            { RollStyle::Flam, 2, { 0.0f, 0.08f } },
            { RollStyle::Flam, 4, { 0.0f, 0.10f, 0.15f, 0.20f } },
            { RollStyle::Drag, 2, { 0.0f, 0.125f } },
            { RollStyle::Drag, 4, { 0.0f, 0.03125f, 0.125f, 0.28125f } },
            { RollStyle::Buzz, 14, { 0.0f, 0.03f, 0.07f, 0.12f, 0.18f, 0.25f, 0.33f, 0.42f, 0.52f, 0.63f, 0.75f, 0.88f, 0.95f, 0.95f } },
            { RollStyle::None, 8, { 0.0f } },
            { RollStyle::Buzz, 1, { 0.0f } },
            { (RollStyle) 6, 2, {} },
        };

        for (const auto& row : styles)
        {
            std::vector<float> positions;

            for (const auto& hit : RollCalculator::calculateTriggers (row.style, row.count, 1.0f, VelocityShape::Flat, 1.0f))
                positions.push_back (hit.first);

            expectClose (positions, row.positions);
        }

        beginTest ("each shape moves the velocity within 0 and 1");

        const struct { VelocityShape shape; float velocity, intensity; std::vector<float> velocities; } shapes[] {
            { VelocityShape::Flat, 0.8f, 1.0f, { 0.8f, 0.8f, 0.8f, 0.8f } },
            { VelocityShape::Decay, 1.0f, 1.0f, { 1.0f, 0.8f, 0.6f, 0.4f } },
            { VelocityShape::Decay, 1.0f, 2.0f, { 1.0f, 0.6f, 0.2f, 0.0f } },
            { VelocityShape::Rise, 1.0f, 1.0f, { 0.4f, 0.6f, 0.8f, 1.0f } },
            { VelocityShape::Accent, 0.9f, 1.0f, { 1.0f, 0.63f, 0.63f, 0.63f } },
        };

        for (const auto& row : shapes)
            expectClose (RollCalculator::calculateVelocities (4, row.velocity, row.shape, row.intensity), row.velocities);

        expectEquals (RollCalculator::calculateTriggers (RollStyle::Roll, 1, 1.3f, VelocityShape::Decay, 1.0f).front().second, 1.3f);
    }
};

RollCalculatorTests rollCalculatorTests;

} // namespace
