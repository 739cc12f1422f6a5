#include "audio/MidiMappingService.h"

#include "audio/MicroFade.h"
#include "support/FakeAudioDevice.h"
#include "support/MessageLoop.h"
#include "support/RealtimeGuard.h"
#include "support/TemporaryFolder.h"

namespace
{

using kv5::MidiMappingService;

constexpr double deviceRate = 44100.0;

MidiMappingService::SharedBuffer sample (const std::vector<float>& frames)
{
    auto buffer = std::make_shared<juce::AudioBuffer<float>> (1, (int) frames.size());
    std::copy (frames.begin(), frames.end(), buffer->getWritePointer (0));
    return buffer;
}

MidiMappingService::SharedBuffer constant (float level, int numFrames)
{
    return sample (std::vector<float> ((size_t) numFrames, level));
}

/** The sampler on a bus of its own, with a record of its notices: the topic and the payload as JSON. */
struct Sampler
{
    Sampler()
    {
        for (const auto* topic : { "midi.learn.locked", "smode.midi.learn.assigned", "midi.pad.triggered", "midi.pad.stopped",
                                   "smode.segment.triggered", "smode.segment.stopped", "smode.transport.stopped" })
            bus.subscribe (topic, [this, topic] (const juce::var& payload)
                           { notices.add (topic + juce::String (" ") + juce::JSON::toString (payload, true)); });

        service.initialise();
        service.prepareToPlay (64, deviceRate);
        service.setSampleCache (&cache);
    }

    ~Sampler() { service.shutdown(); }

    std::vector<float> play (int numFrames)
    {
        juce::AudioBuffer<float> output (2, numFrames);
        output.clear();
        service.getNextAudioBlock (juce::AudioSourceChannelInfo (output));
        return { output.getReadPointer (0), output.getReadPointer (0) + numFrames };
    }

    float level() { return play (1).front(); }

    /** Waits for the notices, then forgets them. */
    juce::StringArray takeNotices (int numExpected)
    {
        pumpMessagesUntil ([&] { return notices.size() >= numExpected; });
        return std::exchange (notices, {});
    }

    juce::AudioFormatManager formats;
    kv5::SamplePreviewCache cache { formats, { 1 << 24, 60000 } };
    kv5::EventBus bus;
    MidiMappingService service { bus };
    juce::StringArray notices;
};

/** Stems at the device's rate, each a constant with one segment on note 60. */
struct StemModel : kv5::SModeSegmentModel
{
    explicit StemModel (const std::vector<std::pair<float, int>>& levelsAndLengths)
    {
        setStemCount ((int) levelsAndLengths.size());

        for (size_t i = 0; i < stems.size(); ++i)
        {
            const auto [level, length] = levelsAndLengths[i];
            stems[i].audio = constant (level, length);
            addSegment ((int) i, 0, 1000000);
            assignMidiNote ((int) i, 0, 60);
        }
    }
};

struct MidiMappingServiceTests : juce::UnitTest
{
    MidiMappingServiceTests() : UnitTest ("MidiMappingService", "audio") {}

    void initialise() override { kv5::microFadeEnabledFlag() = false; }
    void shutdown() override { kv5::microFadeEnabledFlag() = true; }

    void runTest() override
    {
        testVoices();
        testNotes();
        testSegments();
        testTransport();
        testMapping();
        testWholeSongs();
        testLearn();
        testKeyboardAndDevice();
        testThreads();
    }

