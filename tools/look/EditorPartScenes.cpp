#include "Scene.h"
#include "editor/ColourPickers.h"
#include "editor/ParameterCatalogue.h"
#include "editor/ParameterFramework.h"
#include "editor/WaveformViewer.h"
#include "editor/compact/WaveEditorMainComponent.h"
#include "support/Signals.h"
#include "support/Widgets.h"

namespace
{
const Scene waveform ("editor-parts-waveform", [] (Stage& stage)
{
    kv4juce::WaveformViewer viewer;
    viewer.setSize (800, 220);
    viewer.setAudioData (signals::loopA(), signals::sampleRate);
    viewer.mouseMove (mouseEventAt (viewer, { 785, 180 }));
    stage.shoot (viewer, "editor-parts-waveform-trim-zone");

    viewer.setTrimStart (0.1f);
    viewer.setFadeOut (0.6f);
    viewer.play();
    viewer.setPlayPosition (0.5);
    viewer.mouseMove (mouseEventAt (viewer, { 600, 40 }));
    stage.shoot (viewer, "editor-parts-waveform-playing");
});

const Scene parameters ("editor-parts-parameters", [] (Stage& stage)
{
    kv4juce::ParameterPanel panel;
    panel.setSize (800, 260);
    stage.shoot (panel, "editor-parts-parameters-none");

    for (const auto& effect : kv4juce::parameterCatalogue())
    {
        panel.loadEffect (effect.effectType, effect.parameters);
        stage.shoot (panel, "editor-parts-parameters-" + effect.effectType);
    }
});

const Scene colourTools ("editor-parts-colours", [] (Stage& stage)
{
    kv4juce::ParameterPanel page;
    page.setSize (800, 500);
    page.loadEffect ("Delay", kv4juce::parametersOfEffect ("delay"));

    kv5::ColourTools tools (page);
    tools.toggleOverlay (true);
    stage.shoot (page, "editor-parts-colours-overlay");

    kv5::ColourPanelComp panel (tools.getOverlayMap());
    stage.shoot (panel, "editor-parts-colours-panel");

    kv5::ColourPickHost picker (&page, 0, juce::Colours::orange, {});
    stage.shoot (picker, "editor-parts-colours-picker");
});

const Scene compactEditor ("editor-parts-compact", [] (Stage& stage)
{
    const auto loop = signals::loopA();
    kv5::WaveEditorMainComponent editor;
    editor.setSize (800, 220);
    stage.shoot (editor, "editor-parts-compact-empty");

    editor.loadMonoAudio ({ loop.getReadPointer (0), loop.getReadPointer (0) + loop.getNumSamples() }, (int) signals::sampleRate, "Loop.wav");
    editor.setSelection (1.2, 1.6);
    editor.setPlayPosition (0.9);
    stage.shoot (editor, "editor-parts-compact-playing");
});
} // namespace
