#include "pages/processing/LoadingAnimation.h"

#include "core/TaggedLog.h"
#include "ui/Artwork.h"

namespace kv5
{

namespace
{
constexpr TaggedLog logLine { "[LoadingAnimation] " };

constexpr int numFrames = 51, framesPerSecond = 10;
constexpr int numColumns = 9, cellWidth = 400, cellHeight = 172;
constexpr float widthPerHeight = 2.3255813f, heightPerWidth = 0.43f;
} // namespace

LoadingAnimation::LoadingAnimation()
{
    logLine ("Created");
}

LoadingAnimation::~LoadingAnimation()
{
    stopTimer();
}

void LoadingAnimation::loadSpriteSheet()
{
    if (std::exchange (isSheetRequested, true))
        return;

    decoder.add ([this] (const Worker::Job& job)
    {
        job.post ([this, sheet = decodeEmbeddedImage ("loading_spritesheet_png")] { setSpriteSheet (sheet); });
    });
}

void LoadingAnimation::setSpriteSheet (const juce::Image& sheet)
{
    spriteSheet = sheet;
    repaint();

    if (spriteSheet.isValid())
        logLine ("Sprite sheet loaded: " + juce::String (spriteSheet.getWidth()) + "x" + juce::String (spriteSheet.getHeight()));
    else
        logLine ("ERROR: Failed to decode sprite sheet");
}

void LoadingAnimation::startAnimation()
{
    if (isTimerRunning())
        return;

    loadSpriteSheet();
    currentFrame = 0;
    startTimerHz (framesPerSecond);
    logLine ("Animation started at " + juce::String (framesPerSecond) + " fps");
}

void LoadingAnimation::stopAnimation()
{
    if (! isTimerRunning())
        return;

    stopTimer();
    logLine ("Animation stopped");
}

void LoadingAnimation::timerCallback()
{
    currentFrame = (currentFrame + 1) % numFrames;
    repaint();
}

juce::Rectangle<int> LoadingAnimation::getFrameBounds() const
{
    const auto width = (float) getWidth(), height = (float) getHeight();

    if (width > height * widthPerHeight)
        return getLocalBounds().withSizeKeepingCentre ((int) (height * widthPerHeight), getHeight());

    return getLocalBounds().withSizeKeepingCentre (getWidth(), (int) (width * heightPerWidth));
}

void LoadingAnimation::paint (juce::Graphics& g)
{
    if (! spriteSheet.isValid())
    {
        g.setColour (juce::Colours::white);
        g.setFont (24.0f);
        g.drawText ("Loading...", getLocalBounds(), juce::Justification::centred);
        return;
    }

    const juce::Rectangle<int> cell (currentFrame % numColumns * cellWidth, currentFrame / numColumns * cellHeight, cellWidth, cellHeight);
    g.drawImage (spriteSheet.getClippedImage (cell), getFrameBounds().toFloat());
}

} // namespace kv5
