#include "audio/Decoders.h"

#include <string_view>

namespace kv5::decoders
{

namespace
{

constexpr juce::int64 wholeStream = -1;

/** The format's reader on the first bytes of a stream that it doesn't own. */
Reader openWith (juce::AudioFormat&& format, juce::InputStream& stream, juce::int64 numBytes = wholeStream)
{
    return Reader (format.createReaderFor (new juce::SubregionStream (&stream, 0, numBytes, false), true));
}

/** Ogg files can be joined end to end, and the framework reads every part with the channels of the first, whether it
    has them or not. Returns where the first part with other channels or another rate begins.
*/
juce::int64 findChangeOfOggFormat (juce::InputStream& stream)
{
    constexpr std::string_view marker ("\1vorbis\0\0\0\0", 11); // of a part's first packet, with the version
    constexpr size_t formatBytes = 5;                           // channels and rate, which follow it
    constexpr size_t stepBytes = 65536;

    std::string block (stepBytes + marker.size() + formatBytes - 1, '\0');
    std::string firstFormat;

    for (juce::int64 start = 0; start < stream.getTotalLength() && stream.setPosition (start); start += (juce::int64) stepBytes)
    {
        const std::string_view bytes (block.data(), (size_t) juce::jmax (0, stream.read (block.data(), (int) block.size())));

        for (auto at = bytes.find (marker); at < stepBytes; at = bytes.find (marker, at + 1))
        {
            const auto format = bytes.substr (at + marker.size(), formatBytes);

            if (firstFormat.empty())
                firstFormat = format;
            else if (format != firstFormat)
                return start + (juce::int64) at;
        }
    }

    return wholeStream;
}

} // namespace

Reader openOgg (juce::InputStream& stream)
{
    constexpr int maxFramesPerByte = 2048; // the longest block gives 4096 frames and takes two bytes at least
    auto reader = openWith (juce::OggVorbisAudioFormat(), stream, findChangeOfOggFormat (stream));

    if (reader == nullptr || reader->lengthInSamples > stream.getTotalLength() * maxFramesPerByte)
        return {};

    return reader;
}

#if JUCE_MAC
Reader openWithSystem (juce::InputStream& stream)
{
    return openWith (juce::CoreAudioFormat(), stream);
}
#endif

} // namespace kv5::decoders
