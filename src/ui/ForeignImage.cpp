#include "ui/ForeignImage.h"

#if JUCE_LINUX
#include <gdk-pixbuf/gdk-pixbuf.h>
#endif

namespace kv5
{

#if JUCE_LINUX
// A damaged picture crashes the framework as distributions build it, or makes it write past its memory.
namespace
{
bool isHuge (int width, int height) { return (juce::int64) width * height > 64000000; }

void refuseHugePicture (GdkPixbufLoader* loader, int width, int height, void*)
{
    if (isHuge (width, height))
        gdk_pixbuf_loader_set_size (loader, 0, 0); // ends the decoding with an error, but not in versions from 2.44 on
}

juce::Image copyOf (const GdkPixbuf* source)
{
    const auto hasAlpha = gdk_pixbuf_get_has_alpha (source) != 0;
    const auto numChannels = gdk_pixbuf_get_n_channels (source);

    juce::Image image (hasAlpha ? juce::Image::ARGB : juce::Image::RGB, gdk_pixbuf_get_width (source), gdk_pixbuf_get_height (source), false);
    const juce::Image::BitmapData pixels (image, juce::Image::BitmapData::writeOnly);

    for (int y = 0; y < pixels.height; ++y)
    {
        const auto* from = gdk_pixbuf_read_pixels (source) + (size_t) y * (size_t) gdk_pixbuf_get_rowstride (source);

        for (int x = 0; x < pixels.width; ++x, from += numChannels)
            pixels.setPixelColour (x, y, { from[0], from[1], from[2], hasAlpha ? from[3] : (juce::uint8) 255 });
    }

    return image;
}
} // namespace

juce::Image decodeForeignImage (const juce::MemoryBlock& bytes)
{
    juce::MemoryInputStream stream (bytes, false);
    auto* format = juce::ImageFileFormat::findImageFormatForStream (stream);

    if (format == nullptr)
        return {};

    const auto type = format->getFormatName().toLowerCase();
    const std::string_view content (static_cast<const char*> (bytes.getData()), bytes.getSize());

    if (type == "png" && content.find ("IEND") == content.npos) // the decoder would take it for a whole one
        return {};

    const std::unique_ptr<GdkPixbufLoader, void (*) (void*)> loader (gdk_pixbuf_loader_new_with_type (type.toRawUTF8(), nullptr), g_object_unref);

    if (loader == nullptr)
        return {};

    g_signal_connect (loader.get(), "size-prepared", G_CALLBACK (refuseHugePicture), nullptr);

    const auto isSound = gdk_pixbuf_loader_write (loader.get(), static_cast<const guchar*> (bytes.getData()), bytes.getSize(), nullptr) != 0;
    const auto isWhole = gdk_pixbuf_loader_close (loader.get(), nullptr) != 0; // called after a failure too
    const auto* pixbuf = gdk_pixbuf_loader_get_pixbuf (loader.get());

    const auto isUsable = isSound && isWhole && pixbuf != nullptr && ! isHuge (gdk_pixbuf_get_width (pixbuf), gdk_pixbuf_get_height (pixbuf));
    return isUsable ? copyOf (pixbuf) : juce::Image();
}
#else
juce::Image decodeForeignImage (const juce::MemoryBlock& bytes)
{
    return juce::ImageFileFormat::loadFrom (bytes.getData(), bytes.getSize());
}
#endif

juce::Image decodeForeignImage (const juce::File& file)
{
    juce::MemoryBlock bytes;
    return file.loadFileAsData (bytes) ? decodeForeignImage (bytes) : juce::Image();
}

} // namespace kv5
