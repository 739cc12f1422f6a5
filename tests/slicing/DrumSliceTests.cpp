#include "audio/AudioFileIO.h"
#include "slicing/AttackCuts.h"
#include "slicing/DrumSliceService.h"
#include "support/DrumLoopGenerator.h"
#include "support/FullDisk.h"
#include "support/Signals.h"
#include "support/TemporaryFolder.h"

namespace
{
constexpr double sampleRate = 44100.0;
constexpr int hop = 512;

using Config = kv5::DrumSliceService::Config;
using Onsets = juce::Array<double>;

/** Collects a slicer's events. */
struct EventRecorder
{
    explicit EventRecorder (kv5::DrumSliceService& slicer)
    {
        slicer.onVisualizationEvent = [this] (const juce::var& event) { events.push_back (event); };
    }

    std::vector<juce::var> ofType (const juce::String& type) const
    {
        std::vector<juce::var> found;
        std::copy_if (events.begin(), events.end(), std::back_inserter (found), [&] (const juce::var& event)
                      { return event["type"] == juce::var (type); });
        return found;
    }

    /** One property of all events of a type, as "1 2 3". */
    juce::String list (const juce::String& type, const juce::String& property) const
    {
        juce::StringArray values;
        for (const auto& event : ofType (type))
            values.add (event[juce::Identifier (property)].toString());

        return values.joinIntoString (" ");
    }

    /** The types in the order they came, repeats left out. */
    juce::String order() const
    {
        juce::StringArray types;
        for (const auto& event : events)
            if (types.isEmpty() || types.strings.getLast() != event["type"].toString())
                types.add (event["type"].toString());

        return types.joinIntoString (" ");
    }

    std::vector<juce::var> events;
};

/** Four hits of a falling 200 Hz tone, half a second apart. */
juce::AudioBuffer<float> fourHits()
{
    juce::AudioBuffer<float> buffer (1, 88200);
    buffer.clear();

    for (int hit = 0; hit < 4; ++hit)
        for (int i = 0; i < 8000; ++i)
            buffer.setSample (0,
                              11125 + 22050 * hit + i,
                              (float) (0.8 * std::sin (juce::MathConstants<double>::twoPi * 200.0 * i / sampleRate)
                                       * std::pow (1.0 - i / 8000.0, 4)));

    return buffer;
}

juce::String lengths (const juce::Array<juce::File>& files)
{
    juce::StringArray result;
    for (const auto& file : files)
        result.add (juce::String (kv5::readWholeFile (file)->buffer.getNumSamples()));

    return result.joinIntoString (" ");
}
} // namespace

struct DrumSliceTests : juce::UnitTest
{
    DrumSliceTests() : UnitTest ("DrumSlice", "slicing") {}

    void runTest() override
    {
        testWholeRoad();
        testLowRate();
        testFailures();
        testPeakPicking();
        testCutsLieAtTheHits();
        testAttacksStayWhole();
        testQuietPassages();
        testDetectionPaths();
        testMelBank();
        testSupervision();
        testExport();
    }

    void testWholeRoad()
    {
        beginTest ("a loop becomes one file for each hit, and every run gets a folder of its own");
        const TemporaryFolder folder;
        const auto input = folder.getChildFile ("loop.wav");
        expect (kv5::writeWav (input, fourHits(), 0, 88200, sampleRate, 32, 1));

        kv5::DrumSliceService slicer;
        const EventRecorder recorder (slicer);
        const auto result = slicer.process (input, {}, "te:st_");

        expectEquals (result.error, juce::String());
        expect (result.outputDir.getFileName().startsWith ("te_st_2"));
        expectEquals (recorder.list ("fft_info", "frames"), juce::String ("173"));
        expectEquals (recorder.list ("peak_detected", "frame"), juce::String ("21 64 107 150"));
        expectEquals (juce::JSON::toString (recorder.ofType ("slices").at (0)["positions"], true),
                      juce::String ("[0, 10240, 32256, 54272, 76800, 88200]"));
        expectEquals (lengths (result.files), juce::String ("64 21194 21160 21638 10988"));
        expectEquals (result.files.getLast().getFileName(), juce::String ("sample_004.wav"));
        expectEquals (recorder.order(),
                      juce::String ("fft_info phase_start mel_progress phase_start flux_progress flux_chunk phase_start "
                                    "peak_detected phase_complete phase_start supervision_progress onset_supervised "
                                    "supervision_progress onset_supervised supervision_progress onset_supervised "
                                    "supervision_progress onset_supervised phase_complete slices slicing_progress"));

        slicer.onVisualizationEvent = nullptr;
        const auto again = slicer.process (input, {}, "te:st_");
        expect (again.outputDir != result.outputDir);
        expectEquals (lengths (again.files), lengths (result.files));

        result.outputDir.deleteRecursively();
        again.outputDir.deleteRecursively();
    }

