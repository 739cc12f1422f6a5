#pragma once

#include "core/Juce.h"

namespace kv5
{

/** The mascot, over a photograph picked at random. It sways at rest and eats its way to the right during a job. */
class KorvaneAnimation : public juce::Component,
                         public juce::Timer
{
public:
    /** The folder is relative to the working directory, unless it is a full path. */
    explicit KorvaneAnimation (const juce::String& folderOfBackgrounds = "../../../BACKGROUNDS/");
    ~KorvaneAnimation() override;

    void startAnimation();
    void stopAnimation();

    void setProcessing (bool shouldBeProcessing) noexcept { isProcessing = shouldBeProcessing; }

    /** Takes 0 to 1; below that the mascot rests. */
    void setProgress (float newProgress) noexcept { progress = std::min (newProgress, 1.0f); }

    void loadBackgroundFiles();
    void selectRandomBackground();

    float getMascotX() const noexcept { return mascotX; }

    void paint (juce::Graphics&) override;
    void resized() override;
    void timerCallback() override;

private:
    void drawBackground (juce::Graphics&) const;
    void drawKorvaneAnimation (juce::Graphics&);
    void drawKorvaneFeatures (juce::Graphics&, juce::Rectangle<float> body) const;
    void drawAudioTrail (juce::Graphics&, float centreY);
    void drawDebris (juce::Graphics&, float centreY);
    void drawSoundWaves (juce::Graphics&, float centreY);
    void drawProcessingStatus (juce::Graphics&);

    float getCentreY() const noexcept { return (float) getHeight() / 2.0f; }
    juce::Point<float> randomOffset (int reach);

    float mascotX = 80.0f, trailPhase = 0.0f, idleTime = 0.0f;
    bool isProcessing = false;
    float progress = 0.0f;

    // These move on with every paint.
    float animationOffset = 0.0f, spookTime = 0.0f, shakeIntensity = 0.0f;
    int lastProgress = -1;
    juce::Random random;

    const juce::String backgroundsFolder;
    juce::Array<juce::File> backgroundFiles;
    juce::Image backgroundImage;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (KorvaneAnimation)
};

} // namespace kv5
