#include "separation/SModeService.h"
#include "support/MessageLoop.h"
#include "support/StandInModel.h"
#include "support/TemporaryFolder.h"
#include "support/TestSong.h"
#include "support/WorkerHold.h"

namespace kv5
{

struct SModeServiceTests : juce::UnitTest
{
    SModeServiceTests() : UnitTest ("SModeService", "separation") {}

    /** A service on its own bus that notes how its workflows end. */
    struct Session
    {
        Session()
        {
            bus.subscribe ("smode.workflow.ready", [this] (const juce::var& count) { ends.add ("ready " + count.toString()); });
            bus.subscribe ("smode.workflow.error", [this] (const juce::var& reason) { ends.add (reason.toString()); });
            service.initialise();
        }

        /** What the workflow that runs now ends with. */
        juce::String waitForEnd()
        {
            const auto numBefore = ends.size();
            pumpMessagesUntil ([&] { return ends.size() > numBefore; }, 60000);
            return ends[numBefore];
        }

        juce::StringArray stemNames() const
        {
            juce::StringArray names;

            for (const auto& stem : service.model.stems)
                names.add (stem.name);

            return names;
        }

        EventBus bus;
        juce::StringArray ends;
        SModeService service { bus };
    };

    static float leftPeak (const StemData& stem) { return stem.audio->getMagnitude (0, 0, stem.audio->getNumSamples()); }

    void runTest() override
    {
        const TemporaryFolder folder;
        const juce::StringArray allNames { "Vocals", "Bass", "Drums", "Melody" };

        beginTest ("without a model the workflow ends with the reason");
        {
            DataPaths::getUserDataDirectory().getChildFile ("models").deleteRecursively();
            Session session;
            session.service.startWorkflow (writeTestSong (folder.getChildFile ("Short.wav")));
            expect (session.waitForEnd().startsWith ("ONNX model not found: htdemucs.onnx"));
            expect (! session.service.stemsReady);
        }

        installStandInModel();

        beginTest ("a song becomes four named stems, whatever its own name contains");
        {
            Session session;

            for (const auto* name : { "Drum Loop.wav", "x_vocals_mix.wav", "Take (Bass).wav", ".hidden.wav" })
            {
                const auto song = writeTestSong (folder.getChildFile (name), 10.0);
                session.service.startWorkflow (song);
                session.service.startWorkflow (folder.getChildFile ("refused while the first is separated.wav"));

                expectEquals (session.waitForEnd(), juce::String ("ready 4"));
                expect (session.service.stemsReady);
                expect (session.service.sourceFile == song);
                expect (session.stemNames() == allNames);

                const std::array<float, 4> peaks { 0.025f, 0.1f, 0.2f, 0.05f };

                for (size_t i = 0; i < peaks.size(); ++i)
                    expectWithinAbsoluteError (leftPeak (session.service.model.stems[i]), peaks[i], 1.0e-4f);
            }
        }

        beginTest ("a cancelled separation says so and the next one is accepted");
        {
            WorkerHold hold;
            Session session;
            session.service.startWorkflow (writeTestSong (folder.getChildFile ("Cancelled.wav")));
            session.bus.subscribe ("smode.separation.error", [&] (const juce::var& reason) { session.ends.add (reason.toString()); });
            expect (hold.waitUntilReached());
            session.service.shutdown();
            hold.release();
            expectEquals (session.waitForEnd(), juce::String ("Cancelled"));

            session.service.initialise();
            session.service.startWorkflow (folder.getChildFile ("Drum Loop.wav"));
            expectEquals (session.waitForEnd(), juce::String ("ready 4"));
        }

        beginTest ("a service destroyed during a separation leaves nothing behind that runs");
        {
            int numNotices = 0;
            EventBus bus;
            bus.subscribe ("smode.separation.message", [&] (const juce::var&) { ++numNotices; });

            {
                SModeService service (bus);
                service.initialise();
                service.startWorkflow (writeTestSong (folder.getChildFile ("Abandoned.wav"), 30.0));
                expect (pumpMessagesUntil ([&] { return numNotices > 1; }), "the worker reports");
            }

            bus.subscribe ("smode.workflow.error", [&] (const juce::var&) { ++numNotices; });
            const auto numBefore = numNotices;
            bus.publish ("smode.separation.error", "of another service");
            expect (deliverPostedMessages());
            expectEquals (numNotices, numBefore);
        }

        beginTest ("stems from disk: names by position, a stem that can't be read stays silent");
        {
            Session session;
            juce::AudioBuffer<float> audio (2, 4800);
            audio.clear();
            const auto good = folder.getChildFile ("48k.wav");
            writeWav (good, audio, 0, 4800, 48000.0, 16, 2);
            const auto missing = folder.getChildFile ("missing.wav");

            session.service.loadStemAudio ({ good, good, good, good, good });
            expect (session.stemNames() == juce::StringArray ("Vocals", "Bass", "Drums", "Melody", "Stem 5"));
            expectEquals (session.service.model.sampleRate, 48000.0);

            session.service.loadStemAudio ({ good, missing });
            expectEquals (session.service.model.stems[0].audio->getNumSamples(), 4800);
            expectEquals (session.service.model.stems[1].audio->getNumSamples(), 0, "the audio of the song before is gone");
            expect (session.service.stemsReady);

            session.service.loadStemAudio ({ missing, missing });
            expect (! session.service.stemsReady);
            expect (session.ends == juce::StringArray ("ready 5", "ready 2", "No stems produced"));
        }
    }
};

static SModeServiceTests sModeServiceTests;

} // namespace kv5
