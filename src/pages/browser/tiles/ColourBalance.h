#pragma once

#include "core/Juce.h"

namespace kv5
{

/** Deals samples out to pages so that each page has an even mix of kicks, snares, toms and hi-hats, told by their colours. */
class ColourBalance
{
public:
    /** Earlier samples of a colour go to earlier pages. One whose colour is none of the four counts as a kick. */
    void add (int sampleIndex, juce::Colour colour);

    /** All samples, page after page. Each page is shuffled, with the seed plus its number. */
    juce::Array<int> deal (int samplesPerPage, juce::int64 seed) const;

private:
    static constexpr int numGroups = 4;

    std::array<std::vector<int>, numGroups> groups;
    int numSamples = 0;
};

} // namespace kv5
