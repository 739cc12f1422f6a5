#include "audio/AudioRewrite.h"
#include "audio/AudioFormats.h"
#include "support/FullDisk.h"
#include "support/TemporaryFolder.h"

#include <sys/stat.h>

namespace kv5
{

struct AudioRewriteTests : juce::UnitTest
{
    AudioRewriteTests() : UnitTest ("AudioRewrite", "audio") {}

    static juce::AudioBuffer<float> noise (int numChannels, int numFrames)
    {
        juce::AudioBuffer<float> audio (numChannels, numFrames);
        juce::Random random (1);

        for (int channel = 0; channel < numChannels; ++channel)
            std::generate_n (audio.getWritePointer (channel), numFrames, [&] { return random.nextFloat() * 1.9f - 0.95f; });

        return audio;
    }

    static juce::File writeNoise (const juce::File& file, int bits)
    {
        juce::AudioFormatManager formats;
        formats.registerFormat (new juce::WavAudioFormat(), true);
        formats.registerFormat (new juce::AiffAudioFormat(), false);
        formats.registerFormat (new juce::FlacAudioFormat(), false);
        formats.registerFormat (new juce::OggVorbisAudioFormat(), false);
        const std::unique_ptr<juce::AudioFormatWriter> writer (
            formats.findFormatForFileExtension (file.getFileExtension())->createWriterFor (new juce::FileOutputStream (file), 48000.0, 2, bits, {}, 0));
        writer->writeFromAudioSampleBuffer (noise (2, 1000), 0, 1000);
        return file;
    }

    static std::vector<float> rightChannelOf (const juce::File& file)
    {
        const auto reader = openAudioFile (file);
        juce::AudioBuffer<float> audio (2, (int) reader->lengthInSamples);
        reader->read (&audio, 0, audio.getNumSamples(), 0, true, true);
        return { audio.getReadPointer (1), audio.getReadPointer (1) + audio.getNumSamples() };
    }

    void runTest() override
    {
        const TemporaryFolder folder;

        beginTest ("a trimmed file keeps its tags, where another reader finds them");
        {
            const auto file = folder.getChildFile ("tagged.wav");
            juce::WavAudioFormat wav;
            juce::StringPairArray tags;
            tags.set (juce::WavAudioFormat::riffInfoTitle, "Kick 7");
            tags.set (juce::WavAudioFormat::bwavOriginator, "Me");
            std::unique_ptr<juce::AudioFormatWriter> (wav.createWriterFor (new juce::FileOutputStream (file), 48000.0, 1, 24, tags, 0))
                ->writeFromAudioSampleBuffer (noise (1, 1002), 0, 1002);

            expect (trimAudioFile (file, { 0.0, 0.5 }).wasOk()); // leaves an odd number of bytes
            const std::unique_ptr<juce::AudioFormatReader> reader (wav.createReaderFor (new juce::FileInputStream (file), true));
            expectEquals ((int) reader->lengthInSamples, 501);

            for (const auto& key : tags.getAllKeys())
                expectEquals (reader->metadataValues[key], tags[key]);
        }

        beginTest ("a trim keeps the frames bit for bit, and both changes keep the format");
        for (const auto& [name, bits] : { std::pair ("a.wav", 16), { "b.WAV", 32 }, { "c.aif", 24 }, { "d.flac", 16 } })
        {
            const auto file = writeNoise (folder.getChildFile (name), bits);
            const auto before = rightChannelOf (file);
            const auto formatName = openAudioFile (file)->getFormatName();

            expect (trimAudioFile (file, { 0.25, 0.75 }).wasOk());
            expect (rightChannelOf (file) == std::vector (before.begin() + 250, before.begin() + 750), name);
            expect (trimAudioFile (file, { 1.0, 1.0 }).wasOk());
            expect (rightChannelOf (file) == std::vector { before[749] }, name);

            expect (rewriteAudioFile (file, noise (1, 300), 44100.0).wasOk());
            const auto reader = openAudioFile (file);
            expectEquals (reader->getFormatName(), formatName);
            expect ((int) reader->bitsPerSample == bits && reader->numChannels == 1 && reader->lengthInSamples == 300 && reader->sampleRate == 44100.0);
        }

        beginTest ("links still lead to their file, which stays private");
        {
            const auto file = writeNoise (folder.getChildFile ("linked.wav"), 16);
            const auto link = folder.getChildFile ("link.wav");
            const auto middle = folder.getChildFile ("middle.wav");
            file.createSymbolicLink (middle, true);
            middle.createSymbolicLink (link, true);
            chmod (file.getFullPathName().toRawUTF8(), 0600);

            expect (trimAudioFile (link, { 0.0, 0.5 }).wasOk() && link.isSymbolicLink() && middle.isSymbolicLink());
            expectEquals ((int) rightChannelOf (file).size(), 500);

            struct stat status;
            expect (stat (file.getFullPathName().toRawUTF8(), &status) == 0 && (status.st_mode & 0777) == 0600);
        }

        beginTest ("a failure leaves the file as it was, and nothing beside it");
        {
            const TemporaryFolder own;
            const auto wav = writeNoise (own.getChildFile ("a.wav"), 16), ogg = writeNoise (own.getChildFile ("b.ogg"), 32);
            const auto before = rightChannelOf (wav);

            expectEquals (trimAudioFile (ogg, { 0.0, 0.5 }).getErrorMessage(), juce::String ("Only WAV, AIFF and FLAC files can be changed in place."));
            expect (trimAudioFile (own.getChildFile ("gone.wav"), { 0.0, 0.5 }).failed());
            expect (rewriteAudioFile (wav, {}, 44100.0).failed());
            expect (overwriteWithCopy (wav, own.getChildFile ("gone.wav")).failed());

            const auto onFullDisk = [&]
            {
                const FullDisk fullDisk (1000);
                return std::pair (trimAudioFile (wav, { 0.0, 0.5 }), overwriteWithCopy (wav, ogg));
            }();

            expect (onFullDisk.first.getErrorMessage().contains ("a.wav") && onFullDisk.second.failed());
            expect (rightChannelOf (wav) == before);
            expectEquals (own.get().getNumberOfChildFiles (juce::File::findFiles), 2);
        }
    }
};

static AudioRewriteTests audioRewriteTests;

} // namespace kv5
