#include "pages/start/AnimatedBackdropButton.h"
#include "core/TaggedLog.h"
#include "core/Text.h"
#include "pages/start/DropFilter.h"
#include "pages/start/StartPageLook.h"

namespace kv5
{

namespace
{
using namespace StartPageLook;

constexpr TaggedLog logLine { "[AnimatedBackdropButton] " };

void paintDropInvitation (juce::Graphics& g, juce::Rectangle<float> bounds)
{
    g.setColour (cyan.withAlpha (0.15f));
    g.fillRoundedRectangle (bounds, cardCorner);
    outlineCard (g, bounds, 0.9f, 3.0f);
    g.setColour (cyan.withAlpha (0.4f));
    g.drawRoundedRectangle (bounds.reduced (5.0f), cardCorner - 1.0f, 2.0f);

    // On a low button the band keeps the height of its two lines.
    constexpr float headingHeight = 18.0f, noteHeight = 13.0f;
    const auto band = bounds.withSizeKeepingCentre (bounds.getWidth(), std::max (0.4f * bounds.getHeight(), headingHeight + noteHeight));

    g.setColour (juce::Colours::white);
    g.setFont (juce::Font (headingHeight, juce::Font::bold));
    g.drawText ("DROP AUDIO FILE HERE", band, juce::Justification::centredTop, true);

    g.setColour (juce::Colours::white.withAlpha (0.7f));
    g.setFont (juce::Font (noteHeight));
    g.drawText ("WAV, AIFF, MP3, FLAC, OGG supported", band, juce::Justification::centredBottom, true);
}
} // namespace

AnimatedBackdropButton::AnimatedBackdropButton (const juce::String& labelText) : label (labelText)
{
    setTitle (label);
}

void AnimatedBackdropButton::setCaption (const juce::String& text)
{
    caption = text;
    repaint();
}

void AnimatedBackdropButton::setBackdrop (const DriftingBackdrop& newBackdrop)
{
    backdrop = newBackdrop;
    repaint();
}

juce::Rectangle<int> AnimatedBackdropButton::getOpaqueArea() const
{
    return getBounds().reduced ((int) cardCorner / 2);
}

void AnimatedBackdropButton::updateAnimation()
{
    if (! backdrop.isValid())
        return;

    backdrop.advance();
    repaint();
}

void AnimatedBackdropButton::setLook (bool& flag, bool isOn)
{
    flag = isOn;
    repaint();
}

//==============================================================================
void AnimatedBackdropButton::paint (juce::Graphics& g)
{
    const auto bounds = getLocalBounds().toFloat();
    paintBackground (g, bounds);

    if (draggedOver)
    {
        paintDropInvitation (g, bounds);
        return;
    }

    if (pressed || hovered)
        outlineCard (g, bounds, pressed ? 0.9f : 0.6f, 2.0f);
    else
        outlineCard (g, bounds, 0.3f, 1.5f);

    paintLabel (g, bounds);
}

void AnimatedBackdropButton::paintBackground (juce::Graphics& g, juce::Rectangle<float> bounds) const
{
    if (! backdrop.isValid() || backdrop.getTile().hasAlphaChannel())
    {
        g.setColour (card);
        g.fillRoundedRectangle (bounds, cardCorner);
    }

    if (! backdrop.isValid())
        return;

    const juce::Graphics::ScopedSaveState unclipped (g);
    clipToCard (g, bounds);
    backdrop.paint (g);

    g.setGradientFill (juce::ColourGradient::vertical (juce::Colours::black.withAlpha (0.15f), juce::Colour (0xff161b22).withAlpha (0.25f), bounds));
    g.fillRect (bounds);
}

void AnimatedBackdropButton::paintLabel (juce::Graphics& g, juce::Rectangle<float> bounds) const
{
    g.setColour (pressed ? juce::Colour (0xffffe44d) : gold);
    g.setFont (juce::Font (14.0f, juce::Font::bold));
    g.drawText (label, bounds, juce::Justification::centred, true);

    g.setColour (juce::Colours::white.withAlpha (0.7f));
    g.setFont (juce::Font (12.0f));
    g.drawText (caption, bounds.translated (0.0f, 22.0f), juce::Justification::centred, true);
}

//==============================================================================
void AnimatedBackdropButton::mouseUp (const juce::MouseEvent& event)
{
    setLook (pressed, false);

    if (getLocalBounds().contains (event.getPosition()) && onClick)
        onClick();
}

bool AnimatedBackdropButton::isValidAudioFile (const juce::String& path) const
{
    return allAudioFiles.accepts (path);
}

bool AnimatedBackdropButton::isInterestedInFileDrag (const juce::StringArray& paths)
{
    const auto interested = (onFileDropped || onFilesDropped) && allAudioFiles.acceptsAny (paths);
    logLine ("Interested in " + paths.joinIntoString (", ") + ": " + yesOrNo (interested));
    return interested;
}

void AnimatedBackdropButton::fileDragEnter (const juce::StringArray&, int x, int y)
{
    logLine ("Drag entered at " + juce::Point<int> (x, y).toString());
    setLook (draggedOver, true);
}

void AnimatedBackdropButton::fileDragExit (const juce::StringArray&)
{
    logLine ("Drag left");
    setLook (draggedOver, false);
}

void AnimatedBackdropButton::filesDropped (const juce::StringArray& paths, int, int)
{
    setLook (draggedOver, false);
    const auto files = allAudioFiles.pick (paths);

    for (const auto& file : files)
        logLine ("  Dropped: " + file.getFullPathName());

    if (files.empty())
    {
        logLine ("  No valid audio files found in drop");
    }
    else if (files.size() > 1 && onFilesDropped)
    {
        logLine ("  Dispatching " + juce::String (files.size()) + " files via batch callback");
        onFilesDropped (files);
    }
    else if (onFileDropped)
    {
        onFileDropped (files.front());
    }
    else
    {
        logLine ("  WARNING: No callback set for file drop!");
    }
}

} // namespace kv5
