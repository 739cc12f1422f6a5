#include "audio/AudioTags.h"

namespace kv5
{

namespace
{
    constexpr int fileHeaderSize = 12, chunkHeaderSize = 8;

    bool startsWith (const juce::MemoryBlock& bytes, std::string_view start)
    {
        return std::string_view ((const char*) bytes.getData(), bytes.getSize()).substr (0, start.size()) == start;
    }

    juce::MemoryBlock readBytes (juce::InputStream& stream, juce::int64 position, juce::int64 size)
    {
        juce::MemoryBlock bytes;
        stream.setPosition (position);
        stream.readIntoMemoryBlock (bytes, (ssize_t) size);
        return bytes;
    }

    bool isTagChunk (const juce::MemoryBlock& chunkStart)
    {
        // Other kinds of list name the markers.
        if (startsWith (chunkStart, "LIST"))
            return chunkStart.getSize() == fileHeaderSize && std::memcmp (chunkStart.begin() + chunkHeaderSize, "INFO", 4) == 0;

        const auto names = { "id3 ", "ID3 ", "bext", "iXML", "inst", "NAME", "AUTH", "ANNO", "(c) " };
        return std::any_of (names.begin(), names.end(), [&] (auto name) { return startsWith (chunkStart, name); });
    }

    void padToEvenSize (juce::MemoryBlock& bytes)
    {
        bytes.setSize (bytes.getSize() + bytes.getSize() % 2, true);
    }
} // namespace

void carryOverTags (const juce::File& oldFile, juce::MemoryBlock& encoded)
{
    const auto isWav = startsWith (encoded, "RIFF");
    juce::FileInputStream old (oldFile);

    if (! old.openedOk() || ! (isWav || startsWith (encoded, "FORM")) || ! startsWith (readBytes (old, 0, 4), isWav ? "RIFF" : "FORM"))
        return;

    const auto oldSize = old.getTotalLength();

    for (juce::int64 position = fileHeaderSize; position + chunkHeaderSize <= oldSize;)
    {
        old.setPosition (position + 4);
        const auto size = chunkHeaderSize + (juce::int64) (juce::uint32) (isWav ? old.readInt() : old.readIntBigEndian());

        if (position + size <= oldSize && isTagChunk (readBytes (old, position, fileHeaderSize)))
        {
            const auto chunk = readBytes (old, position, size);
            padToEvenSize (encoded);
            encoded.append (chunk.getData(), chunk.getSize());
        }

        position += size + size % 2;
    }

    padToEvenSize (encoded);
    const auto size = (juce::uint32) (encoded.getSize() - chunkHeaderSize);
    const auto storedSize = isWav ? juce::ByteOrder::swapIfBigEndian (size) : juce::ByteOrder::swapIfLittleEndian (size);
    encoded.copyFrom (&storedSize, 4, sizeof (storedSize));
}

} // namespace kv5
