#include "core/ServiceLocator.h"
#include "audio/AudioFileIO.h"
#include "audio/PluginPreviewService.h"
#include "sequencer/library/GMSampleGenerator.h"
#include "sequencer/library/PatternPreviewEngine.h"
#include "support/MessageLoop.h"
#include "support/RealtimeGuard.h"
#include "support/RecordedLog.h"
#include "support/TemporaryFolder.h"

namespace kv5
{
namespace
{

/** One function of the frame for each channel. */
juce::File writeSound (const juce::File& file, int length, std::initializer_list<float (*) (int)> channels)
{
    juce::AudioBuffer<float> audio ((int) channels.size(), length);

    for (int channel = 0; channel < audio.getNumChannels(); ++channel)
        for (int frame = 0; frame < length; ++frame)
            audio.setSample (channel, frame, channels.begin()[channel](frame));

    file.getParentDirectory().createDirectory();
    writeWav (file, audio, 0, length, 48000.0, 24, audio.getNumChannels());
    return file;
}

float silent (int) { return 0.0f; }
float quiet (int) { return 0.1f; }
float full (int) { return -1.0f; }
float ramp (int frame) { return (float) frame / 1000.0f; }

PatternSet setOf (std::initializer_list<std::pair<DrumCategory, const char*>> rows)
{
    PatternSet set;

    for (const auto& [category, text] : rows)
        set.basePatterns[category].steps = rowFromText (text);

    return set;
}

/** Its clock ticks only when it is told to. */
struct SteppedEngine : PatternPreviewEngine
{
    ~SteppedEngine() override { stop(); }

    void hiResTimerCallback() override {}
    void tick() { PatternPreviewEngine::hiResTimerCallback(); }

    void play (const PatternSet& set, const juce::File& kick)
    {
        sampleSourceCallback_ = [kick] (DrumCategory category) { return category == DrumCategory::Kick ? kick : juce::File(); };
        setPattern (&set);
        start();
    }

    const float* render()
    {
        getNextAudioBlock (juce::AudioSourceChannelInfo (output));
        return output.getReadPointer (1);
    }

    juce::AudioBuffer<float> output { 2, 1024 };
};

struct GMSampleGeneratorTests : juce::UnitTest
{
    GMSampleGeneratorTests() : UnitTest ("GMSampleGenerator", "sequencer") {}

    void runTest() override
    {
        beginTest ("without files the six drums are synthesised, the snare always alike");
        {
            const GMSampleGenerator first ({}), second ({});
            const auto at = [] (const GMSampleGenerator& sounds, DrumCategory category, int n) { return sounds.getSample (category).getSample (0, n); };

            for (const auto category : patternSetCategories)
            {
                expectEquals (first.getSample (category).getNumSamples(), 11025);
                expect (juce::Range (0.2f, 1.0f).contains (first.getSample (category).getMagnitude (0, 11025)));
            }

            expectWithinAbsoluteError (at (first, DrumCategory::Kick, 0), 0.42279f, 1.0e-4f);
            expectWithinAbsoluteError (at (first, DrumCategory::Snare, 0), 0.30303f, 1.0e-4f);
            expectEquals (at (first, DrumCategory::Snare, 500), at (second, DrumCategory::Snare, 500));
            expect (at (first, DrumCategory::HiHat, 5) != at (second, DrumCategory::HiHat, 5));
            expectEquals (first.getSample (DrumCategory::Clap).getNumSamples(), 0);
        }

        beginTest ("the best name wins over the nearest folder, and a file becomes mono with a limited peak");
        {
            const TemporaryFolder folder;
            writeSound (folder.getChildFile ("app/bin/Samples/kick.wav"), 10, { quiet });
            writeSound (folder.getChildFile ("app/Samples/808_kick.wav"), 20, { silent, full });
            writeSound (folder.getChildFile ("Samples/808_kick.wav"), 30, { quiet });
            folder.getChildFile ("Samples/808_snare.wav").replaceWithText ("no audio");
            writeSound (folder.getChildFile ("Samples/snare.wav"), 40, { full });

            const GMSampleGenerator sounds (GMSampleGenerator::getSearchFolders (folder.getChildFile ("app/bin")));
            expectEquals (sounds.getSample (DrumCategory::Kick).getNumSamples(), 20);
            expectWithinAbsoluteError (sounds.getSample (DrumCategory::Kick).getSample (0, 3), -0.5f, 1.0e-4f);
            expectWithinAbsoluteError (sounds.getSample (DrumCategory::Snare).getSample (0, 39), -0.9f, 1.0e-4f);
        }
    }
};

struct PatternPreviewEngineTests : juce::UnitTest
{
    PatternPreviewEngineTests() : UnitTest ("PatternPreviewEngine", "sequencer") {}

