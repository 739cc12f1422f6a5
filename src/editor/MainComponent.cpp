#include "editor/MainComponent.h"
#include "editor/Trace.h"

namespace kv4juce
{

MainComponent::MainComponent (const juce::String& presetFolder) : presetManager (presetFolder)
{
    trace ("[MainComponent] ctor: begin");
    addAndMakeVisible (waveformSection);
    connectHandles();
    createEffectsSection();
    addAndMakeVisible (parameterPanel);

    parameterPanel.onParameterChanged = [this] (const juce::String& parameterId, float value)
    {
        if (isShowingValues || bufferSource == nullptr)
            return;

        setParameter (selectedEffectId, parameterId, value);
        showParameterValues();
        trace ("[MainComponent] Parameter ", parameterId, " changed to ", value, " - waveform updated");
    };

    renderer.onRendered = [this] (const PreviewRenderer::Render& render) { showRendered (render); };

    loadSession();
    setWantsKeyboardFocus (true);
    trace ("[MainComponent] ctor: end");
}

void MainComponent::setBufferSource (BufferSource& source)
{
    bufferSource = &source;
    waveformSection.setBufferSource (bufferSource);

    for (const auto& effect : sessionState.listEffects())
        putIntoChain (effect);

    showParameterValues();
}

void MainComponent::connectHandles()
{
    auto& viewer = waveformSection.getViewer();
    viewer.onFadeInDragged = viewer.onFadeOutDragged = [this] (float) { keepHandles(); };
    viewer.onTrimDragged = [this] (float, float) { keepHandles(); };
}

void MainComponent::setHandles (const EditHandles& handles)
{
    waveformSection.setHandles (handles);
    keepHandles();
}

void MainComponent::keepHandles()
{
    keptHandles = waveformSection.getHandles();
    numFramesOfKeptHandles = numFramesShown;
    storeHandles();
}

void MainComponent::storeHandles()
{
    const auto handles = waveformSection.getHandles();
    sessionState.setFadePositions (handles.fadeIn, handles.fadeOut);
    sessionState.setTrimPositions (handles.trimStart, handles.trimEnd);
}

void MainComponent::notify (const juce::String& text) const
{
    juce::NullCheckedInvocation::invoke (onNotice, text);
}

//==============================================================================
void MainComponent::loadSample (juce::AudioBuffer<float> audio, double sampleRate, SharedEnvelope envelope)
{
    // Nothing of this sample may reach the session or the tile of the one before.
    sessionState.beginSession ({});
    samplePath = {};
    sampleIndex = -1;
    dropWaitingAction();

    keptHandles = {};
    numFramesOfKeptHandles = numFramesShown = audio.getNumSamples();
    waveformSection.setAudioData (std::move (audio), sampleRate, std::move (envelope));
    updateWaveformWithEffects();
}

void MainComponent::updateWaveformWithEffects()
{
    if (bufferSource != nullptr && bufferSource->getBuffer()->getNumSamples() > 0)
        renderer.request (*bufferSource);
}

void MainComponent::showRendered (const PreviewRenderer::Render& render)
{
    if (render.audio == nullptr)
    {
        bufferSource->setProcessedPreviewBuffer (nullptr);
        dropWaitingAction();
        return notify ("There is not enough memory to run these effects over the sample");
    }

    const auto numFrames = render.audio->getNumSamples();
    const auto numFramesBefore = std::exchange (numFramesShown, numFrames).value_or (numFrames);

    numFramesOfKeptHandles = numFramesOfKeptHandles.value_or (numFrames);
    const auto handles = keptHandles.afterLengthChange (*numFramesOfKeptHandles, numFrames);

    bufferSource->setProcessedPreviewBuffer (render.audio, handles);
    bufferSource->previewMode = true;

    // Drawn as after a drag, without the listening gain, or the waveform would jump between two sizes.
    waveformSection.getViewer().setProcessedEnvelope (render.envelope);
    waveformSection.setHandles (handles);

    if (numFrames != numFramesBefore)
        storeHandles();

    if (! renderer.isBusy())
        juce::NullCheckedInvocation::invoke (std::exchange (afterRender, nullptr));
}

void MainComponent::whenRendered (std::function<void()> action)
{
    if (! renderer.isBusy() && bufferSource != nullptr && bufferSource->getProcessedPreviewBuffer() == nullptr)
        updateWaveformWithEffects();

    if (renderer.isBusy())
        afterRender = std::move (action);
    else
        action();
}

void MainComponent::playWhenRendered()
{
    whenRendered ([this]
                  {
                      notify ({});
                      waveformSection.restartPlayback();
                  });
}

//==============================================================================
void MainComponent::applyEditsAndReturn()
{
    if (bufferSource == nullptr || onApplyEdits == nullptr)
        return trace ("[MainComponent] Cannot apply edits - missing buffer source or callback");

    if (bufferSource->getBuffer()->getNumSamples() == 0)
        return trace ("[MainComponent] No audio data to process");

    if (renderer.isBusy())
        notify ("Applying the effects...");

    whenRendered ([this] { handBackEdit(); });
}

void MainComponent::handBackEdit()
{
    const auto rendered = bufferSource->getProcessedPreviewBuffer();
    const auto edited = EditedRange (waveformSection.getHandles(), rendered->getNumSamples()).cutFrom (*rendered);
    trace ("[MainComponent] Applied ", effectsSection->getEntries().size(), " effects + fades/trims to audio");

    notify ({});
    saveEditSession();
    onApplyEdits (edited, samplePath, sampleIndex);
}

bool MainComponent::keyPressed (const juce::KeyPress& key)
{
    if (key != juce::KeyPress::escapeKey)
        return false;

    trace ("[MainComponent] ESC key pressed - applying edits and returning to browser");
    applyEditsAndReturn();
    return true;
}

void MainComponent::resized()
{
    constexpr int margin = 10, lowerInset = 6, minStripHeight = 44;

    auto area = getLocalBounds().reduced (margin);
    waveformSection.setBounds (area.removeFromTop ((area.getHeight() + 1) / 2));
    effectsSection->setBounds (area.removeFromTop (std::max (minStripHeight, (area.getHeight() + 2) / 4)).reduced (lowerInset));
    parameterPanel.setBounds (area.reduced (lowerInset));
}

} // namespace kv4juce
