#pragma once

#include "core/Juce.h"

namespace kv5
{

/** Plays audio from memory, once or in a loop, frame for frame at the device's rate.

    The owner changes buffer, sourceSampleRate and loaded while it holds the lock. The callback only tries that
    lock: a block that falls into such a change is silent.
*/
class BufferAudioSource : public juce::AudioSource
{
public:
    void prepareToPlay (int, double sampleRate) override { deviceSampleRate = sampleRate; }
    void releaseResources() override {}
    void getNextAudioBlock (const juce::AudioSourceChannelInfo& info) override;

    std::mutex lock;
    juce::AudioBuffer<float> buffer;
    double sourceSampleRate = 0.0; ///< For the owner; playback doesn't use it.
    double deviceSampleRate = 44100.0;
    std::atomic<int> position { 0 }; ///< The next frame to play.
    std::atomic<bool> playing { false }, looping { false }, loaded { false };
};

} // namespace kv5
