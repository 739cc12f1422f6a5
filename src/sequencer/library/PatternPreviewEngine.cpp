#include "sequencer/library/PatternPreviewEngine.h"

#include "audio/AudioDeviceService.h"
#include "audio/PluginPreviewService.h"
#include "core/AppAccess.h"
#include "core/TaggedLog.h"
#include "sequencer/library/GMSampleGenerator.h"

namespace kv5
{

namespace
{
constexpr TaggedLog logLine { "[PatternPreviewEngine] " };
constexpr float voiceLevel = 0.5f;
constexpr int maxPluginChannels = 8;
constexpr double longestBlockMs = 100.0; // a device that stalls doesn't hold a hit back for longer

/** A larger file may be a whole song. A worker decodes it, and the built-in sound stands in until it has. */
constexpr juce::int64 maxBytesDecodedAtOnce = 256 * 1024;

/** Who gets the last free voices: the first by value. */
constexpr DrumCategory voiceOrder[] = { DrumCategory::Kick, DrumCategory::Snare, DrumCategory::HiHat, DrumCategory::Tom, DrumCategory::Cymbal, DrumCategory::Perc };

/** In the row of the category or in one of its sub-categories. */
bool isHit (const PatternSet& set, DrumCategory category, int step)
{
    const auto isOn = [step] (const RhythmicPattern& row) { return juce::isPositiveAndBelow (step, row.steps.size()) && row.steps[(size_t) step] != 0; };
    const auto base = set.basePatterns.find (category);

    return (base != set.basePatterns.end() && isOn (base->second))
        || std::any_of (set.subcategoryPatterns.begin(), set.subcategoryPatterns.end(),
                        [&] (const auto& named) { return named.second.baseCategory == category && isOn (named.second.pattern); });
}
} // namespace

PatternPreviewEngine::PatternPreviewEngine() : oneShots_ (GMSampleGenerator::getInstance())
{
    logLine ("Constructor");
}

PatternPreviewEngine::~PatternPreviewEngine()
{
    logLine ("Destructor");
    stop();
}

void PatternPreviewEngine::setPattern (const PatternSet* set)
{
    if (set == nullptr && isPlaying_)
        stop();

    currentPattern_ = set;
    currentStep_ = 0;
}

void PatternPreviewEngine::setMasterVolume (float dB)
{
    dB = juce::jlimit (-24.0f, 6.0f, dB);
    masterGain_ = juce::Decibels::decibelsToGain (dB);
    logLine ("Master volume: " + juce::String (dB, 1) + " dB (gain: " + juce::String (masterGain_.load(), 3) + ")");
}

void PatternPreviewEngine::start()
{
    const auto* set = currentPattern_.load();

    if (set == nullptr)
    {
        logLine ("Cannot start - no pattern set");
        return;
    }

    if (isPlaying_)
        stop();

    logLine ("Starting playback at " + juce::String (bpm_) + " BPM");
    preloadUserSamples();
    connectToAudioDevice();

    currentStep_ = 0;
    silenceVoices();
    isPlaying_ = true;

    const auto stepMs = 240000.0 / (bpm_ * set->getStepsPerBar());
    logLine ("Step duration: " + juce::String (stepMs) + " ms (pattern has " + juce::String (set->getStepCount())
             + " steps = " + juce::String (set->getStepCount() / set->getStepsPerBar()) + " bars)");
    startTimer ((int) stepMs);
}

void PatternPreviewEngine::stop()
{
    logLine ("Stopping playback");

    // Waits for a running tick, which takes the voices' lock: so never with that lock held.
    stopTimer();

    isPlaying_ = false;
    sampleLoader_.cancel();
    silenceVoices();
    disconnectFromAudioDevice();
}

void PatternPreviewEngine::silenceVoices()
{
    const std::lock_guard lock (voiceMutex_);
    voices_.fill ({});
}

//==============================================================================
void PatternPreviewEngine::preloadUserSamples()
{
    logLine ("=== Preloading user samples ===");

    {
        Sounds former;
        const std::lock_guard lock (voiceMutex_);
        former.swap (userSamples_);
    }

    if (! sampleSourceCallback_)
    {
        logLine ("  No sample source callback set - using GM samples only");
        return;
    }

    for (const auto category : patternSetCategories)
    {
        const auto file = sampleSourceCallback_ (category);
        const auto exists = file.existsAsFile();
        logLine ("  Category " + juce::String ((int) category) + ": " + (exists ? file.getFileName() : "No user sample -> using GM"));

        if (exists)
            loadUserSampleFromFile (category, file);
    }

    logLine ("=== Preload complete: " + juce::String (userSamples_.size()) + " user samples ===");
}

void PatternPreviewEngine::loadUserSampleFromFile (DrumCategory category, const juce::File& file)
{
    if (file.getSize() <= maxBytesDecodedAtOnce)
    {
        takeUserSample (category, file, readPreviewSound (file));
        return;
    }

    sampleLoader_.add ([this, category, file] (const Worker::Job& job)
                       {
                           job.post ([this, category, file, sound = readPreviewSound (file, job.stopCheck())]() mutable
                                     { takeUserSample (category, file, std::move (sound)); });
                       });
}

void PatternPreviewEngine::takeUserSample (DrumCategory category, const juce::File& file, std::optional<LoadedAudio> sound)
{
    if (! sound || sound->buffer.getNumSamples() == 0)
    {
        logLine ("Failed to create reader for: " + file.getFileName());
        logLine ("    -> Failed to load, using GM");
        return;
    }

    logLine ("    -> Loaded user sample");

    // The entry is made first, so that the lock is held no longer than it takes to link it in.
    Sounds loaded;
    loaded.emplace (category, std::move (*sound));

    const std::lock_guard lock (voiceMutex_);
    userSamples_.merge (loaded);
}

//==============================================================================
void PatternPreviewEngine::connectToAudioDevice()
{
    logLine ("Connecting to audio device...");

    if (auto* audio = AppAccess::service<AudioDeviceService> ("audio"))
    {
        audio->addAudioCallback (this);
        route_ = Route::Device;
        logLine ("Connected via AudioDeviceService (standalone)");
    }
    else if (PluginPreviewService* host = ServiceLocator::pluginPreviewService_)
    {
        const auto hostRate = host->sampleRate.load();
        sampleRate_ = hostRate > 0.0 ? hostRate : GMSampleGenerator::sampleRate;
        host->mixer.addInputSource (this, false);
        route_ = Route::PluginPreview;
        logLine ("Connected via PluginPreviewService (VST3) at " + juce::String (sampleRate_.load()) + " Hz");
    }
    else
    {
        logLine ("WARNING: no audio route found (neither AudioDeviceService nor PluginPreviewService available)");
    }
}

void PatternPreviewEngine::disconnectFromAudioDevice()
{
    const auto route = std::exchange (route_, Route::None);

    if (route == Route::None)
        return;

    logLine ("Disconnecting from audio device...");

    if (route == Route::PluginPreview)
    {
        if (PluginPreviewService* host = ServiceLocator::pluginPreviewService_)
            host->mixer.removeInputSource (this);
    }
    else if (auto* audio = AppAccess::service<AudioDeviceService> ("audio"))
    {
        audio->removeAudioCallback (this);
    }
}

void PatternPreviewEngine::audioDeviceAboutToStart (juce::AudioIODevice* device)
{
    if (device == nullptr)
        return;

    prepareToPlay (device->getCurrentBufferSizeSamples(), device->getCurrentSampleRate());
    logLine ("Audio device starting at " + juce::String (sampleRate_.load()) + " Hz");
}

void PatternPreviewEngine::audioDeviceStopped()
{
    logLine ("Audio device stopped");
}

void PatternPreviewEngine::prepareToPlay (int, double sampleRate)
{
    if (sampleRate > 0.0)
        sampleRate_ = sampleRate;
}

//==============================================================================
void PatternPreviewEngine::hiResTimerCallback()
{
    const auto* set = currentPattern_.load();

    if (! isPlaying_ || set == nullptr)
        return;

    const auto step = currentStep_.load();
    triggerStep (step);
    currentStep_ = step + 1 < set->getStepCount() ? step + 1 : 0;
}

/** How far into the running block a hit falls. It sounds as far into the next one, so that all hits are equally late. */
int PatternPreviewEngine::getFramesSinceBlockStart() const
{
    const auto elapsedMs = juce::Time::getMillisecondCounterHiRes() - blockStartMs_;
    return route_ == Route::Device ? (int) (juce::jlimit (0.0, longestBlockMs, elapsedMs) * sampleRate_ / 1000.0) : 0;
}

void PatternPreviewEngine::triggerStep (int step)
{
    const auto* set = currentPattern_.load();

    if (set == nullptr)
        return;

    const std::lock_guard lock (voiceMutex_);
    const auto startDelay = getFramesSinceBlockStart();

    for (const auto category : voiceOrder)
    {
        if (! isHit (*set, category, step))
            continue;

        const auto free = std::find_if (voices_.begin(), voices_.end(), [] (const Voice& voice) { return ! voice.active; });

        if (free != voices_.end())
            *free = { category, 0.0, true, userSamples_.count (category) != 0, startDelay };
    }
}

void PatternPreviewEngine::audioDeviceIOCallbackWithContext (const float* const*, int, float* const* outputs, int numOutputs, int numSamples,
                                                             const juce::AudioIODeviceCallbackContext&)
{
    for (int channel = 0; channel < numOutputs; ++channel)
        if (outputs[channel] != nullptr)
            juce::FloatVectorOperations::clear (outputs[channel], numSamples);

    if (! isPlaying_)
        return;

    if (const std::unique_lock lock (voiceMutex_, std::try_to_lock); lock.owns_lock())
    {
        blockStartMs_ = juce::Time::getMillisecondCounterHiRes();

        for (auto& voice : voices_)
            if (voice.active)
                mixVoice (voice, outputs, numOutputs, numSamples);
    }
}

void PatternPreviewEngine::getNextAudioBlock (const juce::AudioSourceChannelInfo& block)
{
    block.clearActiveBufferRegion();

    std::array<float*, maxPluginChannels> outputs {};
    const auto numOutputs = std::min (block.buffer->getNumChannels(), maxPluginChannels);

    for (int channel = 0; channel < numOutputs; ++channel)
        outputs[(size_t) channel] = block.buffer->getWritePointer (channel, block.startSample);

    audioDeviceIOCallbackWithContext (nullptr, 0, outputs.data(), numOutputs, block.numSamples, {});
}

void PatternPreviewEngine::mixVoice (Voice& voice, float* const* outputs, int numOutputs, int numSamples) noexcept
{
    const auto own = voice.useUserSample ? userSamples_.find (voice.category) : userSamples_.end();
    const auto isOwn = own != userSamples_.end();
    const auto& [sound, soundRate] = isOwn ? own->second : oneShots_.getSound (voice.category);
    const auto level = (isOwn ? 1.0f : GMSampleGenerator::getPreviewGain (voice.category)) * masterGain_ * voiceLevel;
    const auto advance = soundRate / sampleRate_;
    const auto* samples = sound.getReadPointer (0);

    const auto firstSample = std::min (voice.startDelay, numSamples);
    voice.startDelay -= firstSample;

    for (int i = firstSample; i < numSamples; ++i, voice.position += advance)
    {
        if (voice.position >= sound.getNumSamples() - 1)
        {
            voice.active = false;
            return;
        }

        const auto index = (int) voice.position;
        const auto value = level * juce::jmap ((float) (voice.position - index), samples[index], samples[index + 1]);

        for (int channel = 0; channel < numOutputs; ++channel)
            if (outputs[channel] != nullptr)
                outputs[channel][i] += value;
    }
}

} // namespace kv5
