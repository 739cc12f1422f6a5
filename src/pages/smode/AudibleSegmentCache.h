#pragma once

#include "model/SModeSegmentModel.h"

namespace kv5::smode
{

/** Remembers which segments are loud enough to be arranged, so that not every shuffle reads the whole song. Message thread. */
class AudibleSegmentCache
{
public:
    bool isAudible (const StemData&, const Segment&);

private:
    /** Weak: it holds no song in memory, and a new stem at an old address is not taken for the old one. */
    using Audio = std::weak_ptr<const juce::AudioBuffer<float>>;
    using AnswersByFrames = std::map<std::pair<int, int>, bool>;

    std::map<Audio, AnswersByFrames, std::owner_less<>> stems;
};

} // namespace kv5::smode
