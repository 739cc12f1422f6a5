#pragma once

#include "core/Juce.h"

/** What stands behind openAudioFile(): one function a format, none of which takes a header at its word.

    Each reads the stream from its beginning and answers null when that isn't its format or nothing in it can be
    decoded. The reader's length is what the stream really holds. The stream stays the caller's and must outlive it.
*/
namespace kv5::decoders
{

using Reader = std::unique_ptr<juce::AudioFormatReader>;

Reader openWav (juce::InputStream&);
Reader openAiff (juce::InputStream&);
Reader openOgg (juce::InputStream&);

#if JUCE_MAC
/** FLAC, MP3 and whatever else the system reads. */
Reader openWithSystem (juce::InputStream&);
#else
Reader openFlac (juce::InputStream&);
Reader openMp3 (juce::InputStream&);
#endif

} // namespace kv5::decoders
