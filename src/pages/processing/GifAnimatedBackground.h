#pragma once

#include "pages/processing/GifDecoder.h"

namespace kv5
{

/** Plays an animated GIF in a loop, under a darkening layer. All frames are decoded when it is loaded. */
class GifAnimatedBackground : public juce::Component,
                              public juce::Timer
{
public:
    using GifFrame = gif::Frame;

    enum class BackgroundType { campo, lava };
    enum class ScaleMode { tile, cover, fit, stretch };

    GifAnimatedBackground();
    ~GifAnimatedBackground() override;

    /** Replaces the frames and starts playing them. */
    bool loadFromBinaryData (const char* data, int size);
    bool loadPreset (BackgroundType type);

    /** Loads one of the presets, or the other if that fails. */
    bool loadRandomBackground();

    void startAnimation();
    void stopAnimation();

    void setScaleMode (ScaleMode mode);

    /** The alpha of the black layer. */
    void setOverlayDarkness (float darkness);

    const std::vector<GifFrame>& getFrames() const noexcept { return frames; }

    /** The display row of a stored row of an interlaced image. */
    static int getInterlacedY (int row, int height) { return gif::displayRowOfInterlaced (row, height); }

    void paint (juce::Graphics&) override;
    void timerCallback() override;

private:
    bool decodeGif (const char* data, int size);
    void paintFrame (juce::Graphics&, const juce::Image&) const;

    std::vector<GifFrame> frames;
    size_t currentFrame = 0;
    ScaleMode scaleMode = ScaleMode::cover;
    float overlayDarkness = 0.3f;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (GifAnimatedBackground)
};

} // namespace kv5