    void testLowRate()
    {
        beginTest ("a loop of 22.05 kHz is cut where the same is at 44.1");
        const TemporaryFolder folder;
        const auto loop = DrumLoopGenerator (2).make (150.0, 8.0);
        const auto half = loop.getNumSamples() / 2;
        juce::AudioBuffer<float> halved (1, half);
        for (int i = 0; i < half; ++i)
            halved.setSample (0, i, 0.5f * (loop.getSample (0, 2 * i) + loop.getSample (0, 2 * i + 1)));

        const auto cutsOf = [&] (const juce::AudioBuffer<float>& audio, double rate)
        {
            const auto input = folder.getChildFile ("loop.wav");
            expect (kv5::writeWav (input, audio, 0, audio.getNumSamples(), rate, 32, 1));
            kv5::DrumSliceService slicer;
            const EventRecorder recorder (slicer);
            slicer.process (input, {}, "test_").outputDir.deleteRecursively();
            std::vector<double> seconds;
            for (const auto& position : *recorder.ofType ("slices").at (0)["positions"].getArray())
                seconds.push_back ((double) position / rate);

            return seconds;
        };

        const auto expected = cutsOf (loop, sampleRate), found = cutsOf (halved, sampleRate / 2.0);
        const auto numMissed = std::count_if (expected.begin(), expected.end(), [&] (double cut)
        { return std::none_of (found.begin(), found.end(), [cut] (double other) { return std::abs (other - cut) < 0.025; }); });
        expectLessThan (10 * (int) numMissed, (int) expected.size());
    }

    void testFailures()
    {
        beginTest ("a file that can't be sliced gives a reason and no folder");
        const TemporaryFolder folder;
        const auto text = folder.getChildFile ("notes.wav"), empty = folder.getChildFile ("empty.wav"), good = folder.getChildFile ("good.wav");
        text.replaceWithText ("not audio");
        kv5::writeWav (empty, fourHits(), 0, 0, sampleRate, 16, 1);
        kv5::writeWav (good, fourHits(), 0, 88200, sampleRate, 16, 1);

        kv5::DrumSliceService slicer;
        slicer.onVisualizationEvent = [] (const juce::var&) { throw std::runtime_error ("viewer failed"); };

        const std::pair<juce::File, const char*> cases[] = { { folder.getChildFile ("missing.wav"), "Input not found" },
                                                             { text, "Unsupported format" },
                                                             { empty, "No slices produced" },
                                                             { good, "viewer failed" } };
        for (const auto& [file, error] : cases)
        {
            const auto result = slicer.process (file, {}, "test_");
            expectEquals (result.error, juce::String (error));
            expect (result.outputDir == juce::File() && result.files.isEmpty());
        }

        slicer.onVisualizationEvent = nullptr;
        const auto onFullDisk = [&] { return FullDisk (0), slicer.process (good, {}, "test_"); }();
        expectEquals (onFullDisk.error, "Could not write slices to " + onFullDisk.outputDir.getFullPathName());
        onFullDisk.outputDir.deleteRecursively();
    }

