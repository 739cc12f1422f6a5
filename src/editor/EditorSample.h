#pragma once

#include "core/FileVersion.h"
#include "editor/PeakEnvelope.h"

namespace kv4juce
{

/** A file made ready for the editor, so that the message thread has only to take it over. */
struct EditorSample
{
    /** The first two channels; null when the file is unreadable or too large for the memory. For a worker. */
    static std::shared_ptr<EditorSample> read (const juce::File& file, const std::function<bool()>& shouldStop);

    juce::AudioBuffer<float> audio;
    double sampleRate;
    SharedEnvelope envelope;
    kv5::FileVersion version; ///< Of the file when it was read.
};

} // namespace kv4juce
