#include "core/Text.h"
#include "pages/smode/SegmentAudio.h"
#include "pages/smode/SpectralColours.h"
#include "pages/smode/StemWaveformComponent.h"
#include "ui/TextWidth.h"

namespace kv5
{
namespace
{
    constexpr float cornerSize = 3.0f;
    constexpr int edgeWidth = 2;
    constexpr int minWidthForNote = 18, maxNoteLabelWidth = 36;
    constexpr int hintHeight = 20, hintLift = 28, hintPadding = 14;

    /** A sample this large is far outside the lane already. */
    constexpr float maxDrawnLevel = 2.0f;

    bool hasEffectMark (const SegmentEffects& effects)
    {
        return effects.semitones != 0 || effects.markFlag || effects.markLevel < 0.99f;
    }

    float gridLineAlpha (double beats)
    {
        const auto nearestBeat = std::round (beats);

        if (std::abs (beats - nearestBeat) >= 0.0001)
            return 0.06f;

        return (juce::int64) nearestBeat % 4 == 0 ? 0.28f : 0.14f;
    }
} // namespace

void StemWaveformComponent::paint (juce::Graphics& g)
{
    if (getLocalBounds().isEmpty())
        return;

    updatePicture (g.getInternalContext().getPhysicalPixelScaleFactor());
    g.setOpacity (1.0f);
    g.drawImage (picture, getLocalBounds().toFloat());

    if (waveformArea.isEmpty())
        return;

    const juce::Graphics::ScopedSaveState unclipped (g);
    g.reduceClipRegion (waveformArea);
    drawAnimations (g);
    drawNewSegment (g);
    drawPlayhead (g);
}

/** A hint near the left edge reaches over the buttons. */
void StemWaveformComponent::paintOverChildren (juce::Graphics& g)
{
    drawHint (g);
}

//==============================================================================
StemWaveformComponent::PictureKey StemWaveformComponent::getPictureKey (float scale) const
{
    PictureKey key;
    key.viewAndGrid = { getLocalBounds(), scale, smode::sampleRateOf (model), viewStartSeconds, viewEndSeconds, tempoBpm, gridDivision, gridOffsetSeconds };

    if (const auto* stem = model.getStem (stemIndex))
    {
        key.stem = { stem->audio.get(), stem->name, stem->muted };
        key.segments.reserve (stem->segments.size());

        for (const auto& segment : stem->segments)
            key.segments.emplace_back (segment.startSample, segment.endSample, segment.midiNote, segment.selected, hasEffectMark (segment.effects));
    }

    return key;
}

void StemWaveformComponent::updatePicture (float scale)
{
    auto key = getPictureKey (scale);

    if (picture.isValid() && key == pictureKey)
        return;

    const auto size = (getLocalBounds().toFloat() * scale).getSmallestIntegerContainer();
    picture = { juce::Image::ARGB, size.getWidth(), size.getHeight(), true };
    pictureKey = std::move (key);

    juce::Graphics g (picture);
    g.addTransform (juce::AffineTransform::scale ((float) size.getWidth() / (float) getWidth(), (float) size.getHeight() / (float) getHeight()));
    drawStill (g);
}

void StemWaveformComponent::drawStill (juce::Graphics& g)
{
    g.setColour (stemColour.withAlpha (0.12f));
    g.fillRoundedRectangle (getLocalBounds().toFloat(), cornerSize);
    g.setColour (stemColour.withAlpha (0.5f));
    g.drawRoundedRectangle (getLocalBounds().toFloat(), cornerSize, 1.5f);

    if (! g.reduceClipRegion (waveformArea))
        return;

    const auto* stem = model.getStem (stemIndex);

    if (stem != nullptr)
        drawTitle (g, *stem);

    drawGrid (g);

    if (stem != nullptr)
    {
        drawWaveform (g, *stem);
        drawSegments (g, *stem);
    }
}

void StemWaveformComponent::drawTitle (juce::Graphics& g, const StemData& stem) const
{
    if (stem.muted)
    {
        g.setColour (juce::Colours::black.withAlpha (0.4f));
        g.fillRect (waveformArea);
    }

    g.setColour (juce::Colours::white.withAlpha (0.7f));
    g.setFont (juce::Font (10.0f, juce::Font::bold));
    g.drawText (stem.name, juce::Rectangle<int> (4, 1, 60, 12) + waveformArea.getPosition(), juce::Justification::centredLeft);

    if (stem.segments.empty())
        return;

    const auto badge = juce::Rectangle<int> (66, 2, 46, 11) + waveformArea.getPosition();
    g.setColour (stemColour.withAlpha (0.35f));
    g.fillRoundedRectangle (badge.toFloat(), cornerSize);
    g.setColour (juce::Colours::white.withAlpha (0.85f));
    g.setFont (juce::Font (8.5f));
    g.drawText (juce::String (stem.segments.size()) + " segs", badge, juce::Justification::centred);
}

void StemWaveformComponent::drawGrid (juce::Graphics& g) const
{
    for (const auto time : getGridLineTimes())
    {
        g.setColour (juce::Colours::white.withAlpha (gridLineAlpha ((time - gridOffsetSeconds) * tempoBpm / 60.0)));
        g.fillRect (waveformArea.withX (timeToPixel (time)).withWidth (1));
    }
}

void StemWaveformComponent::drawWaveform (juce::Graphics& g, const StemData& stem)
{
    const auto numFrames = (double) stem.audio->getNumSamples();

    if (numFrames <= 0.0 || ! hasView())
        return;

    if (! peaks.has_value() || ! peaks->isOf (*stem.audio))
        peaks.emplace (stem.audio);

    const auto sampleRate = smode::sampleRateOf (model);
    const auto width = waveformArea.getWidth();
    const auto framesPerColumn = std::trunc (sampleRate * getViewSeconds() / width);
    const auto centreY = (float) waveformArea.getCentreY();
    const auto fullScale = (float) waveformArea.getHeight() * 0.4f;

    for (int column = 0; column < width; ++column)
    {
        const auto time = viewStartSeconds + column * getViewSeconds() / width;
        const auto first = std::trunc (time * sampleRate);
        const auto from = std::clamp (first, 0.0, numFrames - 1.0);
        const auto to = std::clamp (first + framesPerColumn, from + 1.0, numFrames);
        const auto levels = peaks->getPeaks ((int) from, (int) to).getIntersectionWith ({ -maxDrawnLevel, maxDrawnLevel });

        g.setColour (getColourAt (time).withAlpha (0.85f));
        g.fillRect ((float) (waveformArea.getX() + column), centreY - levels.getEnd() * fullScale, 1.0f, std::max (1.0f, levels.getLength() * fullScale));
    }
}

juce::Colour StemWaveformComponent::getColourAt (double seconds) const
{
    if (spectralColours.empty())
        return stemColour;

    return spectralColours[(size_t) std::clamp (seconds * smode::spectralColoursPerSecond, 0.0, (double) (spectralColours.size() - 1))];
}

void StemWaveformComponent::drawSegments (juce::Graphics& g, const StemData& stem) const
{
    for (const auto& segment : stem.segments)
    {
        const auto bounds = getVisibleBounds (segment);

        if (bounds.getHeight() > 0)
        {
            g.setColour (segment.selected ? juce::Colours::white.withAlpha (0.2f) : stemColour.withAlpha (0.15f));
            g.fillRect (bounds);
            drawSegmentMarks (g, segment, bounds);
        }
    }
}

void StemWaveformComponent::drawSegmentMarks (juce::Graphics& g, const Segment& segment, juce::Rectangle<int> bounds) const
{
    // The edges of a whole song's beats would paint over its waveform, so they fade as they close in.
    const auto room = std::min (1.0f, (float) bounds.getWidth() / (float) minWidthForNote);
    g.setColour (stemColour.withAlpha (0.8f * room));
    g.fillRect (bounds.withWidth (edgeWidth));
    g.fillRect (bounds.withX (bounds.getRight() - edgeWidth).withWidth (edgeWidth));

    if (segment.midiNote >= 0 && bounds.getWidth() >= minWidthForNote)
    {
        const auto textWidth = std::min (bounds.getWidth(), maxNoteLabelWidth) - 2;
        const juce::Rectangle<int> text (bounds.getCentreX() - textWidth / 2, bounds.getBottom() - 14, textWidth, 12);

        g.setColour (stemColour.withAlpha (0.7f));
        g.fillRoundedRectangle (text.expanded (1, 0).toFloat(), cornerSize);
        g.setColour (juce::Colours::white);
        g.setFont (juce::Font (8.5f, juce::Font::bold));
        g.drawText (midiNoteToName (segment.midiNote), text, juce::Justification::centred, false);
    }

    if (hasEffectMark (segment.effects))
    {
        g.setColour (juce::Colours::orange);
        g.fillEllipse ((float) bounds.getRight() - 8.0f, (float) bounds.getY() + 3.0f, 5.0f, 5.0f);
    }
}

//==============================================================================
void StemWaveformComponent::drawAnimations (juce::Graphics& g) const
{
    for (const auto& [segmentIndex, animation] : animations)
    {
        const auto* segment = model.getSegment (stemIndex, segmentIndex);
        const auto bounds = segment != nullptr ? getVisibleBounds (*segment) : juce::Rectangle<int>();

        if (bounds.isEmpty())
            continue;

        const auto swept = bounds.toFloat().withWidth (std::max (1.0f, std::max (0.01f, animation.progress) * (float) bounds.getWidth()));
        juce::ColourGradient glow (stemColour.withAlpha (0.5f), swept.getTopLeft(), stemColour.withAlpha (0.06f), swept.getBottomRight(), false);
        glow.addColour (0.35, stemColour.withAlpha (0.35f));
        glow.addColour (0.8, stemColour.withAlpha (0.15f));

        g.setGradientFill (glow);
        g.fillRect (swept);
        g.setColour (stemColour.withAlpha (0.6f));
        g.drawRect (bounds, edgeWidth);
        drawSegmentMarks (g, *segment, bounds);
    }
}

void StemWaveformComponent::drawNewSegment (juce::Graphics& g) const
{
    if (drag.mode != DragMode::Create)
        return;

    const auto span = juce::Range<int>::between (drag.startX, drag.currentX);
    const auto band = waveformArea.getIntersection (waveformArea.withX (span.getStart()).withWidth (span.getLength()));

    g.setColour (stemColour.withAlpha (0.25f));
    g.fillRect (band);
    g.setColour (stemColour.withAlpha (0.7f));
    g.drawRect (band);
}

void StemWaveformComponent::drawPlayhead (juce::Graphics& g) const
{
    if (playheadSeconds < std::max (0.0, viewStartSeconds) || playheadSeconds > viewEndSeconds)
        return;

    const auto line = waveformArea.withX (timeToPixel (playheadSeconds)).withWidth (1);
    g.setColour (juce::Colours::white.withAlpha (0.4f));
    g.fillRect (line.expanded (1, 0));
    g.setColour (juce::Colours::white);
    g.fillRect (line);
}

void StemWaveformComponent::drawHint (juce::Graphics& g) const
{
    if (! hint.has_value())
        return;

    const auto text = hint->isAboutGrid ? commandKey() + " + Click = Drag" : juce::String ("Click = Play  |  Alt+Click = Loop  |  Right-Click = Menu");
    const juce::Font font (11.0f);
    const auto width = getTextWidth (font, text) + hintPadding;
    const auto x = std::max (0, std::min (hint->position.x - width / 2, getWidth() - width));
    const auto y = std::max (0, std::min (hint->position.y - hintLift, getHeight() - hintHeight));
    const juce::Rectangle<int> box (x, y, width, hintHeight);

    g.setColour (juce::Colour (0xee000000));
    g.fillRoundedRectangle (box.toFloat(), 4.0f);
    g.setColour (juce::Colour (0xffaaaaaa));
    g.setFont (font);
    g.drawText (text, box, juce::Justification::centred);
}

} // namespace kv5
