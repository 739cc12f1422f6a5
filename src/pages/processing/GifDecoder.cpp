#include "pages/processing/GifDecoder.h"

#include "core/TaggedLog.h"

namespace kv5::gif
{

namespace
{
constexpr TaggedLog logLine { "[GifBackground] " };

constexpr int extensionIntroducer = 0x21, imageIntroducer = 0x2c, trailer = 0x3b, graphicControlLabel = 0xf9;
constexpr int colourTableFlag = 0x80, interlacedFlag = 0x40, transparencyFlag = 0x01;
constexpr int disposalClear = 2, noTransparentIndex = -1;
constexpr int shortestDelayMs = 20, delayForShorterOnesMs = 100;
constexpr int maxBitsPerIndex = 8, maxCodeSize = 12, numCodes = 1 << maxCodeSize;

using Palette = std::vector<juce::PixelARGB>;

/** Reads zeros beyond the end. */
class ByteReader
{
public:
    explicit ByteReader (std::string_view bytes) : rest (bytes) {}

    bool isAtEnd() const noexcept { return rest.empty(); }

    std::string_view take (size_t count)
    {
        const auto taken = rest.substr (0, count);
        rest.remove_prefix (taken.size());
        return taken;
    }

    juce::uint8 byte() { return isAtEnd() ? 0 : (juce::uint8) take (1)[0]; }

    int word()
    {
        const auto low = byte();
        return low + 256 * byte();
    }

    std::string subBlocks()
    {
        std::string joined;

        while (const auto length = byte())
            joined += take (length);

        return joined;
    }

    Palette colourTable (int packedFields)
    {
        Palette palette ((size_t) 2 << (packedFields & 7));

        for (auto& colour : palette)
        {
            const auto red = byte(), green = byte(), blue = byte();
            colour.setARGB (255, red, green, blue);
        }

        return palette;
    }

private:
    std::string_view rest;
};

/** Reads codes of any width, the least significant bit first. */
class CodeReader
{
public:
    explicit CodeReader (std::string_view data) : bytes (data) {}

    std::optional<int> next (int codeSize)
    {
        for (; numBits < codeSize; numBits += 8)
        {
            if (bytes.isAtEnd())
                return {};

            bits |= bytes.byte() << numBits;
        }

        const auto code = bits & ((1 << codeSize) - 1);
        bits >>= codeSize;
        numBits -= codeSize;
        return code;
    }

private:
    ByteReader bytes;
    int bits = 0, numBits = 0;
};

/** Undoes the LZW compression, up to the first bad code. */
std::vector<juce::uint8> expandIndices (std::string_view data, int minCodeSize, size_t maxIndices)
{
    if (minCodeSize > maxBitsPerIndex)
        return {};

    // Every string of the table has been put out before, so an entry only says where.
    struct Run
    {
        size_t start = 0, length = 0;
    };

    std::vector<Run> table (numCodes);
    std::vector<juce::uint8> indices;
    CodeReader codes (data);
    Run previous;

    const auto clearCode = 1 << minCodeSize, endCode = clearCode + 1;
    auto nextFreeCode = endCode + 1, codeSize = minCodeSize + 1;

    while (indices.size() < maxIndices)
    {
        const auto code = codes.next (codeSize).value_or (endCode);

        if (code == clearCode)
        {
            nextFreeCode = endCode + 1;
            codeSize = minCodeSize + 1;
            previous = {};
            continue;
        }

        // The entry comes first because the code may be that very entry.
        if (previous.length > 0 && nextFreeCode < numCodes)
        {
            table[(size_t) nextFreeCode++] = { previous.start, previous.length + 1 };

            if (codeSize < maxCodeSize && nextFreeCode >= 1 << codeSize)
                ++codeSize;
        }

        if (code == endCode || code >= nextFreeCode)
            break;

        if (code < clearCode)
        {
            previous = { indices.size(), 1 };
            indices.push_back ((juce::uint8) code);
            continue;
        }

        const auto run = table[(size_t) code];
        previous = { indices.size(), run.length };
        indices.resize (previous.start + run.length);

        // The newest entry ends in the first byte that is written here, so its last byte is copied apart.
        std::copy_n (&indices[run.start], run.length - 1, &indices[previous.start]);
        indices.back() = indices[run.start + run.length - 1];
    }

    indices.resize (std::min (indices.size(), maxIndices));
    return indices;
}

class Decoder
{
public:
    Decoder (std::string_view bytes, int defaultDelay) : reader (bytes), defaultDelayMs (defaultDelay) {}

