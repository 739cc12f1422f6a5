#include "editor/compact/WaveEditorWaveformViewer.h"

#include "audio/Levels.h"
#include "editor/Colors.h"
#include "editor/Trace.h"

namespace kv5
{

namespace
{
constexpr int numColumnsWithoutWidth = 800;
constexpr double minZoom = 0.1, maxZoom = 100.0, zoomPerWheelStep = 0.1;
constexpr int highlightTicksPerSecond = 60;
constexpr double highlightHoldMs = 140.0;
constexpr float highlightFallPerTick = 0.065f;
} // namespace

void WaveEditorWaveformViewer::setAudioBuffer (const juce::AudioBuffer<float>& buffer, double sampleRate)
{
    audioBuffer.makeCopyOf (buffer);
    totalDuration = sampleRate > 0.0 ? buffer.getNumSamples() / sampleRate : 0.0;
    rebuildDisplayData();
    setViewStart (viewStart_);
}

void WaveEditorWaveformViewer::clearAudio()
{
    gradientAlpha_ = 0.0f;
    setAudioBuffer ({}, 0.0);
}

void WaveEditorWaveformViewer::rebuildDisplayData()
{
    const auto numSamples = audioBuffer.getNumSamples();
    const auto numColumns = getWidth() > 0 ? getWidth() : numColumnsWithoutWidth;

    displayData = kv5::peakOfEachColumn (audioBuffer, { 0, numSamples }, numSamples > 0 ? numColumns : 0);
}

void WaveEditorWaveformViewer::setZoomLevel (double level)
{
    zoomLevel = juce::jlimit (minZoom, maxZoom, level);
    repaint();
}

void WaveEditorWaveformViewer::setViewStart (double seconds)
{
    viewStart_ = juce::jlimit (0.0, totalDuration, seconds);
    repaint();
}

void WaveEditorWaveformViewer::setSelection (double start, double end)
{
    selection = juce::Range<double>::between (start, end);
    repaint();
}

void WaveEditorWaveformViewer::setFadeInPosition (float position)
{
    fadeIn = juce::jlimit (0.0f, 1.0f, position);
    juce::NullCheckedInvocation::invoke (onFadeInChanged, fadeIn);
    repaint();
}

void WaveEditorWaveformViewer::setFadeOutPosition (float position)
{
    fadeOut = juce::jlimit (0.0f, 1.0f, position);
    juce::NullCheckedInvocation::invoke (onFadeOutChanged, fadeOut);
    repaint();
}

void WaveEditorWaveformViewer::setTrimPositions (float start, float end)
{
    trimStart = juce::jlimit (0.0f, 1.0f, start);
    trimEnd = juce::jlimit (0.0f, 1.0f, end);
    juce::NullCheckedInvocation::invoke (onTrimChanged, trimStart, trimEnd);
    repaint();
}

void WaveEditorWaveformViewer::setPlayPosition (double seconds)
{
    playPosition_ = seconds;
    gradientAlpha_ = 1.0f;
    lastPlayheadMoveMs = juce::Time::getMillisecondCounterHiRes();
    kv4juce::trace ("[WAVEFORM_GRADIENT] setPlayPosition: ", seconds, "s");
    startTimerHz (highlightTicksPerSecond);
    repaint();
}

void WaveEditorWaveformViewer::timerCallback()
{
    if (juce::Time::getMillisecondCounterHiRes() - lastPlayheadMoveMs <= highlightHoldMs)
        return;

    gradientAlpha_ = std::max (0.0f, gradientAlpha_ - highlightFallPerTick);
    repaint();

    if (gradientAlpha_ <= 0.0f)
        stopTimer();
}

juce::Range<double> WaveEditorWaveformViewer::getViewRange() const
{
    return { viewStart_, std::min (totalDuration, viewStart_ + totalDuration / zoomLevel) };
}

double WaveEditorWaveformViewer::pixelToTime (int x) const
{
    return getWidth() > 0 ? viewStart_ + getViewRange().getLength() * x / getWidth() : 0.0;
}

int WaveEditorWaveformViewer::timeToPixel (double seconds) const
{
    const auto view = getViewRange();
    return view.isEmpty() ? 0 : (int) ((seconds - view.getStart()) * getWidth() / view.getLength());
}

void WaveEditorWaveformViewer::resized()
{
    if ((int) displayData.size() != getWidth())
        rebuildDisplayData();
}

void WaveEditorWaveformViewer::paint (juce::Graphics& g)
{
    kv4juce::trace ("[WAVEFORM_GRADIENT] paint: alpha=", gradientAlpha_, " position=", playPosition_);
    g.fillAll (juce::Colours::black);

    if (displayData.empty())
    {
        g.setColour (juce::Colours::white);
        g.setFont (14.0f);
        g.drawText ("No waveform data", getLocalBounds(), juce::Justification::centred);
        return;
    }

    g.setFillType (makeWaveformFill());
    g.strokePath (makeWaveformPath(), juce::PathStrokeType (1.25f));

    g.setColour (juce::Colours::yellow.withAlpha (0.3f));
    g.fillRect (juce::Rectangle<int>::leftTopRightBottom (timeToPixel (selection.getStart()), 0, timeToPixel (selection.getEnd()), getHeight()));

    g.setColour (juce::Colours::white);
    g.drawVerticalLine (timeToPixel (playPosition_), 0.0f, (float) getHeight());
}

juce::Path WaveEditorWaveformViewer::makeWaveformPath() const
{
    juce::Path path;

    for (int x = 0; x < getWidth(); ++x)
    {
        const auto peak = displayData[displayData.size() * (size_t) x / (size_t) getWidth()];
        const juce::Point point ((float) x, (float) (getHeight() / 2) - std::trunc ((float) getHeight() * 0.4f * peak));

        x == 0 ? path.startNewSubPath (point) : path.lineTo (point);
    }

    return path;
}

juce::FillType WaveEditorWaveformViewer::makeWaveformFill() const
{
    const auto waveformColour = juce::Colours::lightblue;

    if (gradientAlpha_ <= 0.01f)
        return waveformColour;

    const auto progress = juce::jlimit (0.0, 1.0, (playPosition_ - viewStart_) / std::max (getViewRange().getLength(), 0.001));
    const auto accent = kv4juce::Colors::accent.withAlpha (gradientAlpha_ * 0.85f);
    const auto base = waveformColour.withAlpha (0.7f);

    auto gradient = juce::ColourGradient::horizontal (accent, base, getLocalBounds());
    gradient.addColour (progress, accent);
    gradient.addColour (std::min (progress + 0.02, 1.0), base.interpolatedWith (accent, 0.4f).withAlpha (gradientAlpha_ * 0.6f));
    return gradient;
}

void WaveEditorWaveformViewer::mouseDown (const juce::MouseEvent& event)
{
    if (displayData.empty())
        return;

    const auto seconds = pixelToTime (event.x);
    juce::NullCheckedInvocation::invoke (onPositionClicked, seconds);
    selectionAnchor = seconds;
    setSelection (seconds, seconds);
}

void WaveEditorWaveformViewer::mouseDrag (const juce::MouseEvent& event)
{
    if (! selectionAnchor)
        return;

    setSelection (*selectionAnchor, juce::jlimit (0.0, totalDuration, pixelToTime (event.x)));
    juce::NullCheckedInvocation::invoke (onSelectionChanged, selection.getStart(), selection.getEnd());
}

void WaveEditorWaveformViewer::mouseUp (const juce::MouseEvent&)
{
    selectionAnchor.reset();
}

void WaveEditorWaveformViewer::mouseWheelMove (const juce::MouseEvent&, const juce::MouseWheelDetails& wheel)
{
    setZoomLevel (zoomLevel * (1.0 + zoomPerWheelStep * wheel.deltaY));
}

} // namespace kv5
