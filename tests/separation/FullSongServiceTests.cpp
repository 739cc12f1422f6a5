#include "separation/FullSongService.h"
#include "core/EventBus.h"
#include "core/SafeFiles.h"
#include "audio/AudioFileIO.h"
#include "separation/StemCacheEntry.h"
#include "support/FullDisk.h"
#include "support/Signals.h"
#include "support/StandInModel.h"
#include "support/TemporaryFolder.h"
#include "support/TestSong.h"

#include <future>

namespace kv5
{

struct FullSongServiceTests : juce::UnitTest
{
    FullSongServiceTests() : UnitTest ("FullSongService", "separation") {}

    void runTest() override
    {
        installStandInModel();
        const TemporaryFolder folder;
        EventBus bus;
        FullSongService engine (bus);

        std::vector<int> percents;
        FullSongService::Config config;
        config.onProgress = [&percents] (int percent, const juce::String&) { percents.push_back (percent); };

        beginTest ("a song becomes four stems in place with it, which stay in the cache alone");
        {
            const auto song = writeTestSong (folder.getChildFile ("Drum Loop.wav"), 10.0);

            const auto separation = engine.separateDrums (song, config, "cached_");
            expectEquals (separation.error, juce::String());
            expect (percents == std::vector<int> { 0, 5, 12, 15, 53, 93, 96, 100, 100 });
            expect (separation.drumStemFile == separation.outputDir.getChildFile ("Drum Loop_Drums.wav"));
            expectStem (separation.outputDir.getChildFile ("Drum Loop_Drums.wav"), song, 0.5f);
            expectStem (separation.outputDir.getChildFile ("Drum Loop_Bass.wav"), song, 0.25f);
            expectStem (separation.outputDir.getChildFile ("Drum Loop_Other.wav"), song, 0.125f);
            expectStem (separation.outputDir.getChildFile ("Drum Loop_Vocals.wav"), song, 0.0625f);

            percents.clear();
            config.drumsOnly = false;
            const auto repeated = engine.separateDrums (song, config, "cached_");
            expect (percents == std::vector<int> { 0, 5, 10, 80, 100 });
            expect (repeated.drumStemFile == separation.drumStemFile && StemCacheEntry::isEntryFolder (separation.outputDir));
            expectEquals (countTemporaryFolders ("cached_*"), 0);
        }

        beginTest ("songs are separated in turn, and who waited for the same one gets its stems");
        {
            const auto song = writeTestSong (folder.getChildFile ("wanted twice.wav"));
            juce::WaitableEvent isWaiting;
            juce::StringArray course;
            std::future<FullSongService::Result> second;

            FullSongService::Config secondConfig;
            secondConfig.onProgress = [&] (int, const juce::String& message)
            {
                course.add (message);

                if (message.startsWith ("Waiting"))
                    isWaiting.signal();
            };

            FullSongService::Config firstConfig;
            firstConfig.onProgress = [&] (int, const juce::String& message)
            {
                if (message != "Loading audio")
                    return;

                second = std::async (std::launch::async, [&] { return FullSongService (bus).separateDrums (song, secondConfig, "second_"); });
                expect (isWaiting.wait (10000));
            };

            const auto separation = engine.separateDrums (song, firstConfig, "first_");
            expect (second.get().drumStemFile == separation.drumStemFile);
            expectEquals (course.joinIntoString (", "),
                          juce::String ("Queued, Loading ONNX model, Waiting for another song, Stem cache hit, Stem cache hit, Separation complete"));
        }

        beginTest ("stems that the cache can't hold stay where they were written");
        {
            const auto song = writeTestSong (folder.getChildFile ("uncached.wav"));
            StemCacheEntry (song, config.modelFileName).getFolder().create();

            const auto separation = engine.separateDrums (song, config, "uncached_");
            expectStem (separation.drumStemFile, song, 0.5f);
            expectEquals (countTemporaryFolders ("uncached_*"), 1);
        }

        beginTest ("the drum stem of a song is cut into hits, and the slicer's events are passed on");
        {
            const auto loop = signals::loopA();
            const auto song = folder.getChildFile ("loop.wav");
            writeWav (song, loop, 0, loop.getNumSamples(), signals::sampleRate, 16, 1);

            int numEvents = 0;
            engine.onVisualizationEvent = [&numEvents] (const juce::var&) { ++numEvents; };
            percents.clear();
            const auto hits = engine.process (song, config, "fullSong_");

            expectEquals (hits.error, juce::String());
            expectEquals (hits.drumStemFile.getFileName(), juce::String ("loop_Drums.wav"));
            expectGreaterThan (hits.outputFiles.size(), 4);
            expectGreaterThan (numEvents, 4);
            expect (percents == std::vector<int> { 0, 5, 11, 14, 74, 77, 80, 80, 100 });
        }

        beginTest ("a separation that fails says why and leaves nothing behind");
        {
            const auto text = folder.getChildFile ("text.wav");
            text.replaceWithText ("no audio");
            const auto song = writeTestSong (folder.getChildFile ("song.wav"));
            const auto header = writeTestSong (folder.getChildFile ("header.wav"));
            {
                juce::FileOutputStream stream (header);
                stream.setPosition (header.getSize() - 44100 * 4);
                stream.truncate();
            }
            const auto cancel = [] { return true; };

            struct Case
            {
                juce::File song;
                juce::String model;
                std::function<bool()> shouldCancel;
                juce::String error;
            };

            for (const auto& [file, model, shouldCancel, error] : {
                     Case { folder.getChildFile ("none.wav"), "htdemucs.onnx", {}, "Input file not found" },
                     Case { song, "none.onnx", {}, "ONNX model not found: none.onnx (searched next to app/exe, bundle Contents, AppData/models, ProgramData, dev paths)" },
                     Case { text, "htdemucs.onnx", {}, "Failed to read input audio (unsupported format?): " + text.getFullPathName() },
                     Case { header, "htdemucs.onnx", {}, "Failed to read input audio (unsupported format?): " + header.getFullPathName() },
                     Case { song, "htdemucs.onnx", cancel, "Cancelled by user" },
                 })
            {
                FullSongService fresh (bus);
                fresh.shouldCancel = shouldCancel;
                FullSongService::Config fileConfig;
                fileConfig.modelFileName = model;

                expectEquals (fresh.separateDrums (file, fileConfig, "failed_").error, error);
                expect (! StemCacheEntry (file, model).getFolder().exists());
            }

            // Cancelled between separating and slicing.
            FullSongService fresh (bus);
            fresh.shouldCancel = [&percents] { return percents.back() == 80; };
            expectEquals (fresh.process (song, config, "failed_").error, juce::String ("Cancelled by user"));
            expectEquals (fresh.process (song, config, "failed_").error, juce::String ("Cancelled by user"));
            expect (StemCacheEntry (song, config.modelFileName).find().canServe (false));

            expectEquals (countTemporaryFolders ("failed_*"), 0);
        }
    }

