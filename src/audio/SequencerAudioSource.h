#pragma once

#include "core/Juce.h"
#include "audio/RealtimeLog.h"
#include "model/PatternRow.h"

namespace kv5
{

/** Loops a step pattern: rows of samples, hit in time with swing and rolls.

    The functions that change something belong to the message thread. Each of them works out what the audio
    callback needs and publishes it whole, so the callback neither computes a schedule nor waits for anybody.
    After a change it goes on from the same place of the same beat, with the first hit that is still to come.
    Indices of rows and steps that don't exist are ignored.
*/
class SequencerAudioSource : public juce::AudioSource
{
public:
    struct Config
    {
        int stepsPerBar = 16;
        int beatsPerBar = 4;
        int numBars = 1;
        double swing = 0.0; ///< In percent: how much every second step is late, at 75 by three eighths of a step.
    };

    struct SampleBuffer
    {
        std::shared_ptr<const juce::AudioBuffer<float>> buffer; ///< Null for a row without a sample.
        double sampleRate = 44100.0;
    };

    struct RowData : PatternRow
    {
        SampleBuffer sample;
        bool muted = false;
        bool soloed = false;
        float volume = 1.0f; ///< Linear gain.
        float pan = 0.5f;    ///< 0 is left, 1 is right.
    };

    SequencerAudioSource();
    ~SequencerAudioSource() override;

    void prepareToPlay (int samplesPerBlockExpected, double sampleRate) override;
    void releaseResources() override;
    void getNextAudioBlock (const juce::AudioSourceChannelInfo& info) override;

    /** The position in the loop stays, so an edit can be heard at once. */
    void setPattern (const std::vector<RowData>& newRows, const Config& newConfig);

    /** Between 20 and 400 BPM. */
    void setTempo (double bpm);

    /** Between 0 and 75 percent. */
    void setSwing (double percent);

    void setCell (int row, int step, bool on);
    void setRowSample (int row, const SampleBuffer& sample);
    void setRowMuted (int row, bool muted);
    void setRowSoloed (int row, bool soloed);
    void setRowVolume (int row, float gain);
    void setRowPan (int row, float pan);

    /** Plays from the start of the loop. */
    void start();
    void stop();

    /** Where the step starts, in samples from the start of the loop. */
    int calculateStepSamplePosition (int step) const;

    int getCurrentStep() const noexcept { return currentStep; }

    /** How much of the current step is over, from 0 to 1. */
    float getStepProgress() const noexcept { return playing ? stepProgress.load() : 0.0f; }
    bool isPlaying() const noexcept { return playing; }

private:
    /** A hit of the loop. */
    struct ScheduledTrigger
    {
        int samplePosition;
        double beat; ///< The same place, not rounded and whatever the tempo.
        int row;
        float velocity; ///< Scales the row's volume.
    };

    struct Schedule
    {
        double deviceRate = 44100.0;
        int numSteps = 0;
        int numBeats = 0;
        int loopLength = 0; ///< In samples, 0 when there is nothing to play.
        std::vector<ScheduledTrigger> triggers;

        int stepLength() const noexcept { return numSteps > 0 ? loopLength / numSteps : 0; }

        /** As the steps measure it: the samples that whole steps leave over lie behind the last beat. */
        double beatLength() const noexcept { return numBeats > 0 ? (double) stepLength() * numSteps / numBeats : 0.0; }
    };

    struct PlayableRow
    {
        SampleBuffer sample;
        bool audible;
        float volume;
        float pan;
    };

    /** All that the callback reads. Never changed once it is published. */
    struct Playback
    {
        Schedule schedule;
        std::vector<PlayableRow> rows;
    };

    struct Voice
    {
        /** Keeps the Playback that it came with alive, so that the audio thread never frees a sample. */
        std::shared_ptr<const juce::AudioBuffer<float>> buffer;
        int numFrames = 0;     ///< That sound of the sample.
        double position = 0.0; ///< In frames of the sample.
        double rate = 1.0;     ///< Frames of the sample for each frame of output.
        float gain = 1.0f;
        float pan = 0.5f;
        float level = 1.0f;     ///< Below 1 while it makes room for another voice.
        float levelFall = 0.0f; ///< For each frame of output.

        bool isActive() const noexcept { return buffer != nullptr; }
        void render (const juce::AudioSourceChannelInfo& info, int fadeFrames) noexcept;
    };

    /** False when there is no such row. */
    template <typename Change>
    bool changeRow (int row, Change&& change);

    // The caller of these holds the edit lock.
    int getSamplePosition (int step, const PatternHit& hit) const;
    void rebuildSchedule();
    void publish();

    // These run in the audio callback.
    void adoptChanges() noexcept;
    void carryPositionOver (const Schedule& from, const Schedule& to) noexcept;
    void rewind() noexcept;
    void stopVoices() noexcept;
    int fireDueTriggers() noexcept;
    void triggerVoice (int row, float velocity) noexcept;
    Voice& takeVoice() noexcept;
    void renderVoices (const juce::AudioSourceChannelInfo& info) noexcept;
    void reportStep (int samplePosition) noexcept;

    mutable std::mutex editLock; // never taken by the callback
    std::vector<RowData> rows;
    Config config;
    double tempo = 120.0;
    Schedule schedule;
    std::vector<std::shared_ptr<const Playback>> playbacksInUse; // freed here when the callback is done with them

    juce::SpinLock handoverLock; // held only for a moment, and only tried by the callback
    std::shared_ptr<const Playback> published;
    bool rewindRequested = false;

    std::atomic<bool> playing { false }, voicesMustStop { false };
    std::atomic<int> currentStep { 0 };
    std::atomic<float> stepProgress { 0.0f };

    // The callback's own.
    std::shared_ptr<const Playback> playback;
    bool isRunning = false; // from a rewind until it sees that playing has ended
    int loopPosition = 0;   // of the next sample to be played
    size_t nextTrigger = 0;
    std::array<Voice, 32> voices;
    Voice displacedVoice; // fades out after its place was taken
    RealtimeLog realtimeLog;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (SequencerAudioSource)
};

} // namespace kv5
