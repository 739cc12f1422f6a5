#include "pages/smode/AudibleSegmentCache.h"
#include "pages/smode/SegmentAudio.h"

namespace kv5::smode
{

bool AudibleSegmentCache::isAudible (const StemData& stem, const Segment& segment)
{
    for (auto entry = stems.begin(); entry != stems.end();)
        entry = entry->first.expired() ? stems.erase (entry) : std::next (entry);

    const auto frames = framesInside (*stem.audio, segment);
    const auto [answer, isNew] = stems[stem.audio].try_emplace ({ frames.getStart(), frames.getEnd() });

    if (isNew)
        answer->second = smode::isAudible (*stem.audio, frames);

    return answer->second;
}

} // namespace kv5::smode
