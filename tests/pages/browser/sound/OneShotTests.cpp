#include "pages/browser/sound/OneShot.h"
#include "audio/MicroFade.h"
#include "support/MessageLoop.h"
#include "support/RealtimeGuard.h"
#include "support/TemporaryFolder.h"

namespace kv5
{

struct OneShotTests : juce::UnitTest
{
    OneShotTests() : UnitTest ("OneShot", "pages") {}

    void initialise() override { microFadeEnabledFlag() = false; }
    void shutdown() override { microFadeEnabledFlag() = true; }

    /** 1, 2, 3 and so on. */
    static SamplePreviewCache::SharedBuffer counting (int numFrames)
    {
        auto audio = std::make_shared<juce::AudioBuffer<float>> (1, numFrames);
        std::iota (audio->getWritePointer (0), audio->getWritePointer (0) + numFrames, 1.0f);
        return audio;
    }

    std::vector<float> play (OneShot& voice, int numFrames, int channel = 0)
    {
        juce::AudioBuffer<float> output (2, numFrames);
        const auto numViolations = [&]
        {
            const RealtimeGuard guard;
            voice.getNextAudioBlock (juce::AudioSourceChannelInfo (output));
            return guard.numViolations();
        }();

        expectEquals (numViolations, 0);
        return { output.getReadPointer (channel), output.getReadPointer (channel) + numFrames };
    }

    void runTest() override
    {
        beginTest ("rate, gain, pan, delay, range and loop");
        const auto three = counting (3);
        const struct
        {
            OneShot::Sound sound;
            bool looping;
            int channel;
            std::vector<float> expected;
        } cases[] = {
            { { three, 44100.0 }, false, 1, { 1, 2, 3, 0, 0, 0, 0 } },
            { { three, 22050.0 }, false, 0, { 1, 1.5f, 2, 2.5f, 3, 3, 0 } },
            { { three, 44100.0, 2.0f, 0.25f }, false, 0, { 2, 4, 6, 0 } },
            { { three, 44100.0, 2.0f, 0.25f }, false, 1, { 1, 2, 3, 0 } },
            { { three, 44100.0, 1.0f, 0.5f, 2 }, false, 0, { 0, 0, 1, 2, 3, 0 } },
            { { three, 44100.0, 1.0f, 0.5f, 0, { 1, 99 } }, true, 0, { 2, 3, 2, 3, 2 } },
            { { nullptr, 44100.0 }, false, 0, { 0, 0 } },
        };

        for (const auto& test : cases)
        {
            OneShot voice (test.sound);
            voice.looping = test.looping;
            voice.prepareToPlay (8, 44100.0);
            expect (play (voice, (int) test.expected.size(), test.channel) == test.expected, "case " + juce::String (&test - cases));
            expect (voice.finished != test.looping);
        }

        beginTest ("a stop takes five milliseconds, and silences a voice that hasn't begun");
        {
            OneShot voice ({ counting (1), 48000.0 }), waiting ({ three, 48000.0 });
            voice.looping = true;
            voice.prepareToPlay (512, 48000.0);
            play (voice, 10);
            voice.stopRequested = waiting.stopRequested = true;

            const auto ramp = play (voice, 512);
            expectWithinAbsoluteError (ramp[120], 0.5f, 0.001f);
            expect (ramp[0] == 1.0f && ramp[241] == 0.0f && voice.finished);
            expect (play (waiting, 2) == std::vector { 0.0f, 0.0f } && waiting.finished);
        }

        beginTest ("what ends in mid-wave fades out, and keeps its attack; a loop has no gap");
        {
            microFadeEnabledFlag() = true;
            OneShot voice ({ counting (1000), 44100.0 }), loop ({ counting (1000), 44100.0 });
            loop.looping = true;
            const auto played = play (voice, 1000), looped = play (loop, 1001);
            microFadeEnabledFlag() = false;
            expect (played[0] == 1.0f && played[911] == 912.0f && played[956] == 0.5f * 957.0f);
            expect (looped[999] == 1000.0f && looped[1000] == 1.0f);
        }

        const TemporaryFolder folder;
        juce::TimeSliceThread thread ("OneShotTests");
        thread.startThread();

        beginTest ("a streamed file loses no frame, around the ring and around the loop, however late the disk is");
        {
            const auto length = SampleStream::ringFrames + 1001;
            const auto file = folder.getChildFile ("long.wav");
            writeWav (file, *counting (length), 0, length, 44100.0, 32, 1);

            OneShot voice (std::make_unique<SampleStream> (file, thread));
            voice.looping = true;
            int numHeard = 0, numWrong = 0;

            expect (pumpMessagesUntil ([&]
                                       {
                                           for (const auto value : play (voice, 30000, 1))
                                               if (value != 0.0f)
                                                   numWrong += (int) value != numHeard++ % length + 1;

                                           voice.looping = numHeard < length;
                                           return voice.finished.load();
                                       }));
            expectEquals (numHeard, 2 * length);
            expectEquals (numWrong, 0);
        }

        beginTest ("the voice of an unreadable file ends");
        {
            OneShot voice (std::make_unique<SampleStream> (folder.getChildFile ("gone.wav"), thread));
            expect (pumpMessagesUntil ([&] { return play (voice, 1)[0] == 0.0f && voice.finished; }));
        }

        thread.stopThread (-1);
    }
};

static OneShotTests oneShotTests;

} // namespace kv5