    void testVoices()
    {
        beginTest ("a sample plays at its own rate, faded against clicks, and what can't be played is silent");
        {
            Sampler s;
            s.service.playBufferDirect (sample ({ 0.0f, 1.0f, 2.0f, 3.0f }), deviceRate / 2.0, 1.0f, false);
            expect (s.play (10) == std::vector<float> { 0.0f, 0.5f, 1.0f, 1.5f, 2.0f, 2.5f, 3.0f, 3.0f, 0.0f, 0.0f });

            s.service.playBufferDirect (sample ({ 1.0f, 2.0f }), deviceRate, 0.5f, true);
            expect (s.play (5) == std::vector<float> { 0.5f, 1.0f, 0.5f, 1.0f, 0.5f });
            s.service.stopAllVoices();

            s.service.playBufferDirect (sample ({ 1.0f, 2.0f }), 0.75 * deviceRate, 1.0f, true);
            expect (s.play (7) == std::vector<float> { 1.0f, 1.75f, 2.0f, 1.25f, 2.0f, 2.0f, 1.5f }, "rounds are as long at another rate");
            s.service.stopAllVoices();

            for (const auto& [buffer, rate] : { std::pair { constant (1.0f, 0), deviceRate }, std::pair { constant (1.0f, 9), 0.0 },
                                                std::pair { MidiMappingService::SharedBuffer(), deviceRate } })
                s.service.playBufferDirect (buffer, rate, 1.0f, true);

            expectEquals (s.level(), 0.0f);

            kv5::microFadeEnabledFlag() = true;
            s.service.playBufferDirect (constant (1.0f, 500), deviceRate / 2.0, 1.0f, false);
            const auto faded = s.play (1000);
            s.service.playBufferDirect (constant (1.0f, 1000), deviceRate, 1.0f, true);
            s.play (10);
            s.service.stopAllVoices();
            const auto stopped = s.play (100);
            kv5::microFadeEnabledFlag() = false;

            expect (stopped[43] == 0.5f && stopped[88] == 0.0f);

            for (const auto& [index, level] : { std::pair { 0, 0.0f }, { 44, 0.5f }, { 88, 1.0f }, { 912, 1.0f }, { 956, 0.5f }, { 999, 1.0f / 88.0f } })
                expectEquals (faded[(size_t) index], level);
        }

        beginTest ("the 17th sound takes the voice that is furthest into its sample");
        {
            Sampler s;
            const auto start = [&] (int bit) { s.service.playBufferDirect (constant (std::ldexp (1.0f, bit), 100), deviceRate, 1.0f, false); };

            s.service.restoreSlot (50, juce::File ("/kick.wav"), constant (1.0f, 100), deviceRate, false);
            start (1);
            start (2);
            s.play (10);
            s.service.handleNoteOn (1, 50, 1.0f);
            s.service.killVoicesForNote (50);

            for (const auto bit : { 0, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15 })
                start (bit);

            start (16);
            expectEquals (s.level(), 0x1ffff - 2.0f, "of two that are equally far, the first one goes");
        }
    }

    void testNotes()
    {
        beginTest ("gates decide what a note-off ends, and mono what a note ends");

        const struct { bool sampleGate, loopGate; float afterNoteOff; const char* notice; } cases[] {
            { false, false, 0.5f, nullptr },
            { true, false, 0.0f, "midi.pad.stopped {\"padIndex\": 2, \"filePath\": \"/kick.wav\"}" },
            { false, true, 0.0f, "midi.pad.stopped {\"padIndex\": 2, \"filePath\": \"/kick.wav\"}" },
        };

        for (const auto& gates : cases)
        {
            Sampler s;
            s.service.restoreSlot (50, juce::File ("/kick.wav"), constant (1.0f, 44100), deviceRate, false);
            s.service.sampleGate = gates.sampleGate;
            s.service.loopGate = gates.loopGate;
            s.service.handleNoteOn (1, 50, 0.5f);
            expectEquals (s.takeNotices (1).joinIntoString ("|"),
                          juce::String ("midi.pad.triggered {\"padIndex\": 2, \"duration\": 1.0, \"filePath\": \"/kick.wav\"}"));

            s.service.handleNoteOff (1, 51);
            expectEquals (s.play (44100).back(), 0.5f);
            expectEquals (s.level(), gates.loopGate ? 0.5f : 0.0f);

            s.service.handleNoteOn (1, 50, 0.5f);
            s.takeNotices (1);
            s.service.handleNoteOff (1, 50);
            expectEquals (s.level(), gates.afterNoteOff);

            if (gates.notice != nullptr)
                expectEquals (s.takeNotices (1).joinIntoString ("|"), juce::String (gates.notice));
        }

        Sampler s;
        s.service.restoreSlot (50, juce::File ("/kick.wav"), constant (1.0f, 100), deviceRate, false);
        s.service.loopGate = true;
        s.service.handleNoteOn (1, 50, 1.0f);
        s.service.loopGate = false;
        s.service.sampleGate = true;
        s.service.handleNoteOn (1, 50, 0.5f);
        s.service.handleNoteOff (1, 50);
        expectEquals (s.level(), 1.0f, "the sample gate alone leaves a loop to play");
        s.service.stopAllVoices();

        s.service.mono = true;
        s.service.playBufferDirect (constant (8.0f, 100), deviceRate, 1.0f, false);
        s.service.handleNoteOn (1, 51, 1.0f);
        expectEquals (s.level(), 8.0f, "an empty slot silences nothing");
        s.service.handleNoteOn (1, 50, 1.0f);
        expectEquals (s.level(), 1.0f);
    }

