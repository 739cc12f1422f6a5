#include "audio/Decoders.h"

// The framework's FLAC reader takes every frame to have the channels that the header names, and crashes where one
// has fewer. It also answers with silence and success when nothing can be decoded.
#if ! JUCE_MAC

#include <FLAC/stream_decoder.h>

namespace kv5::decoders
{

namespace
{

constexpr juce::int64 maxFramesPerByte = 8192; // silence in the longest blocks has 5461

class FlacReader final : public juce::AudioFormatReader
{
public:
    explicit FlacReader (juce::InputStream& source) : AudioFormatReader (nullptr, {}), stream (source) {}

    /** Decodes the first and the last block of a sound file, and all of one that doesn't end where it says. */
    bool open()
    {
        if (decoder == nullptr || ! attachStream() || ! FLAC__stream_decoder_process_until_end_of_metadata (decoder.get()) || ! decodeNext())
            return false;

        if (lengthInSamples == 0 || lengthInSamples / maxFramesPerByte > stream.getTotalLength() || ! seekTo (lengthInSamples - 1))
        {
            rewind();

            while (decodeNext())
                continue;

            lengthInSamples = blockEnd();
        }

        rewind();
        return true;
    }

    bool readSamples (int* const* channels, int numWanted, int offset, juce::int64 firstFrame, int numFrames) override
    {
        // Where a seek fails, the way from the beginning is still open.
        if ((firstFrame < blockStart || firstFrame > blockEnd()) && ! seekTo (firstFrame))
            rewind();

        for (int done = 0; done < numFrames;)
        {
            const auto position = firstFrame + done;
            const auto hasSound = decodeUpTo (position);
            const auto count = hasSound ? (int) std::min<juce::int64> (numFrames - done, blockEnd() - position) : numFrames - done;

            for (int channel = 0; channel < numWanted; ++channel)
            {
                if (channels[channel] != nullptr && hasSound)
                    std::copy_n (block[(size_t) channel].begin() + (position - blockStart), count, channels[channel] + offset + done);
                else if (channels[channel] != nullptr)
                    std::fill_n (channels[channel] + offset + done, count, 0);
            }

            done += count;
        }

        return true;
    }

private:
    juce::int64 blockEnd() const noexcept { return blockStart + (juce::int64) block[0].size(); }

    void beginBlockAt (juce::int64 frame)
    {
        blockStart = frame;

        for (auto& channel : block)
            channel.clear();
    }

    /** False at the end of what can be decoded. */
    bool decodeNext()
    {
        beginBlockAt (blockEnd());

        while (block[0].empty())
            if (FLAC__stream_decoder_get_state (decoder.get()) >= FLAC__STREAM_DECODER_END_OF_STREAM || ! FLAC__stream_decoder_process_single (decoder.get()))
                return false;

        return true;
    }

    bool decodeUpTo (juce::int64 frame)
    {
        while (frame >= blockEnd())
            if (! decodeNext())
                return false;

        return true;
    }

    /** After a failure the decoder has to be rewound. */
    bool seekTo (juce::int64 frame)
    {
        beginBlockAt (frame);
        return FLAC__stream_decoder_seek_absolute (decoder.get(), (FLAC__uint64) frame) && ! block[0].empty();
    }

    void rewind()
    {
        beginBlockAt (0);
        FLAC__stream_decoder_reset (decoder.get());
    }

    void takeFormat (const FLAC__StreamMetadata_StreamInfo& info)
    {
        if (numChannels != 0) // told again after every rewind
            return;

        sampleRate = info.sample_rate;
        numChannels = info.channels;
        bitsPerSample = info.bits_per_sample;
        lengthInSamples = (juce::int64) info.total_samples;
    }

    /** Passes over sound in another format than the header's. */
    void takeSound (const FLAC__FrameHeader& header, const FLAC__int32* const* samples)
    {
        if (header.channels != numChannels || header.bits_per_sample != bitsPerSample)
            return;

        for (size_t channel = 0; channel < numChannels; ++channel)
            std::transform (samples[channel], samples[channel] + header.blocksize, std::back_inserter (block[channel]),
                            [shift = 32 - bitsPerSample] (FLAC__int32 sample) { return (int) ((juce::uint32) sample << shift); });
    }

    static FlacReader& self (void* reader) { return *static_cast<FlacReader*> (reader); }

    bool attachStream()
    {
        const auto read = [] (auto*, FLAC__byte* bytes, size_t* numBytes, void* reader)
        {
            *numBytes = (size_t) juce::jmax (0, self (reader).stream.read (bytes, (int) *numBytes));
            return *numBytes > 0 ? FLAC__STREAM_DECODER_READ_STATUS_CONTINUE : FLAC__STREAM_DECODER_READ_STATUS_END_OF_STREAM;
        };
        const auto seek = [] (auto*, FLAC__uint64 position, void* reader)
        {
            return self (reader).stream.setPosition ((juce::int64) position) ? FLAC__STREAM_DECODER_SEEK_STATUS_OK : FLAC__STREAM_DECODER_SEEK_STATUS_ERROR;
        };
        const auto tell = [] (auto*, FLAC__uint64* position, void* reader)
        {
            *position = (FLAC__uint64) self (reader).stream.getPosition();
            return FLAC__STREAM_DECODER_TELL_STATUS_OK;
        };
        const auto measure = [] (auto*, FLAC__uint64* length, void* reader)
        {
            *length = (FLAC__uint64) self (reader).stream.getTotalLength();
            return FLAC__STREAM_DECODER_LENGTH_STATUS_OK;
        };
        const auto isAtEnd = [] (auto*, void* reader) -> FLAC__bool { return self (reader).stream.isExhausted(); };
        const auto onSound = [] (auto*, const FLAC__Frame* frame, const FLAC__int32* const* samples, void* reader)
        {
            self (reader).takeSound (frame->header, samples);
            return FLAC__STREAM_DECODER_WRITE_STATUS_CONTINUE;
        };
        const auto onFormat = [] (auto*, const FLAC__StreamMetadata* metadata, void* reader) { self (reader).takeFormat (metadata->data.stream_info); };
        const auto onDamage = [] (auto*, FLAC__StreamDecoderErrorStatus, void*) {}; // the library goes on with the next block

        return stream.setPosition (0)
            && FLAC__stream_decoder_init_stream (decoder.get(), read, seek, tell, measure, isAtEnd, onSound, onFormat, onDamage, this)
                   == FLAC__STREAM_DECODER_INIT_STATUS_OK;
    }

    juce::InputStream& stream;
    std::array<std::vector<int>, FLAC__MAX_CHANNELS> block; // what was decoded last, at full scale
    juce::int64 blockStart = 0;
    const std::unique_ptr<FLAC__StreamDecoder, void (*) (FLAC__StreamDecoder*)> decoder { FLAC__stream_decoder_new(), FLAC__stream_decoder_delete };
};

} // namespace

Reader openFlac (juce::InputStream& stream)
{
    auto reader = std::make_unique<FlacReader> (stream);
    return reader->open() ? std::move (reader) : nullptr;
}

} // namespace kv5::decoders

#endif
