#include "audio/AudioFileIO.h"
#include "audio/AudioFormats.h"
#include "support/FullDisk.h"
#include "support/TemporaryFolder.h"
#include "support/VariationFigures.h"
#include "variations/GeneratorService.h"

using namespace kv5;

namespace
{

/** A generator, and all that it publishes. */
struct Rig
{
    Rig()
    {
        for (const std::string kind : { "progress", "ready", "error" })
            bus.subscribe ("kv5.variation." + kind, [this, kind] (const juce::var& payload)
                           {
                               const std::lock_guard lock (mutex);
                               kinds.add (kind);
                               events.push_back (payload);
                               numEnded += kind != "progress" ? 1 : 0;
                               ended.notify_all();
                           });
    }

    bool waitForEnds (int count)
    {
        std::unique_lock lock (mutex);
        return ended.wait_for (lock, std::chrono::seconds (20), [&] { return numEnded == count; });
    }

    /** The kinds of the job's events. */
    juce::String run (const juce::File& source, const juce::String& engine, int count, const juce::String& session)
    {
        kinds.clear();
        events.clear();
        numEnded = 0;
        generator.enqueue ({ 7, source.getFullPathName(), engine, count, session, 1.0f, 1.0f, true, {}, {} });
        waitForEnds (1);
        return kinds.joinIntoString (" ");
    }

    std::mutex mutex;
    std::condition_variable ended;
    juce::StringArray kinds;
    std::vector<juce::var> events;
    int numEnded = 0;
    EventBus bus;
    GeneratorService generator { bus };
};

} // namespace

struct GeneratorServiceTests : juce::UnitTest
{
    GeneratorServiceTests() : UnitTest ("GeneratorService", "variations") {}

    void runTest() override
    {
        const TemporaryFolder folder;
        const auto sessions = juce::File::getSpecialLocation (juce::File::tempDirectory).getChildFile ("variations_kv5");
        const auto source = folder.getChildFile ("source.wav");
        const auto writeSource = [&] (double seconds, int numChannels)
        {
            const auto audio = variations::snare.render (seconds, 48000.0, numChannels);
            writeWav (source, audio, 0, audio.getNumSamples(), 48000.0, 16, numChannels);
        };

        Rig rig;
        rig.generator.initialise();

        beginTest ("an unknown engine writes exact copies, also over those of an earlier job");

        for (const auto numChannels : { 1, 4 })
        {
            writeSource (0.01, numChannels);
            expectEquals (rig.run (source, "nope", 3, "p1"), juce::String ("progress progress progress progress ready"));
            expectEquals ((double) rig.events[1]["progress"], 0.3333333432674408);
            expectEquals ((int) rig.events[3]["current"], 3);
            expectEquals (rig.events[4]["engine"].toString(), juce::String ("nope"));

            const auto last = sessions.getChildFile ("p1/var_02.wav");
            expectEquals (rig.events[4]["files"][2].toString(), last.getFullPathName());
            expectEquals ((int) openAudioFile (last)->bitsPerSample, 32);

            auto difference = readWholeFile (last)->buffer;
            const auto original = readWholeFile (source)->buffer;
            expectEquals (difference.getNumChannels(), numChannels);
            expectEquals (difference.getNumSamples(), 480);

            for (int channel = 0; channel < numChannels; ++channel)
                difference.addFrom (channel, 0, original, channel, 0, 480, -1.0f);

            expectLessThan (engine::peakOf (difference), 1.0e-6f);
        }

        beginTest ("an engine's files have their own length and channels at the source's rate, inside the sessions' folder");
        {
            expectEquals (rig.run (source, "power_synth", 1, "../p2"), juce::String ("progress progress ready"));
            const juce::File file (rig.events.back()["files"][0].toString());
            const auto reader = openAudioFile (file);
            expect (file.isAChildOf (sessions) && reader->numChannels == 1 && reader->sampleRate == 48000.0 && reader->lengthInSamples >= 16800);
            expectEquals (rig.run (source, "power_synth", -2, "p2"), juce::String ("progress ready"));
        }

        beginTest ("a failure ends in one error that says why, and blocks no later job");
        {
            const auto expectFailure = [&] (const juce::File& file, const juce::String& session, const char* kinds, const juce::String& error)
            {
                expectEquals (rig.run (file, "nope", 2, session), juce::String (kinds));
                expectEquals (rig.events.back()["error"].toString(), error);
            };

            const auto text = folder.getChildFile ("text.wav");
            text.replaceWithText ("no audio");
            sessions.getChildFile ("taken").create();
            writeSource (0.2, 1);

            expectFailure ({}, "p3", "error", "Input file not found");
            expectFailure (text, "p3", "error", "Failed to open input reader");
            expectFailure (source, "taken", "progress error", "Failed to open output: " + sessions.getChildFile ("taken/var_00.wav").getFullPathName());

            {
                const FullDisk fullDisk (4096);
                expectFailure (source, "p3", "progress error", "Failed to write output: " + sessions.getChildFile ("p3/var_00.wav").getFullPathName());
            }

            expectEquals (sessions.getChildFile ("p3").getNumberOfChildFiles (juce::File::findFiles), 0);
            expect (rig.run (source, "nope", 1, "p3").endsWith ("ready"));
        }

        beginTest ("a full queue gives up its oldest job");
        {
            Rig waiting;

            for (int i = 0; i <= 100; ++i)
                waiting.generator.enqueue ({ i, source.getFullPathName(), "nope", 0, "p4", 1.0f, 1.0f, true, {}, {} });

            waiting.generator.initialise();
            expect (waiting.waitForEnds (100));
            waiting.generator.shutdown();
            expect (std::none_of (waiting.events.begin(), waiting.events.end(), [] (const auto& event) { return (int) event["sampleIndex"] == 0; }));
        }

        beginTest ("jobs that start together all get their folders");

        for (int round = 0; round < 25; ++round)
        {
            sessions.deleteRecursively();
            Rig crowd;

            for (const auto* session : { "a", "b", "c", "d" })
                crowd.generator.enqueue ({ 0, source.getFullPathName(), "nope", 1, session, 1.0f, 1.0f, true, {}, {} });

            crowd.generator.initialise();
            expect (crowd.waitForEnds (4) && ! crowd.kinds.contains ("error"));
        }

        beginTest ("no worker sleeps through a shutdown that comes as it starts");

        for (int i = 0; i < 50; ++i)
        {
            Rig brief;
            brief.generator.initialise();
            brief.generator.shutdown();
        }

        rig.generator.shutdown();
        sessions.deleteRecursively();
    }
};

static GeneratorServiceTests generatorServiceTests;