    void testSegments()
    {
        beginTest ("a note plays all its audible segments and never falls back to its slot");
        StemModel model ({ { 1.0f, 100 }, { 2.0f, 50 } });
        Sampler s;
        s.service.restoreSlot (60, juce::File ("/kick.wav"), constant (16.0f, 200), deviceRate, false);
        s.service.setSModeModel (&model);
        s.service.sampleGate = true;

        s.service.handleNoteOn (1, 60, 1.0f);
        const auto played = s.play (101);
        expectEquals (played[49], 3.0f);
        expectEquals (played[99], 1.0f);
        expectEquals (played[100], 0.0f);

        const auto triggered = s.takeNotices (2);
        expectEquals (triggered.size(), 2);
        expect (triggered[1].startsWith ("smode.segment.triggered {\"stemIndex\": 1, \"segmentIndex\": 0, \"noteNumber\": 60, \"duration\": 0.00113"));

        model.setMute (0, true);
        model.setMute (1, true);
        s.service.handleNoteOn (1, 60, 1.0f);
        expectEquals (s.level(), 0.0f);

        model.setMute (1, false);
        model.setSegmentEffects (1, 0, { 0, 1.0f, 0.0f, 1.0f, false, false, true });
        s.service.handleNoteOn (1, 60, 1.0f);
        expectEquals (s.play (60).back(), 2.0f);
        s.service.handleNoteOff (1, 60);
        expectEquals (s.level(), 0.0f, "the gate also ends a segment that loops");
        s.service.handleNoteOn (1, 60, 1.0f);

        s.service.setSModeModel (nullptr);
        expectEquals (s.level(), 0.0f);
        s.service.handleNoteOn (1, 60, 1.0f);
        expectEquals (s.level(), 16.0f);

        beginTest ("a segment plays its range of the stem's own audio, which lasts as long as the voice");
        StemModel ramp ({ { 0.0f, 1 } });
        ramp.stems[0].audio = sample ({ 1.0f, 2.0f, 3.0f, 4.0f, 5.0f });
        const std::weak_ptr<const juce::AudioBuffer<float>> audio (ramp.stems[0].audio);
        ramp.resizeSegment (0, 0, 1, 4);
        ramp.getSegment (0, 0)->effects.loop = true;
        s.service.stopAllVoices();
        s.service.setSModeModel (&ramp);
        s.service.handleNoteOn (1, 60, 1.0f);
        ramp.clear();

        expect (! audio.expired(), "shared, not copied");
        expect (s.play (5) == std::vector<float> { 2.0f, 3.0f, 4.0f, 2.0f, 3.0f });
        s.service.setSModeModel (nullptr);
        expect (audio.expired());
    }

