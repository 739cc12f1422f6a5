#pragma once

#include "audio/AudioFileIO.h"
#include "core/Worker.h"
#include "sequencer/PatternSet.h"

namespace kv5
{

class GMSampleGenerator;

/** Plays a pattern set in the library, on its own grid, with the user's samples where there are some.

    A clock on the timer's thread starts voices, which the audio thread mixes; it only tries their lock. The engine is
    attached to the output while it plays. A sub-category sounds as its category; velocities aren't heard. For the message
    thread but for the overridden functions and triggerStep().
*/
class PatternPreviewEngine : public juce::HighResolutionTimer,
                             public juce::AudioIODeviceCallback,
                             public juce::AudioSource
{
public:
    static constexpr double minBpm = 60.0, maxBpm = 200.0;

    PatternPreviewEngine();
    ~PatternPreviewEngine() override;

    /** Asked for each drum at every start. */
    std::function<juce::File (DrumCategory)> sampleSourceCallback_;

    /** The set isn't copied and must stay as it is while it plays. Null stops. */
    void setPattern (const PatternSet* set);

    /** Takes effect at the next start. */
    void setBpm (double bpm) noexcept { bpm_ = juce::jlimit (minBpm, maxBpm, bpm); }

    /** Between -24 and +6. */
    void setMasterVolume (float dB);

    /** From the first step, also when it is playing. */
    void start();
    void stop();
    bool isPlaying() const noexcept { return isPlaying_; }

    /** Hits that find no free voice are dropped. */
    void triggerStep (int step);

    void hiResTimerCallback() override;

    void audioDeviceIOCallbackWithContext (const float* const* inputs, int numInputs, float* const* outputs, int numOutputs, int numSamples,
                                           const juce::AudioIODeviceCallbackContext&) override;
    void audioDeviceAboutToStart (juce::AudioIODevice* device) override;
    void audioDeviceStopped() override;

    void prepareToPlay (int samplesPerBlock, double sampleRate) override;
    void releaseResources() override {}
    void getNextAudioBlock (const juce::AudioSourceChannelInfo& block) override;

private:
    using Sounds = std::map<DrumCategory, LoadedAudio>;

    struct Voice
    {
        DrumCategory category = DrumCategory::Kick;
        double position = 0.0; ///< In samples of the sound.
        bool active = false;
        bool useUserSample = false;
        int startDelay = 0; ///< In frames of the output.
    };

    enum class Route
    {
        None,
        Device,
        PluginPreview
    };

    void preloadUserSamples();
    void loadUserSampleFromFile (DrumCategory category, const juce::File& file);
    void takeUserSample (DrumCategory category, const juce::File& file, std::optional<LoadedAudio> sound);
    void silenceVoices();
    int getFramesSinceBlockStart() const;
    void connectToAudioDevice();
    void disconnectFromAudioDevice();
    void mixVoice (Voice& voice, float* const* outputs, int numOutputs, int numSamples) noexcept;

    std::atomic<const PatternSet*> currentPattern_ { nullptr };
    double bpm_ = 120.0;
    std::atomic<int> currentStep_ { 0 }; ///< The next to sound.
    std::atomic<bool> isPlaying_ { false };
    std::atomic<double> sampleRate_ { 44100.0 };
    std::atomic<float> masterGain_ { 1.0f };
    Route route_ = Route::None;
    const GMSampleGenerator& oneShots_;

    std::mutex voiceMutex_; ///< For the three below.
    std::array<Voice, 16> voices_;
    Sounds userSamples_; ///< None is empty.
    double blockStartMs_ = 0.0;

    Worker sampleLoader_ { "Pattern preview" };

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (PatternPreviewEngine)
};

} // namespace kv5
