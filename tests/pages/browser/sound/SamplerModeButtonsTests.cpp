#include "audio/MidiMappingService.h"
#include "pages/browser/sound/SamplerModeButtons.h"
#include "support/Widgets.h"

using namespace kv5;

struct SamplerModeButtonsTests : juce::UnitTest
{
    SamplerModeButtonsTests() : UnitTest ("SamplerModeButtons", "pages") {}

    void runTest() override
    {
        MidiMappingService midi;
        SamplerModeButtons buttons;
        buttons.setSampler (&midi);

        beginTest ("each button flips a mode of the sampler and says which holds");
        for (const auto& [mode, on, off] : { std::tuple (&midi.mono, "MONO", "POLY"),
                                             std::tuple (&midi.sampleGate, "S:GAT", "S:1SH"),
                                             std::tuple (&midi.loopGate, "L:GAT", "L:1SH") })
        {
            auto& button = findButton (buttons, off);
            button.onClick();
            expect (*mode && button.getButtonText() == on);
            button.onClick();
            expect (! *mode && button.getButtonText() == off);
        }

        beginTest ("back at L:1SH the held loops end, and one-shots go on");
        const auto steady = [] (float level)
        {
            const auto audio = std::make_shared<juce::AudioBuffer<float>> (1, 2000);
            std::fill_n (audio->getWritePointer (0), audio->getNumSamples(), level);
            return audio;
        };

        const auto listen = [&midi]
        {
            juce::AudioBuffer<float> output (1, 500);
            output.clear();
            midi.getNextAudioBlock (juce::AudioSourceChannelInfo (output));
            return output.getSample (0, 499);
        };

        findButton (buttons, "L:1SH").onClick();
        midi.restoreSlot (60, juce::File ("/loop.wav"), steady (0.5f), 44100.0, false);
        midi.handleNoteOn (1, 60, 1.0f);
        midi.playBufferDirect (steady (0.25f), 44100.0, 1.0f, false);
        expectEquals (listen(), 0.75f);
        findButton (buttons, "L:GAT").onClick();
        expectEquals (listen(), 0.25f);
    }
};

static SamplerModeButtonsTests samplerModeButtonsTests;