    void testTransport()
    {
        beginTest ("the transport plays the audible stems, ends with the longest one and says so once");
        StemModel model ({ { 1.0f, 100 }, { 2.0f, 50 }, { 4.0f, 200 } });
        model.setMute (2, true);
        model.setStemVolume (0, 0.5f);
        Sampler s;
        s.service.startSModeTransport (0.0);
        expect (! s.service.isSModeTransportRunning(), "there is no model yet");

        s.service.setSModeModel (&model);
        s.service.startSModeTransport (1.5);
        expectEquals (s.service.getSModeTransportPositionSeconds(), 1.5);

        s.service.startSModeTransport (-1.0);
        expect (s.play (60) == [] { std::vector<float> v (60, 0.5f); std::fill_n (v.begin(), 50, 2.5f); return v; }());
        expect (s.service.isSModeTransportRunning());
        s.play (60);
        expect (! s.service.isSModeTransportRunning());
        expectEquals (s.takeNotices (1).joinIntoString ("|"), juce::String ("smode.transport.stopped null"));

        s.service.smodeLoopEnabled = true;
        s.service.startSModeTransport (0.0);
        const auto wrapped = s.play (230);
        expect (wrapped[99] == 0.5f && std::equal (wrapped.begin() + 100, wrapped.end(), wrapped.begin()), "it comes round within a block");
        expectWithinAbsoluteError (s.service.getSModeTransportPositionSeconds() * deviceRate, 30.0, 1.0e-6);

        model.setMute (0, true);
        model.setMute (1, true);

        for (const auto loops : { true, false })
        {
            s.service.smodeLoopEnabled = loops;
            s.play (10);
        }

        expectWithinAbsoluteError (s.service.getSModeTransportPositionSeconds() * deviceRate, 50.0, 1.0e-6);
        expect (s.service.isSModeTransportRunning() && s.notices.isEmpty(), "it goes on while all stems are muted");

        StemModel slow ({ { 0.0f, 1 } });
        slow.stems[0].audio = sample ({ 0.0f, 1.0f, 2.0f });
        slow.sampleRate = deviceRate / 2.0;
        s.service.setSModeModel (&slow);
        s.service.smodeLoopEnabled = false;
        s.service.startSModeTransport (0.0);
        expect (s.play (7) == std::vector<float> { 0.0f, 0.5f, 1.0f, 1.5f, 2.0f, 2.0f, 0.0f }, "at a device of another rate without steps");
        s.service.setSModeModel (nullptr);

        beginTest ("a song that is stopped fades out, and nothing else does");
        StemModel song ({ { 1.0f, 1000 } });
        s.service.setSModeModel (&song);
        s.service.playBufferDirect (constant (8.0f, 1000), deviceRate, 1.0f, true);
        s.service.startSModeTransport (0.0);
        s.play (10);
        kv5::microFadeEnabledFlag() = true;
        s.service.stopSModeTransport();
        const auto stopped = s.play (100);
        kv5::microFadeEnabledFlag() = false;
        expectWithinAbsoluteError (stopped[44], 8.5f, 1.0e-5f);
        expectEquals (stopped[88], 8.0f);
        s.service.setSModeModel (nullptr);

        beginTest ("the transport plays on while a note reads the stems, but not while they are edited");
        {
            StemModel stem ({ { 1.0f, 100 } });
            kv5::SModeModelReader reader;
            reader.setModel (&stem);
            const auto canRead = [&] { bool couldRead = false; reader.tryRead ([&] (const auto&) { couldRead = true; }); return couldRead; };

            reader.read ([&] (const auto&) { expect (std::async (std::launch::async, canRead).get()); });

            const juce::ScopedLock edit (stem.lock);
            expect (! std::async (std::launch::async, canRead).get());
        }
    }

