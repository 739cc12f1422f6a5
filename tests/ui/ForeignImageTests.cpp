#include "ui/ForeignImage.h"

using namespace kv5;

namespace
{
using namespace std::string_literals;

/** 3 by 2 pixels. */
juce::MemoryBlock encode (juce::ImageFileFormat&& format, juce::Image::PixelFormat pixelFormat, juce::Colour colour)
{
    juce::Image image (pixelFormat, 3, 2, true);
    image.clear (image.getBounds(), colour);

    juce::MemoryOutputStream stream;
    format.writeImageToStream (image, stream);
    return stream.getMemoryBlock();
}

struct ForeignImageTests : juce::UnitTest
{
    ForeignImageTests() : UnitTest ("ForeignImage", "ui") {}

    void runTest() override
    {
        const juce::Colour orange (0xffff8000);
        const auto png = encode (juce::PNGImageFormat(), juce::Image::RGB, orange);
        const auto gif = "GIF89a\x03\0\x02\0\xf0\0\0\xff\x80\0\0\0\0,\0\0\0\0\x03\0\x02\0\0\x02\x02\x84\x5f\0;"s;

        // The JPEG is grey: decoders round colours differently.
        beginTest ("shows what is whole as the framework does, and outlives every wrong bit");
        for (const auto& [name, bytes] : { std::pair ("PNG", png),
                                           std::pair ("PNG with alpha", encode (juce::PNGImageFormat(), juce::Image::ARGB, orange.withAlpha (0.5f))),
                                           std::pair ("JPEG", encode (juce::JPEGImageFormat(), juce::Image::RGB, juce::Colours::grey)),
                                           std::pair ("GIF", juce::MemoryBlock (gif.data(), gif.size())) })
        {
            const auto image = decodeForeignImage (bytes), expected = juce::ImageFileFormat::loadFrom (bytes.getData(), bytes.getSize());
            expect (image.getBounds() == juce::Rectangle<int> (3, 2), name);
            expectEquals (image.getPixelAt (2, 1).toString(), expected.getPixelAt (2, 1).toString(), name);

#if JUCE_LINUX
            for (size_t bit = 0; bit < bytes.getSize() * 8; ++bit)
            {
                auto damaged = bytes;
                damaged[bit / 8] = (char) (damaged[bit / 8] ^ (1 << bit % 8));
                decodeForeignImage (damaged);
            }
#endif
        }

#if JUCE_LINUX
        beginTest ("refuses what is cut short or huge");
        expect (! decodeForeignImage (juce::MemoryBlock (png.getData(), png.getSize() - 12)).isValid());

        const auto huge = "GIF89a\x41\x1f\x40\x1f"s + gif.substr (10); // 8001 by 8000 pixels
        expect (! decodeForeignImage (juce::MemoryBlock (huge.data(), huge.size())).isValid());
#endif
    }
};

ForeignImageTests foreignImageTests;
} // namespace
