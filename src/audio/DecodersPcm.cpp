#include "audio/Decoders.h"
#include "audio/PcmReader.h"

// The framework's WAV and AIFF readers also parse markers, loops and texts, by whatever lengths they find there.
// Nothing here needs those, so only the two chunks that describe and hold the sound are looked at.

namespace kv5::decoders
{

namespace
{

constexpr int fileHeaderBytes = 12;
constexpr int chunkHeaderBytes = 8;
constexpr int maxChunks = 10000; // a file full of zeros reads as one empty chunk after another

enum WavCodec
{
    integerCodec = 1,
    floatCodec = 3,
    extensibleCodec = 0xfffe
};

constexpr std::array vorbisCodecs { 0x674f, 0x6750, 0x6751, 0x676f, 0x6770, 0x6771 };

std::string readId (juce::InputStream& stream)
{
    std::string id (4, '\0');
    stream.read (id.data(), (int) id.size());
    return id;
}

/** Reads the unsigned numbers of a file in its byte order; 0 beyond its end. */
struct Fields
{
    juce::InputStream& stream;
    bool isBigEndian;

    int read16() const { return (juce::uint16) (isBigEndian ? stream.readShortBigEndian() : stream.readShort()); }
    juce::int64 read32() const { return (juce::uint32) (isBigEndian ? stream.readIntBigEndian() : stream.readInt()); }

    /** Goes to the content of the first chunk of that name and returns the size it claims. */
    std::optional<juce::int64> findChunk (const char* wantedId) const
    {
        const auto end = stream.getTotalLength();
        juce::int64 position = fileHeaderBytes;

        for (int i = 0; i < maxChunks && position + chunkHeaderBytes <= end && stream.setPosition (position); ++i)
        {
            const auto id = readId (stream);
            const auto size = read32();

            if (id == wantedId)
                return size;

            position += chunkHeaderBytes + size + (size & 1);
        }

        return {};
    }
};

/** The names of the file's outermost chunk and of its kind, as "RIFFWAVE". */
std::string readFileType (juce::InputStream& stream)
{
    stream.setPosition (0);
    const auto container = readId (stream);
    stream.readInt(); // the size, which programs that write into a pipe leave open
    return container + readId (stream);
}

struct WavFormat
{
    int codec = 0;
    PcmLayout layout;
    bool isConsistent = false;
};

WavFormat readWavFormat (const Fields& fields, juce::int64 chunkSize)
{
    WavFormat format;
    auto& layout = format.layout;

    format.codec = fields.read16();
    layout.numChannels = fields.read16();
    layout.sampleRate = (double) fields.read32();
    const auto bytesPerSecond = fields.read32();
    const auto bytesPerFrame = fields.read16();
    layout.bitsPerSample = fields.read16();

    if (format.codec == extensibleCodec && chunkSize >= 40)
    {
        fields.stream.skipNextBytes (8); // size of the extension, valid bits, speaker positions
        format.codec = fields.read16();
    }

    layout.isFloat = format.codec == floatCodec;
    layout.hasUnsignedBytes = true;

    // Careless programs get one of the two derived fields wrong, or leave both open. When both disagree, the damage is
    // in the others.
    format.isConsistent = bytesPerFrame == layout.getBytesPerFrame()
                       || bytesPerSecond == (juce::int64) layout.sampleRate * layout.getBytesPerFrame()
                       || (bytesPerFrame == 0 && bytesPerSecond == 0);
    return format;
}

/** The 80-bit floating-point number in which AIFF states its rate, rounded down to whole hertz. */
double readAiffRate (const Fields& fields)
{
    constexpr int exponentBias = 16383;
    const auto exponent = fields.read16() - exponentBias;
    const auto mantissa = fields.read32();
    fields.read32();
    return exponent >= 0 && exponent < 32 ? (double) (mantissa >> (31 - exponent)) : 0.0;
}

} // namespace

Reader openWav (juce::InputStream& stream)
{
    const auto type = readFileType (stream);

    if (type != "RIFFWAVE" && type != "RF64WAVE")
        return {};

    const Fields fields { stream, false };
    const auto formatSize = fields.findChunk ("fmt ").value_or (0);

    if (formatSize < 16)
        return {};

    auto [codec, layout, isConsistent] = readWavFormat (fields, formatSize);

    if (std::find (vorbisCodecs.begin(), vorbisCodecs.end(), codec) != vorbisCodecs.end())
        return openOgg (stream);

    const auto dataSize = fields.findChunk ("data");

    if (! dataSize || ! isConsistent || (codec != integerCodec && codec != floatCodec))
        return {};

    layout.dataStart = stream.getPosition();
    layout.dataBytes = *dataSize;

    if (type == "RF64WAVE" && fields.findChunk ("ds64"))
    {
        stream.readInt64(); // the size of the file
        layout.dataBytes = stream.readInt64();
    }

    return openPcm (stream, layout);
}

Reader openAiff (juce::InputStream& stream)
{
    const auto type = readFileType (stream);

    if (type != "FORMAIFF" && type != "FORMAIFC")
        return {};

    const Fields fields { stream, true };
    const auto formatSize = fields.findChunk ("COMM").value_or (0);

    if (formatSize < 18)
        return {};

    PcmLayout layout;
    layout.numChannels = fields.read16();
    const auto numFrames = fields.read32();
    layout.bitsPerSample = fields.read16();
    layout.sampleRate = readAiffRate (fields);

    const auto codec = type == "FORMAIFC" && formatSize >= 22 ? readId (stream) : "NONE";
    layout.isFloat = codec == "fl32" || codec == "FL32";
    layout.isBigEndian = codec != "sowt";

    const auto soundSize = fields.findChunk ("SSND");

    if (! soundSize || ! (layout.isFloat || codec == "NONE" || codec == "twos" || codec == "sowt"))
        return {};

    constexpr int soundHeaderBytes = 8; // the offset of the first frame, and a block size
    const auto soundStart = stream.getPosition();
    const auto skipped = soundHeaderBytes + fields.read32();
    layout.dataStart = soundStart + skipped;
    layout.dataBytes = juce::jmin (numFrames * layout.getBytesPerFrame(), *soundSize - skipped);
    return openPcm (stream, layout);
}

} // namespace kv5::decoders
