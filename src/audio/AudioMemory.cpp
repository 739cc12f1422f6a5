#include "audio/AudioMemory.h"

namespace kv5
{

void requireAudioMemory ([[maybe_unused]] int numChannels, [[maybe_unused]] double numFrames)
{
#if JUCE_LINUX
    constexpr auto alwaysThere = 1.0e8; // most files are short, and asking takes a moment
    const auto numBytes = (double) numChannels * numFrames * sizeof (float);

    if (numBytes <= alwaysThere)
        return;

    auto available = 0.0;

    for (const auto& line : juce::StringArray::fromLines (juce::File ("/proc/meminfo").loadFileAsString()))
        if (line.startsWith ("MemAvailable:") || line.startsWith ("SwapFree:"))
            available += 1024.0 * (double) line.fromFirstOccurrenceOf (":", false, false).getLargeIntValue();

    // ZFS makes room in its cache, which counts as used above.
    for (const auto& line : juce::StringArray::fromLines (juce::File ("/proc/spl/kstat/zfs/arcstats").loadFileAsString()))
        if (line.startsWith ("size "))
            available += line.fromLastOccurrenceOf (" ", false, false).getDoubleValue();

    if (available > 0.0 && numBytes > available)
        throw std::bad_alloc();
#endif
}

} // namespace kv5
