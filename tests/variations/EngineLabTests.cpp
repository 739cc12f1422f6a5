#include "core/ServiceLocator.h"
#include "audio/AudioDeviceService.h"
#include "audio/AudioFileIO.h"
#include "support/FakeAudioDevice.h"
#include "support/HostedProcessor.h"
#include "support/Signals.h"
#include "support/TemporaryFolder.h"
#include "support/VariationServices.h"
#include "variations/EngineLabPage.h"

using namespace kv5;

namespace
{

struct QuietLab : EngineLabPage
{
    void showMessage (juce::MessageBoxIconType, const juce::String& text) override { lastMessage = text; }
    void generate() { findButton (*this, "Generate").onClick(); }
    juce::ComboBox& engineBox() { return *findWidgets<juce::ComboBox> (*this).front(); }

    void setSlider (const juce::String& title, double value)
    {
        for (auto* slider : findWidgets<juce::Slider> (*this))
            if (slider->getTitle() == title)
                slider->setValue (value);
    }

    juce::String lastMessage;
};

} // namespace

struct EngineLabTests : juce::UnitTest
{
    EngineLabTests() : UnitTest ("EngineLab", "variations") {}

    void runTest() override
    {
        const TemporaryFolder folder;
        const auto file = folder.getChildFile ("kick.wav");
        writeWav (file, signals::kick(), 0, 4410, signals::sampleRate, 16, 1);

        EventBus bus;
        ServiceRegistry registry;
        HostedProcessor processor;
        AppState state (processor);
        const juce::ScopedValueSetter withBus (ServiceLocator::bus_, &bus);
        const juce::ScopedValueSetter withRegistry (ServiceLocator::registry_, &registry);
        const juce::ScopedValueSetter withState (ServiceLocator::appState_, &state);

        auto& device = *new FakeDeviceType ({ "Speakers" });
        auto audio = std::make_unique<AudioDeviceService>();
        audio->getDeviceManager().addAudioDeviceType (std::unique_ptr<juce::AudioIODeviceType> (&device));
        registry.registerService ("audio", std::move (audio));
        registry.initialiseAll();

        std::vector<juce::var> notices;

        for (const auto* topic : { "kv5.variation.settings.changed", "kv5.variation.requested" })
            bus.subscribe (topic, [&] (const juce::var& payload) { notices.push_back (payload); });

        auto lab = std::make_unique<QuietLab>();
        lab->setSize (1100, 700);

        beginTest ("without a file nothing is asked for");
        lab->generate();
        expectEquals (lab->lastMessage, juce::String ("Please load an audio file first."));
        expect (notices.empty());

        beginTest ("the settings go before the request, which carries only the parameters that were moved far enough");
        lab->setCurrentFile (file);
        lab->generate();
        expect (notices.size() == 2 && notices[0]["defaultEngine"] == "simple" && ! notices[1].hasProperty ("params"));

        lab->setSlider ("Pitch (semitones)", 1.0);
        lab->setSlider ("Freq Shift (Hz)", 1.0);
        lab->generate();
        expectEquals (juce::JSON::toString (notices.back()["params"], true), juce::String (R"({"pitch_semitones": 1.0})"));

        beginTest ("another engine runs without them, and its tiles play, switch and stop");
        const VariationServices services (bus);
        lab->engineBox().setText ("direct_morph", juce::sendNotificationSync);
        lab->setSlider ("Count", 3.0);
        lab->generate();
        expect (! notices.back().hasProperty ("params") && ! findWidgets<SimpleParameterPanel> (*lab).front()->isVisible());

        const auto tiles = waitForVariationTiles (*lab);
        expectEquals ((int) tiles.size(), 3);
        clickToPlay (*tiles.at (0));
        clickToPlay (*tiles.at (1));
        expect (lab->isPlaying() && device.pump (256).getMagnitude (1, 0, 256) > 0.001f);
        clickToPlay (*tiles.at (1));
        expect (! lab->isPlaying());

        beginTest ("leaving the page stops a variation");
        lab->setVisible (true);
        clickToPlay (*tiles.at (0));
        lab->setVisible (false);
        expect (! lab->isPlaying());

        beginTest ("so does the next request, whose failure takes the placeholders away and is told");
        clickToPlay (*tiles.at (1));
        file.replaceWithText ("no audio");
        lab->generate();
        expect (! lab->isPlaying());
        expect (pumpMessagesUntil ([&] { return lab->lastMessage == "Failed to open input reader"; }));
        expectEquals (findWidgets<VariationExpansionGrid> (*lab).front()->preferredHeight (0), 0);

        beginTest ("a host keeps the engine, and an answer for a page that is gone is dropped");
        state.snapshotAllBindings();
        lab->generate();
        lab = std::make_unique<QuietLab>();
        expect (pumpMessagesUntil ([&] { return lab->engineBox().getText() == "direct_morph"; }));

        lab.reset();
        registry.shutdownAll();
    }
};

static EngineLabTests engineLabTests;
