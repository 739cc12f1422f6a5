#include "classification/CustomCategoryManager.h"
#include "classification/SpectralMeasures.h"
#include "pages/browser/files/SampleListing.h"
#include "pages/browser/tiles/SampleTile.h"
#include "pages/browser/tiles/TileCategories.h"
#include "pages/browser/SampleBrowserPage.h"

namespace kv5
{

static constexpr float cornerSize = 10.0f;

/** What is longer is no single hit: it is drawn grey, and the classifier's letter would mean nothing. */
static constexpr double longestHitSeconds = 2.0;

static void paintLabel (juce::Graphics& g, const juce::String& text, juce::Rectangle<float> area, juce::Colour colour, float fontHeight)
{
    g.setColour (colour);
    g.setFont (juce::Font (fontHeight, juce::Font::bold));
    g.drawFittedText (text, area.toNearestInt(), juce::Justification::centred, 1);
}

static void paintPlayingBorder (juce::Graphics& g, juce::Rectangle<float> bounds, juce::Colour accent)
{
    g.setColour (accent.withAlpha (0.55f));
    g.drawRoundedRectangle (bounds, cornerSize, 1.6f);
    g.setColour (accent.withAlpha (0.25f));
    g.drawRoundedRectangle (bounds.reduced (1.5f), cornerSize - 1.0f, 1.2f);
}

static void paintLetter (juce::Graphics& g, const SampleTile::Letter& letter)
{
    const juce::Rectangle badge (4.0f, 4.0f, letter.text.length() == 1 ? 16.0f : 23.2f, 14.0f);
    g.setColour (juce::Colours::black.withAlpha (0.7f));
    g.fillRoundedRectangle (badge, 3.0f);
    paintLabel (g, letter.text, badge, letter.colour, 12.0f);
}

/** The tick lies where a hit is loudest, and may have the waveform's colour. */
static void paintTickBacking (juce::Graphics& g, juce::Rectangle<float> toggleBounds)
{
    g.setColour (juce::Colours::black.withAlpha (0.8f));
    g.fillRoundedRectangle (toggleBounds.withTrimmedLeft (4.0f).reduced (0.0f, 2.0f), 4.0f);
}

static void paintSongDot (juce::Graphics& g, juce::Rectangle<float> bounds, int songIndex)
{
    const auto& palette = SampleBrowserPage::songColorPalette_;
    const juce::Rectangle dot (bounds.getRight() - 20.0f, bounds.getBottom() - 48.0f, 16.0f, 16.0f);
    g.setColour (palette[(size_t) songIndex % palette.size()]);
    g.fillEllipse (dot);
    paintLabel (g, juce::String (songIndex + 1), dot, juce::Colours::black, 10.0f);
}

static void paintNoteBadge (juce::Graphics& g, const juce::String& noteName)
{
    const juce::Rectangle badge (4.0f, 4.0f, 32.0f, 14.0f);
    g.setColour (juce::Colour (0xff1e6feb).withAlpha (0.9f));
    g.fillRoundedRectangle (badge, 3.0f);
    paintLabel (g, noteName, badge, juce::Colours::white, 9.0f);
}

/** A bracket that opens towards the part that is kept. */
static void paintTrimMarker (juce::Graphics& g, juce::Rectangle<float> inner, float x, float direction, juce::Colour colour)
{
    const auto reaching = [&] (float width) { return juce::Rectangle<float> ({ x, inner.getY() }, juce::Point (x + direction * width, inner.getBottom())); };

    g.setColour (colour);
    g.fillRect (reaching (3.0f));
    g.fillRect (reaching (7.0f).withHeight (6.0f));
    g.fillRect (reaching (7.0f).withTop (inner.getBottom() - 6.0f));
}

//==============================================================================
void SampleTile::paint (juce::Graphics& g)
{
    const auto bounds = getLocalBounds().toFloat();
    g.setColour (juce::Colours::black);
    g.fillRoundedRectangle (bounds, cornerSize);

    if (isPlaying_)
        paintPlayingBorder (g, bounds, accentColour_);

    paintWaveform (g);
    paintProgress (g);
    paintTickBacking (g, selectToggle_.getBounds().toFloat());

    if (const auto letter = getLetter())
        paintLetter (g, *letter);

    if (songIndex_ >= 0 && songName_.isNotEmpty())
        paintSongDot (g, bounds, songIndex_);

    if (hovered_ || hasPendingTrim())
        paintTrim (g);

    if (const auto note = getLockedNote(); note >= 0)
        paintNoteBadge (g, nameOfNote (note));

    if (dimmed_)
    {
        g.setColour (juce::Colours::black.withAlpha (0.85f));
        g.fillRoundedRectangle (bounds, cornerSize);
    }
}

void SampleTile::paintWaveform (juce::Graphics& g)
{
    const auto seconds = thumbnail_.getTotalLength();

    if (seconds <= 0.0)
        return;

    const auto colour = isLoop() ? juce::Colours::white : isLong() ? juce::Colour (0xff666666) : waveformColour_;
    g.setColour (colour.withAlpha (isPlaying_ ? 0.85f : 0.95f));
    thumbnail_.drawChannel (g, getInnerArea().toNearestInt(), 0.0, seconds, 0, 1.0f);
}

void SampleTile::paintProgress (juce::Graphics& g) const
{
    const auto level = isPlaying_ ? 1.0f : isFading_ ? juce::jlimit (0.0f, 1.0f, fadeAlpha_) : 0.0f;

    if (level <= 0.01f)
        return;

    const auto inner = getInnerArea();
    const auto width = std::max (1.0f, juce::jlimit (0.01f, 1.0f, playbackProgress_) * inner.getWidth());
    const auto played = inner.withWidth (std::min (width, inner.getWidth()));

    juce::ColourGradient gradient (accentColour_.withAlpha (level * 0.45f), played.getTopLeft(), waveformColour_.withAlpha (level * 0.06f), played.getBottomRight(), false);
    gradient.addColour (0.35, accentColour_.withAlpha (level * 0.30f));
    gradient.addColour (0.8, waveformColour_.withAlpha (level * 0.18f));
    g.setGradientFill (gradient);
    g.fillRoundedRectangle (played, 8.0f);
}

void SampleTile::paintTrim (juce::Graphics& g) const
{
    const auto inner = getInnerArea();
    const auto startX = getHandleX (trimStart_), endX = getHandleX (trimEnd_);

    g.setColour (juce::Colours::black.withAlpha (0.5f));
    g.fillRect (inner.withRight (startX));
    g.fillRect (inner.withLeft (endX));

    paintTrimMarker (g, inner, startX, 1.0f, juce::Colour (trimGreen));
    paintTrimMarker (g, inner, endX, -1.0f, juce::Colour (0xffff4444));
}

//==============================================================================
std::optional<SampleTile::Letter> SampleTile::getLetter() const
{
    const auto seconds = thumbnail_.getTotalLength();

    if (isLoop() || seconds <= 0.0 || (isLong() && ! isManual_))
        return {};

    const auto learned = wasMLConfident_ ? mlCategory_ : DrumCategory::Unknown;
    const auto category = isManual_ && manualCategory_ != DrumCategory::Unknown ? manualCategory_ : learned;

    for (const auto& entry : tileCategories)
        if (entry.category == category)
            return Letter { entry.letter, DrumMapping::getCategoryColour (category) };

    if (isManual_ && manualCategory_ == DrumCategory::Custom)
        for (const auto& custom : CustomCategoryManager::getInstance().getCategories())
            if (custom.enabled && custom.color == waveformColour_)
                return Letter { custom.letter, custom.color };

    return {};
}

bool SampleTile::isLoop() const
{
    return isNamedAsLoop (file_);
}

bool SampleTile::isLong() const
{
    if (thumbnail_.getTotalLength() <= longestHitSeconds)
        return false;

    const auto* page = findPage();
    const auto* analysis = page != nullptr ? page->markings_.findAnalysis (file_.getFullPathName()) : nullptr;
    return analysis == nullptr || analysis->subType == DrumAnalyzer::DrumSubType::LongSample || thumbnail_.getNumSamplesFinished() > measures::maxFileFrames;
}

int SampleTile::getLockedNote() const
{
    const auto* page = findPage();
    return page != nullptr ? page->pads_.getLockedNote (file_) : -1;
}

} // namespace kv5
