#pragma once

#include "core/Juce.h"

namespace kv5
{

/** Where the samples of an uncompressed file lie and how they are stored, as its header tells it. Not yet checked. */
struct PcmLayout
{
    double sampleRate = 0.0;
    int numChannels = 0;
    int bitsPerSample = 0;
    bool isFloat = false;
    bool isBigEndian = false;
    bool hasUnsignedBytes = false; ///< of 8-bit samples
    juce::int64 dataStart = 0;
    juce::int64 dataBytes = 0;

    int getBytesPerFrame() const noexcept { return numChannels * (bitsPerSample / 8); }
};

/** Reads as many of the promised frames as the stream holds, which must outlive the reader.
    Null for a sample size other than 8, 16, 24 or 32 bits, and when frames are promised and none is there.
*/
std::unique_ptr<juce::AudioFormatReader> openPcm (juce::InputStream& stream, const PcmLayout& layout);

} // namespace kv5
