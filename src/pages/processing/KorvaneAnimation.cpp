#include "pages/processing/KorvaneAnimation.h"

#include "core/TaggedLog.h"

namespace kv5
{

namespace
{
constexpr TaggedLog logLine { "[KorvaneAnimation] " };

constexpr float speed = 3.0f, mascotSize = 80.0f, walkStartX = 54.0f, edgeDistance = 60.0f;

const juce::Colour hairColour = juce::Colours::green, waveColour = juce::Colours::cyan;

using Point = juce::Point<float>;

void fillTriangle (juce::Graphics& g, Point origin, Point a, Point b, Point c)
{
    juce::Path triangle;
    triangle.addTriangle (origin + a, origin + b, origin + c);
    g.fillPath (triangle);
}

/** Side by side from the start; a negative length points upwards. */
void fillSpikes (juce::Graphics& g, Point start, int count, float spacing, float width, float length)
{
    for (int i = 0; i < count; ++i)
        fillTriangle (g, start.translated ((float) i * spacing, 0.0f), {}, { width, 0.0f }, { width / 2.0f, length });
}

void fillDot (juce::Graphics& g, Point position, float size)
{
    g.fillEllipse (position.x, position.y, size, size);
}

void drawKorvaneHair (juce::Graphics& g, juce::Rectangle<float> body)
{
    constexpr float spacing = 5.0f;
    g.setColour (hairColour);
    fillSpikes (g, body.getTopLeft(), (int) (mascotSize / spacing), spacing, 4.0f, 10.0f);
}

void drawEvilSmile (juce::Graphics& g, float centreX, float centreY, float phase)
{
    const auto height = 20.0f + 15.0f * std::sin (phase * 0.052359838f);
    const juce::Rectangle<float> mouth (centreX - 25.0f, centreY - 5.0f, 50.0f, height);

    g.setColour (juce::Colours::black);
    g.fillRect (mouth);

    g.setColour (juce::Colours::white);
    fillSpikes (g, { centreX - 22.5f, mouth.getY() }, 11, 4.5f, 3.5f, height / 3.0f);
    fillSpikes (g, { centreX - 17.5f, mouth.getBottom() }, 9, 5.0f, 4.0f, -0.4f * height);
}
} // namespace

KorvaneAnimation::KorvaneAnimation (const juce::String& folderOfBackgrounds) : backgroundsFolder (folderOfBackgrounds)
{
    loadBackgroundFiles();
    selectRandomBackground();
}

KorvaneAnimation::~KorvaneAnimation()
{
    stopTimer();
}

void KorvaneAnimation::startAnimation()
{
    startTimerHz (60);
}

void KorvaneAnimation::stopAnimation()
{
    stopTimer();
}

void KorvaneAnimation::loadBackgroundFiles()
{
    const auto folder = juce::File::getCurrentWorkingDirectory().getChildFile (backgroundsFolder);
    backgroundFiles.clear();

    if (! folder.isDirectory())
    {
        logLine ("ERROR: Backgrounds directory not found at: " + folder.getFullPathName());
        return;
    }

    backgroundFiles = folder.findChildFiles (juce::File::findFiles, false, "*.png;*.PNG;*.jpg;*.JPG;*.jpeg;*.JPEG");
    logLine ("Loaded " + juce::String (backgroundFiles.size()) + " background files");

    for (const auto& file : backgroundFiles)
        logLine ("Found background: " + file.getFileName());
}

void KorvaneAnimation::selectRandomBackground()
{
    if (backgroundFiles.isEmpty())
    {
        logLine ("No background files available");
        backgroundImage = {};
    }
    else
    {
        const auto file = backgroundFiles[juce::Random::getSystemRandom().nextInt (backgroundFiles.size())];
        backgroundImage = juce::ImageCache::getFromFile (file);
        logLine (backgroundImage.isValid() ? "Selected random background: " + file.getFileName()
                                           : "ERROR: Failed to load background: " + file.getFullPathName());
    }

    repaint();
}

void KorvaneAnimation::timerCallback()
{
    if (isProcessing && progress >= 0.0f)
    {
        mascotX = walkStartX + progress * (0.8f * (float) getWidth() - 86.4f);
    }
    else
    {
        idleTime += speed * 0.05f;
        mascotX = 74.0f + 10.0f * std::sin (idleTime);
    }

    trailPhase += speed * 1.5f;

    if (trailPhase > 60.0f)
        trailPhase = 0.0f;

    repaint();
}

void KorvaneAnimation::resized()
{
    // Not jlimit: on a narrow component the limits cross.
    mascotX = std::max (edgeDistance, std::min (mascotX, (float) getWidth() - edgeDistance));
}

//==============================================================================
void KorvaneAnimation::paint (juce::Graphics& g)
{
    drawBackground (g);
    drawKorvaneAnimation (g);

    if (isProcessing && progress > 0.0f)
        drawProcessingStatus (g);
}

void KorvaneAnimation::drawBackground (juce::Graphics& g) const
{
    if (! backgroundImage.isValid())
    {
        g.fillAll (juce::Colours::black);
        return;
    }

    const auto bounds = getLocalBounds().toFloat();
    const auto height = bounds.getWidth() * (float) backgroundImage.getHeight() / (float) backgroundImage.getWidth();
    g.drawImage (backgroundImage, bounds.withSizeKeepingCentre (bounds.getWidth(), height), juce::RectanglePlacement::fillDestination);
}

void KorvaneAnimation::drawKorvaneAnimation (juce::Graphics& g)
{
    constexpr float corner = 8.0f;
    const juce::Rectangle<float> body (mascotX - mascotSize / 2.0f, getCentreY() - mascotSize / 2.0f, mascotSize, mascotSize - 5.0f);

    g.setColour (juce::Colour (220, 80, 40));
    g.fillRoundedRectangle (body, corner);
    g.setColour (juce::Colour (180, 60, 30));
    g.drawRoundedRectangle (body, corner, 2.0f);

    drawKorvaneHair (g, body);
    drawKorvaneFeatures (g, body);
    drawAudioTrail (g, getCentreY());
}

void KorvaneAnimation::drawKorvaneFeatures (juce::Graphics& g, juce::Rectangle<float> body) const
{
    const auto centre = body.getCentre();

    for (const auto side : { -1.0f, 1.0f })
    {
        g.setColour (juce::Colours::black);
        fillTriangle (g, centre, { side * 32.5f, -28.333f }, { side * 7.5f, -20.0f }, { side * 32.5f, -11.667f });

        g.setColour (juce::Colours::darkgreen);
        fillTriangle (g, centre.withY (body.getY()), { side * 8.0f, 0.0f }, { side * 12.0f, -8.0f }, { side * 4.0f, -2.0f });
    }

    drawEvilSmile (g, centre.x, centre.y, trailPhase);
}

void KorvaneAnimation::drawAudioTrail (juce::Graphics& g, float centreY)
{
    if (mascotX - walkStartX > 10.0f)
        drawDebris (g, centreY);

    drawSoundWaves (g, centreY);
}

juce::Point<float> KorvaneAnimation::randomOffset (int reach)
{
    return juce::Point<int> { random.nextInt ({ -reach, reach }), random.nextInt ({ -reach, reach }) }.toFloat();
}

void KorvaneAnimation::drawDebris (juce::Graphics& g, float centreY)
{
    for (auto step = (int) walkStartX; (float) step < mascotX - 20.0f; step += 12)
    {
        const auto x = (float) step, y = centreY + 3.0f * std::sin (0.3f * x);
        const auto alpha = 0.8f + 0.6f * (x - mascotX) / (mascotX - walkStartX);

        juce::Path crumb;
        crumb.addQuadrilateral (x - 2.0f, y - 4.0f / 3.0f, x + 4.0f / 3.0f, y - 2.0f, x + 2.0f, y + 1.0f, x - 1.0f, y + 2.0f);
        g.setColour (juce::Colour (150, 75, 25).withAlpha (alpha));
        g.fillPath (crumb);
    }

    g.setColour (juce::Colours::white.withAlpha (0.8f));

    for (int sparkle = 0; sparkle < 4; ++sparkle)
        fillDot (g, Point (mascotX + 5.0f, centreY - 5.0f) + randomOffset (6), 1.5f);
}

void KorvaneAnimation::drawSoundWaves (juce::Graphics& g, float centreY)
{
    animationOffset += speed * 2.0f;

    for (auto distance = 40.0f; mascotX + distance < (float) getWidth(); distance += 15.0f)
    {
        const auto x = mascotX + distance;
        const auto height = 8.0f + 6.0f * std::sin (0.1f * (x + animationOffset));
        const auto lift = 5.0f * juce::square (std::max (0.0f, 1.0f - distance / 150.0f));

        g.setColour (waveColour.withAlpha (std::min (1.0f, distance / 60.0f)));
        g.fillRect (juce::Rectangle<float> (3.0f, height).withCentre ({ x, centreY - lift }));
    }
}

void KorvaneAnimation::drawProcessingStatus (juce::Graphics& g)
{
    const auto percent = (int) (progress * 100.0f);
    spookTime += 0.1f;

    if (std::exchange (lastProgress, percent) != percent)
        shakeIntensity = 5.0f;

    shakeIntensity *= 0.9f;

    const auto shake = randomOffset (50) * 0.01f * shakeIntensity;
    const auto box = juce::Rectangle<float> (mascotX - 35.0f, getCentreY() - 80.0f, 70.0f, 30.0f) + shake;
    const auto colour = juce::Colours::cyan.interpolatedWith (juce::Colours::magenta, 0.3f * std::sin (1.5f * spookTime));
    g.setFont ({ juce::Font::getDefaultMonospacedFontName(), 24.0f + 2.4f * std::sin (2.0f * spookTime), juce::Font::bold });

    for (int layer = 4; layer >= 0; --layer)
    {
        g.setColour (colour.withAlpha (0.2f + 0.15f * (float) layer));
        g.drawText (juce::String (percent) + "%", box.expanded ((float) layer), juce::Justification::centred);
    }
}

} // namespace kv5
