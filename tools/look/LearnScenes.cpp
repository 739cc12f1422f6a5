#include "Scene.h"
#include "classification/dialogs/SpectralWaveformsTab.h"
#include "sequencer/learn/PatternPreviewDialog.h"
#include "support/DrumLoopGenerator.h"
#include "support/MessageLoop.h"
#include "support/Widgets.h"

using namespace kv5;

static constexpr double sampleRate = 44100.0;

static juce::AudioBuffer<float> twoBars()
{
    return DrumLoopGenerator (3).make (120.0, 4.0);
}

template <class Dialog>
static void settle (Dialog& dialog)
{
    const auto isIdle = [&dialog] { return deliverPostedMessages() && ! dialog.isWorking(); };
    pumpMessagesUntil ([&] { return isIdle() && isIdle(); });
}

/** The marker styles that no view uses, one below the other. */
struct MarkerStyles : juce::Component
{
    explicit MarkerStyles (const PatternPreviewDialog& shown) : dialog (shown) { setSize (900, 150); }

    void paint (juce::Graphics& g) override
    {
        g.fillAll (juce::Colour (0xff151525));
        dialog.drawHitMarkers (g, { 20, 0, 860, 50 });
        dialog.drawClusterHitMarkers (g, { 20, 70, 860, 40 });
        dialog.drawClusterLegend (g, { 20, 120, 860, 20 });
    }

    const PatternPreviewDialog& dialog;
};

static void shootLearnDialog (Stage& stage)
{
    const auto loop = twoBars();
    MultiBandPatternExtractor::Config config;
    config.knownBPM = 120.0f;

    PatternPreviewDialog dialog (MultiBandPatternExtractor().extract (loop, sampleRate, config), "Funk_120bpm", loop, sampleRate);
    dialog.setAvailableGenres ({ "funk", "house" });
    const auto boxes = findWidgets<juce::ComboBox> (dialog);

    const auto shoot = [&] (const char* name)
    {
        settle (dialog);
        stage.shoot (dialog, name);
    };

    shoot ("learn-opened");

    dialog.requantizePatterns();
    dialog.onStepSelected (4);
    findButton (dialog, "SPECTRAL").onClick();
    shoot ("learn-spectral-view");

    findButton (dialog, "WAVEFORM").onClick();
    boxes[0]->setSelectedId (16);
    boxes[1]->setSelectedId (2);
    dialog.addChosenCategory ({ true, DrumCategory::Kick, "KICK - 808 SUB", "808 SUB", true, juce::Colour (0xffff3380), juce::Uuid() });
    dialog.startPreview();
    shoot ("learn-triplets");

    dialog.stopPreview();
    boxes[1]->setSelectedId (1);
    settle (dialog);
    dialog.runIntelligentClassification();
    findButton (dialog, "SPECTRAL").onClick();
    shoot ("learn-classified");

    MarkerStyles styles (dialog);
    stage.shoot (styles, "learn-marker-styles");
}

static void shootBandSplitter (Stage& stage)
{
    SpectralSeparateDialog dialog (twoBars(), sampleRate, 2, 4, {});
    auto& tab = *findWidgets<SpectralSeparateDialog::WaveformsTab> (dialog).front();

    for (const auto& [band, from, right, up] : { std::tuple { 1, 0.01f, 120, 0 }, { 1, 0.99f, -80, 0 }, { 2, 0.5f, 0, 24 } })
    {
        const auto start = tab.getBandWaveformArea (band).getRelativePoint (from, 0.5f);
        tab.mouseDown (mouseEventAt (tab, start));
        tab.mouseDrag (mouseEventAt (tab, start.translated (right, -up)));
        tab.mouseUp (mouseEventAt (tab, start));
    }

    findButton (tab, "Floor").setToggleState (true, juce::sendNotificationSync);
    settle (dialog);
    stage.shoot (dialog, "learn-bands");

    dialog.analyzePatterns();
    findButton (dialog, "").setToggleState (false, juce::sendNotificationSync);
    settle (dialog);
    stage.shoot (dialog, "learn-bands-analysis");
}

static const Scene learnDialog ("learn-dialog", shootLearnDialog);
static const Scene bandSplitter ("learn-bands", shootBandSplitter);