    void testPeakPicking()
    {
        beginTest ("a peak that stands out is an onset at its own frame, and only once");
        struct Case
        {
            std::vector<std::pair<int, float>> peaks;
            const char* onsetFrames;
        };

        // At this rate and hop the smallest gap is 3 frames.
        const Case cases[] = { { { { 20, 5.0f } }, "20" },
                               { { { 18, 0.2f }, { 19, 0.6f }, { 20, 1.0f } }, "20" },
                               { { { 20, 1.0f }, { 21, 1.0f } }, "20" },
                               { { { 20, 1.0f }, { 23, 0.9f } }, "20" },
                               { { { 20, 1.0f }, { 24, 0.9f } }, "20 24" },
                               { { { 20, 1.0f }, { 40, 0.06f } }, "20" },
                               { { { 0, 1.0f }, { 49, 1.0f } }, "" },
                               { {}, "" } };

        for (const auto& [peaks, onsetFrames] : cases)
        {
            juce::Array<float> flux;
            flux.insertMultiple (0, 0.0f, 50);
            for (const auto& [frame, value] : peaks)
                flux.set (frame, value);

            kv5::DrumSliceService slicer;
            const EventRecorder recorder (slicer);
            const auto onsets = slicer.completeOnsetDetectionKV4Compatible (flux, sampleRate, hop, {});

            expectEquals (recorder.list ("peak_detected", "frame"), juce::String (onsetFrames));
            expectEquals (onsets.size(), (int) recorder.ofType ("peak_detected").size());
        }
    }

    void testCutsLieAtTheHits()
    {
        beginTest ("every hit gets one cut, shortly before it, whoever computes the bands");
        const auto loop = signals::loopA();
        kv5::DrumSliceService slicer;
        kv5::DrumSliceService::BandFrames bands;
        const auto detected = slicer.detectOnsets (loop, sampleRate, {}, &bands);
        const auto cuts = slicer.supervise (bands, sampleRate, detected, {});

        expect (detected == slicer.detectOnsets (loop, sampleRate, {}));
        expect (cuts == slicer.supervise (loop, sampleRate, detected, {}));

        for (int hit = 1; hit <= 7; ++hit)
        {
            const auto leadsHit = [time = 0.25 * hit] (double cut) { return cut <= time && cut > time - 0.03; };
            expectEquals ((int) std::count_if (cuts.begin(), cuts.end(), leadsHit), 1, "hit " + juce::String (hit));
        }

        beginTest ("a kick gets a cut of its own although a hat rings on over it, a rumble far below it gets none");
        juce::AudioBuffer<float> beat (1, 88200);
        beat.clear();
        for (int start : { 11025, 44100 })
        {
            beat.addFrom (0, start, signals::hat(), 0, 0, 22050);
            beat.addFrom (0, start + 4410, signals::kick(), 0, 0, 22050, 0.5f);
        }

        for (int i = 0; i < beat.getNumSamples(); ++i)
            beat.addSample (0, i, (i < 77175 ? 0.002f : 0.02f) * (float) std::sin (juce::MathConstants<double>::twoPi * 60.0 * i / sampleRate));

        expectEquals (slicer.detectOnsets (beat, sampleRate, {}).size(), 4);
    }

