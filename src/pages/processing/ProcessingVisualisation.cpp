#include "pages/processing/ProcessingVisualisation.h"

#include "audio/AudioFormats.h"
#include "audio/MonoMix.h"
#include "core/Text.h"

namespace kv5
{

namespace
{
constexpr int maxPeaks = 2000;
constexpr double zoomSeconds = 5.0;
constexpr juce::uint32 regionColours[] { 0xff00ffff, 0xff0000ff, 0xffff00ff, 0xffff0000, 0xffffff00, 0xff00ff00 };

/** The peaks, mirrored about the area's centre line. */
juce::Path outlineOf (const std::vector<float>& peaks, juce::Rectangle<int> area)
{
    const auto pointAt = [&] (int column, float direction)
    {
        const auto peak = peaks[peaks.size() * (size_t) column / (size_t) area.getWidth()];
        return juce::Point<float> ((float) (area.getX() + column), area.toFloat().getCentreY() + direction * peak * 0.4f * (float) area.getHeight());
    };

    juce::Path outline;
    outline.startNewSubPath (pointAt (0, -1.0f));

    for (int column = 1; column < area.getWidth(); ++column)
        outline.lineTo (pointAt (column, -1.0f));

    for (int column = area.getWidth(); --column >= 0;)
        outline.lineTo (pointAt (column, 1.0f));

    outline.closeSubPath();
    return outline;
}
} // namespace

WaveformViewer::WaveformViewer()
{
    registerAudioFormats (formatManager);
    thumbnail.addChangeListener (this);
}

WaveformViewer::~WaveformViewer()
{
    thumbnail.removeChangeListener (this);
}

void WaveformViewer::setAudioFile (const juce::File& newFile)
{
    file = newFile;
    numFileSamples = 0;
    thumbnail.setSource (new juce::FileInputSource (file, true));

    if (const auto reader = openAudioFile (file))
    {
        numFileSamples = reader->lengthInSamples;
        sampleRate = reader->sampleRate;
    }

    repaint();
}

void WaveformViewer::setAudioData (const juce::AudioBuffer<float>& audio, double newSampleRate)
{
    numBufferSamples = audio.getNumSamples();
    sampleRate = newSampleRate;
    generateDisplayWaveform (audio);
    repaint();
}

void WaveformViewer::generateDisplayWaveform (const juce::AudioBuffer<float>& audio)
{
    displayPeaks.clear();

    if (audio.getNumChannels() == 0)
        return;

    const auto mono = mixFirstTwoChannels (audio);
    const auto numSamples = mono.getNumSamples(), step = std::max (1, numSamples / maxPeaks);

    for (int peak = 0; peak < std::min (numSamples, maxPeaks); ++peak)
        displayPeaks.push_back (mono.getMagnitude (0, peak * step, step));
}

void WaveformViewer::clearAudio()
{
    file = juce::File();
    numFileSamples = numBufferSamples = 0;
    displayPeaks.clear();
    clearSlices();
}

void WaveformViewer::clearSlices()
{
    slicePositions.clear();
    repaint();
}

void WaveformViewer::addSlicePosition (int sample)
{
    slicePositions.push_back (sample);
    repaint();
}

void WaveformViewer::setPhaseProgress (const juce::String& phase, float progress)
{
    phaseName = phase;
    phaseProgress = juce::jlimit (0.0f, 1.0f, progress);
    repaint();
}

void WaveformViewer::setBPM (float newBpm)
{
    bpm = newBpm;
    repaint();
}

void WaveformViewer::enableZoomWindow (bool shouldZoom)
{
    isZoomed = shouldZoom;
    zoomStartSeconds = 0.0;
    repaint();
}

void WaveformViewer::setAnalysisPosition (double seconds)
{
    if (! isZoomed)
        return;

    zoomStartSeconds = std::max (0.0, seconds - zoomSeconds * 0.5);
    repaint();
}

void WaveformViewer::resized()
{
    juce::Logger::writeToLog ("[HOME] [WaveformViewer] resized() called - bounds: " + getBounds().toString());
}

bool WaveformViewer::keyPressed (const juce::KeyPress& key)
{
    if (key != juce::KeyPress::spaceKey)
        return false;

    juce::NullCheckedInvocation::invoke (onSpaceKey);
    return true;
}

void WaveformViewer::changeListenerCallback (juce::ChangeBroadcaster* source)
{
    if (source == &thumbnail && isShowing() && getParentComponent() != nullptr)
        repaint();
}

//==============================================================================
void WaveformViewer::paint (juce::Graphics& g)
{
    const auto area = getLocalBounds().reduced (10, 6);

    if (area.isEmpty())
        return;

    drawWaveform (g, area);
    drawSliceLines (g, area);

    if (phaseName.isNotEmpty() || phaseProgress > 0.0f)
        drawPhase (g, area);

    if (bpm > 0.0f)
        drawTempo (g, area);
}

void WaveformViewer::drawWaveform (juce::Graphics& g, juce::Rectangle<int> area)
{
    const juce::Graphics::ScopedSaveState state (g);
    g.reduceClipRegion (area);
    g.setColour (juce::Colours::lightgrey.withAlpha (0.85f));

    if (file.existsAsFile() && thumbnail.getTotalLength() > 0.0)
    {
        // The window keeps its length at the end of the file, or the waveform would part from its slice lines there.
        const auto endSeconds = isZoomed ? zoomStartSeconds + zoomSeconds : thumbnail.getTotalLength();
        thumbnail.drawChannel (g, area, zoomStartSeconds, endSeconds, 0, 1.0f);
    }
    else if (displayPeaks.empty())
    {
        g.setColour (juce::Colours::white);
        g.setFont (20.0f);
        g.drawFittedText (utf8 ("Wave Preview – choose a file"), area, juce::Justification::centred, 2);
    }
    else
    {
        g.fillPath (outlineOf (displayPeaks, area));
    }
}

void WaveformViewer::drawPhase (juce::Graphics& g, juce::Rectangle<int> area) const
{
    g.setColour (juce::Colours::cyan.withAlpha (0.95f));
    g.setFont ({ 24.0f, juce::Font::bold });
    g.drawText (phaseName, area, juce::Justification::centred);

    g.setColour (juce::Colours::yellow.withAlpha (0.9f));
    g.setFont ({ 16.0f, juce::Font::bold });
    g.drawText (juce::String (phaseProgress * 100.0f) + "%", area.withY (area.getCentreY() + 20).withHeight (24), juce::Justification::centred);

    const auto bar = area.withTrimmedTop (5).withHeight (4);
    g.setColour (juce::Colours::darkgrey.withAlpha (0.7f));
    g.fillRect (bar);
    g.setColour (juce::Colours::yellow);
    g.fillRect (bar.withWidth ((int) ((float) bar.getWidth() * phaseProgress)));
}

void WaveformViewer::drawTempo (juce::Graphics& g, juce::Rectangle<int> area) const
{
    g.setColour (juce::Colours::orange.withAlpha (0.95f));
    g.setFont ({ 20.0f, juce::Font::bold });
    g.drawText (juce::String (bpm, 1) + " BPM", area.getRight() - 120, area.getBottom() - 30, 110, 24, juce::Justification::centredRight);
}

void WaveformViewer::drawSliceLines (juce::Graphics& g, juce::Rectangle<int> area) const
{
    const auto numSamples = numFileSamples > 0 ? numFileSamples : numBufferSamples;

    if (numSamples < 1 || sampleRate <= 0.0)
        return;

    const auto shown = juce::Range<double>::withStartAndLength (zoomStartSeconds * sampleRate, isZoomed ? zoomSeconds * sampleRate : (double) numSamples);
    const auto xOf = [&] (int sample) { return area.getX() + (int) ((shown.clipValue (sample) - shown.getStart()) / shown.getLength() * area.getWidth()); };

    for (size_t i = 0; i < slicePositions.size(); ++i)
    {
        g.setColour (juce::Colour (regionColours[i % std::size (regionColours)]).withAlpha (0.7f));
        g.fillRect (area.withLeft (xOf (i > 0 ? slicePositions[i - 1] : 0)).withRight (xOf (slicePositions[i])));
    }

    g.setColour (juce::Colours::white.withAlpha (0.8f));

    for (const auto sample : slicePositions)
        if (! isZoomed || (sample >= shown.getStart() && sample <= shown.getEnd()))
            g.fillRect (xOf (sample) - 1, area.getY(), 2, area.getHeight());
}

//==============================================================================
ProcessingVisualizationGallery::ProcessingVisualizationGallery()
{
    addAndMakeVisible (viewer);
}

void ProcessingVisualizationGallery::setAudioFile (const juce::File& file)
{
    isShowingFile = file.existsAsFile();

    if (isShowingFile)
        viewer.setAudioFile (file);
    else
        viewer.clearAudio();
}

void ProcessingVisualizationGallery::resized()
{
    viewer.setBounds (getLocalBounds());
}

} // namespace kv5
