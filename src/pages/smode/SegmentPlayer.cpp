#include "pages/smode/SegmentPlayer.h"

#include "audio/MicroFade.h"
#include "audio/MidiMappingService.h"
#include "core/AppAccess.h"
#include "core/TaggedLog.h"
#include "core/Text.h"
#include "pages/smode/SegmentAudio.h"

namespace kv5::smode
{
namespace
{
    constexpr TaggedLog logLine { "[SModePage] " };
    constexpr int midiChannel = 1;
} // namespace

MidiMappingService* findSampler()
{
    return AppAccess::service<MidiMappingService> ("midi_mapping");
}

void SegmentPlayer::clickPlay (const SModeSegmentModel& model, int stemIndex, int segmentIndex, const std::vector<int>& stemsWithoutNote, bool repeats)
{
    auto* sampler = findSampler();

    if (sampler == nullptr)
        return;

    if (const auto* segment = model.getSegment (stemIndex, segmentIndex); segment != nullptr && segment->midiNote >= 0)
    {
        if (sampler->sampleGate)
            sampler->handleNoteOff (midiChannel, segment->midiNote);

        sampler->handleNoteOn (midiChannel, segment->midiNote, 1.0f);
        return;
    }

    for (const auto stem : stemsWithoutNote)
        if (! model.getStem (stem)->muted)
            playSegment (model, stem, segmentIndex, repeats, repeats);

    logLine ("Click-play: " + describeSegment (stemIndex, segmentIndex) + " gate=" + yesOrNo (sampler->sampleGate));
}

/** False when there is nothing to hear. */
bool SegmentPlayer::playSegment (const SModeSegmentModel& model, int stemIndex, int segmentIndex, bool loops, bool repeats)
{
    const auto audio = copySegment (model, stemIndex, segmentIndex);
    const auto sampleRate = sampleRateOf (model);
    auto* sampler = findSampler();

    if (audio == nullptr || sampler == nullptr)
        return false;

    if (loops) // the sampler takes it for any loop, whose rounds it doesn't fade
        fadeEnds (*audio, { 0, audio->getNumSamples() }, microFadeFrames (sampleRate));

    sampler->playBufferDirect (audio, sampleRate, 1.0f, loops);

    if (auto* lane = lanes.find (stemIndex))
        lane->startSegmentAnimation (segmentIndex, audio->getNumSamples() / sampleRate, repeats);

    if (repeats)
        loopingAnimations.emplace_back (stemIndex, segmentIndex);

    return true;
}

void SegmentPlayer::previewSegment (const SModeSegmentModel& model, int stemIndex, int segmentIndex)
{
    auto* sampler = findSampler();

    if (const auto audio = copySegment (model, stemIndex, segmentIndex); sampler != nullptr && audio != nullptr && ! model.getStem (stemIndex)->muted)
        sampler->playBufferDirect (audio, sampleRateOf (model), 1.0f, false);
}

//==============================================================================
void SegmentPlayer::toggleLoop (const SModeSegmentModel& model, int stemIndex, int segmentIndex)
{
    const auto wasLooping = loopActive && loopStem == stemIndex && loopSegment == segmentIndex;
    stopLoop();

    if (wasLooping)
        return;

    loopActive = true;
    loopStem = stemIndex;
    loopSegment = segmentIndex;
    playLoopedSegment (model, stemIndex, segmentIndex);
    logLine ("Loop START " + describeSegment (stemIndex, segmentIndex));
}

void SegmentPlayer::playLoopedSegment (const SModeSegmentModel& model, int stemIndex, int segmentIndex)
{
    if (! loopActive)
        return;

    stopAllVoices();

    if (! playSegment (model, stemIndex, segmentIndex, true, false))
        stopLoop();
}

void SegmentPlayer::stopLoop()
{
    loopActive = false;
    loopStem = loopSegment = -1;
    stopAllVoices();
    logLine ("Loop STOP");
}

//==============================================================================
void SegmentPlayer::playInstead (std::shared_ptr<const juce::AudioBuffer<float>> audio, double sampleRate, int firstFrame)
{
    if (auto* sampler = findSampler())
        sampler->playInPlaceOfAll (std::move (audio), sampleRate, firstFrame);

    stopLoopingAnimations();
}

void SegmentPlayer::stopAllVoices()
{
    if (auto* sampler = findSampler())
        sampler->stopAllVoices();

    stopLoopingAnimations();
}

void SegmentPlayer::stopRepeating()
{
    if (! loopingAnimations.empty())
        stopAllVoices();
}

/** Nothing else would end them. */
void SegmentPlayer::stopLoopingAnimations()
{
    for (const auto& [stemIndex, segmentIndex] : std::exchange (loopingAnimations, {}))
        if (auto* lane = lanes.find (stemIndex))
            lane->stopSegmentAnimation (segmentIndex);
}

} // namespace kv5::smode
