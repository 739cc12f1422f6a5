#include "Scene.h"
#include "editor/MainComponent.h"
#include "editor/sections/BreadcrumbComponent.h"
#include "editor/sections/ParameterSection.h"
#include "support/MessageLoop.h"
#include "support/Signals.h"
#include "support/TemporaryFolder.h"
#include "support/Widgets.h"

static void shootEditor (Stage& stage)
{
    const TemporaryFolder folder;
    const auto sample = folder.getChildFile ("loop.wav");
    const auto loop = signals::loopA();
    kv5::writeWav (sample, loop, 0, loop.getNumSamples(), signals::sampleRate, 24, 1);

    auto& page = *findWidgets<kv5::WaveEditorView> (stage.getRoot()).back();
    page.openFileWithSampleInfo (sample, 0);
    stage.getRoot().switchTo (kv5::RootComponent::secondEditorPage);

    auto& shell = *findWidgets<kv4juce::MainComponent> (page).front();
    const auto add = [&] (const char* type, const char* name, bool bypassed = false) { shell.getEffectsSection().addEffectFromState (type, name, {}, bypassed); };

    const auto shoot = [&] (const juce::String& name)
    {
        pumpMessagesUntil ([&] { return shell.isVisible() && ! shell.isRendering(); });
        stage.shoot (stage.getRoot(), "wave-editor-" + name);
    };

    shoot ("dry");

    add ("compressor", "Compressor");
    add ("phaser", "Phaser", true);
    add ("reverb", "Reverb");
    shell.setHandles ({ 0.1f, 0.7f, 0.05f, 0.8f });
    shoot ("effects");

    for (const auto* name : { "Tremolo", "Chorus", "Flanger", "Distortion", "Bitcrusher", "Limiter", "Stutter" })
        add (juce::String (name).toLowerCase().toRawUTF8(), name);

    shoot ("long-chain");

    page.openFile (folder.getChildFile ("missing.wav"));
    shoot ("refused");
}

static void shootUnplacedSections (Stage& stage)
{
    kv4juce::ParameterSection fixedStages;
    fixedStages.setSize (400, 310);
    stage.shoot (fixedStages, "wave-editor-fixed-stages");

    kv4juce::BreadcrumbComponent trail;
    trail.setSize (420, 30);
    trail.clearTrail();
    trail.addState ("Fade in", 0.1, 1.0, 0.0, 1.0);
    trail.addState ("Trim", 0.1, 1.0, 0.0, 0.5);
    trail.undo();
    stage.shoot (trail, "wave-editor-trail");
}

static const Scene editor ("wave-editor", shootEditor), sections ("wave-editor-sections", shootUnplacedSections);
