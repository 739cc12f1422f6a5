#include "pages/browser/tiles/SampleTile.h"
#include "core/AppAccess.h"
#include "core/TaggedLog.h"
#include "core/Text.h"
#include "pages/browser/BrowserColours.h"
#include "pages/browser/SampleBrowserPage.h"

namespace kv5
{

static constexpr TaggedLog logLine { "[Tile] " };
static constexpr TaggedLog logRegeneration { "[REFRESH] [QOL] " };

static constexpr float handleReachPixels = 8.0f;
static constexpr int clickPixels = 4; // the mouse may slip this far within a click
static constexpr float shortestTrim = 0.02f;

SampleTile::SampleTile (int index,
                        const juce::File& file,
                        juce::AudioFormatManager& formats,
                        juce::AudioThumbnailCache& thumbnails,
                        std::function<void (bool)> onSelectionChanged,
                        std::function<void()> onOpen,
                        std::function<void()> onPlay,
                        std::function<void()> onGenerate,
                        juce::Colour accentColour)
    : index_ (index),
      file_ (file),
      thumbnail_ (1024, formats, thumbnails),
      onSelectionChanged_ (std::move (onSelectionChanged)),
      onOpen_ (std::move (onOpen)),
      onPlay_ (std::move (onPlay)),
      onGenerate_ (std::move (onGenerate)),
      accentColour_ (accentColour),
      thumbnailLoader_ (thumbnail_, formats, thumbnails)
{
    addSelectToggle();
    addVariationButtons();
    addTrimButton();

    // The keyboard plays the pads, and stays with the page when the tiles are built anew.
    for (auto* button : getChildren())
        button->setWantsKeyboardFocus (false);

    thumbnail_.addChangeListener (this);
    setDisplayFile (file);
}

SampleBrowserPage* SampleTile::findPage() const
{
    return findParentComponentOfClass<SampleBrowserPage>();
}

void SampleTile::addSelectToggle()
{
    addAndMakeVisible (selectToggle_);
    selectToggle_.setTooltip ("Select sample");
    selectToggle_.setColour (juce::ToggleButton::tickColourId, juce::Colour (BrowserColours::cyan));
    selectToggle_.setColour (juce::ToggleButton::tickDisabledColourId, juce::Colour (BrowserColours::cyan).withAlpha (0.5f));

    selectToggle_.onClick = [this]
    {
        selected_ = selectToggle_.getToggleState();
        callSafely (onSelectionChanged_, selected_);
    };
}

void SampleTile::addVariationButtons()
{
    addAndMakeVisible (variationButton_);
    variationButton_.onClick = [this] { askPage (&SampleBrowserPage::toggleExpandFor, index_); };
    variationButton_.onOptions = [this] { askPage (&SampleBrowserPage::showVariationOptionsDialog); };
    variationButton_.onChooseEngine = [this] (const juce::String& engineId) { chooseEngine (engineId); };

    addChildComponent (recycleButton_);
    recycleButton_.onClick = [this]
    {
        logRegeneration ("Regenerate button clicked for sample index: " + juce::String (index_));
        askPage (&SampleBrowserPage::expandAndGenerateFor, index_);
    };

    for (auto* dot : { &simpleDot_, &creativeDot_, &impactDot_ })
    {
        addChildComponent (dot);
        dot->onClick = [this, dot]
        {
            setEngineName (dot->engineId);
            callSafely (variationButton_.onChooseEngine, dot->engineId);
        };
    }
}

void SampleTile::addTrimButton()
{
    addChildComponent (trimButton_);
    trimButton_.setTooltip ("Apply trim to sample");
    BrowserColours::ButtonColours { trimGreen, 0xffffffff }.applyTo (trimButton_);
    trimButton_.onClick = [this] { askPage (&SampleBrowserPage::applyTrim, index_); };
}

void SampleTile::chooseEngine (const juce::String& engineId)
{
    auto* bus = AppAccess::bus();

    if (bus == nullptr)
    {
        logLine (utf8 ("ERROR: onChooseEngine fired but no EventBus available — engine change dropped"));
        return;
    }

    const SafePointer<SampleBrowserPage> page (findPage());
    const auto index = index_;
    bus->publish ("kv5.variation.engine.changed", makePayload ({ { "sampleIndex", index }, { "engine", engineId } }));

    if (page != nullptr && page->isVariationGridOpen() && page->variations_.getSampleIndex() == index)
    {
        logRegeneration ("Auto-regenerating variations after engine change to: " + engineId);
        page.getComponent()->expandAndGenerateFor (index);
    }
}

void SampleTile::resized()
{
    const auto width = getWidth(), height = getHeight(), half = width / 2;
    selectToggle_.setBounds (6, height - 26, 22, 20); // the framework draws its box 4 px in and 17 wide
    variationButton_.setBounds (width - 26, height - 26, 20, 20);
    recycleButton_.setBounds (half - 10, height - 26, 20, 20);
    trimButton_.setBounds (half - 14, height / 2 - 10, 28, 20);

    auto x = half + std::max (0, (width - half - 80) / 2) + 14;

    for (auto* dot : { &simpleDot_, &creativeDot_, &impactDot_ })
        dot->setBounds (std::exchange (x, x + 13), height - 21, 10, 10);
}

//==============================================================================
void SampleTile::setSelected (bool selected)
{
    selected_ = selected;
    selectToggle_.setToggleState (selected, juce::dontSendNotification);
}

void SampleTile::setDisplayFile (const juce::File& file)
{
    displayFile_ = file;
    thumbnailLoader_.load (file);
    repaint();
}

void SampleTile::setExpandedIndex (int expandedIndex)
{
    for (auto* button : std::initializer_list<juce::Button*> { &recycleButton_, &simpleDot_, &creativeDot_, &impactDot_ })
        button->setVisible (expandedIndex == index_);

    dimmed_ = expandedIndex >= 0 && expandedIndex != index_;
    repaint();
}

void SampleTile::setEngineName (const juce::String& engineId)
{
    for (auto* dot : { &simpleDot_, &creativeDot_, &impactDot_ })
        if (const auto active = dot->engineId == engineId; std::exchange (dot->active, active) != active)
            dot->repaint();
}

void SampleTile::setPlaybackState (bool playing, float progress, bool fading, float fadeAlpha)
{
    const auto store = [] (float& field, float value)
    {
        const auto before = std::exchange (field, juce::jlimit (0.0f, 1.0f, value));
        return std::abs (field - before) > 0.0001f;
    };

    const auto hasMoved = store (playbackProgress_, progress), hasFaded = store (fadeAlpha_, fadeAlpha);

    if (hasMoved || hasFaded || playing != isPlaying_ || fading != isFading_)
        repaint();

    isPlaying_ = playing;
    isFading_ = fading;
}

void SampleTile::updatePlaybackProgress (float progress)
{
    if (isPlaying_ || isFading_)
        setPlaybackState (isPlaying_, progress, isFading_, fadeAlpha_);
}

void SampleTile::requestAnimationFrame()
{
    if (isPlaying_ || isFading_)
        repaint();
}

//==============================================================================
void SampleTile::setTrim (float start, float end)
{
    trimStart_ = start;
    trimEnd_ = end;
    trimButton_.setVisible (hasPendingTrim());
    repaint();
}

float SampleTile::getHandleX (float fraction) const
{
    return getInnerArea().getRelativePoint (fraction, 0.0f).x;
}

int SampleTile::findHandleAt (float x) const
{
    const auto isNear = [&] (float fraction) { return std::abs (x - getHandleX (fraction)) < handleReachPixels; };
    return isNear (trimStart_) ? startHandle : isNear (trimEnd_) ? endHandle : noHandle;
}

void SampleTile::dragHandleTo (float x)
{
    const auto inner = getInnerArea();

    if (inner.getWidth() <= 0.0f)
        return;

    // A handle that is put back must not stay a pixel inside, which would cost a hit its attack.
    const auto fraction = x <= inner.getX() + clickPixels       ? 0.0f
                          : x >= inner.getRight() - clickPixels ? 1.0f
                                                                : (x - inner.getX()) / inner.getWidth();

    if (draggedHandle_ == startHandle)
        trimStart_ = std::min (trimEnd_ - shortestTrim, fraction);
    else
        trimEnd_ = std::max (trimStart_ + shortestTrim, fraction);

    repaint();
}

void SampleTile::dragOut()
{
    auto* container = juce::DragAndDropContainer::findParentDragContainerFor (this);

    if (container == nullptr || container->isDragAndDropActive() || hasPendingTrim() || ! file_.existsAsFile())
        return;

    const auto image = createComponentSnapshot (getLocalBounds());
    const auto offset = image.getBounds().getCentre();
    container->startDragging (makePayload ({ { "file", file_.getFullPathName() }, { "tileIndex", index_ } }), this, juce::ScaledImage (image), true, &offset);
}

//==============================================================================
void SampleTile::mouseMove (const juce::MouseEvent& event)
{
    setMouseCursor (findHandleAt (event.position.x) != noHandle ? juce::MouseCursor::LeftRightResizeCursor : juce::MouseCursor::NormalCursor);
}

void SampleTile::mouseEnter (const juce::MouseEvent&)
{
    hovered_ = true;
    repaint();
}

void SampleTile::mouseExit (const juce::MouseEvent&)
{
    hovered_ = false;
    setMouseCursor (juce::MouseCursor::NormalCursor);
    repaint();
}

void SampleTile::mouseDown (const juce::MouseEvent& event)
{
    if (event.mods.isPopupMenu())
        return;

    draggedHandle_ = findHandleAt (event.position.x);
}

void SampleTile::mouseDrag (const juce::MouseEvent& event)
{
    if (event.mods.isPopupMenu())
        return;

    if (draggedHandle_ == noHandle)
        return dragOut();

    // The handles at rest lie along the tile's edges, where a click is meant to play.
    draggingHandle_ = draggingHandle_ || std::abs (event.getDistanceFromDragStartX()) > clickPixels;

    if (draggingHandle_)
        dragHandleTo (event.position.x);
}

void SampleTile::mouseUp (const juce::MouseEvent& event)
{
    draggedHandle_ = noHandle;

    if (std::exchange (draggingHandle_, false))
    {
        setTrim (trimStart_, trimEnd_);
    }
    else if (event.mods.isPopupMenu())
    {
        showTileMenu();
    }
    else if (event.mods.isShiftDown())
    {
        logLine ("Shift+click detected on index " + juce::String (index_));
        callSafely (onClick_, index_, true);
    }
    else
    {
        // Also after a drag: that begins with the first pixel, and an unsteady click must not be mute.
        const SafePointer<SampleTile> tile (this);
        callSafely (onClick_, index_, false);

        if (tile != nullptr)
            callSafely (onPlay_);
    }
}

} // namespace kv5