    void runTest() override
    {
        const TemporaryFolder folder;
        const auto rampFile = writeSound (folder.getChildFile ("ramp.wav"), 900, { ramp });
        const auto kickOnly = setOf ({ { DrumCategory::Kick, "x..." } });
        const auto& builtIn = GMSampleGenerator::getInstance();

        beginTest ("a user's sample plays at half level and at its own pitch, without locks or allocations");
        {
            SteppedEngine engine;
            engine.play (kickOnly, rampFile);
            engine.prepareToPlay (512, 48000.0);
            engine.triggerStep (0);

            const auto numViolations = [&]
            {
                const RealtimeGuard guard;
                engine.render();
                return guard.numViolations();
            }();

            expectEquals (numViolations, 0);

            for (const auto& [frame, value] : { std::pair { 100, 0.05f }, { 898, 0.449f }, { 899, 0.0f } })
                expectWithinAbsoluteError (engine.output.getSample (1, frame), value, 1.0e-5f);
        }

        beginTest ("the loop is as long as the first row, and a drum without a sample has the built-in sound");
        {
            auto set = setOf ({ { DrumCategory::Kick, "x.." }, { DrumCategory::Snare, "...xxx" } });
            set.subcategoryPatterns["808"] = { DrumCategory::Kick, "808", { { rowFromText ("..x") } } };
            SteppedEngine engine;
            engine.play (set, rampFile);
            std::string heard;

            for (int step = 0; step < 7; ++step)
            {
                engine.tick();
                heard += engine.render()[100] != 0.0f ? 'x' : '.';
            }

            expectEquals (heard, std::string ("x.xx.xx"));
            engine.triggerStep (3);
            expectWithinAbsoluteError (engine.render()[10], builtIn.getSample (DrumCategory::Snare).getSample (0, 10) * 1.496f * 0.5f, 1.0e-6f);
        }

        beginTest ("hits beyond sixteen voices are dropped, and a stop ends them all");
        {
            const auto set = setOf ({ { DrumCategory::Kick, "xx" }, { DrumCategory::Snare, ".x" } });
            SteppedEngine engine;
            engine.play (set, rampFile);

            for (int hit = 0; hit < 17; ++hit)
                engine.triggerStep (hit < 15 ? 0 : 1);

            expectWithinAbsoluteError (engine.render()[100], 16 * 0.05f * 48.0f / 44.1f, 1.0e-4f);
            engine.triggerStep (1);
            engine.setPattern (nullptr);
            engine.start();
            expect (! engine.isPlaying() && engine.render()[100] == 0.0f);
        }

        beginTest ("the last free voice goes to the first category by value");
        {
            const auto set = setOf ({ { DrumCategory::Kick, "x." }, { DrumCategory::Tom, ".x" }, { DrumCategory::Perc, ".x" } });
            SteppedEngine engine;
            engine.play (set, writeSound (folder.getChildFile ("silence.wav"), 5000, { silent }));

            for (int hit = 0; hit < 15; ++hit)
                engine.triggerStep (0);

            engine.triggerStep (1);
            expectWithinAbsoluteError (engine.render()[10], builtIn.getSample (DrumCategory::Tom).getSample (0, 10) * 0.5f, 1.0e-6f);
        }

        beginTest ("a step lasts its share of a bar at the limited tempo, in whole milliseconds");
        for (const auto& [bpm, stepsPerBar, milliseconds] : { std::tuple { 250.0, 16, 75 }, { 30.0, 16, 250 }, { 90.0, 16, 166 }, { 100.0, 12, 200 } })
        {
            auto set = kickOnly;
            set.gridSize = stepsPerBar;

            SteppedEngine engine;
            engine.setBpm (bpm);
            engine.play (set, {});
            expectEquals (engine.getTimerInterval(), milliseconds);
        }

        beginTest ("a long file is decoded in the background and takes the built-in sound's place");
        {
            const RecordedLog log;
            SteppedEngine engine;
            engine.play (kickOnly, writeSound (folder.getChildFile ("song.wav"), 100000, { quiet }));
            expectEquals (log.count ("Loaded user sample"), 0);
            expect (pumpMessagesUntil ([&] { return log.count ("Loaded user sample") == 1; }));
            engine.tick();
            expectWithinAbsoluteError (engine.render()[100], 0.05f, 1.0e-5f);
        }

        beginTest ("in a host its own clock is heard through the mixer, and restarting while it plays is safe");
        {
            const RecordedLog log;
            PluginPreviewService host;
            const juce::ScopedValueSetter inHost (ServiceLocator::pluginPreviewService_, &host);
            std::atomic<bool> isHeard { false }, isOver { false };

            std::thread audio ([&]
                               {
                                   for (juce::AudioBuffer<float> block (2, 64); ! isOver; std::this_thread::yield())
                                   {
                                       host.mixer.getNextAudioBlock (juce::AudioSourceChannelInfo (block));
                                       isHeard = isHeard || block.getMagnitude (0, 64) > 0.0f;
                                   }
                               });

            PatternPreviewEngine engine;
            engine.sampleSourceCallback_ = [&] (DrumCategory) { return rampFile; };
            engine.setPattern (&kickOnly);
            engine.start();
            expect (pumpMessagesUntil ([&] { return isHeard.load(); }));

            for (int round = 0; round < 50; ++round)
            {
                engine.start();
                engine.triggerStep (0);
            }

            isOver = true;
            audio.join();
        }
    }
};

GMSampleGeneratorTests gmSampleGeneratorTests;
PatternPreviewEngineTests patternPreviewEngineTests;

} // namespace
} // namespace kv5
