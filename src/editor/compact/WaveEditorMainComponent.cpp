#include "editor/compact/WaveEditorMainComponent.h"

#include "editor/compact/ChannelVectors.h"

namespace kv5
{

namespace
{
constexpr int tickMs = 50, titleHeight = 30, viewerMargin = 4;
}

WaveEditorMainComponent::WaveEditorMainComponent()
{
    viewer.onSelectionChanged = [this] (double start, double end) { setSelection (start, end); };
    viewer.onPositionClicked = [this] (double seconds) { setPlayPosition (seconds); };

    setOpaque (true);
    addAndMakeVisible (viewer);
    startTimer (tickMs);
}

void WaveEditorMainComponent::loadMonoAudio (const std::vector<float>& samples, int rate, const juce::String& name)
{
    loadStereoAudio ({ samples }, rate, name);
}

void WaveEditorMainComponent::loadStereoAudio (const std::vector<std::vector<float>>& channels, int rate, const juce::String& name)
{
    if (channels.empty())
        return;

    fileName = name;
    setAudioBuffer (bufferFromChannels (channels), rate);
}

void WaveEditorMainComponent::setAudioBuffer (const juce::AudioBuffer<float>& buffer, double rate)
{
    loadedBuffer = buffer;
    processedBuffer = buffer;
    sampleRate = rate;
    viewer.setAudioBuffer (loadedBuffer, sampleRate);
    repaint();
}

void WaveEditorMainComponent::setPlayPosition (double seconds)
{
    playPosition = seconds;
    viewer.setPlayPosition (seconds);
}

void WaveEditorMainComponent::setSelection (double start, double end)
{
    selectionStart = start;
    selectionEnd = end;
    viewer.setSelection (start, end);
}

void WaveEditorMainComponent::applyEffects()
{
    processedBuffer = loadedBuffer;
    juce::NullCheckedInvocation::invoke (onAudioChanged);
}

void WaveEditorMainComponent::resetToOriginal()
{
    viewer.setAudioBuffer (loadedBuffer, sampleRate);
    applyEffects();
}

void WaveEditorMainComponent::timerCallback()
{
    if (! playing)
        return;

    const auto next = playPosition + tickMs / 1000.0;
    playing = next * sampleRate < loadedBuffer.getNumSamples();
    setPlayPosition (playing ? next : 0.0);
    juce::NullCheckedInvocation::invoke (onPositionChanged, playPosition);
}

void WaveEditorMainComponent::paint (juce::Graphics& g)
{
    const auto hasAudio = loadedBuffer.getNumSamples() > 0;

    g.fillAll (juce::Colours::darkgrey);
    g.setColour (juce::Colours::white);
    g.setFont (hasAudio ? 14.0f : 16.0f);

    // Both texts stand in the title strip: the waveform view covers the rest.
    g.drawText (hasAudio ? fileName : "No audio loaded", getLocalBounds().removeFromTop (titleHeight), juce::Justification::centred, true);
}

void WaveEditorMainComponent::resized()
{
    viewer.setBounds (getLocalBounds().withTrimmedTop (titleHeight).reduced (viewerMargin));
}

} // namespace kv5