    void testAttacksStayWhole()
    {
        beginTest ("a cut inside an attack goes back to just before it");
        juce::AudioBuffer<float> audio (2, 44100);
        audio.clear();

        // A low tone throughout; in it a quiet hat on one side at 0.3 s, a loud stroke at 0.6 s, and a loud hat at 0.9 s that a
        // separation lets swell for 15 ms before.
        for (int i = 0; i < audio.getNumSamples(); ++i)
        {
            const auto tone = (float) std::sin (juce::MathConstants<double>::twoPi * 60.0 * i / sampleRate);
            audio.setSample (0, i, (i < 26460 ? 0.2f : 0.9f) * tone);
            const auto hat = i >= 13230 && i < 15000 ? 0.05f : i >= 39690 ? 0.5f : i >= 39030 ? 0.03f : 0.0f;
            audio.setSample (1, i, i % 2 == 0 ? hat : -hat);
        }

        const std::pair<Onsets, Onsets> cases[] = { { { 0.305, 0.615 }, { 0.298, 0.598 } },
                                                    { { 0.295, 0.5, 0.8 }, { 0.295, 0.5, 0.8 } }, // before an attack, or at none
                                                    { { 0.2995, 0.31 }, { 0.2995, 0.2995 } },     // not past the cut before
                                                    { { 0.605, 0.621 }, { 0.598, 0.598 } },       // two in one attack leave no sliver
                                                    { { 0.7, 0.305 }, { 0.7, 0.305 } },           // nor forwards to it
                                                    { { 0.895 }, { 0.895 } },                     // not before the swell
                                                    { { 0.01, 1.5 }, { 0.0, 1.5 } } };

        for (const auto& [cuts, expected] : cases)
        {
            const auto moved = kv5::moveCutsBeforeAttacks (audio, sampleRate, cuts);

            for (int i = 0; i < expected.size(); ++i)
                expectWithinAbsoluteError (moved[i], expected[i], 0.0002);
        }

        beginTest ("no slice of a played loop ends in the next hit");
        const TemporaryFolder folder;
        const auto input = folder.getChildFile ("loop.wav");
        const auto loop = DrumLoopGenerator (2).make (120.0, 8.0);
        expect (kv5::writeWav (input, loop, 0, loop.getNumSamples(), sampleRate, 32, 1));
        const auto result = kv5::DrumSliceService().process (input, {}, "test_");
        expectGreaterThan (result.files.size(), 24);

        for (const auto& file : result.files)
        {
            const auto slice = kv5::readWholeFile (file)->buffer;
            constexpr int numLast = 530, numBefore = 1320;

            if (const auto last = slice.getNumSamples() - numLast; last >= numBefore)
                expectLessThan (slice.getMagnitude (last, numLast), 2.0f * slice.getMagnitude (last - numBefore, numBefore), file.getFileName());
        }

        result.outputDir.deleteRecursively();
    }

    void testQuietPassages()
    {
        beginTest ("what a separation leaves of other instruments, where the drums rest, gets no cuts");
        juce::AudioBuffer<float> audio (2, 4 * 44100);
        audio.clear();
        juce::FloatVectorOperations::fill (audio.getWritePointer (0), 0.005f, audio.getNumSamples());

        for (const auto& [seconds, level] : { std::pair (0.5, 0.02f), { 1.5, 0.8f }, { 1.8, 0.02f }, { 3.0, 0.05f } })
            audio.setSample (1, juce::roundToInt (seconds * sampleRate), level);

        expect (kv5::dropCutsInQuietPassages (audio, sampleRate, { 0.5, 1.5, 1.8, 3.0 }) == Onsets ({ 1.5, 1.8, 3.0 }), "the last one is a soft hit");
    }

    void testDetectionPaths()
    {
        beginTest ("both detection paths find the same onsets, in buffers of any length");
        const auto hits = fourHits();
        kv5::DrumSliceService slicer;
        const EventRecorder recorder (slicer);

        const auto expected = slicer.detectOnsetsCPUOptimized (hits, sampleRate, {});
        expectEquals (expected.size(), 4);
        expect (slicer.detectOnsetsLegacy (hits, sampleRate, {}) == expected);

        const auto statistics = recorder.ofType ("flux_stats");
        expectEquals ((int) statistics.size(), 1);
        expectEquals ((double) statistics[0]["min"], 0.0);
        expectEquals ((double) statistics[0]["max"], 1.0);

        for (int length : { 0, 1, 511, 1500 })
            expect (slicer.detectOnsets (juce::AudioBuffer<float> (const_cast<float**> (hits.getArrayOfReadPointers()), 1, length), sampleRate, {}).isEmpty());
    }

    void testMelBank()
    {
        beginTest ("the mel bank has triangles of equal area");
        std::vector<std::vector<float>> bank;
        kv5::DrumSliceService::buildMelFilterBank (sampleRate, 2048, 128, 0.0f, 22050.0f, bank);

        expectEquals ((int) bank.size(), 128);
        expectEquals ((int) bank[0].size(), 1025);
        expectWithinAbsoluteError (bank[0][1], 0.0224015f, 1.0e-7f);
        expectWithinAbsoluteError (bank[0][2], 0.0197051f, 1.0e-7f);
        expectEquals (bank[0][0] + bank[0][3], 0.0f);
    }