    static int countTemporaryFolders (const juce::String& wildcard)
    {
        return juce::File::getSpecialLocation (juce::File::tempDirectory).getNumberOfChildFiles (juce::File::findDirectories, wildcard);
    }

    void expectStem (const juce::File& stemFile, const juce::File& songFile, float gain)
    {
        const auto stem = readWholeFile (stemFile);
        const auto song = readWholeFile (songFile);

        if (! stem || stem->buffer.getNumSamples() != song->buffer.getNumSamples())
        {
            expect (false, "no stem of the song's length: " + stemFile.getFullPathName());
            return;
        }

        auto difference = song->buffer;
        difference.applyGain (-gain);

        for (int channel = 0; channel < 2; ++channel)
            difference.addFrom (channel, 0, stem->buffer, channel, 0, stem->buffer.getNumSamples());

        expectLessThan (difference.getMagnitude (0, difference.getNumSamples()), 1.0e-4f, stemFile.getFileName());
    }
};

static FullSongServiceTests fullSongServiceTests;

//==============================================================================
struct StemCacheEntryTests : juce::UnitTest
{
    StemCacheEntryTests() : UnitTest ("StemCacheEntry", "separation") {}

    static void writeStem (const juce::File& file, int numFrames = 100)
    {
        juce::AudioBuffer<float> silence (1, numFrames);
        silence.clear();
        file.getParentDirectory().createDirectory();
        file.deleteFile();

        juce::WavAudioFormat wav;
        juce::FlacAudioFormat flac;
        auto& format = file.hasFileExtension ("flac") ? static_cast<juce::AudioFormat&> (flac) : wav;
        std::unique_ptr<juce::AudioFormatWriter> (format.createWriterFor (new juce::FileOutputStream (file), 44100.0, 1, 16, {}, 0))
            ->writeFromAudioSampleBuffer (silence, 0, numFrames);
    }

