#include "separation/FullSongSeparationService.h"
#include "core/EventBus.h"
#include "support/MessageLoop.h"
#include "support/StandInModel.h"
#include "support/TemporaryFolder.h"
#include "support/TestSong.h"
#include "support/WorkerHold.h"

namespace kv5
{

struct FullSongSeparationServiceTests : juce::UnitTest
{
    FullSongSeparationServiceTests() : UnitTest ("FullSongSeparationService", "separation") {}

    void runTest() override
    {
        installStandInModel();
        const TemporaryFolder folder;
        const auto first = writeTestSong (folder.getChildFile ("first.wav"));
        const auto missing = folder.getChildFile ("missing.wav");
        const auto third = writeTestSong (folder.getChildFile ("third.wav"));

        EventBus bus;
        juce::StringArray outcomes;
        juce::var payload;

        for (const auto* name : { "cancelled", "error", "complete", "batch.complete" })
            bus.subscribe (std::string ("fullSong.separation.") + name, [&, name] (const juce::var& value)
                           {
                               outcomes.add (name);
                               payload = value;
                           });

        // Under a sanitizer the model takes seconds.
        const auto waitForOutcome = [&] { return pumpMessagesUntil ([&] { return ! outcomes.isEmpty(); }, 60000); };

        beginTest ("a batch gives the drum stems in the order of the songs, without the failed one; no other run starts meanwhile");
        {
            WorkerHold hold;
            FullSongSeparationService service (bus);
            expect (service.startBatchSeparation ({ first, missing, third }));
            expect (hold.waitUntilReached());
            expect (! service.startSeparation (first));
            expect (! service.startBatchSeparation ({ first }));
            hold.release();
            expect (waitForOutcome());

            expectEquals (outcomes.joinIntoString (" "), juce::String ("batch.complete"));
            expect (service.hasUnconsumedBatchResult() && ! service.hasUnconsumedResult());
            const auto stems = service.consumeBatchResult();
            expect (! service.hasUnconsumedBatchResult());

            expectEquals ((int) stems.size(), 2);
            expectEquals (stems.front().getFileName(), juce::String ("first_Drums.wav"));
            expectEquals (stems.back().getFileName(), juce::String ("third_Drums.wav"));
            expect (payload == juce::var (juce::Array<juce::var> { stems.front().getFullPathName(), stems.back().getFullPathName() }));
        }

        beginTest ("one song: its outcome is announced, and a success waits to be taken");
        {
            FullSongSeparationService service (bus);

            outcomes.clear();
            expect (service.startSeparation (missing));
            expect (waitForOutcome());
            expectEquals (outcomes.joinIntoString (" ") + ": " + payload.toString(), juce::String ("error: Input file not found"));
            expect (! service.hasUnconsumedResult());
            expectEquals (service.consumeResult().error, payload.toString());

            outcomes.clear();
            expect (service.startBatchSeparation ({ missing }));
            expect (waitForOutcome());
            expectEquals (payload.toString(), juce::String ("No drum stems were extracted from the batch."));
            expectEquals (service.consumeResult().error, juce::String(), "a batch is no single song's outcome");

            outcomes.clear();
            expect (service.startSeparation (first));
            expect (waitForOutcome());
            expectEquals (outcomes.joinIntoString (" "), juce::String ("complete"));
            expect (service.hasUnconsumedResult());
            expectEquals (service.consumeResult().drumStemFile.getFullPathName(), payload.toString());
            expect (! service.hasUnconsumedResult());
        }

        beginTest ("a cancelled run announces only that; a service destroyed during a run announces nothing");
        {
            WorkerHold hold;
            auto service = std::make_unique<FullSongSeparationService> (bus);
            outcomes.clear();
            expect (service->startBatchSeparation ({ first, third }));
            expect (hold.waitUntilReached());
            service->cancelSeparation();
            hold.release();
            expect (waitForOutcome());
            expectEquals (outcomes.joinIntoString (" "), juce::String ("cancelled"));

            outcomes.clear();
            expect (service->startSeparation (first));
            service.reset();
            expect (deliverPostedMessages());
            expect (outcomes.isEmpty());
        }
    }
};

static FullSongSeparationServiceTests fullSongSeparationServiceTests;

} // namespace kv5
