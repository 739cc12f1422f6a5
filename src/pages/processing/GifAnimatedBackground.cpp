#include "pages/processing/GifAnimatedBackground.h"

#include "core/EmbeddedResources.h"
#include "core/TaggedLog.h"

#include <random>

namespace kv5
{

namespace
{
constexpr TaggedLog logLine { "[GifBackground] " };

constexpr int defaultDelayMs = 100, headerSize = 13;

struct Preset
{
    const char* name;
    const char* resource;
};

/** In the order of BackgroundType. */
constexpr Preset presets[] { { "CAMPO", "CAMPO_optimized_gif" }, { "LAVA", "LAVA_optimized_gif" } };
} // namespace

GifAnimatedBackground::GifAnimatedBackground()
{
    logLine ("Created");
}

GifAnimatedBackground::~GifAnimatedBackground()
{
    stopTimer();
}

bool GifAnimatedBackground::loadFromBinaryData (const char* data, int size)
{
    if (data == nullptr || size < headerSize)
    {
        logLine ("Invalid data");
        return false;
    }

    currentFrame = 0;
    repaint();

    if (! decodeGif (data, size))
    {
        logLine ("Failed to decode GIF");
        return false;
    }

    logLine ("Loaded " + juce::String (frames.size()) + " frames");
    startAnimation();
    return true;
}

bool GifAnimatedBackground::decodeGif (const char* data, int size)
{
    frames = gif::decode ({ data, (size_t) size }, defaultDelayMs);
    return ! frames.empty();
}

bool GifAnimatedBackground::loadPreset (BackgroundType type)
{
    if ((size_t) type >= std::size (presets))
        return false;

    const auto& preset = presets[(size_t) type];
    logLine ("Loading " + juce::String (preset.name) + " preset");

    const auto bytes = embeddedResource (preset.resource);
    return loadFromBinaryData (bytes.data(), (int) bytes.size());
}

bool GifAnimatedBackground::loadRandomBackground()
{
    static std::mt19937 generator { std::random_device() () };
    const auto chosen = std::uniform_int_distribution (0, 1) (generator), other = 1 - chosen;
    logLine ("Random selection: " + juce::String (chosen) + " -> " + presets[chosen].name);

    const auto loaded = loadPreset ((BackgroundType) chosen);
    logLine ("Load result: " + juce::String (loaded ? "SUCCESS" : "FAILED") + ", frames loaded: " + juce::String (frames.size()));

    if (loaded)
        return true;

    logLine ("Falling back to " + juce::String (presets[other].name));
    return loadPreset ((BackgroundType) other);
}

void GifAnimatedBackground::startAnimation()
{
    if (frames.empty())
        return;

    startTimer (frames[currentFrame].delayMs);
    logLine ("Animation started, " + juce::String (frames.size()) + " frames");
}

void GifAnimatedBackground::stopAnimation()
{
    stopTimer();
}

void GifAnimatedBackground::timerCallback()
{
    if (frames.empty())
        return;

    currentFrame = (currentFrame + 1) % frames.size();
    startTimer (frames[currentFrame].delayMs);
    repaint();
}

void GifAnimatedBackground::setScaleMode (ScaleMode mode)
{
    scaleMode = mode;
    repaint();
}

void GifAnimatedBackground::setOverlayDarkness (float darkness)
{
    overlayDarkness = darkness;
    repaint();
}

void GifAnimatedBackground::paint (juce::Graphics& g)
{
    if (frames.empty())
    {
        g.fillAll (juce::Colour (0xff1a1a1a));
        return;
    }

    paintFrame (g, frames[currentFrame].image);

    if (overlayDarkness > 0.0f)
        g.fillAll (juce::Colours::black.withAlpha (std::min (1.0f, overlayDarkness)));
}

void GifAnimatedBackground::paintFrame (juce::Graphics& g, const juce::Image& image) const
{
    const auto scaleX = (float) getWidth() / (float) image.getWidth(), scaleY = (float) getHeight() / (float) image.getHeight();

    const auto centredAtScale = [&] (float scale)
    {
        return getLocalBounds().withSizeKeepingCentre ((int) ((float) image.getWidth() * scale), (int) ((float) image.getHeight() * scale));
    };

    g.setOpacity (1.0f);

    switch (scaleMode)
    {
        case ScaleMode::tile:
            g.setTiledImageFill (image, 0, 0, 1.0f);
            g.fillAll();
            break;

        case ScaleMode::cover:
            // The union, because rounding down can leave a side one pixel short.
            g.drawImage (image, centredAtScale (std::max (scaleX, scaleY)).getUnion (getLocalBounds()).toFloat());
            break;

        case ScaleMode::fit:
            g.fillAll (juce::Colours::black);
            g.drawImage (image, centredAtScale (std::min (scaleX, scaleY)).toFloat());
            break;

        case ScaleMode::stretch:
            g.drawImage (image, getLocalBounds().toFloat(), juce::RectanglePlacement::stretchToFit);
            break;
    }
}

} // namespace kv5