    void runTest() override
    {
        const TemporaryFolder folder;
        const auto song = folder.getChildFile ("song.wav");
        song.replaceWithText (juce::String::repeatedString ("x", 1000));
        song.setLastModificationTime (juce::Time (1700000000000));

        beginTest ("entries written by earlier versions are found");
        expectEquals (StemCacheEntry (song, "htdemucs.onnx").getFolder().getFileName(), juce::String ("d97c3f44c31696cc"));

        beginTest ("the drum stem is told from the others, even when the song's name speaks of drums");
        {
            struct Case
            {
                juce::String song;
                juce::StringArray stems;
                juce::String drums;
                bool servesAllStems;
            };

            for (const auto& [songName, stems, drums, servesAllStems] : {
                     Case { "Drum Loop", { "Drum Loop_Bass.wav", "Drum Loop_Drums.wav", "Drum Loop_Other.wav" }, "Drum Loop_Drums.wav", true },
                     Case { "Drum Loop", { "Drum Loop_Bass.wav", "Drum Loop_Other.wav" }, "", false },
                     Case { "x_drums", { "x_drums_Bass.wav", "x_drums_drums.flac" }, "x_drums_drums.flac", true },
                     Case { "a", { "a_other.wav", "drumkit.wav", "other_drums.wav" }, "other_drums.wav", true },
                     Case { "a", { "isolated drums.flac" }, "isolated drums.flac", false },
                     Case { ".hidden", { ".hidden_Bass.wav", ".hidden_Drums.wav" }, ".hidden_Drums.wav", true },
                 })
            {
                const StemCacheEntry entry (folder.getChildFile (songName + ".wav"), juce::Uuid().toString());

                for (const auto& stem : stems)
                    writeStem (entry.getFolder().getChildFile (stem));

                const auto found = entry.find();
                expectEquals (found.drums.getFileName(), drums);
                expect (found.canServe (true) == drums.isNotEmpty());
                expect (found.canServe (false) == servesAllStems);
            }
        }

        const StemCacheEntry entry (song, "htdemucs.onnx");
        const auto stems = folder.getChildFile ("stems");

        for (const auto* stem : { "~a_Bass.wav", "~a_Drums.wav", "~a_Other.wav", "~a_Vocals.wav" })
            writeStem (childNamed (stems, stem));

        beginTest ("a save that is interrupted leaves an entry that serves nobody");
        {
            childNamed (stems, "~a_Vocals.wav").appendText (juce::String::repeatedString ("x", 100000));
            writeStem (childNamed (entry.getFolder(), "~a_Drums.wav"));
            entry.getFolder().getChildFile ("left by a crash.part").create();
            {
                const FullDisk disk (50000);
                expectEquals (entry.save (stems).value_or (-1), 2);
            }
            expect (! entry.find().canServe (true));

            expectEquals (entry.save (stems).value_or (-1), 4);
            expect (entry.find().canServe (false));
            expectEquals (entry.getFolder().getNumberOfChildFiles (juce::File::findFiles), 4 + 1); // and the hash
        }

        beginTest ("stems that are damaged, empty or cut short are a miss until the next save");
        for (const int numFrames : { -1, 0, 50 })
        {
            const auto bass = childNamed (entry.getFolder(), "~a_Bass.wav");

            if (numFrames < 0)
                bass.replaceWithText ("no audio");
            else
                writeStem (bass, numFrames);

            expect (! entry.find().canServe (false));
            entry.save (stems);
            expect (entry.find().canServe (false));
        }

        beginTest ("songs of equal name, size and date keep their own stems, from their second separation on when both began at once");
        {
            const auto namesake = folder.getChildFile ("other/song.wav");
            namesake.create();
            namesake.replaceWithText (juce::String::repeatedString ("x", 500) + juce::String::repeatedString ("y", 500));
            namesake.setLastModificationTime (song.getLastModificationTime());

            entry.getFolder().deleteRecursively();
            const StemCacheEntry other (namesake, "htdemucs.onnx");
            entry.save (stems);
            other.save (stems);
            expect (entry.find().canServe (false) && ! other.find().canServe (true));

            StemCacheEntry (namesake, "htdemucs.onnx").save (stems);
            expect (entry.find().canServe (false) && StemCacheEntry (namesake, "htdemucs.onnx").find().canServe (false));
            entry.getFolder().deleteRecursively();
        }
    }
};

static StemCacheEntryTests stemCacheEntryTests;

} // namespace kv5
