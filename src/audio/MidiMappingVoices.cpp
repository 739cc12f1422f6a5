#include "audio/MidiMappingService.h"
#include "core/TaggedLog.h"
#include "core/Text.h"

namespace kv5
{

static constexpr int transportPollMs = 20;

static constexpr TaggedLog logLine { "[MidiMappingService] " };

//==============================================================================
void MidiMappingService::handleNoteOn (int, int note, float velocity)
{
    if (! juce::isPositiveAndBelow (note, numNotes))
        return;

    if (midiLearnMode)
        callAsyncWhileAlive (alive, [this, note] { learnNote (note); });
    else if (! playSegments (note, velocity))
        playSlot (note, velocity);
}

namespace
{
struct SegmentSound
{
    int stem, segment;
    SampleVoices::Sound sound;

    double getSeconds() const { return sound.getPlayedFrames().getLength() / sound.sampleRate; }
};
} // namespace

/** False when the note has no segments. Otherwise they are all that it plays, even if none of them can be heard. */
bool MidiMappingService::playSegments (int note, float velocity)
{
    std::vector<SegmentSound> started;
    bool hasSegments = false;

    smodeModel.read (
        [&] (const SModeSegmentModel& model)
        {
            const auto sampleRate = model.sampleRate > 0.0 ? model.sampleRate : 44100.0;

            for (const auto& [stem, index] : model.findAllSegmentsByMidiNote (note))
            {
                hasSegments = true;
                const auto& segment = *model.getSegment (stem, index);
                const SampleVoices::Sound sound { model.getStem (stem)->audio, sampleRate, velocity, segment.effects.loop || smodeLoopEnabled,
                                                  note, { segment.startSample, segment.endSample }, true };

                if (model.isStemAudible (stem) && ! sound.getPlayedFrames().isEmpty())
                    started.push_back ({ stem, index, sound });
            }

            if (hasSegments && mono)
                silenceAll();

            for (const auto& segment : started)
                voices.start (segment.sound);
        });

    for (const auto& segment : started)
        publishLater ("smode.segment.triggered",
                      makePayload ({ { "stemIndex", segment.stem }, { "segmentIndex", segment.segment },
                                     { "noteNumber", note }, { "duration", segment.getSeconds() } }));

    return hasSegments;
}

void MidiMappingService::playSlot (int note, float velocity)
{
    if (playOnceDecoded (note, velocity))
        return;

    const auto slot = getSlot (note);
    const auto traced = "[handleNoteOn] note=" + juce::String (note);

    if (! slot.occupied || ! SampleVoices::isPlayable (slot.buffer.get(), slot.sampleRate))
    {
        midiFileLog (traced + " EMPTY BUFFER");
        return;
    }

    if (mono)
        silenceAll();

    voices.start ({ slot.buffer, slot.sampleRate, velocity, loopGate, note });

    const auto numFrames = slot.buffer->getNumSamples();
    publishLater ("midi.pad.triggered",
                  makePayload ({ { "padIndex", note - firstBrowserNote }, { "duration", numFrames / slot.sampleRate },
                                 { "filePath", slot.file.getFullPathName() } }));
    midiFileLog (traced + " PLAYING (" + juce::String (numFrames) + " samples)"); // last, because the disk may be slow
}

void MidiMappingService::handleNoteOff (int, int note)
{
    if (! juce::isPositiveAndBelow (note, numNotes))
        return;

    if (loopGate || sampleGate)
        forgetWaitingNotes (note, note + 1);

    if (! voices.stopNote (note, loopGate, sampleGate))
        return;

    std::vector<std::pair<int, int>> segments;
    smodeModel.read ([&] (const SModeSegmentModel& model) { segments = model.findAllSegmentsByMidiNote (note); });

    for (const auto& [stem, segment] : segments)
        publishLater ("smode.segment.stopped",
                      makePayload ({ { "stemIndex", stem }, { "segmentIndex", segment }, { "noteNumber", note } }));

    if (segments.empty())
        publishLater ("midi.pad.stopped", makePayload ({ { "padIndex", note - firstBrowserNote },
                                                         { "filePath", getSlot (note).file.getFullPathName() } }));
}

//==============================================================================
void MidiMappingService::playBufferDirect (SharedBuffer buffer, double sampleRate, float gain, bool loop)
{
    playDirect ({ std::move (buffer), sampleRate, gain, loop });
}

void MidiMappingService::playInPlaceOfAll (SharedBuffer buffer, double sampleRate, int firstFrame)
{
    forgetWaitingNotes (0, numNotes);

    if (voices.fadeOutAllBut (buffer.get()))
        return;

    SampleVoices::Sound sound { std::move (buffer), sampleRate, 1.0f, true };
    sound.firstFrame = firstFrame;
    playDirect (sound);
}

void MidiMappingService::playDirect (const SampleVoices::Sound& sound)
{
    if (! SampleVoices::isPlayable (sound.buffer.get(), sound.sampleRate))
        return;

    voices.start (sound);
    juce::Logger::writeToLog ("[MidiMapping] playBufferDirect: samples=" + juce::String (sound.buffer->getNumSamples()) + " looping=" + yesOrNo (sound.looping));
}

void MidiMappingService::silenceAll()
{
    forgetWaitingNotes (0, numNotes);
    voices.fadeOutAllBut (nullptr);
}

void MidiMappingService::stopAllVoices()
{
    silenceAll();
    logLine ("stopAllVoices: killed all " + juce::String (SampleVoices::numVoices) + " voices");
}

void MidiMappingService::killAllVoices()
{
    forgetWaitingNotes (0, numNotes);
    voices.stopAll();
}

void MidiMappingService::killVoicesForNote (int note)
{
    forgetWaitingNotes (note, note + 1);
    voices.stopNote (note, true, true);
}

void MidiMappingService::stopLoopingNotes()
{
    for (int note = 0; note < numNotes; ++note)
        voices.stopNote (note, true, false);
}

//==============================================================================
void MidiMappingService::prepareToPlay (int samplesPerBlockExpected, double sampleRate)
{
    logLine ("prepareToPlay: sr=" + juce::String (sampleRate) + " blockSize=" + juce::String (samplesPerBlockExpected));
    voices.setDeviceRate (sampleRate);
}

void MidiMappingService::releaseResources()
{
    logLine ("releaseResources");
    voices.stopAll();
}

void MidiMappingService::getNextAudioBlock (const juce::AudioSourceChannelInfo& info)
{
    if (info.buffer->getNumChannels() == 0)
        return; // all outputs of the device are switched off

    // The song first, since only that fades out when it is stopped.
    if (smodeTransport.isSounding())
        smodeModel.tryRead ([&] (const SModeSegmentModel& model)
                            { smodeTransport.render (model, info, voices.getDeviceRate(), smodeLoopEnabled); });

    voices.render (info);
    playedMs = playedMs + info.numSamples * 1000.0 / voices.getDeviceRate();
}

//==============================================================================
void MidiMappingService::setSModeModel (SModeSegmentModel* model)
{
    smodeModel.setModel (model);

    if (model != nullptr)
    {
        logLine ("setSModeModel: wired to model with " + juce::String (model->stems.size()) + " stems");
        return;
    }

    smodeTransport.reset();
    killAllVoices();
    juce::Logger::writeToLog (
        utf8 ("[MidiMappingService] setSModeModel(nullptr) — hard reset: voices killed, buffers released, transport stopped"));
}

void MidiMappingService::startSModeTransport (double startSeconds)
{
    const auto* const model = smodeModel.getModel();

    if (model == nullptr)
        return;

    smodeTransport.start (startSeconds * (model->sampleRate > 0.0 ? model->sampleRate : 44100.0));
    startTimer (transportTimer, transportPollMs);
    juce::Logger::writeToLog ("[MidiMapping] Transport START at " + juce::String (startSeconds, 2) + "s");
}

void MidiMappingService::stopSModeTransport()
{
    smodeTransport.stop();
    juce::Logger::writeToLog ("[MidiMapping] Transport STOP");
}

/** Looks for the transport's end, because the audio callback can't post a message without allocating. */
void MidiMappingService::lookForTransportEnd()
{
    if (smodeTransport.isRunning())
        return;

    stopTimer (transportTimer);

    if (smodeTransport.takeEndReached())
        getBus().publish ("smode.transport.stopped", {});
}

double MidiMappingService::getSModeTransportPositionSeconds() const
{
    const auto* const model = smodeModel.getModel();
    return model != nullptr && model->sampleRate > 0.0 ? smodeTransport.getPosition() / model->sampleRate : 0.0;
}

} // namespace kv5
