#include "core/EmbeddedResources.h"
#include "pages/processing/GifAnimatedBackground.h"

using namespace kv5;

namespace
{
using Bytes = std::string;

Bytes bytes (std::initializer_list<int> values)
{
    Bytes result;

    for (const auto value : values)
        result += (char) value;

    return result;
}

/** Its colours are red, green, blue and white. */
Bytes header (int width, int height)
{
    return "GIF89a" + bytes ({ width, 0, height, 0, 0x81, 0, 0, 255, 0, 0, 0, 255, 0, 0, 0, 255, 255, 255, 255 });
}

Bytes control (int hundredths, int disposal = 0, int transparentIndex = -1)
{
    return bytes ({ 0x21, 0xf9, 4, disposal << 2 | (transparentIndex >= 0), hundredths, 0, transparentIndex, 0 });
}

/** With seven bits an index, the first hundred codes are a byte each: 128 clears, 129 ends, 130 is the first string. */
Bytes image (juce::Rectangle<int> area, std::initializer_list<int> codes, int packedFields = 0, const Bytes& palette = {}, int minCodeSize = 7)
{
    return bytes ({ 0x2c, area.getX(), 0, area.getY(), 0, area.getWidth(), 0, area.getHeight(), 0, packedFields }) + palette
         + bytes ({ minCodeSize, (int) codes.size() }) + bytes (codes) + bytes ({ 0 });
}

/** A letter a pixel; a dot is transparent. The low bits don't count, since scaling rounds them. */
juce::String spell (const juce::Image& picture)
{
    const std::map<juce::uint32, char> letters { { 0, '.' }, { 0xf0f00000, 'r' }, { 0xf000f000, 'g' }, { 0xf00000f0, 'b' }, { 0xf0f0f0f0, 'w' }, { 0xf0000000, 'k' } };
    juce::String text;

    for (int y = 0; y < picture.getHeight(); ++y)
        for (int x = 0; x < picture.getWidth(); ++x)
        {
            const auto letter = letters.find (picture.getPixelAt (x, y).getARGB() & 0xf0f0f0f0);
            text << (letter != letters.end() ? letter->second : '?');
        }

    return text;
}

struct GifAnimatedBackgroundTests : juce::UnitTest
{
    GifAnimatedBackgroundTests() : UnitTest ("GifAnimatedBackground", "pages") {}

    void runTest() override
    {
        testDecoding();
        testPresets();
        testPlaying();
    }

