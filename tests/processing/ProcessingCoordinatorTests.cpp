#include "audio/AudioFileIO.h"
#include "core/SafeFiles.h"
#include "processing/ProcessingCoordinatorService.h"
#include "processing/SelectionFile.h"
#include "separation/StemCacheEntry.h"
#include "support/DrumLoopGenerator.h"
#include "support/FullDisk.h"
#include "support/MessageLoop.h"
#include "support/StandInModel.h"
#include "support/TemporaryFolder.h"
#include "support/TestSong.h"
#include "support/WorkerHold.h"

namespace kv5
{

struct ProcessingCoordinatorTests : juce::UnitTest
{
    ProcessingCoordinatorTests() : UnitTest ("ProcessingCoordinator", "processing") {}

    /** A running service and what it published, from whatever thread. */
    struct Fixture
    {
        Fixture()
        {
            bus.subscribe ("processing.progress", [this] (const juce::var& progress) { note (percents, progress["pct"]); });
            bus.subscribe ("processing.error", [this] (const juce::var& error) { note (errors, error["code"]); });
            bus.subscribe ("processing.result", [this] (const juce::var& payload)
                           {
                               const std::lock_guard lock (mutex);
                               result = payload;
                           });
            service.initialise();
        }

        ~Fixture() { service.shutdown(); }

        void note (juce::StringArray& list, const juce::var& value)
        {
            const std::lock_guard lock (mutex);
            list.add (value.toString());
        }

        /** Runs one job to its end and returns its result, void after an error. */
        template <typename... Arguments>
        juce::var run (Arguments&&... arguments)
        {
            {
                const std::lock_guard lock (mutex);
                percents.clear();
                errors.clear();
                result = juce::var();
            }

            service.enqueue (std::forward<Arguments> (arguments)...);
            waitForEnd();
            return result;
        }

        void waitForEnd()
        {
            pumpMessagesUntil ([this]
                               {
                                   const std::lock_guard lock (mutex);
                                   return ! result.isVoid() || ! errors.isEmpty();
                               },
                               60000);
            waitUntilIdle();
        }

        juce::StringArray replaceErrors (const juce::StringArray& newErrors)
        {
            const std::lock_guard lock (mutex);
            return std::exchange (errors, newErrors);
        }

        /** The service accepts the next job a moment after it has told the end of the last. */
        void waitUntilIdle()
        {
            const auto told = replaceErrors ({});

            while (true)
            {
                bus.publish ("processing.enqueue", "text");

                if (! replaceErrors ({}).contains ("busy"))
                    break;
            }

            replaceErrors (told);
        }

        EventBus bus;
        ProcessingCoordinatorService service { bus };
        std::mutex mutex;
        juce::StringArray percents, errors;
        juce::var result;
    };

    static BeatGridInfo gridWithLoop (float bpm)
    {
        BeatGridInfo grid;
        grid.bpmResult.bpm = bpm;
        grid.selectionOffset = 8.0;
        grid.loops = { { 10.0, 12.0, 0, 4, 1.0f } };
        return grid;
    }

    static juce::File writeInput (const TemporaryFolder& folder, double seconds)
    {
        const auto mono = DrumLoopGenerator (2).make (120.0, seconds);
        juce::AudioBuffer<float> stereo (2, mono.getNumSamples());
        stereo.copyFrom (0, 0, mono, 0, 0, mono.getNumSamples());
        stereo.copyFrom (1, 0, mono, 0, 0, mono.getNumSamples());
        const auto file = folder.getChildFile ("take.wav");
        writeWav (file, stereo, 0, stereo.getNumSamples(), 44100.0, 16, 2);
        return file;
    }

    static int lengthOf (const juce::File& file)
    {
        const auto audio = readWholeFile (file);
        return audio ? audio->buffer.getNumSamples() : 0;
    }

