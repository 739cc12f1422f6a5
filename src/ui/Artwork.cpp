#include "ui/Artwork.h"

#include "core/EmbeddedResources.h"
#include "ui/ForeignImage.h"

namespace kv5
{

juce::Image decodeEmbeddedImage (const char* name)
{
    const auto bytes = embeddedResource (name);
    return juce::ImageFileFormat::loadFrom (bytes.data(), bytes.size());
}

juce::Image loadEmbeddedImage (const char* name)
{
    const auto bytes = embeddedResource (name);
    return juce::ImageCache::getFromMemory (bytes.data(), (int) bytes.size());
}

juce::Image findBackdropImage (juce::File folder)
{
    constexpr int numFoldersSearched = 10;

    for (int i = 0; i < numFoldersSearched; ++i, folder = folder.getParentDirectory())
        for (const auto* path : { "Korvane5/backdrop.png", "backdrop.png" })
            if (const auto file = folder.getChildFile (path); file.existsAsFile())
                if (const auto image = decodeForeignImage (file); image.isValid())
                    return image;

    return decodeEmbeddedImage ("backdrop_png");
}

} // namespace kv5