    void testDecoding()
    {
        const juce::Rectangle<int> row (4, 1);
        const auto first = header (4, 1) + image (row, { 0, 1, 2, 3 });

        const std::tuple<const char*, Bytes, const char*> cases[] {
            { "delays", header (1, 1) + control (1) + image ({ 1, 1 }, { 0 }) + control (2) + image ({ 1, 1 }, { 1 }) + image ({ 1, 1 }, { 2 }), "r100 g20 b100" },
            { "transparency lasts for one image", first + control (12, 0, 0) + image (row, { 0, 0, 0, 1 }) + image (row, { 0, 0 }), "rgbw100 rgbg120 rrbg100" },
            { "disposal clears before drawing, and lasts", first + control (5, 2, 0) + image ({ 1, 0, 2, 1 }, { 0, 3 }) + image ({ 3, 0, 9, 1 }, { 129 }), "rgbw100 r.ww50 r.w.100" },
            { "strings, also the one being defined", header (8, 1) + image ({ 8, 1 }, { 128, 0, 1, 130, 132, 2, 129 }), "rgrgrgrb100" },
            { "a clear code forgets the strings", header (4, 1) + image (row, { 0, 1, 128, 130, 2 }), "rg..100" },
            { "interlacing", header (1, 8) + image ({ 1, 8 }, { 0, 1, 2, 2, 3, 3, 3, 0 }, 0x40), "rwbwgwbr100" },
            { "a local palette and an index beyond it", first + image (row, { 1, 2, 0, 2 }, 0x80, bytes ({ 0, 0, 0, 255, 255, 255 })), "rgbw100 wgkw100" },
            { "an image beyond the screen", header (2, 2) + image ({ 1, 1, 2, 2 }, { 0, 1, 2, 3 }) + image ({ 9, 0, 1, 1 }, { 0 }), "...r100 ...r100" },
            { "more pixels than the image has", header (2, 2) + image ({ 2, 1 }, { 0, 130, 131 }), "rr..100" },
            { "a bad code", header (4, 1) + image (row, { 0, 200, 1 }), "r...100" },
            { "an impossible code size", header (4, 1) + image (row, { 0, 0, 0, 0, 0 }, 0, {}, 32), "....100" },
            { "a comment, then an unknown block", first + bytes ({ 0x21, 0xfe, 1, 0x3b, 0 }) + image (row, { 3 }) + bytes ({ 0 }) + image (row, { 1 }), "rgbw100 wgbw100" },
            { "a cut-off file", first.substr (0, first.size() - 3), "rg..100" },
            { "no image", header (4, 1), "" },
            { "no screen", header (0, 1) + image (row, { 0 }), "" },
            { "no GIF", "\x89PNG" + first, "" },
        };

        for (const auto& [title, file, expected] : cases)
        {
            beginTest (juce::String ("decodes ") + title);
            GifAnimatedBackground background;
            const auto loaded = background.loadFromBinaryData (file.data(), (int) file.size());
            juce::StringArray frames;

            for (const auto& frame : background.getFrames())
                frames.add (spell (frame.image) + juce::String (frame.delayMs));

            expectEquals (frames.joinIntoString (" "), juce::String (expected));
            expect (loaded == ! frames.isEmpty());
        }
    }

    void testPresets()
    {
        beginTest ("the landscapes, whose codes fill the table, begin as the framework's reader sees them");
        for (const auto* resource : { "CAMPO_optimized_gif", "LAVA_optimized_gif" })
        {
            const auto file = embeddedResource (resource);
            const auto frames = gif::decode (file, 100);
            const auto reference = juce::ImageFileFormat::loadFrom (file.data(), file.size());
            expect (frames.size() > 1 && reference.getBounds() == juce::Rectangle<int> (640, 357));

            auto numWrong = 0;

            for (int y = 0; y < reference.getHeight(); ++y)
                for (int x = 0; x < reference.getWidth(); ++x)
                    numWrong += frames.at (0).image.getPixelAt (x, y) != reference.getPixelAt (x, y);

            expectEquals (numWrong, 0);
        }
    }

    void testPlaying()
    {
        using Mode = GifAnimatedBackground::ScaleMode;
        const auto file = header (2, 1) + control (5) + image ({ 2, 1 }, { 0, 1 }) + control (7) + image ({ 2, 1 }, { 2, 2 });
        GifAnimatedBackground background;
        const auto shown = [&] { return spell (background.createComponentSnapshot (background.getLocalBounds())); };

        beginTest ("loops, each frame for its own time; refused data changes nothing");
        background.setSize (2, 1);
        background.setOverlayDarkness (0.0f);
        expect (background.loadFromBinaryData (file.data(), (int) file.size()));
        expect (! background.loadFromBinaryData (file.data(), 12));
        expect (! background.loadPreset ((GifAnimatedBackground::BackgroundType) 2));

        for (const auto* expected : { "rg50", "bb70", "rg50" })
        {
            expectEquals (shown() + juce::String (background.getTimerInterval()), juce::String (expected));
            background.timerCallback();
        }

        beginTest ("scales");
        background.setSize (2, 3);

        for (const auto& [mode, expected] : { std::pair (Mode::tile, "bbbbbb"), { Mode::cover, "bbbbbb" }, { Mode::fit, "kkbbkk" }, { Mode::stretch, "bbbbbb" } })
        {
            background.setScaleMode (mode);
            expectEquals (shown(), juce::String (expected));
        }
    }
};

GifAnimatedBackgroundTests gifAnimatedBackgroundTests;
} // namespace
