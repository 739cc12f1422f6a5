#include "audio/SequencerAudioSource.h"

#include "audio/MicroFade.h"
#include "core/TaggedLog.h"

namespace kv5
{

static constexpr TaggedLog logLine { "[SequencerAudioSource] " };

SequencerAudioSource::SequencerAudioSource()
{
    logLine ("=== CREATED ===");
}

SequencerAudioSource::~SequencerAudioSource()
{
    logLine ("=== DESTROYED ===");
}

//==============================================================================
void SequencerAudioSource::setPattern (const std::vector<RowData>& newRows, const Config& newConfig)
{
    logLine ("setPattern: " + juce::String (newRows.size()) + " rows, " + juce::String (newConfig.stepsPerBar * newConfig.numBars) + " steps");

    const std::lock_guard<std::mutex> lock (editLock);
    rows = newRows;
    config = newConfig;
    rebuildSchedule();
}

void SequencerAudioSource::setTempo (double bpm)
{
    {
        const std::lock_guard<std::mutex> lock (editLock);
        tempo = juce::jlimit (20.0, 400.0, bpm);
        rebuildSchedule();
    }

    logLine ("setTempo: " + juce::String (bpm) + " BPM");
}

void SequencerAudioSource::setSwing (double percent)
{
    const std::lock_guard<std::mutex> lock (editLock);
    config.swing = percent;
    rebuildSchedule();
}

void SequencerAudioSource::setCell (int row, int step, bool on)
{
    const std::lock_guard<std::mutex> lock (editLock);

    if (! juce::isPositiveAndBelow (row, rows.size()) || ! rows[(size_t) row].hasStep (step))
        return;

    rows[(size_t) row].steps[(size_t) step] = on ? 1 : 0;
    rebuildSchedule();
}

template <typename Change>
bool SequencerAudioSource::changeRow (int row, Change&& change)
{
    const std::lock_guard<std::mutex> lock (editLock);

    if (! juce::isPositiveAndBelow (row, rows.size()))
        return false;

    change (rows[(size_t) row]);
    publish();
    return true;
}

void SequencerAudioSource::setRowSample (int row, const SampleBuffer& sample)
{
    if (changeRow (row, [&] (RowData& data) { data.sample = sample; }))
        logLine ("setRowSample: row " + juce::String (row) + " updated");
}

void SequencerAudioSource::setRowMuted (int row, bool muted)
{
    changeRow (row, [=] (RowData& data) { data.muted = muted; });
}

void SequencerAudioSource::setRowSoloed (int row, bool soloed)
{
    changeRow (row, [=] (RowData& data) { data.soloed = soloed; });
}

void SequencerAudioSource::setRowVolume (int row, float gain)
{
    if (changeRow (row, [=] (RowData& data) { data.volume = gain; }))
        logLine ("setRowVolume: row " + juce::String (row) + " = " + juce::String (gain, 2));
}

void SequencerAudioSource::setRowPan (int row, float pan)
{
    changeRow (row, [=] (RowData& data) { data.pan = juce::jlimit (0.0f, 1.0f, pan); });
}

//==============================================================================
void SequencerAudioSource::start()
{
    logLine ("START");

    {
        const std::lock_guard<std::mutex> lock (editLock);
        rebuildSchedule();
    }

    currentStep = 0;
    stepProgress = 0.0f;
    playing = true;

    const juce::SpinLock::ScopedLockType lock (handoverLock);
    rewindRequested = true;
}

void SequencerAudioSource::stop()
{
    logLine ("STOP");
    playing = false;
}

void SequencerAudioSource::prepareToPlay (int samplesPerBlockExpected, double sampleRate)
{
    logLine ("prepareToPlay: " + juce::String (sampleRate) + " Hz, block=" + juce::String (samplesPerBlockExpected));

    const std::lock_guard<std::mutex> lock (editLock);
    schedule.deviceRate = sampleRate;
    rebuildSchedule();
}

void SequencerAudioSource::releaseResources()
{
    logLine ("releaseResources");
    voicesMustStop = true;
}

//==============================================================================
int SequencerAudioSource::calculateStepSamplePosition (int step) const
{
    const std::lock_guard<std::mutex> lock (editLock);
    return getSamplePosition (step, { getSwingDelay (step, config.swing) });
}

int SequencerAudioSource::getSamplePosition (int step, const PatternHit& hit) const
{
    const auto stepLength = schedule.stepLength();

    // Each part in whole samples, so that the swing changes no gap inside a roll.
    return step * stepLength + (int) (hit.delay * stepLength) + (int) ((float) stepLength * hit.position);
}

void SequencerAudioSource::rebuildSchedule()
{
    schedule.triggers.clear();
    schedule.numSteps = std::max (0, config.stepsPerBar * config.numBars);
    schedule.numBeats = config.beatsPerBar * config.numBars;

    const auto loopSeconds = schedule.numSteps * 60.0 * config.beatsPerBar / (tempo * config.stepsPerBar);
    const auto loopLength = loopSeconds * schedule.deviceRate;
    const auto isPlayable = loopLength >= 1.0 && loopLength <= std::numeric_limits<int>::max();
    schedule.loopLength = isPlayable ? (int) loopLength : 0;

    if (isPlayable)
    {
        logLine ("rebuildSchedule: " + juce::String (schedule.numSteps) + " steps, " + juce::String (schedule.loopLength) + " samples ("
                 + juce::String (loopSeconds, 3) + "s)");

        for (int step = 0; step < schedule.numSteps; ++step)
            for (int row = 0; row < (int) rows.size(); ++row)
                for (const auto& hit : rows[(size_t) row].getHits (step, config.swing))
                {
                    const auto beat = (step + hit.delay + hit.position) * config.beatsPerBar / config.stepsPerBar;
                    schedule.triggers.push_back ({ getSamplePosition (step, hit), beat, row, hit.gain });
                }

        std::stable_sort (schedule.triggers.begin(), schedule.triggers.end(),
                          [] (const auto& a, const auto& b) { return a.beat < b.beat; });

        logLine ("Schedule: " + juce::String (schedule.triggers.size()) + " triggers");
    }

    publish();
}

void SequencerAudioSource::publish()
{
    const auto anySoloed = std::any_of (rows.begin(), rows.end(), [] (const RowData& row) { return row.soloed; });
    auto next = std::make_shared<Playback>();
    next->schedule = schedule;

    for (const auto& row : rows)
    {
        const auto* buffer = row.sample.buffer.get();
        const auto hasAudio = buffer != nullptr && buffer->getNumChannels() > 0 && buffer->getNumSamples() > 0;
        next->rows.push_back ({ row.sample, hasAudio && ! row.muted && (row.soloed || ! anySoloed), row.volume, row.pan });
    }

    playbacksInUse.push_back (next);

    {
        const juce::SpinLock::ScopedLockType lock (handoverLock);
        published = std::move (next);
    }

    // Those that only this list still holds are freed here instead of on the audio thread.
    playbacksInUse.erase (std::remove_if (playbacksInUse.begin(), playbacksInUse.end(),
                                          [] (const auto& candidate) { return candidate.use_count() == 1; }),
                          playbacksInUse.end());
}

//==============================================================================
void SequencerAudioSource::adoptChanges() noexcept
{
    const juce::SpinLock::ScopedTryLockType lock (handoverLock);

    if (! lock.isLocked())
        return; // the old pattern plays on for a block

    if (published != nullptr)
    {
        if (playback != nullptr)
            carryPositionOver (playback->schedule, published->schedule);

        playback = std::move (published);
    }

    if (std::exchange (rewindRequested, false))
        rewind();
}

void SequencerAudioSource::carryPositionOver (const Schedule& from, const Schedule& to) noexcept
{
    if (from.beatLength() <= 0.0 || to.beatLength() <= 0.0)
    {
        loopPosition = 0;
        nextTrigger = 0;
        return;
    }

    const auto beat = loopPosition / from.beatLength();

    // Hits are rounded to samples, so the position alone could repeat the last one or pass over the next.
    constexpr double tolerance = 1.0e-9;
    auto dueFrom = std::min (beat, (double) from.numBeats) - tolerance;

    if (nextTrigger < from.triggers.size())
        dueFrom = std::min (dueFrom, from.triggers[nextTrigger].beat - tolerance);

    if (nextTrigger > 0)
        dueFrom = std::max (dueFrom, from.triggers[nextTrigger - 1].beat + tolerance);

    const auto wholeLoops = to.numBeats < from.numBeats ? std::floor ((dueFrom + tolerance) / to.numBeats) * to.numBeats : 0.0;
    const auto firstDue = std::partition_point (to.triggers.begin(), to.triggers.end(),
                                                [&] (const auto& trigger) { return trigger.beat < dueFrom - wholeLoops; });

    nextTrigger = (size_t) (firstDue - to.triggers.begin());
    loopPosition = (int) juce::jlimit (0.0, (double) to.loopLength, std::round ((beat - wholeLoops) * to.beatLength()));
}

void SequencerAudioSource::getNextAudioBlock (const juce::AudioSourceChannelInfo& info)
{
    info.clearActiveBufferRegion();
    adoptChanges();

    if (voicesMustStop.exchange (false) || ! isRunning)
        stopVoices();

    if (isRunning && ! playing)
    {
        renderVoices (info); // only what sounds already
        fadeToSilence (info, microFadeFrames (playback->schedule.deviceRate));
        isRunning = false;
    }

    if (! isRunning || playback->schedule.loopLength <= 0)
        return;

    // From hit to hit, so that each voice starts at its own sample.
    for (int done = 0; done < info.numSamples;)
    {
        const auto numSamples = std::min (fireDueTriggers(), info.numSamples - done);
        renderVoices ({ info.buffer, info.startSample + done, numSamples });
        done += numSamples;
        loopPosition += numSamples;
        reportStep (loopPosition - 1);
    }
}

void SequencerAudioSource::rewind() noexcept
{
    stopVoices();
    loopPosition = 0;
    nextTrigger = 0;
    isRunning = true;
}

void SequencerAudioSource::stopVoices() noexcept
{
    for (auto& voice : voices)
        voice.buffer.reset();

    displacedVoice.buffer.reset();
}

/** Returns the samples until the next hit or the end of the loop, at least one. */
int SequencerAudioSource::fireDueTriggers() noexcept
{
    const auto& triggers = playback->schedule.triggers;
    const auto loopLength = playback->schedule.loopLength;

    if (loopPosition >= loopLength)
    {
        loopPosition = 0;
        nextTrigger = 0;
    }

    for (; nextTrigger < triggers.size() && triggers[nextTrigger].samplePosition <= loopPosition; ++nextTrigger)
        triggerVoice (triggers[nextTrigger].row, triggers[nextTrigger].velocity);

    return (nextTrigger < triggers.size() ? std::min (triggers[nextTrigger].samplePosition, loopLength) : loopLength) - loopPosition;
}

void SequencerAudioSource::renderVoices (const juce::AudioSourceChannelInfo& info) noexcept
{
    const auto fadeFrames = microFadeFrames (playback->schedule.deviceRate);

    for (auto& voice : voices)
        if (voice.isActive())
            voice.render (info, fadeFrames);

    if (displacedVoice.isActive())
        displacedVoice.render (info, fadeFrames);
}

void SequencerAudioSource::reportStep (int samplePosition) noexcept
{
    if (const auto stepLength = playback->schedule.stepLength(); stepLength > 0)
    {
        currentStep = samplePosition / stepLength % playback->schedule.numSteps;
        stepProgress = (float) (samplePosition % stepLength) / (float) stepLength;
    }
}

void SequencerAudioSource::triggerVoice (int rowIndex, float velocity) noexcept
{
    const auto& row = playback->rows[(size_t) rowIndex];

    if (! row.audible)
        return;

    const auto deviceRate = playback->schedule.deviceRate;
    const auto sampleRate = row.sample.sampleRate > 0.0 ? row.sample.sampleRate : deviceRate;
    const auto ratio = sampleRate / deviceRate;

    if (std::abs (ratio - 1.0) > 0.001)
        realtimeLog.post ([] (const RealtimeLog::Numbers& n)
                          {
                              return "[SequencerAudioSource] Row " + juce::String ((int) n[0]) + " resample: " + juce::String (n[1]) + "Hz -> "
                                   + juce::String (n[2]) + "Hz (ratio=" + juce::String (n[3], 4) + ") vol=" + juce::String (n[4], 2);
                          },
                          { (double) rowIndex, sampleRate, deviceRate, ratio, (double) row.volume });

    // A round later the same hit comes again: a loop longer than the pattern would pile up on itself.
    const auto numFrames = (int) std::min ((double) row.sample.buffer->getNumSamples(), playback->schedule.loopLength * ratio);

    takeVoice() = { { playback, row.sample.buffer.get() }, numFrames, 0.0, ratio, row.volume * velocity, row.pan };
}

SequencerAudioSource::Voice& SequencerAudioSource::takeVoice() noexcept
{
    const auto idle = std::find_if (voices.begin(), voices.end(), [] (const Voice& voice) { return ! voice.isActive(); });

    if (idle != voices.end())
        return *idle;

    // One fade at a time is enough: while it lasts, the first voice has itself only just begun.
    if (const auto fadeFrames = microFadeFrames (playback->schedule.deviceRate); fadeFrames > 0 && ! displacedVoice.isActive())
    {
        displacedVoice = std::move (voices.front());
        displacedVoice.levelFall = 1.0f / (float) fadeFrames;
    }

    return voices.front();
}

//==============================================================================
void SequencerAudioSource::Voice::render (const juce::AudioSourceChannelInfo& info, int fadeFrames) noexcept
{
    const auto lastSource = buffer->getNumChannels() - 1;
    const auto numOutputs = info.buffer->getNumChannels();
    auto* const* const outputs = info.buffer->getArrayOfWritePointers();

    const auto leftGain = numOutputs > 1 ? gain * std::cos (pan * juce::MathConstants<float>::halfPi) : gain;
    const auto rightGain = gain * std::sin (pan * juce::MathConstants<float>::halfPi);
    const auto edgeFrames = (int) (fadeFrames * rate); // as long on any device

    for (int i = info.startSample; i < info.startSample + info.numSamples; ++i, position += rate, level -= levelFall)
    {
        if (position >= numFrames - 1 || level <= 0.0f)
        {
            buffer.reset();
            return;
        }

        const auto frame = (int) position;
        const auto fraction = (float) (position - frame);
        const auto fade = level * microFadeGain (position, numFrames, edgeFrames);

        for (int channel = 0; channel < numOutputs; ++channel)
        {
            const auto* source = buffer->getReadPointer (std::min (channel, lastSource), frame);
            outputs[channel][i] += (source[0] + fraction * (source[1] - source[0])) * fade * (channel == 0 ? leftGain : rightGain);
        }
    }
}

} // namespace kv5