    std::vector<Frame> run() &&
    {
        if (readHeader())
            while (! reader.isAtEnd() && readBlock()) {}

        return std::move (frames);
    }

private:
    bool readHeader()
    {
        if (const auto signature = reader.take (6); signature != "GIF87a" && signature != "GIF89a")
        {
            juce::String characters;

            for (const auto character : signature)
                characters += (juce::juce_wchar) (juce::uint8) character;

            logLine ("Invalid GIF header: " + characters);
            return false;
        }

        const auto width = reader.word(), height = reader.word();
        const auto packedFields = reader.byte();
        reader.take (2); // background colour and pixel aspect ratio

        if (width == 0 || height == 0)
            return false;

        if ((packedFields & colourTableFlag) != 0)
            globalPalette = reader.colourTable (packedFields);

        canvas = juce::Image (juce::Image::ARGB, width, height, true);
        return true;
    }

    /** False when no block follows. */
    bool readBlock()
    {
        switch (const auto introducer = reader.byte())
        {
            case extensionIntroducer: readExtension(); return true;
            case imageIntroducer:     readImage(); return true;
            case trailer:             return false;
            default:                  logLine ("Unknown block type: 0x" + juce::String::toHexString (introducer)); return false;
        }
    }

    void readExtension()
    {
        if (reader.byte() != graphicControlLabel)
        {
            reader.subBlocks();
            return;
        }

        reader.byte(); // block size
        const auto packedFields = reader.byte();
        const auto statedDelayMs = reader.word() * 10;
        const auto index = reader.byte();
        reader.byte(); // terminator

        disposal = (packedFields >> 2) & 7;
        delayMs = statedDelayMs < shortestDelayMs ? delayForShorterOnesMs : statedDelayMs;
        transparentIndex = (packedFields & transparencyFlag) != 0 ? index : noTransparentIndex;
    }

    void readImage()
    {
        const juce::Rectangle<int> area { reader.word(), reader.word(), reader.word(), reader.word() };
        const auto packedFields = reader.byte();
        const auto palette = (packedFields & colourTableFlag) != 0 ? reader.colourTable (packedFields) : globalPalette;
        const auto minCodeSize = reader.byte();
        const auto indices = expandIndices (reader.subBlocks(), minCodeSize, (size_t) area.getWidth() * (size_t) area.getHeight());

        if (disposal == disposalClear)
            canvas.clear (area.getIntersection (canvas.getBounds()));

        draw (indices, palette, area, (packedFields & interlacedFlag) != 0);
        frames.push_back ({ canvas.createCopy(), delayMs });

        // The disposal method alone stays in force.
        delayMs = defaultDelayMs;
        transparentIndex = noTransparentIndex;
    }

    void draw (const std::vector<juce::uint8>& indices, const Palette& palette, juce::Rectangle<int> area, bool isInterlaced)
    {
        const juce::Image::BitmapData pixels (canvas, juce::Image::BitmapData::readWrite);
        const auto width = (size_t) area.getWidth();
        const auto visibleWidth = (size_t) area.getIntersection (canvas.getBounds()).getWidth();
        const auto numColours = (int) palette.size(), skippedIndex = transparentIndex;
        auto row = 0;

        for (size_t start = 0; start < indices.size(); start += width, ++row)
        {
            const auto y = area.getY() + (isInterlaced ? displayRowOfInterlaced (row, area.getHeight()) : row);

            if (y >= pixels.height || visibleWidth == 0)
                continue;

            auto* pixel = reinterpret_cast<juce::PixelARGB*> (pixels.getPixelPointer (area.getX(), y));
            const auto* index = indices.data() + start;

            for (const auto* end = index + std::min (visibleWidth, indices.size() - start); index != end; ++index, ++pixel)
                if (*index != skippedIndex && *index < numColours)
                    *pixel = palette[*index];
        }
    }

    ByteReader reader;
    const int defaultDelayMs;
    Palette globalPalette;
    juce::Image canvas;
    std::vector<Frame> frames;
    int delayMs = defaultDelayMs, transparentIndex = noTransparentIndex, disposal = 0;
};
} // namespace

std::vector<Frame> decode (std::string_view bytes, int defaultDelayMs)
{
    return Decoder (bytes, defaultDelayMs).run();
}

int displayRowOfInterlaced (int row, int height) noexcept
{
    constexpr std::pair<int, int> passes[] { { 0, 8 }, { 4, 8 }, { 2, 4 }, { 1, 2 } };
    auto rowInPass = row;

    for (const auto& [firstRow, step] : passes)
    {
        const auto numRows = std::max (0, (height - firstRow + step - 1) / step);

        if (rowInPass < numRows)
            return firstRow + rowInPass * step;

        rowInPass -= numRows;
    }

    return row;
}

} // namespace kv5::gif
