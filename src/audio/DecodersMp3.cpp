#include "audio/Decoders.h"

// The framework's own MP3 decoder writes past an array on damaged files, and guesses the length from the first frame.
#if ! JUCE_MAC

#include <mpg123.h>

namespace kv5::decoders
{

namespace
{

constexpr int blockFrames = 4096;
constexpr int inputBufferBytes = 32768; // the library asks for a few bytes at a time
constexpr int framesBeforeSeek = 16;    // a frame's data may begin 511 bytes early, which is many frames of a quiet passage
constexpr float loudestSound = 5.0f;    // of music clipped and coded as badly as can be, or 12 dB too loud; damaged frames reach millions

class Mp3Reader final : public juce::AudioFormatReader
{
public:
    explicit Mp3Reader (juce::InputStream& source) : AudioFormatReader (nullptr, {}), stream (source, inputBufferBytes)
    {
        bitsPerSample = 32;
        usesFloatingPointData = true;
    }

    /** Walks over the headers of all frames, since nothing else tells the length at a variable bit rate. */
    bool open()
    {
        if (decoder == nullptr || ! openStream() || ! keepFirstFormat())
            return false;

        // Now that it is known to be MP3, a hole of any size is passed over.
        mpg123_param (decoder.get(), MPG123_RESYNC_LIMIT, -1, 0.0);

        if (mpg123_scan (decoder.get()) != MPG123_OK)
            return false;

        lengthInSamples = mpg123_length (decoder.get());
        block.resize (blockFrames * numChannels);
        return lengthInSamples > 0 && decode (1) == 1;
    }

    bool readSamples (int* const* channels, int numWanted, int offset, juce::int64 firstFrame, int numFrames) override
    {
        const auto isInPlace = mpg123_tell (decoder.get()) == firstFrame || mpg123_seek (decoder.get(), (off_t) firstFrame, SEEK_SET) >= 0;

        for (int done = 0; done < numFrames; done += blockFrames)
        {
            const auto count = juce::jmin (blockFrames, numFrames - done);
            const auto numDecoded = isInPlace ? decode (count) : 0;
            const auto end = block.begin() + numDecoded * (int) numChannels;
            const auto isDamaged = std::any_of (block.begin(), end, [] (float sample) { return std::abs (sample) > loudestSound; });
            std::fill (isDamaged ? block.begin() : end, block.end(), 0.0f);

            ReadHelper<juce::AudioData::Float32, juce::AudioData::Float32, juce::AudioData::NativeEndian>::read (
                channels, offset + done, numWanted, block.data(), (int) numChannels, count);
        }

        return isInPlace;
    }

private:
    bool openStream()
    {
        return mpg123_param (decoder.get(), MPG123_ADD_FLAGS, MPG123_QUIET | MPG123_FORCE_FLOAT | MPG123_SKIP_ID3V2, 0.0) == MPG123_OK
            && mpg123_param (decoder.get(), MPG123_PREFRAMES, framesBeforeSeek, 0.0) == MPG123_OK
            && mpg123_replace_reader_handle (decoder.get(), readBytes, seek, nullptr) == MPG123_OK
            && mpg123_open_handle (decoder.get(), static_cast<juce::InputStream*> (&stream)) == MPG123_OK;
    }

    /** Later frames with another rate or other channels are converted to those of the first. */
    bool keepFirstFormat()
    {
        long rate = 0;
        int channels = 0, encoding = 0;

        if (mpg123_getformat (decoder.get(), &rate, &channels, &encoding) != MPG123_OK || encoding != MPG123_ENC_FLOAT_32)
            return false;

        sampleRate = (double) rate;
        numChannels = (unsigned int) channels;
        return mpg123_format_none (decoder.get()) == MPG123_OK && mpg123_format (decoder.get(), rate, channels, encoding) == MPG123_OK;
    }

    /** Fills the block with the next frames and returns how many there were. */
    int decode (int numFrames)
    {
        const auto bytesPerFrame = sizeof (float) * numChannels;
        const auto wanted = (size_t) numFrames * bytesPerFrame;
        size_t filled = 0;

        for (int result = MPG123_NEW_FORMAT; result == MPG123_NEW_FORMAT && filled < wanted;)
        {
            size_t numBytes = 0;
            result = mpg123_read (decoder.get(), reinterpret_cast<unsigned char*> (block.data()) + filled, wanted - filled, &numBytes);
            filled += numBytes;
        }

        return (int) (filled / bytesPerFrame);
    }

    static ssize_t readBytes (void* handle, void* destination, size_t numBytes)
    {
        return static_cast<juce::InputStream*> (handle)->read (destination, (int) numBytes);
    }

    static off_t seek (void* handle, off_t offset, int origin)
    {
        auto& source = *static_cast<juce::InputStream*> (handle);
        const auto position = offset + (origin == SEEK_CUR ? source.getPosition() : origin == SEEK_END ? source.getTotalLength() : 0);
        return position >= 0 && source.setPosition (position) ? (off_t) position : -1;
    }

    juce::BufferedInputStream stream;
    const std::unique_ptr<mpg123_handle, void (*) (mpg123_handle*)> decoder { mpg123_new (nullptr, nullptr), mpg123_delete };
    std::vector<float> block; // interleaved
};

/** Whether another format begins here, perhaps behind a tag, as downloads and renamed files often do under this name. */
bool isOtherFormat (juce::InputStream& stream)
{
    std::array<juce::uint8, 10> start {};

    const auto readFrom = [&] (juce::int64 position)
    {
        start = {};
        stream.setPosition (position);
        stream.read (start.data(), (int) start.size());
    };

    const auto hasName = [&start] (const char* name, int offset = 0) { return std::memcmp (start.data() + offset, name, std::strlen (name)) == 0; };
    readFrom (0);

    if (hasName ("ID3"))
        readFrom (10 + (start[6] << 21 | start[7] << 14 | start[8] << 7 | start[9]));

    const auto isAac = hasName ("ftyp", 4) || (start[0] == 0xff && (start[1] & 0xf6) == 0xf0);
    return isAac || hasName ("fLaC") || hasName ("OggS") || hasName ("caff") || hasName ("FORM") || hasName ("riff") || hasName (".snd");
}

} // namespace

Reader openMp3 (juce::InputStream& stream)
{
    if (isOtherFormat (stream)) // the library would find frames in it, too, and decode noise
        return {};

    stream.setPosition (0);
    auto reader = std::make_unique<Mp3Reader> (stream);
    return reader->open() ? std::move (reader) : nullptr;
}

} // namespace kv5::decoders

#endif
