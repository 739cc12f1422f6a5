#pragma once

#include "editor/ParameterFramework.h"
#include "editor/PresetManager.h"
#include "editor/PreviewRenderer.h"
#include "editor/WaveEditorState.h"
#include "editor/sections/EffectsSection.h"
#include "editor/sections/WaveformSection.h"

namespace kv4juce
{

/** The editor's shell: the waveform, the effects strip and the parameter panel, joined to each other, to the playback
    source with its chain and to the sample's session.

    One render of the sample through the chain is what is drawn, heard and handed back. It never touches an audio file.
    Message thread only.
*/
class MainComponent : public juce::Component
{
public:
    /** Starts with the effects of the last run in the strip. An empty folder stands for the presets' usual one. */
    explicit MainComponent (const juce::String& presetFolder = {});

    /** Gets the finished edit, which lives only during the call, with the path and index of setSampleInfo(). */
    std::function<void (const juce::AudioBuffer<float>& edited, const juce::String& samplePath, int sampleIndex)> onApplyEdits;

    /** What the user should know of, in one line; empty when the last notice no longer holds. */
    std::function<void (const juce::String&)> onNotice;

    /** The source must outlive the shell. */
    void setBufferSource (BufferSource& source);

    WaveformSection& getWaveformSection() noexcept { return waveformSection; }
    ParameterPanel& getParameterPanel() noexcept { return parameterPanel; }

    /** A sample with a session gets a new strip. */
    EffectsSection& getEffectsSection() noexcept { return *effectsSection; }

    /** Moves the handles as a drag does. */
    void setHandles (const EditHandles& handles);

    //==============================================================================
    /** Starts on a sample that has no session of its own: the handles are open and the effects stay. */
    void loadSample (juce::AudioBuffer<float> audio, double sampleRate, SharedEnvelope envelope = nullptr);

    /** Says which sample that is, and restores its session or clears the editor. */
    void setSampleInfo (const juce::String& path, int index);

    /** Has the sample rendered through the chain again, in the background. */
    void updateWaveformWithEffects();
    bool isRendering() const noexcept { return renderer.isBusy(); }

    /** Plays from the start as soon as the effects can be heard. */
    void playWhenRendered();

    /** Saves the session and hands the edit to onApplyEdits; after the render, while one is under way. */
    void applyEditsAndReturn();

    /** For an editor that goes out of view: what waited for the render no longer happens. */
    void dropWaitingAction() { afterRender = nullptr; }

    static juce::File getEditSessionFile (const juce::String& samplePath);

    bool keyPressed (const juce::KeyPress&) override;
    void resized() override;

private:
    // MainComponent.cpp
    void connectHandles();
    void keepHandles();
    void storeHandles();
    void whenRendered (std::function<void()> action);
    void showRendered (const PreviewRenderer::Render& render);
    void handBackEdit();
    void notify (const juce::String& text) const;

    // MainComponentEffects.cpp
    void createEffectsSection();
    void selectEffect (const juce::String& id, const juce::String& type);
    void effectAdded (const juce::String& id, const juce::String& type, const ParameterValues& initialValues);
    void effectRemoved (const juce::String& id);
    void bypassChanged (const juce::String& id, bool bypassed);
    void setParameter (const juce::String& id, const juce::String& parameterId, float value);
    void loadEffectParameters (const juce::String& effectType);
    void showParameterValues();
    void putIntoChain (const kv4juce::EffectState& effect);
    ParameterValues readFromChain (const juce::String& id, const juce::String& type) const;

    template <class Function>
    void withChain (Function&& use) const
    {
        if (bufferSource != nullptr)
            bufferSource->withChain (use);
    }

    // MainComponentSession.cpp
    void loadSession();
    void loadEditSession();
    void saveEditSession();
    void restoreEffects();
    void clearEdit();

    WaveEditorState sessionState;
    PresetManager presetManager;
    BufferSource* bufferSource = nullptr;

    WaveformSection waveformSection;
    std::unique_ptr<EffectsSection> effectsSection;
    ParameterPanel parameterPanel;

    juce::String selectedEffectId, selectedEffectType;
    std::map<juce::String, ParameterValues> effectParameterValues; ///< By entry id.
    bool isRestoring = false, isShowingValues = false;

    juce::String samplePath; ///< Empty for a sample without a session of its own.
    int sampleIndex = -1;

    /** The handles as the user left them, and the length that they were fractions of. Every render starts from them, so an
        effect's tail that comes and goes changes nothing. A restored session's length is that of its first render.
    */
    EditHandles keptHandles;
    std::optional<int> numFramesOfKeptHandles, numFramesShown;

    std::function<void()> afterRender;
    PreviewRenderer renderer;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (MainComponent)
};

} // namespace kv4juce
