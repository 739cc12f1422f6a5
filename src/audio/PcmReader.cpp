#include "audio/PcmReader.h"

namespace kv5
{

namespace
{

constexpr int blockBytes = 32768;

class PcmReader final : public juce::AudioFormatReader
{
public:
    PcmReader (juce::InputStream& source, const PcmLayout& layoutToRead, juce::int64 numFrames)
        : AudioFormatReader (nullptr, {}),
          stream (source),
          layout (layoutToRead),
          blockFrames (juce::jmax (1, blockBytes / layout.getBytesPerFrame())),
          block ((size_t) (blockFrames * layout.getBytesPerFrame()))
    {
        sampleRate = layout.sampleRate;
        numChannels = (unsigned int) layout.numChannels;
        bitsPerSample = (unsigned int) layout.bitsPerSample;
        usesFloatingPointData = layout.isFloat;
        lengthInSamples = numFrames;
    }

    bool readSamples (int* const* channels, int numWanted, int offset, juce::int64 firstFrame, int numFrames) override
    {
        clearSamplesBeyondAvailableLength (channels, numWanted, offset, firstFrame, numFrames, lengthInSamples);
        const auto bytesPerFrame = layout.getBytesPerFrame();
        auto isComplete = stream.setPosition (layout.dataStart + firstFrame * bytesPerFrame);

        for (int done = 0; done < numFrames; done += blockFrames)
        {
            const auto count = juce::jmin (blockFrames, numFrames - done);
            const auto numRead = isComplete ? juce::jmax (0, stream.read (block.data(), count * bytesPerFrame)) : 0;
            isComplete = numRead == count * bytesPerFrame; // the file may have shrunk, or its disk be gone
            std::fill (block.begin() + numRead, block.begin() + count * bytesPerFrame, getSilentByte());

            if (layout.isBigEndian)
                convert<juce::AudioData::BigEndian> (channels, numWanted, offset + done, count);
            else
                convert<juce::AudioData::LittleEndian> (channels, numWanted, offset + done, count);
        }

        return isComplete;
    }

private:
    juce::uint8 getSilentByte() const noexcept { return layout.bitsPerSample == 8 && layout.hasUnsignedBytes ? 128 : 0; }

    template <class ByteOrder>
    void convert (int* const* channels, int numWanted, int offset, int numFrames) const noexcept
    {
        using Data = juce::AudioData;
        const auto read = layout.isFloat               ? &ReadHelper<Data::Float32, Data::Float32, ByteOrder>::template read<int>
                        : layout.bitsPerSample == 32   ? &ReadHelper<Data::Int32, Data::Int32, ByteOrder>::template read<int>
                        : layout.bitsPerSample == 24   ? &ReadHelper<Data::Int32, Data::Int24, ByteOrder>::template read<int>
                        : layout.bitsPerSample == 16   ? &ReadHelper<Data::Int32, Data::Int16, ByteOrder>::template read<int>
                        : layout.hasUnsignedBytes      ? &ReadHelper<Data::Int32, Data::UInt8, ByteOrder>::template read<int>
                                                       : &ReadHelper<Data::Int32, Data::Int8, ByteOrder>::template read<int>;

        read (channels, offset, numWanted, block.data(), layout.numChannels, numFrames);
    }

    juce::InputStream& stream;
    const PcmLayout layout;
    const int blockFrames;
    std::vector<juce::uint8> block;
};

} // namespace

std::unique_ptr<juce::AudioFormatReader> openPcm (juce::InputStream& stream, const PcmLayout& layout)
{
    const auto bits = layout.bitsPerSample;
    const auto isKnownSize = bits == 32 || (! layout.isFloat && (bits == 8 || bits == 16 || bits == 24));

    if (! isKnownSize || layout.numChannels < 1)
        return {};

    const auto numFrames = juce::jmin (layout.dataBytes, stream.getTotalLength() - layout.dataStart) / layout.getBytesPerFrame();

    if (numFrames <= 0 && layout.dataBytes != 0)
        return {};

    return std::make_unique<PcmReader> (stream, layout, juce::jmax ((juce::int64) 0, numFrames));
}

} // namespace kv5
