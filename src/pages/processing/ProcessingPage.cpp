#include "pages/processing/ProcessingPage.h"

#include "core/TaggedLog.h"
#include "processing/ProcessingCoordinatorService.h"
#include "ui/Artwork.h"
#include "ui/MinimisedWindow.h"
#include "ui/TextWidth.h"

namespace kv5
{

namespace
{
constexpr TaggedLog logLine { "[ProcessingPage] " };

const juce::Colour BG_COLOR { 0xff000000 };
const juce::Colour ACCENT_COLOR { 0xff00d4aa };
const juce::Colour PROGRESS_BG { 0xff2a2a2a };
const juce::Colour PROGRESS_FILL_START { 0xff00d4aa };
const juce::Colour PROGRESS_FILL_END { 0xff00ff88 };
const juce::Colour TEXT_DIM { 0xffaaaaaa };
const juce::Colour TEXT_BRIGHT { 0xffffffff };

constexpr auto initialStatus = "Initializing...";
constexpr int driftRateHz = 60;

juce::String sizeText (juce::Rectangle<int> bounds)
{
    return juce::String (bounds.getWidth()) + "x" + juce::String (bounds.getHeight());
}
} // namespace

ProcessingPage::ProcessingPage() : juce::Component ("Processing"), statusText (initialStatus)
{
    logLine ("Creating enhanced processing page");
    setOpaque (true);

    landscape.setOverlayDarkness (0.3f);
    landscape.setScaleMode (GifAnimatedBackground::ScaleMode::cover);
    addAndMakeVisible (landscape);
    addAndMakeVisible (loadingAnimation);

    homeButton.setColour (juce::TextButton::buttonColourId, juce::Colour (0xff2a2a2a));
    homeButton.setColour (juce::TextButton::textColourOffId, ACCENT_COLOR);
    homeButton.onClick = [this] { goHome(); };
    addAndMakeVisible (homeButton);
}

ProcessingPage::~ProcessingPage()
{
    stopAnimations();
}

static TiledFrame loadTileset()
{
    logLine ("Loading tileset from BinaryData...");
    const auto tileset = decodeEmbeddedImage ("TILESET_png");
    TiledFrame frame;

    if (! tileset.isValid())
    {
        logLine ("ERROR: Failed to load tileset from BinaryData!");
        return frame;
    }

    logLine ("Tileset loaded: " + sizeText (tileset.getBounds()));
    frame.extractBorderTiles (tileset);
    logLine ("Extracted " + juce::String (frame.getNumTiles()) + " border tiles with rounded corners");
    return frame;
}

void ProcessingPage::loadBackdropOnce()
{
    if (std::exchange (isBackdropRequested, true))
        return;

    decoder.add ([this] (const Worker::Job& job)
    {
        job.post ([this, tiled = loadTileset(), loaded = DriftingBackdrop (decodeEmbeddedImage ("backdrop_png"))]
        {
            frame = tiled;
            backdrop = loaded;
            repaint();
            logLine (backdrop.isValid() ? "Backdrop scaled to " + sizeText (backdrop.getTile().getBounds()) : "WARNING: Failed to load backdrop");
        });
    });
}

void ProcessingPage::preloadResources()
{
    loadBackdropOnce();
    loadingAnimation.loadSpriteSheet();
    loadLandscapeOnce ("Preloading GIF background...", "GIF background preloaded");
}

void ProcessingPage::loadLandscapeOnce (const char* logBefore, const char* logAfter)
{
    if (std::exchange (isLandscapeLoaded, true))
        return;

    logLine (logBefore);
    landscape.loadRandomBackground();
    logLine (logAfter);
}

//==============================================================================
void ProcessingPage::resetForNewJob()
{
    isDismissed = false;
    progress = 0.0;
    statusText = initialStatus;
    currentFile = totalFiles = 1;
    repaint();
    logLine ("Reset for new job");
}

void ProcessingPage::setProgress (double percent)
{
    if (! acceptsJobData())
        return;

    progress = percent > 0.0 ? std::min (percent, 100.0) / 100.0 : 0.0;
    repaint();
}

void ProcessingPage::goHome()
{
    isDismissed = true;
    stopAnimations();
    juce::NullCheckedInvocation::invoke (onBack);
}

bool ProcessingPage::isSeparating() const noexcept
{
    return jobMode == (int) ProcessingMode::FullSong;
}

juce::String ProcessingPage::getPercentText() const
{
    return juce::String (progress * 100.0) + "%";
}

juce::String ProcessingPage::getFileCounterText() const
{
    if (! isBatch())
        return {};

    return juce::String (isSeparating() ? "SEPARATING" : "SLICING") + " FILE " + juce::String (currentFile) + " OF " + juce::String (totalFiles);
}

juce::String ProcessingPage::getHintText() const
{
    if (isSeparating())
        return isBatch() ? "AI drum separation in progress... This may take 5-15 minutes per song."
                         : "AI drum separation in progress... This may take several minutes.";

    return isBatch() ? "Processing " + juce::String (totalFiles) + " songs... Please wait." : juce::String();
}

//==============================================================================
void ProcessingPage::visibilityChanged()
{
    if (isVisible())
    {
        loadBackdropOnce();
        loadLandscapeOnce ("First visibility - loading GIF background...", "GIF background loaded");
        startAnimations();
    }
    else
    {
        stopAnimations();
    }
}

void ProcessingPage::startAnimations()
{
    logLine ("Starting GIF animation");
    landscape.startAnimation();
    logLine ("Starting loading animation");
    loadingAnimation.startAnimation();
    startTimerHz (driftRateHz);
}

void ProcessingPage::stopAnimations()
{
    logLine ("Stopping GIF animation");
    landscape.stopAnimation();
    logLine ("Stopping loading animation");
    loadingAnimation.stopAnimation();
    stopTimer();
}

void ProcessingPage::timerCallback()
{
    const auto isMinimised = isInMinimisedWindow (*this);
    landscape.setVisible (! isMinimised); // both move on, but paint nothing
    loadingAnimation.setVisible (! isMinimised);

    if (! backdrop.isValid() || isMinimised)
        return;

    backdrop.advance();

    // The landscape hides the backdrop, and scaling it at this rate would take time from the job.
    juce::RectangleList<int> uncovered (getLocalBounds());
    uncovered.subtract (viewport);

    for (const auto& area : uncovered)
        repaint (area);
}

void ProcessingPage::resized()
{
    const auto width = std::max ((int) (getWidth() * 0.65), 400), height = std::max ((int) (getHeight() * 0.45), 250);
    viewport = { getWidth() / 2 - width / 2, 140, width, height };
    landscape.setBounds (viewport);

    const auto spriteWidth = std::min (width / 4, 140), spriteHeight = (int) (spriteWidth * 0.42918456);
    loadingAnimation.setBounds (juce::Rectangle<int> (spriteWidth, spriteHeight).withCentre (viewport.getCentre()));
    logLine ("Loading animation size: " + sizeText (loadingAnimation.getBounds()));

    homeButton.setBounds (20, getHeight() - 45, 100, 32);
    logLine ("Resized - viewport: " + viewport.toString());
}

//==============================================================================
void ProcessingPage::paint (juce::Graphics& g)
{
    g.fillAll (BG_COLOR);
    backdrop.paint (g);
}

void ProcessingPage::paintOverChildren (juce::Graphics& g)
{
    const auto framed = viewport.expanded (TiledFrame::thickness);
    const auto below = framed.getBottom();

    drawTitle (g);
    frame.drawStoneBorder (g, framed);
    drawCentredLine (g, getFileCounterText(), { 14.0f, juce::Font::bold }, juce::Colour (0xff00ccff), below, 15);

    if (inputFile.existsAsFile())
        drawFileBadge (g, below + 15);

    drawProgressBar (g, below + 60);
    drawCentredLine (g, statusText, { 15.0f }, TEXT_DIM, below + 95, 30);
    drawCentredLine (g, getHintText(), { 13.0f, juce::Font::italic }, juce::Colour (0xffff9900).withAlpha (0.8f), below + 120, 20);
}

void ProcessingPage::drawCentredLine (juce::Graphics& g, const juce::String& text, const juce::Font& font, juce::Colour colour, int y, int height) const
{
    g.setColour (colour);
    g.setFont (font);
    g.drawText (text, 0, y, getWidth(), height, juce::Justification::centred);
}

void ProcessingPage::drawTitle (juce::Graphics& g) const
{
    drawCentredLine (g, "P R O C E S S I N G", { 28.0f, juce::Font::bold }, TEXT_BRIGHT, 25, 36);

    const auto centreX = (float) getLocalBounds().getCentreX();
    g.setColour (ACCENT_COLOR.withAlpha (0.6f));
    g.drawLine (centreX - 100.0f, 63.0f, centreX + 100.0f, 63.0f, 2.0f);
}

void ProcessingPage::drawFileBadge (juce::Graphics& g, int y) const
{
    constexpr float corner = 4.0f;
    const juce::Font font (16.0f);
    const auto name = inputFile.getFileName();
    const auto width = std::min (getTextWidth (font, name), 360) + 40;
    const auto badge = juce::Rectangle<int> (getWidth() / 2 - width / 2, y, width, 32).toFloat();

    g.setColour (juce::Colour (0xff252525));
    g.fillRoundedRectangle (badge, corner);
    g.setColour (ACCENT_COLOR.withAlpha (0.3f));
    g.drawRoundedRectangle (badge, corner, 1.0f);

    g.setColour (TEXT_BRIGHT);
    g.setFont (font);
    g.drawText (name, badge.reduced (10.0f, 0.0f), juce::Justification::centred);
}

void ProcessingPage::drawProgressBar (juce::Graphics& g, int y) const
{
    constexpr int width = 400;
    constexpr float corner = 6.0f;
    const auto bar = juce::Rectangle<int> (getWidth() / 2 - width / 2, y, width, 24).toFloat();

    g.setColour (PROGRESS_BG);
    g.fillRoundedRectangle (bar, corner);

    if (const auto filled = bar.withWidth ((float) (int) (progress * width)); ! filled.isEmpty())
    {
        g.setGradientFill (juce::ColourGradient::horizontal (PROGRESS_FILL_START, PROGRESS_FILL_END, filled));
        g.fillRoundedRectangle (filled, corner);
    }

    g.setColour (ACCENT_COLOR.withAlpha (0.4f));
    g.drawRoundedRectangle (bar, corner, 1.0f);

    g.setColour (TEXT_BRIGHT);
    g.setFont ({ 18.0f, juce::Font::bold });
    g.drawText (getPercentText(), bar.withX (bar.getRight() + 15.0f).withWidth (120.0f), juce::Justification::centredLeft);
}

} // namespace kv5
