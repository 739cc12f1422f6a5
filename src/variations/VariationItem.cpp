#include "variations/VariationItem.h"
#include "core/TaggedLog.h"
#include "ui/DragFilesOut.h"

namespace kv5
{

namespace
{

using Item = VariationExpansionGrid::Item;

constexpr TaggedLog logLine { "[VariationItem] " };

constexpr int framesPerThumbnailPoint = 1024;
constexpr int timerHz = 30;
constexpr int dragDistance = 8;
constexpr float flashAlpha = 0.45f, flashFallPerSecond = 1.5f;

bool isContextClick (const juce::MouseEvent& event)
{
    return event.mods.isPopupMenu() || event.mods.isCtrlDown();
}

/** Takes copies, since the owner may clear the grid, and the tile with it, inside the call. */
void ask (std::function<void (const juce::File&)> request, juce::File file)
{
    juce::NullCheckedInvocation::invoke (request, file);
}

} // namespace

Item::Item (VariationExpansionGrid& owner, const juce::File& file, const juce::String& sampleName, juce::Colour colour)
    : owner_ (owner),
      file_ (file),
      sampleName_ (sampleName),
      colour_ (colour),
      thumbnail_ (framesPerThumbnailPoint, owner.formatManager_, owner.thumbnailCache_),
      loader_ (thumbnail_, owner.formatManager_, owner.thumbnailCache_)
{
    thumbnail_.addChangeListener (this);
    loader_.load (file_);
}

//==============================================================================
void Item::paint (juce::Graphics& g)
{
    const auto inner = getLocalBounds().reduced (4);

    g.setColour (juce::Colours::black);
    g.fillRoundedRectangle (getLocalBounds().toFloat(), 6.0f);
    g.setColour (juce::Colours::darkgrey.withAlpha (0.5f));
    g.fillRoundedRectangle (inner.toFloat(), 4.0f);

    if (hasWaveform())
    {
        g.setColour (juce::Colours::whitesmoke.withAlpha (0.85f));
        thumbnail_.drawChannel (g, inner, 0.0, thumbnail_.getTotalLength(), 0, 1.0f);
    }

    g.setColour (colour_.withAlpha (0.25f));
    g.fillRoundedRectangle (inner.toFloat(), 4.0f);
    paintBadge (g);

    if (isTimerRunning())
        paintPlayback (g, inner.toFloat());
}

void Item::paintBadge (juce::Graphics& g) const
{
    const auto badge = getBadgeBounds().toFloat();
    g.setColour (juce::Colours::black.withAlpha (0.75f));
    g.fillEllipse (badge);
    g.setColour (colour_.withAlpha (0.95f));
    g.drawEllipse (badge.reduced (0.5f), 1.0f);

    const auto corner = juce::AffineTransform::translation (badge.getPosition());
    juce::Path head;
    head.addTriangle (7.0f, 3.57f, 3.08f, 8.47f, 10.92f, 8.47f);
    g.setColour (juce::Colours::white);
    g.fillPath (head, corner);
    g.fillRect (juce::Rectangle (6.0f, 6.51f, 2.0f, 3.92f).transformedBy (corner));
}

void Item::paintPlayback (juce::Graphics& g, juce::Rectangle<float> inner) const
{
    const auto seconds = (float) getSecondsPlayed();

    if (const auto alpha = flashAlpha - flashFallPerSecond * seconds; alpha > 0.001f)
    {
        g.setColour (colour_.withAlpha (alpha));
        g.fillRoundedRectangle (inner, 4.0f);
    }

    const auto progress = std::clamp (seconds / (float) getSecondsToPlay(), 0.0f, 1.0f);
    g.setColour (juce::Colours::white.withAlpha (0.9f));
    g.fillRect (inner.getRelativePoint (progress, 0.0f).x - 1.0f, inner.getY(), 2.0f, inner.getHeight());
}

//==============================================================================
void Item::mouseDrag (const juce::MouseEvent& event)
{
    if (isContextClick (event) || event.getDistanceFromDragStart() < dragDistance || draggedPress_ == event.mouseDownTime)
        return;

    draggedPress_ = event.mouseDownTime;
    dragCopyOut (file_, sampleName_ + "_" + file_.getFileNameWithoutExtension(), this);
}

void Item::mouseUp (const juce::MouseEvent& event)
{
    if (event.mouseWasDraggedSinceMouseDown() && draggedPress_ == event.mouseDownTime)
        return;

    if (isContextClick (event))
        showMenu();
    else if (getBadgeBounds().contains (event.getPosition()))
        handleBadgeClick();
    else
        play();
}

void Item::showMenu()
{
    juce::PopupMenu menu;
    menu.addItem (1, "Replace Original");
    menu.showMenuAsync ({}, [tile = SafePointer<Item> (this)] (int chosen)
                        {
                            if (chosen == 1 && tile != nullptr)
                                ask (tile->owner_.onReplaceOriginalRequested_, tile->file_);
                        });
}

void Item::handleBadgeClick()
{
    logLine ("Replace-arrow click: file=" + file_.getFileName());

    if (owner_.onReplaceOriginalRequested_ == nullptr)
    {
        logLine ("ERROR: onReplaceOriginalRequested_ not set");
        return;
    }

    logLine ("Invoking onReplaceOriginalRequested_");
    ask (owner_.onReplaceOriginalRequested_, file_);
    logLine ("onReplaceOriginalRequested_ returned");
}

//==============================================================================
void Item::play()
{
    playStartMs_ = juce::Time::getMillisecondCounterHiRes();
    startTimerHz (timerHz);
    ask (owner_.onPlayRequested_, file_);
}

double Item::getSecondsPlayed() const
{
    return (juce::Time::getMillisecondCounterHiRes() - playStartMs_) / 1000.0;
}

double Item::getSecondsToPlay() const
{
    return std::clamp (thumbnail_.getTotalLength(), 0.1, 5.0);
}

void Item::timerCallback()
{
    if (getSecondsPlayed() >= getSecondsToPlay())
        stopTimer();

    repaint();
}

} // namespace kv5