    void runTest() override
    {
        const TemporaryFolder folder;
        const auto input = writeInput (folder, 4.0);
        Fixture fixture;

        beginTest ("a tempo-first job cuts the hits and the grid's loops out of the selection");
        {
            const auto result = fixture.run (input, 3, gridWithLoop (97.5f));
            expectEquals (fixture.percents.joinIntoString (" "), juce::String ("5 10 85 80 90 100"));
            expectEquals ((double) result["bpm"], 97.5);
            expect ((int) result["totalSlices"] > 8 && (int) result["totalSlices"] == result["outputs"].size());

            const auto loop = readWholeFile (juce::File (result["outputDir"].toString()).getChildFile ("LOOP_001_4bar_97.5bpm.wav"));
            const auto source = readWholeFile (input);
            expect (loop.has_value() && loop->buffer.getNumChannels() == 2 && loop->buffer.getNumSamples() == 88200);

            float largestDifference = 0.0f;

            for (int i = 0; i < 88200; ++i)
                largestDifference = juce::jmax (largestDifference, std::abs (loop->buffer.getSample (1, i) - source->buffer.getSample (1, 88200 + i)));

            expectLessThan (largestDifference, 1.0e-6f);
        }

        beginTest ("a grid without loops gives its tempo, and every hit once");
        {
            auto grid = gridWithLoop (140.0f);
            grid.loops.clear();
            const auto result = fixture.run (input, 3, grid);
            expectEquals ((double) result["bpm"], 140.0);
            expectEquals (juce::File (result["outputDir"].toString()).getNumberOfChildFiles (juce::File::findFiles, "sample_*.wav"), result["outputs"].size());
        }

        beginTest ("with a grid that only holds a place the tempo is estimated, all is cut into loops by it, and every hit comes once");
        {
            const auto song = writeInput (folder, 17.4);
            auto grid = gridWithLoop (97.5f);
            grid.bpmResult.detectorSource = "Default";
            const auto result = fixture.run (song, 3, grid);
            expectWithinAbsoluteError ((double) result["bpm"], 120.0, 0.5);
            expectEquals (fixture.percents.joinIntoString (" "), juce::String ("5 10 85 75 80 90 100"));

            const juce::File output (result["outputDir"].toString());
            const auto count = [&output] (const char* names) { return output.getNumberOfChildFiles (juce::File::findFiles, names); };
            expect (count ("LOOP_*_4bar_*bpm.wav") == 2 && count ("LOOP_003_1bar_*bpm.wav") == 1);
            expectEquals (count ("sample_*.wav") + 3, result["outputs"].size());

            grid.loops.clear();
            const auto slices = fixture.run (song, 4, grid, std::vector<double> { 0.0 });
            expectEquals (juce::File (slices["outputs"][0].toString()).getFileName(), juce::String ("slice_001.wav"));
            writeInput (folder, 4.0);
        }

        beginTest ("a grid job cuts loops and slices beside its input, each time into a new folder");
        {
            const auto result = fixture.run (input, 4, gridWithLoop (120.0f), std::vector<double> { 3.96875, 0.0, 2.03125 });
            const juce::File output (result["outputDir"].toString());
            expect (output.getParentDirectory() == input.getParentDirectory() && output.getFileName().startsWith ("take_slices"));
            expectEquals (fixture.percents.joinIntoString (" "), juce::String ("5 10 30 60 60 70 90 95 100"));
            expectEquals (lengthOf (output.getChildFile ("LOOP_001_4bar_120bpm.wav")), 88200);
            expectEquals (lengthOf (output.getChildFile ("slice_001_120bpm.wav")), 89578);
            expectEquals (lengthOf (output.getChildFile ("slice_003_120bpm.wav")), 1379);
            expectEquals ((int) result["totalSlices"], 2);

            const auto next = fixture.run (input, 4, gridWithLoop (120.0f), std::vector<double> { 1.0 });
            expectEquals (juce::File (next["outputDir"].toString()).getNumberOfChildFiles (juce::File::findFiles), 2);
            expectEquals (lengthOf (output.getChildFile ("slice_001_120bpm.wav")), 89578);
        }

        beginTest ("a selection that was rendered for a job goes with it, and what was cut stays");
        for (const auto mode : { 3, 4 })
        {
            const auto selection = SelectionFile::prepareNew();
            input.copyFileTo (selection);
            const auto result = fixture.run (selection, mode, gridWithLoop (120.0f), std::vector<double> { 0.0 });
            expect (juce::File (result["outputs"][0].toString()).existsAsFile());
            expect (! selection.exists() && selection.getParentDirectory().exists() == (mode == 4));
        }

        beginTest ("a job tells how many samples the disk didn't take");
        for (const auto& [mode, numUnwritten] : { std::pair { 3, 1 }, { 4, 2 } })
        {
            const FullDisk disk (200000); // enough for hits and short slices
            expectEquals ((int) fixture.run (input, mode, gridWithLoop (120.0f), std::vector<double> { 0.0, 3.5 })["unwritten"], numUnwritten);
        }

        beginTest ("a job that can't write any slice leaves no folder");
        {
            const auto countFolders = [&] { return folder.get().getNumberOfChildFiles (juce::File::findDirectories); };
            const auto numFolders = countFolders();
            const FullDisk disk (1000);
            fixture.run (input, 4, BeatGridInfo(), std::vector<double> { 0.0 });
            expectEquals (fixture.errors.joinIntoString (" "), juce::String ("slice_failed"));
            expectEquals (countFolders(), numFolders);
        }

        beginTest ("a slice is no duplicate of a loop that was not written");
        {
            auto grid = gridWithLoop (120.0f);
            grid.selectionOffset = 10.01; // the loop begins just before the selection
            const auto result = fixture.run (input, 4, grid, std::vector<double> { 0.0, 2.0 });
            expect ((int) result["totalLoops"] == 0 && (int) result["totalSlices"] == 2);
        }

        beginTest ("a song becomes the hits of its drum stem");
        {
            installStandInModel();
            const auto result = fixture.run (input, 2);
            expectEquals (fixture.percents.joinIntoString (" ").upToFirstOccurrenceOf (" 1", false, false), juce::String ("5 0 0 5"));
            expect (fixture.percents.joinIntoString (" ").endsWith (" 80 100 100"));
            expect (result["outputs"].size() > 8 && juce::File (result["drumStemFile"].toString()).existsAsFile());

            const FullDisk disk (40000); // enough for short hits
            const auto rest = fixture.run (input, 2);
            expectGreaterThan (rest["outputs"].size(), 0);
            expectGreaterThan ((int) rest["unwritten"], 0);
            expectEquals (rest["outputs"].size() + (int) rest["unwritten"], result["outputs"].size());
        }

        beginTest ("what can't be done is told by its code, and the next request is served");
        {
            fixture.run (folder.getChildFile ("none.wav"), 3);
            expectEquals (fixture.errors.joinIntoString (" "), juce::String ("no_input"));
            fixture.run (input, 7);
            expectEquals (fixture.errors.joinIntoString (" "), juce::String ("invalid_mode"));
            fixture.run (input, 4);
            expectEquals (fixture.errors.joinIntoString (" "), juce::String ("no_slice_data"));
            fixture.errors.clear();
            fixture.bus.publish ("processing.enqueue", "text");
            expectEquals (fixture.errors.joinIntoString (" "), juce::String ("bad_payload"));
            expect (fixture.run (input, 1)["outputs"].size() > 8);
        }

        beginTest ("a request during a job is refused and changes nothing for that job");
        {
            WorkerHold hold ("TEMPO-FIRST PIPELINE");
            fixture.result = juce::var();
            fixture.errors.clear();
            fixture.service.enqueue (input, 3, gridWithLoop (97.5f));
            expect (hold.waitUntilReached());
            fixture.service.enqueue (input, 3, gridWithLoop (60.0f));
            expectEquals (fixture.errors.joinIntoString (" "), juce::String ("busy"));
            fixture.errors.clear();
            hold.release();
            fixture.waitForEnd();
            expectEquals ((double) fixture.result["bpm"], 97.5);
        }

        beginTest ("slice points handed over as soon as a result is out are kept");
        {
            const auto id = fixture.bus.subscribe ("processing.result", [&] (const juce::var&)
                                                   { fixture.service.enqueue (input, 4, BeatGridInfo(), { 1.0, 2.0, 3.0 }); });
            fixture.run (input, 4, BeatGridInfo(), std::vector<double> { 1.0 });
            fixture.bus.unsubscribe ("processing.result", id);
            expectEquals ((int) fixture.run (input, 4)["totalSlices"], 3);
        }

        beginTest ("a subscriber that throws ends its job, not the program");
        {
            const auto id = fixture.bus.subscribe ("processing.viz", [] (const juce::var&) { throw std::runtime_error ("no picture"); });
            const auto errorId = fixture.bus.subscribe ("processing.error", [] (const juce::var& error)
                                                        {
                                                            if (error["code"] == "slice_failed")
                                                                throw std::runtime_error ("no words");
                                                        });
            fixture.run (input, 1);
            expect (fixture.errors.contains ("slice_failed"));
            fixture.bus.unsubscribe ("processing.viz", id);
            fixture.bus.unsubscribe ("processing.error", errorId);
        }

        beginTest ("one that throws before the job has begun leaves the service free");
        {
            const auto id = fixture.bus.subscribe ("processing.progress", [] (const juce::var&) { throw std::runtime_error ("no bar"); });
            expectThrows (fixture.service.enqueue (input, 1));
            fixture.bus.unsubscribe ("processing.progress", id);

            fixture.errors.clear();
            fixture.bus.publish ("processing.enqueue", "text");
            expectEquals (fixture.errors.joinIntoString (" "), juce::String ("bad_payload"));
        }

        beginTest ("a shutdown ends a separation before it is complete");
        {
            const auto song = writeTestSong (folder.getChildFile ("unfinished.wav"));
            const WorkerHold hold ("separate START", "processing threads...");
            fixture.service.enqueue (song, 2);
            expect (hold.waitUntilReached());
            fixture.service.shutdown();
            expect (! StemCacheEntry (song, "htdemucs.onnx").getFolder().exists());
            fixture.service.initialise();
        }

        beginTest ("a shutdown during a job waits for it and lets no result out; later requests are refused");
        {
            const WorkerHold hold ("TEMPO-FIRST PIPELINE", "processing threads...");
            fixture.result = juce::var();
            fixture.errors.clear();
            fixture.service.enqueue (input, 3, gridWithLoop (97.5f));
            expect (hold.waitUntilReached());
            fixture.service.shutdown();
            expect (fixture.result.isVoid());

            fixture.service.enqueue (input, 1);
            expectEquals (fixture.errors.joinIntoString (" "), juce::String ("shutting_down"));

            fixture.service.initialise();
            expect (fixture.run (input, 1)["outputs"].size() > 8);
        }
    }
};

static ProcessingCoordinatorTests processingCoordinatorTests;

} // namespace kv5