    void testSupervision()
    {
        beginTest ("an onset moves to a transient at most three frames away");
        juce::AudioBuffer<float> click (1, 88200);
        click.clear();
        click.setSample (0, 100 * hop, 1.0f);

        kv5::DrumSliceService slicer;
        const auto frameOf = [&] (double onset, const Config& config)
        {
            const auto moved = slicer.supervise (click, sampleRate, { onset }, config);
            return moved.isEmpty() ? -1 : juce::roundToInt (moved[0] * sampleRate / hop);
        };

        // The first window that reaches the click begins almost two frames before it.
        const auto transient = frameOf (100 * hop / sampleRate, {});
        expect (transient >= 98 && transient <= 100);
        expectEquals (frameOf ((transient - 3) * hop / sampleRate, {}), transient);
        expectEquals (frameOf ((transient - 4) * hop / sampleRate, {}), transient - 4);
        expectEquals (frameOf (60.0, {}), 88200 / hop);

        Config strict;
        strict.minNovelty = 1.0f;
        expectEquals (frameOf (0.2, strict), -1);
        expectEquals (frameOf (transient * hop / sampleRate, strict), transient);
    }

    void testExport()
    {
        beginTest ("slices lose the silence and the blip that lead them");
        struct Case
        {
            const char* what;
            int numChannels;
            std::vector<juce::Range<int>> loud;
            Onsets onsets;
            const char* lengths;
        };

        const Case cases[] = { { "cut at the onsets", 1, { { 0, 88200 } }, { 0.5, 1.0 }, "22050 22050 44100" },
                               { "onsets at both ends", 2, { { 0, 88200 } }, { 0.0, 2.0 }, "88200" },
                               { "doubled, unordered and late onsets", 1, { { 0, 88200 } }, { 1.0, 1.0, 0.5, 9.0 }, "44100 66150" },
                               { "silence", 2, { { 1000, 88200 } }, {}, "87264" },
                               { "silence within the margin", 1, { { 64, 88200 } }, {}, "88200" },
                               { "blip", 1, { { 0, 256 }, { 1024, 88200 } }, {}, "87240" },
                               { "soft hit before the swell of the next", 1, { { 0, 256 }, { 87500, 88200 } }, {}, "88200" },
                               { "burst too long for a blip", 1, { { 0, 1280 }, { 4096, 88200 } }, {}, "88200" },
                               { "gap too short for a blip", 1, { { 0, 256 }, { 768, 88200 } }, {}, "88200" },
                               { "nothing but silence", 1, {}, {}, "64" } };

        for (const auto& [what, numChannels, loud, onsets, expectedLengths] : cases)
        {
            for (const auto level : { 0.5f, 0.001f }) // a quiet recording is cut like a loud one
            {
                juce::AudioBuffer<float> source (numChannels, 88200);
                source.clear();
                for (const auto range : loud)
                    juce::FloatVectorOperations::fill (source.getWritePointer (numChannels - 1, range.getStart()), level, range.getLength());

                const TemporaryFolder folder;
                const auto files = kv5::DrumSliceService().exportSlices (source, sampleRate, onsets, folder.get());
                expectEquals (lengths (files), juce::String (expectedLengths), what);
                expectEquals (kv5::readWholeFile (files[0])->buffer.getNumChannels(), numChannels, what);
            }
        }

        beginTest ("six channels become their mean beside silence; a missing rate counts as 44100");
        juce::AudioBuffer<float> surround (6, 44100);
        surround.clear();
        juce::FloatVectorOperations::fill (surround.getWritePointer (3), 0.6f, 44100);

        const TemporaryFolder folder;
        const auto files = kv5::DrumSliceService().exportSlices (surround, 0.0, { 0.5 }, folder.get());
        expectEquals (lengths (files), juce::String ("22050 22050"));

        const auto mixed = kv5::readWholeFile (files[0]);
        expectEquals (mixed->sampleRate, 44100.0);
        expectEquals (mixed->buffer.getNumChannels(), 2);
        expectWithinAbsoluteError (mixed->buffer.getSample (0, 100), 0.1f, 0.0001f);
        expectEquals (mixed->buffer.getMagnitude (1, 0, 22050), 0.0f);

        expect (kv5::DrumSliceService().exportSlices (surround, sampleRate, {}, folder.getChildFile ("missing")).isEmpty());
    }
};

static DrumSliceTests drumSliceTests;
