#include "pages/browser/tiles/ColourBalance.h"

namespace kv5
{

static size_t groupOf (juce::Colour colour)
{
    enum Group : size_t { pink, cyan, yellow, green };

    const auto isLow = [] (float part) { return part < 0.2f; };
    const auto isMiddle = [] (float part) { return part > 0.3f && part < 0.7f; };
    const auto isHigh = [] (float part) { return part > 0.8f; };
    const auto red = colour.getFloatRed(), blue = colour.getFloatBlue();

    if (! colour.isOpaque() || ! isHigh (colour.getFloatGreen()))
        return pink;

    if (isLow (red) && isHigh (blue))
        return cyan;

    if (isHigh (red) && isLow (blue))
        return yellow;

    return isLow (red) && isMiddle (blue) ? green : pink;
}

static void shuffle (int* samples, int count, juce::int64 seed)
{
    juce::Random random (seed);

    for (int i = count - 1; i > 0; --i)
        std::swap (samples[i], samples[random.nextInt (i + 1)]);
}

void ColourBalance::add (int sampleIndex, juce::Colour colour)
{
    groups[groupOf (colour)].push_back (sampleIndex);
    ++numSamples;
}

juce::Array<int> ColourBalance::deal (int samplesPerPage, juce::int64 seed) const
{
    juce::Array<int> dealt;
    dealt.ensureStorageAllocated (numSamples);
    std::array<size_t, numGroups> numTaken {};

    const auto takeUpTo = [&] (int count, int group)
    {
        const auto& samples = groups[(size_t) group];

        for (auto& next = numTaken[(size_t) group]; count > 0 && next < samples.size(); --count)
            dealt.add (samples[next++]);
    };

    for (int start = 0; start < numSamples; start += samplesPerPage)
    {
        const auto length = std::min (samplesPerPage, numSamples - start);

        for (int group = 0; group < numGroups; ++group)
            takeUpTo (length / numGroups + (group < length % numGroups ? 1 : 0), group);

        for (int group = 0; group < numGroups; ++group)
            takeUpTo (start + length - dealt.size(), group);

        shuffle (dealt.begin() + start, length, seed + start / samplesPerPage);
    }

    return dealt;
}

} // namespace kv5
