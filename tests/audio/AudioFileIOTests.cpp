#include "audio/AudioFileIO.h"
#include "audio/AudioFormats.h"
#include "support/FullDisk.h"
#include "support/TemporaryFolder.h"

namespace kv5
{

struct AudioFileIOTests : juce::UnitTest
{
    AudioFileIOTests() : UnitTest ("AudioFileIO", "audio") {}

    void runTest() override
    {
        const TemporaryFolder folder;
        const auto file = folder.getChildFile ("a.wav");

        juce::AudioBuffer<float> ramp (1, 1000);
        for (int i = 0; i < 1000; ++i)
            ramp.setSample (0, i, (float) i / 1000.0f);

        beginTest ("a written range reads back and replaces the old file, in every bit depth");
        for (int bits : { 16, 24, 32 })
        {
            expect (writeWav (file, ramp, 100, 500, 48000.0, bits, 2, 64));
            const auto read = readWholeFile (file);
            expect (read.has_value() && read->buffer.getNumSamples() == 500 && read->buffer.getNumChannels() == 2);
            expectEquals (read->sampleRate, 48000.0);
            expectWithinAbsoluteError (read->buffer.getSample (0, 499), 0.599f, 1.0e-4f);
            expectEquals (read->buffer.getMagnitude (1, 0, 500), 0.0f);
        }

        beginTest ("an odd number of bytes, which the format pads, is a complete file");
        expect (writeWav (file, ramp, 0, 333, 44100.0, 24, 1));
        expectEquals (readWholeFile (file)->buffer.getNumSamples(), 333);

#if JUCE_LINUX
        beginTest ("a recording is refused when the memory can't hold it with what is made of it, while a song fits");
        expect (readWholeFile (file, {}, 120'000).has_value());
        expectThrowsType (readWholeFile (file, {}, 2'000'000'000), std::bad_alloc);
#endif

        beginTest ("non-finite samples are silent after reading");
        ramp.setSample (0, 3, std::numeric_limits<float>::quiet_NaN());
        expect (writeWav (file, ramp, 0, 1000, 44100.0, 32, 1));
        expectEquals (readWholeFile (file)->buffer.getSample (0, 3), 0.0f);

        beginTest ("a drive that goes while a file is read leaves silence, and no half of a song");
        for (int bits : { 16, 32 })
        {
            juce::AudioBuffer<float> loud (1, 1000);
            std::fill_n (loud.getWritePointer (0), 1000, 0.9f);
            expect (writeWav (file, loud, 0, 1000, 44100.0, bits, 1));
            const auto reader = openAudioFile (file);
            juce::FileOutputStream stream (file);
            expect (stream.setPosition (1000) && stream.truncate().wasOk());

            reader->read (&loud, 0, 1000, 0, true, true);
            expectLessOrEqual (loud.getMagnitude (0, 1000), 1.0f);
            expect (! readWholeFile (*reader).has_value());
        }

        beginTest ("a link stays a link, to the new content");
        {
            const auto link = folder.getChildFile ("link.wav");
            file.createSymbolicLink (link, true);
            expect (writeWav (link, ramp, 0, 200, 44100.0, 16, 1) && link.isSymbolicLink());
            link.deleteFile();
        }

        beginTest ("a failure is told and leaves the old file, and no other");
        expect (! writeWav (folder.getChildFile ("missing/a.wav"), ramp, 0, 1000, 44100.0, 16, 1));
        expect (! writeWav (file, ramp, 900, 200, 44100.0, 16, 1));
        expect (! readWholeFile (file, [] { return true; }).has_value());
        {
            const FullDisk fullDisk (1500);
            expect (! writeWav (file, ramp, 0, 1000, 44100.0, 16, 1));
        }
        const auto kept = readWholeFile (file);
        expect (kept.has_value() && kept->buffer.getNumSamples() == 200);
        expectEquals (folder.get().getNumberOfChildFiles (juce::File::findFiles), 1);
    }
};

static AudioFileIOTests audioFileIOTests;

} // namespace kv5
