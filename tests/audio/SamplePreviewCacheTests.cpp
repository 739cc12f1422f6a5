#include "audio/SamplePreviewCache.h"
#include "audio/AudioFormats.h"

#include "support/MessageLoop.h"
#include "support/TemporaryFolder.h"

namespace
{

struct Notices : kv5::SamplePreviewCache::Listener
{
    void sampleLoaded (const juce::File& file) override { loaded.add (file.getFileName()); }
    void loadingComplete (int count) override { batchSize = count; }

    juce::StringArray loaded;
    int batchSize = 0;
};

struct SamplePreviewCacheTests : juce::UnitTest
{
    SamplePreviewCacheTests() : UnitTest ("SamplePreviewCache", "audio") { kv5::registerAudioFormats (formats); }

    static juce::AudioBuffer<float> mono (int numFrames, float value = 0.5f)
    {
        juce::AudioBuffer<float> buffer (1, numFrames);
        juce::FloatVectorOperations::fill (buffer.getWritePointer (0), value, numFrames);
        return buffer;
    }

    static juce::File wav (const TemporaryFolder& folder, const juce::String& name, int numFrames)
    {
        const auto file = folder.getChildFile (name);
        kv5::writeWav (file, mono (numFrames), 0, numFrames, 1000.0, 16, 1);
        return file;
    }

    void runTest() override
    {
        beginTest ("the sample that was not used for longest makes room, and the budget holds");
        {
            kv5::SamplePreviewCache cache (formats, { 4000, 10000 });
            const auto folder = juce::File::getSpecialLocation (juce::File::tempDirectory);
            const auto a = folder.getChildFile ("A.wav"), b = folder.getChildFile ("B.wav"), c = folder.getChildFile ("C.wav"),
                       d = folder.getChildFile ("D.wav");

            for (const auto& file : { a, b, c })
                cache.cacheBuffer (file, mono (300), 44100.0);

            expect (cache.getSharedBuffer (a).first != nullptr && cache.isCached (folder.getChildFile ("a.WAV")) != juce::File::areFileNamesCaseSensitive());
            cache.cacheBuffer (d, mono (300), 44100.0);
            expect (cache.isCached (a) && ! cache.isCached (b) && cache.isCached (c) && cache.isCached (d));

            cache.cacheBuffer (c, mono (200, 0.25f), 48000.0);
            const auto copy = cache.getCachedSample (c);
            expectEquals (copy->buffer.getSample (0, 199), 0.25f);
            expectEquals (copy->sampleRate, 48000.0);

            cache.cacheBuffer (a, {}, 44100.0);
            expect (cache.isCached (a));
            expect (cache.getSharedBuffer (b).first == nullptr);

            const auto stats = cache.getStats();
            expectEquals ((int) stats.totalBytes, 3200);
            expectEquals (stats.hits, 2);
            expectEquals (stats.misses, 1);

            cache.cacheBuffer (a, mono (1001), 44100.0);
            expectEquals (cache.getStats().numEntries, 0);
        }

        beginTest ("files load in the background, what can't be played is left out");
        {
            const TemporaryFolder folder;
            kv5::SamplePreviewCache cache (formats, { 1 << 20, 500 });
            Notices notices;
            cache.addListener (&notices);

            const auto damaged = folder.getChildFile ("damaged.wav");
            damaged.replaceWithText ("no audio");
            const auto first = wav (folder, "first.wav", 100), longest = wav (folder, "longest.wav", 500);

            cache.requestPreload ({ first, damaged, folder.getChildFile ("missing.wav"), wav (folder, "empty.wav", 0),
                                    wav (folder, "tooLong.wav", 501), longest, first }, true);
            expect (pumpMessagesUntil ([&] { return notices.batchSize > 0; }));
            expectEquals (notices.batchSize, 2);
            expectEquals (notices.loaded.joinIntoString (" "), juce::String ("longest.wav first.wav"));

            const auto [buffer, sampleRate] = cache.getSharedBuffer (first);
            cache.invalidateFile (first);
            expect (! cache.isCached (first));
            expectEquals (sampleRate, 1000.0);
            expectWithinAbsoluteError (buffer->getSample (0, 99), 0.5f, 0.001f);

            beginTest ("a sample outlasts its file, but not another file of that name and size");
            longest.deleteFile();
            expect (cache.isCached (longest));
            wav (folder, "longest.wav", 500).setLastModificationTime (juce::Time (2020, 1, 1, 0, 0));
            expect (cache.getSharedBuffer (longest).first == nullptr);
        }

        beginTest ("a cache that goes while it loads tells nobody any more");
        {
            const TemporaryFolder folder;
            juce::Array<juce::File> files;

            for (int i = 0; i < 50; ++i)
                files.add (wav (folder, juce::String (i) + ".wav", 400));

            Notices notices;

            {
                kv5::SamplePreviewCache cache (formats);
                cache.addListener (&notices);
                cache.requestPreload (files, false);

                // By the second entry the notice of the first is on its way.
                while (cache.getStats().numEntries < 2)
                    juce::Thread::sleep (1);
            }

            deliverPostedMessages();
            expect (notices.loaded.isEmpty() && notices.batchSize == 0);
        }
    }

    juce::AudioFormatManager formats;
};

SamplePreviewCacheTests samplePreviewCacheTests;

} // namespace
