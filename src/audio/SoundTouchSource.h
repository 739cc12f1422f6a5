#pragma once

#include "core/Juce.h"

#include <SoundTouch.h>

namespace kv5
{

/** Changes the tempo and the pitch of another source, each without the other.

    Tempo and pitch may be set from any thread and take effect at the next block. The callback doesn't allocate,
    except when the pitch has changed: the library then designs its filter anew.

    At tempo 1 and pitch 0 the library is passed by, since even there it moves stretches of the sound by some
    milliseconds. It also orders its stages differently below, at and above a pitch of 0, and what is queued between
    them would click. So on the way from one of these routes to another the sound fades out, the queue is dropped,
    and the sound fades in at the place that it had reached.
*/
class SoundTouchSource : public juce::AudioSource
{
public:
    /** The source may be null, for silence. */
    SoundTouchSource (juce::AudioSource* sourceToStretch, bool deleteSourceWhenDeleted);

    /** The settings it plays with, for whoever renders what was heard. */
    static void setUpForDrums (soundtouch::SoundTouch& stretcher, int channels, double sampleRate);

    void prepareToPlay (int samplesPerBlockExpected, double sampleRate) override;
    void releaseResources() override;
    void getNextAudioBlock (const juce::AudioSourceChannelInfo& info) override;

    /** 1 is the source's own speed, 2 is twice as fast. Ignores what isn't above 0. */
    void setTempo (double ratio)
    {
        if (ratio > 0.0)
            tempo = (float) ratio;
    }

    /** A slider's rounding error counts as 0, as it does for the library. */
    void setPitchSemiTones (double semitones) { pitchSemiTones = std::abs (semitones) > 1.0e-4 ? (float) semitones : 0.0f; }

private:
    enum class Route
    {
        direct,
        pitchedDown,
        unpitched,
        pitchedUp
    };

    void applyTempoAndPitch();
    void dropQueue();
    void growQueues();
    void pullFromSource();
    void readSource (int numFrames);
    void feedLibrary();
    void fadeOut (int numFrames);
    void writeOutput (const juce::AudioSourceChannelInfo& info, int offset, int numFrames);

    static constexpr int numChannels = 2;
    static constexpr int pullFrames = 2048;
    static constexpr int historyFrames = 32 * pullFrames; // more than the library reads ahead

    const juce::OptionalScopedPointer<juce::AudioSource> source;
    std::atomic<float> tempo { 1.0f }, pitchSemiTones { 0.0f };

    soundtouch::SoundTouch soundTouch;
    std::array<float, numChannels * pullFrames> interleaved {};

    // A ring of what the source has given, and how far it is filled, read and heard, in frames of the source.
    juce::AudioBuffer<float> history { numChannels, historyFrames };
    juce::int64 numPulled = 0, numRead = 0;
    double numHeard = 0.0;

    Route route = Route::direct;
    float routeTempo = 1.0f;
    bool isRouteInUse = false;
    int fadeFrames = 220;
    int fadeOutFramesLeft = 0, fadeInFramesLeft = 0;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (SoundTouchSource)
};

} // namespace kv5
