#include "audio/BufferAudioSource.h"
#include "support/RealtimeGuard.h"

namespace kv5
{

struct BufferAudioSourceTests : juce::UnitTest
{
    BufferAudioSourceTests() : UnitTest ("BufferAudioSource", "audio") {}

    /** Eight frames of the right channel, as digits. */
    juce::String play (BufferAudioSource& source)
    {
        juce::AudioBuffer<float> output (2, 10);
        const auto numViolations = [&]
        {
            const RealtimeGuard guard;
            source.getNextAudioBlock ({ &output, 2, 8 });
            return guard.numViolations();
        }();

        expectEquals (numViolations, 0);
        juce::String digits;

        for (int i = 2; i < 10; ++i)
            digits << (int) output.getSample (1, i);

        return digits;
    }

    void runTest() override
    {
        BufferAudioSource source;
        source.buffer.setSize (1, 3);
        std::iota (source.buffer.getWritePointer (0), source.buffer.getWritePointer (0) + 3, 1.0f);
        source.playing = true;

        beginTest ("plays once it is loaded, and stops at the end");
        expectEquals (play (source), juce::String ("00000000"));
        source.loaded = true;
        expectEquals (play (source), juce::String ("12300000"));
        expect (! source.playing);

        beginTest ("loops without a gap, also when it is shorter than a block");
        source.looping = source.playing = true;
        expectEquals (play (source), juce::String ("12312312"));
        expectEquals (play (source), juce::String ("31231231"));

        beginTest ("doesn't wait for an owner that holds the lock");
        const std::lock_guard lock (source.lock);
        std::thread ([&] { expectEquals (play (source), juce::String ("00000000")); }).join();
        expectEquals (source.position.load(), 1);
    }
};

static BufferAudioSourceTests bufferAudioSourceTests;

} // namespace kv5
