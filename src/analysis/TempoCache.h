#pragma once

#include "analysis/BeatGrid.h"
#include <optional>

namespace kv5
{

/** Remembers tempo results on disk, one small file for each audio content.

    All operations may be called from any thread. A bad or missing file is a miss, a failed write is ignored.
*/
class TempoCache
{
public:
    static juce::File getCacheDirectory();
    static juce::File keyToFile (const juce::String& key);

    /** Hashes the buffer's shape and both ends of its first channel; empty for an empty buffer. */
    static juce::String computeKey (const juce::AudioBuffer<float>& buffer, double sampleRate);

    static std::optional<BPMResult> get (const juce::String& key);
    static void put (const juce::String& key, const BPMResult& result);
    static void invalidate (const juce::String& key);

    /** The tempos, their confidences and the source, and whether the beat model was there and chose the tempo. The
        onsets, the phase and the model's beats are not kept.
    */
    static juce::var resultToVar (const BPMResult& result);
    static BPMResult varToResult (const juce::var& value);
};

} // namespace kv5
