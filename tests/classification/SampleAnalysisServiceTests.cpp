#include "audio/AudioFileIO.h"
#include "classification/SampleAnalysisService.h"
#include "classification/SpotlightBrowser.h"
#include "support/MessageLoop.h"
#include "support/Signals.h"
#include "support/TemporaryFolder.h"
#include "support/WorkerHold.h"

namespace kv5
{

struct SampleAnalysisServiceTests : juce::UnitTest
{
    SampleAnalysisServiceTests() : UnitTest ("SampleAnalysisService", "classification") {}

    void runTest() override
    {
        const TemporaryFolder folder;
        const auto kick = write (folder.getChildFile ("kick.wav"), signals::kick());
        const auto broken = folder.getChildFile ("broken.wav");
        broken.replaceWithText ("not audio");

        testSingleFiles (kick, broken);
        testFolder (folder.get());
        testCancel (broken);
        testShutdown (kick);
    }

    void testSingleFiles (const juce::File& kick, const juce::File& broken)
    {
        SampleAnalysisService service (bus);

        beginTest ("a loop gets its tempo");
        const TemporaryFolder folder;
        auto sixteenBeats = signals::beats128();
        sixteenBeats.setSize (1, (int) (7.5 * signals::sampleRate), true);

        const auto loop = service.analyzeSample (write (folder.getChildFile ("loop.wav"), sixteenBeats));
        expect (loop.isLoop && loop.drumType == DrumAnalyzer::DrumSubType::LongSample);
        expectWithinAbsoluteError (loop.bpm, 128.0f, 1.0f);
        expectEquals (loop.duration, 7.5f);

        beginTest ("the stored record answers until a new analysis is forced");
        SampleAnalysisService::AnalysisConfig config;
        config.analyzeDrums = false;
        service.analyzeSample (kick, config);
        expectEquals (service.analyzeSample (kick).getDrumTypeName(), juce::String ("Unknown"));

        config = {};
        config.forceReanalyze = true;
        const auto record = service.analyzeSample (kick, config);
        expect (record.drumType == DrumAnalyzer::DrumSubType::Kick808 && record.bpm == 0.0f && ! record.isLoop);
        expect (MetadataStore().load (kick).value_or (SampleMetadata()).color == DrumColors::Kick808);

        beginTest ("an unreadable file keeps its file facts and gets no sidecar");
        expectEquals (service.analyzeSample (broken).fileSize, broken.getSize());
        expect (! service.getCachedMetadata (broken));
    }

    void testFolder (const juce::File& folder)
    {
        beginTest ("a folder queued before the start is reported file by file, then once as a whole");
        const juce::ScopedValueSetter noIndex (SpotlightBrowser::sSearchTool, juce::File());
        SampleAnalysisService service (bus);
        std::map<juce::String, bool> successes;
        int numProgressCalls = 0;

        service.analyzeDirectory (
            folder, false,
            [&] (const juce::File& file, const SampleMetadata&, bool success) { successes[file.getFileName()] = success; },
            [&] (int, int, const juce::String&) { ++numProgressCalls; },
            noteTotals());
        service.initialise();

        expectTotals (1, 2);
        expect (successes == std::map<juce::String, bool> { { "broken.wav", false }, { "kick.wav", true } });
        expectEquals (numProgressCalls, 2);

        service.analyzeFiles ({}, nullptr, nullptr, noteTotals());
        expectTotals (0, 0);
    }

    void testCancel (const juce::File& broken)
    {
        beginTest ("a list that is cancelled while being queued finishes with what was queued");
        const WorkerHold silentLog ("no line");
        SampleAnalysisService service (bus);
        service.initialise();

        juce::Array<juce::File> files;
        files.insertMultiple (0, broken, 2000);
        int numCompleted = 0;

        std::thread queuing ([&]
                             {
                                 service.analyzeFiles (
                                     files,
                                     [&] (const juce::File&, const SampleMetadata&, bool) { ++numCompleted; },
                                     [&] (int, int, const juce::String&) { service.cancelAnalysis(); },
                                     noteTotals());
                             });

        expect (pumpMessagesUntil ([this] { return ! totals.empty(); }));
        queuing.join();
        expectTotals (0, numCompleted);
    }

    void testShutdown (const juce::File& kick)
    {
        beginTest ("shutting down reports the analysis in progress and drops the rest");

        WorkerHold hold ("Running drum");
        int numCalls = 0;

        {
            SampleAnalysisService service (bus);
            service.initialise();
            service.analyzeSampleAsync (kick, [&] (const auto&...) { ++numCalls; });

            std::shared_ptr<void> releaseWhenDropped (nullptr, [&] (void*) { hold.release(); });
            service.analyzeSampleAsync (kick, [&, held = std::move (releaseWhenDropped)] (const auto&...) { ++numCalls; });
            expect (hold.waitUntilReached());
        }

        expect (deliverPostedMessages());
        expectEquals (numCalls, 1);
    }

    SampleAnalysisService::FinishedCallback noteTotals()
    {
        return [this] (int succeeded, int total) { totals.emplace_back (succeeded, total); };
    }

    void expectTotals (int succeeded, int total)
    {
        expect (pumpMessagesUntil ([this] { return ! totals.empty(); }) && deliverPostedMessages());
        expect (std::exchange (totals, {}) == std::vector { std::pair (succeeded, total) });
    }

    static juce::File write (const juce::File& file, const juce::AudioBuffer<float>& audio)
    {
        writeWav (file, audio, 0, audio.getNumSamples(), signals::sampleRate, 32, 1);
        return file;
    }

    EventBus bus;
    std::vector<std::pair<int, int>> totals;
};

static SampleAnalysisServiceTests sampleAnalysisServiceTests;

} // namespace kv5
