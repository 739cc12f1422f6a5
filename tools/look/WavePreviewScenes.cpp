#include "Scene.h"
#include "support/MessageLoop.h"
#include "support/Signals.h"
#include "support/TemporaryFolder.h"
#include "support/Widgets.h"

// KORVANE_LOOK_AUDIO may name a recording to show in place of the synthetic one.

namespace
{
/** Works the page as a user does. */
class Visitor
{
public:
    explicit Visitor (Stage& stageToShootOn) : stage (stageToShootOn)
    {
        if (const auto path = juce::SystemStats::getEnvironmentVariable ("KORVANE_LOOK_AUDIO", {}); juce::File::isAbsolutePath (path))
            song = path;
        else
            writeDrums();

        stage.getRoot().switchTo (kv5::RootComponent::wavePreviewPage);
    }

    void waitForTempo() { pumpMessagesUntil ([this] { return page.getStatusText().contains ("BPM"); }, 120000); }
    void shoot (const juce::String& name) { stage.shoot (stage.getRoot(), "wave-preview-" + name); }

    void click (std::initializer_list<const char*> texts)
    {
        for (const auto* text : texts)
        {
            findButton (page, text).triggerClick();
            juce::MessageManager::getInstance()->runDispatchLoopUntil (250); // until the button is up again
        }
    }

    /** Between fractions of the waveform's width. */
    void drag (float from, float to, int button = juce::ModifierKeys::leftButtonModifier)
    {
        auto& overlay = *findWidgets<kv5::BeatGridOverlay> (page).front();
        const auto at = [&] (float fraction) { return mouseEventAt (overlay, { overlay.proportionOfWidth (fraction), 100 }, button); };

        overlay.mouseDown (at (from));
        overlay.mouseDrag (at (to));
        overlay.mouseUp (at (to));
    }

    Stage& stage;
    kv5::WavePreviewPage& page = *findWidgets<kv5::WavePreviewPage> (stage.getRoot()).front();
    const TemporaryFolder folder;
    juce::File song = folder.getChildFile ("Night Drive (drums).wav");

private:
    void writeDrums()
    {
        constexpr int numBars = 16;
        const auto bar = signals::loopA();
        juce::AudioBuffer<float> drums (1, numBars * bar.getNumSamples());

        for (int i = 0; i < numBars; ++i)
            drums.copyFrom (0, i * bar.getNumSamples(), bar, 0, 0, bar.getNumSamples());

        kv5::writeWav (song, drums, 0, drums.getNumSamples(), signals::sampleRate, 16, 1);
    }
};

void shootSteps (Stage& stage)
{
    Visitor visitor (stage);
    visitor.page.loadFile (visitor.song);
    visitor.shoot ("0-loading");
    visitor.waitForTempo();
    visitor.shoot ("1-guide");

    visitor.drag (0.0f, 0.8f);
    visitor.click ({ "OK" });
    visitor.shoot ("1-length");

    visitor.click ({ "Continue", "OK" });
    visitor.shoot ("2-tempo");
    visitor.click ({ "ZOOM", "LOCK" });
    visitor.shoot ("2-tempo-zoomed");

    visitor.click ({ "ZOOM", "Continue", "OK", "GATE", "LIMIT" });
    visitor.shoot ("3-process");

    visitor.click ({ "Continue", "OK" });
    visitor.shoot ("4-auto");
    visitor.click ({ "MANUAL" });
    visitor.drag (0.4f, 0.5f, juce::ModifierKeys::rightButtonModifier);
    visitor.shoot ("4-manual");
}

void shootBatch (Stage& stage)
{
    Visitor visitor (stage);
    visitor.page.loadMultipleFiles ({ visitor.song, visitor.folder.getChildFile ("A file that has gone, with a name far too long for the header.wav"), visitor.song });
    visitor.waitForTempo();
    visitor.click ({ "Continue", "Continue", "Continue", "?", "ES" });
    visitor.shoot ("batch");
    visitor.click ({ "EN", "OK", ">" });
    visitor.shoot ("batch-unreadable");
}

const Scene stepsScene ("wave-preview-steps", shootSteps);
const Scene batchScene ("wave-preview-batch", shootBatch);
} // namespace