    void testMapping()
    {
        beginTest ("the browser's page fills notes 48 to 67 around the locked ones");
        const TemporaryFolder folder;
        std::vector<juce::File> files;

        for (int i = 0; i < 25; ++i)
        {
            files.push_back (folder.getChildFile (juce::String (i) + ".wav"));
            kv5::writeWav (files.back(), *constant (0.25f, 100), 0, 100, deviceRate, 32, 1);
        }

        Sampler s;
        s.service.lockSampleToNote (50, files[10]);
        s.service.autoMapBrowserPage (files);
        expectEquals (s.service.noteForSample (files[0]), 48);
        expectEquals (s.service.noteForSample (files[2]), -1, "its note is locked");
        expectEquals (s.service.noteForSample (files[10]), 50, "only where it is locked");
        expectEquals (s.service.noteForSample (files[19]), 67);
        expectEquals (s.service.noteForSample (files[20]), -1);
        s.service.handleNoteOn (1, 48, 1.0f);
        expectWithinAbsoluteError (s.level(), 0.25f, 1.0e-6f);

        s.bus.publish ("browser.page.changed", juce::Array<juce::var> { files[5].getFullPathName() });
        expectEquals (s.service.noteForSample (files[5]), 48);
        expectEquals (s.service.noteForSample (files[1]), -1);
        expectEquals (s.service.getLockedNoteForFile (files[10]), 50);

        expectEquals (s.service.registerSampleAtNextFreeNote (files[5]), 48);
        expectEquals (s.service.registerSampleAtNextFreeNote (files[6]), 68);

        for (int note = 69; note < 128; ++note)
            s.service.restoreSlot (note, juce::File ("/kick.wav"), nullptr, deviceRate, false);

        expectEquals (s.service.registerSampleAtNextFreeNote (files[7]), 0);

        beginTest ("what takes long to decode is decoded in the background, be it one file or a page of them");
        const auto song = folder.getChildFile ("song.wav"), loop = folder.getChildFile ("loop.wav"), otherLoop = folder.getChildFile ("otherLoop.wav");

        for (const auto& [file, seconds] : { std::pair { song, 21 }, { loop, 11 }, { otherLoop, 11 } })
            kv5::writeWav (file, *constant (0.5f, seconds * 1000), 0, seconds * 1000, 1000.0, 16, 1);

        const auto plays = [&] (int note)
        {
            s.service.stopAllVoices();
            s.service.handleNoteOn (1, note, 1.0f);
            return s.level() > 0.0f;
        };

        s.service.unlockNote (50);

        for (int pass = 0; pass < 2; ++pass)
        {
            s.service.autoMapBrowserPage (std::vector<juce::File> { song, loop, otherLoop, files[0] });
            expect (! plays (48) && plays (49) && ! plays (50) && plays (51));
        }

        expect (pumpMessagesUntil ([&] { return plays (48) && plays (50); }));
    }

    void testWholeSongs()
    {
        beginTest ("what is too long for the cache is decoded for its first note, which then sounds unless it has ended");
        const TemporaryFolder folder;
        std::vector<juce::File> files;

        for (const auto seconds : { 61, 62, 63, 21 })
        {
            files.push_back (folder.getChildFile (juce::String (seconds) + ".wav"));
            kv5::writeWav (files.back(), *constant (0.5f, seconds * 1000), 0, seconds * 1000, 1000.0, 32, 1);
        }

        Sampler s;
        const auto hasAudio = [&] (int note) { return s.service.getOccupiedSlotsMeta().at ((size_t) note - 48).sampleRate == 1000.0; };

        for (int pass = 0; pass < 2; ++pass)
            s.service.autoMapBrowserPage (files);

        expect (pumpMessagesUntil ([&] { return hasAudio (51); }));
        expect (! hasAudio (48) && ! hasAudio (49) && ! hasAudio (50));

        s.service.sampleGate = true;
        s.service.handleNoteOn (1, 48, 1.0f);
        s.service.handleNoteOff (1, 48);
        s.service.handleNoteOn (1, 49, 0.5f);
        expect (pumpMessagesUntil ([&] { return hasAudio (48) && hasAudio (49); }));
        expectEquals (s.level(), 0.25f);
        expect (! hasAudio (50));

        s.service.handleNoteOn (1, 50, 1.0f);
        s.service.stopAllVoices();
        expect (pumpMessagesUntil ([&] { return hasAudio (50); }));
        expectEquals (s.level(), 0.0f);
    }

    void testLearn()
    {
        beginTest ("a learned file moves to the note that was played, which stays silent");
        const TemporaryFolder folder;
        const auto file = folder.getChildFile ("snare.wav");
        kv5::writeWav (file, *constant (0.25f, 100), 0, 100, deviceRate, 32, 1);

        Sampler s;
        s.service.lockSampleToNote (52, file);
        s.service.beginMidiLearnForFile (file);
        s.service.handleNoteOn (1, 130, 1.0f);
        expect (s.service.midiLearnMode);
        s.service.handleNoteOn (1, 60, 1.0f);
        const auto path = file.getFullPathName();
        expectEquals (s.takeNotices (1).joinIntoString ("|"), "midi.learn.locked {\"noteNumber\": 60, \"noteName\": \"C3\", \"file\": \"" + path
                                                                  + "\", \"filePath\": \"" + path + "\"}");
        expectEquals (s.service.getLockedNoteForFile (file), 60);
        expect (! s.service.isNoteLocked (52) && ! s.service.midiLearnMode);
        expectEquals (s.level(), 0.0f);

        s.service.beginMidiLearnForSMode();
        s.service.handleNoteOn (1, 0, 1.0f);
        expectEquals (s.takeNotices (1).joinIntoString ("|"), juce::String ("smode.midi.learn.assigned {\"noteNumber\": 0, \"noteName\": \"C-2\"}"));
    }

