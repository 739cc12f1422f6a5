#include "editor/MainComponent.h"
#include "editor/Trace.h"

namespace kv4juce
{

juce::File MainComponent::getEditSessionFile (const juce::String& path)
{
    return juce::File::getSpecialLocation (juce::File::userApplicationDataDirectory)
        .getChildFile ("Korvane/edit_sessions/sample_" + juce::String (path.hashCode()) + ".json");
}

void MainComponent::setSampleInfo (const juce::String& path, int index)
{
    samplePath = path;
    sampleIndex = index;
    trace ("[MainComponent] Set sample info - path: ", path, ", index: ", index);
    loadEditSession();
}

void MainComponent::loadSession()
{
    if (! sessionState.loadFromFile (WaveEditorState::getDefaultSessionFile()))
        return;

    restoreEffects();
    trace ("Loaded session with ", effectsSection->getEntries().size(), " effects");
}

void MainComponent::loadEditSession()
{
    if (samplePath.isEmpty())
        return;

    const auto file = getEditSessionFile (samplePath);

    // A file that exists gets autosaves only once it has been read: a damaged one stays until the edits are applied.
    sessionState.beginSession (file.existsAsFile() ? juce::File() : file);
    clearEdit();

    if (! file.existsAsFile())
    {
        trace ("[MainComponent] No previous edit session found for sample: ", samplePath);
        trace ("[MainComponent] Reset ALL edit state (fade/trim/effects) for new sample");
    }
    else if (! sessionState.loadFromFile (file))
    {
        trace ("[MainComponent] Failed to load session file: ", file.getFullPathName());
    }
    else
    {
        createEffectsSection();
        restoreEffects();

        if (const auto& entries = effectsSection->getEntries(); ! entries.empty())
        {
            selectEffect (entries.front().id, entries.front().type);
            effectsSection->scrollToStart();
        }

        const auto [fadeIn, fadeOut] = sessionState.getFadePositions();
        const auto [trimStart, trimEnd] = sessionState.getTrimPositions();
        numFramesShown.reset();
        setHandles ({ (float) fadeIn, (float) fadeOut, (float) trimStart, (float) trimEnd });

        trace ("[MainComponent] Loaded previous edit session for sample: ", samplePath);
        trace ("[MainComponent] Session file: ", file.getFullPathName());
    }

    updateWaveformWithEffects();
}

void MainComponent::saveEditSession()
{
    if (samplePath.isEmpty())
        return;

    const auto file = getEditSessionFile (samplePath);
    storeHandles();

    if (! sessionState.saveToFile (file))
        return trace ("[MainComponent] Failed to save edit session: ", samplePath);

    trace ("[MainComponent] Saved edit session for sample: ", samplePath);
    trace ("[MainComponent] Session file: ", file.getFullPathName());
}

/** Brings the effects of the state into the strip and the chain. */
void MainComponent::restoreEffects()
{
    const juce::ScopedValueSetter<bool> restoring (isRestoring, true);

    for (const auto& effect : sessionState.listEffects())
    {
        effectParameterValues[effect.id] = effect.params;
        putIntoChain (effect);
        effectsSection->addEffectFromState (effect.type, effect.name, effect.id, effect.bypassed);
    }
}

void MainComponent::clearEdit()
{
    setHandles ({});

    for (const auto& effect : sessionState.listEffects())
        sessionState.removeEffect (effect.id);

    withChain ([] (auto& chain) { chain.clearAllEffects(); });
    effectsSection->clearAllEffects();
    effectParameterValues.clear();
    selectEffect ({}, {});
}

} // namespace kv4juce
