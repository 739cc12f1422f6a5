#include "model/RollCalculator.h"

namespace kv5
{

static std::vector<float> tripletPositions (int count)
{
    if (count == 2)
        return { 0.0f, 0.67f };

    if (count == 3)
        return { 0.0f, 0.33f, 0.67f };

    const auto gap = 1.0f / (float) count;
    std::vector<float> positions;

    for (int i = 0; i < count; ++i)
        positions.push_back (std::min ((float) i * gap + (i % 2 == 1 ? 0.17f * gap : 0.0f), 0.99f));

    return positions;
}

static std::vector<float> flamPositions (int count)
{
    if (count <= 2)
        return { 0.0f, 0.08f };

    std::vector<float> positions { 0.0f };

    for (int i = 1; i < count; ++i)
        positions.push_back (0.05f * (float) i + 0.05f);

    return positions;
}

static std::vector<float> dragPositions (int count)
{
    const auto gap = 1.0f / (float) count;
    std::vector<float> positions;

    for (int i = 0; i < count; ++i)
        positions.push_back (0.5f * juce::square ((float) i * gap));

    return positions;
}

static std::vector<float> buzzPositions (int count)
{
    std::vector<float> positions { 0.0f };
    float position = 0.0f;

    for (int i = 1; i < count; ++i)
    {
        position += 0.03f + 0.01f * (float) (i - 1);
        positions.push_back (std::min (position, 0.95f));
    }

    return positions;
}

std::vector<float> RollCalculator::calculatePositions (RollStyle style, int count)
{
    if (count <= 0)
        return {};

    switch (style)
    {
        case RollStyle::None:    return { 0.0f };
        case RollStyle::Triplet: return tripletPositions (count);
        case RollStyle::Flam:    return flamPositions (count);
        case RollStyle::Drag:    return dragPositions (count);
        case RollStyle::Buzz:    return buzzPositions (count);

        case RollStyle::Roll:
        {
            std::vector<float> positions;

            for (int i = 0; i < count; ++i)
                positions.push_back ((float) i * (1.0f / (float) count));

            return positions;
        }
    }

    return {}; // a value from a damaged file
}

std::vector<float> RollCalculator::calculateVelocities (int count, float velocity, VelocityShape shape, float intensity)
{
    std::vector<float> velocities;
    const auto lastIndex = (float) (std::max (count, 2) - 1);

    for (int i = 0; i < count; ++i)
    {
        const auto change = 0.6f * intensity * (float) i / lastIndex;
        auto value = velocity;

        switch (shape)
        {
            case VelocityShape::Flat:   break;
            case VelocityShape::Decay:  value = velocity - velocity * change; break;
            case VelocityShape::Rise:   value = velocity * (0.4f + change); break;
            case VelocityShape::Accent: value = velocity * (i == 0 ? 1.0f + 0.2f * intensity : 0.7f); break;
        }

        velocities.push_back (juce::jlimit (0.0f, 1.0f, value));
    }

    return velocities;
}

std::vector<RollCalculator::Hit> RollCalculator::calculateTriggers (RollStyle style, int count, float velocity,
                                                                    VelocityShape shape, float intensity)
{
    if (style == RollStyle::None || count < 2)
        return { { 0.0f, velocity } };

    const auto positions = calculatePositions (style, count);
    const auto velocities = calculateVelocities (count, velocity, shape, intensity);
    std::vector<Hit> hits;

    // Every style gives its positions in ascending order.
    for (size_t i = 0; i < std::min (positions.size(), velocities.size()); ++i)
        hits.emplace_back (positions[i], velocities[i]);

    return hits;
}

} // namespace kv5