    void testKeyboardAndDevice()
    {
        beginTest ("computer keys and MIDI messages play through the device until the service shuts down");
        juce::AudioDeviceManager manager;
        auto& devices = *new FakeDeviceType ({ "Speakers" });
        manager.addAudioDeviceType (std::unique_ptr<juce::AudioIODeviceType> (&devices));
        manager.initialiseWithDefaultDevices (0, 2);

        Sampler s;
        s.service.connectToDeviceManager (&manager);
        s.service.restoreSlot (60, juce::File ("/kick.wav"), constant (1.0f, 1), deviceRate, false);

        const auto level = [&] { return devices.pump (1).getSample (1, 0); };
        const juce::KeyPress keyQ ('Q');

        expect (s.service.handleKeyPress (keyQ));
        expectEquals (level(), 0.8f);
        expect (s.service.handleKeyPress (keyQ));
        expectEquals (level(), 0.0f, "the repeat of a held key");
        expect (s.service.handleKeyRelease (keyQ) && s.service.handleKeyPress (keyQ));
        expectEquals (level(), 0.8f);
        expect (! s.service.handleKeyPress (juce::KeyPress ('A')));

        s.service.loopGate = true;
        s.service.handleKeyRelease (keyQ);
        s.service.handleKeyPress (keyQ);
        s.service.setComputerKeyboardMidiEnabled (false);
        expectEquals (level(), 0.8f);
        s.service.handleKeyRelease (keyQ);
        expectEquals (level(), 0.0f, "a key that was down when the keys were switched off");
        s.service.loopGate = false;
        expect (! s.service.handleKeyPress (keyQ) && ! s.service.handleKeyRelease (keyQ));

        const auto levelOfNoteOn = [&] (int channel)
        {
            s.service.handleIncomingMidiMessage (nullptr, juce::MidiMessage::noteOn (channel, 60, 1.0f));
            return level();
        };

        expectEquals (levelOfNoteOn (3), 1.0f);
        s.service.setMidiChannelFilter (20);
        expectEquals (levelOfNoteOn (3), 0.0f);
        expectEquals (levelOfNoteOn (16), 1.0f);

        s.takeNotices (4);
        s.service.handleNoteOn (1, 60, 1.0f);
        s.service.shutdown();
        expectEquals (levelOfNoteOn (16), 0.0f);
        deliverPostedMessages();
        expect (s.notices.isEmpty());
    }

    void testThreads()
    {
        beginTest ("notes from two threads never hold up the audio callback, and no buffer is freed in it");
        StemModel model ({ { 0.1f, 5000 }, { 0.1f, 3000 } });
        Sampler s;
        s.service.mono = true;
        s.service.sampleGate = true;
        s.service.smodeLoopEnabled = true;
        s.service.setSModeModel (&model);
        s.service.startSModeTransport (0.0);

        std::atomic<bool> isOver { false };
        auto midi = std::async (std::launch::async, [&]
                                {
                                    while (! isOver)
                                    {
                                        s.service.handleNoteOn (1, 60, 1.0f);
                                        s.service.handleNoteOff (1, 60);
                                    }
                                });

        auto audio = std::async (std::launch::async, [&]
                                 {
                                     juce::AudioBuffer<float> output (2, 64);
                                     const RealtimeGuard guard;

                                     for (int block = 0; block < 3000; ++block)
                                         s.service.getNextAudioBlock (juce::AudioSourceChannelInfo (output));

                                     isOver = true;
                                     return guard.numViolations();
                                 });

        while (! isOver)
        {
            s.service.playBufferDirect (constant (0.1f, 500), deviceRate, 1.0f, true);
            model.setStemVolume (0, 0.5f);
            s.service.setSModeModel (nullptr);
            s.service.setSModeModel (&model);
            s.service.startSModeTransport (0.0);
        }

        expectEquals (audio.get(), 0);
        midi.get();
    }
};

MidiMappingServiceTests midiMappingServiceTests;

} // namespace
