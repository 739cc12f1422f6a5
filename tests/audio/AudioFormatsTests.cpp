#include "audio/AudioFormats.h"
#include "audio/AudioFileIO.h"
#include "support/TemporaryFolder.h"
#include "support/TestData.h"

namespace kv5
{

namespace
{

using Bytes = std::string;
using namespace std::string_literals;

constexpr int numFrames = 22050;

float sineAt (juce::int64 frame)
{
    return 0.5f * (float) std::sin (juce::MathConstants<double>::twoPi * 441.0 * (double) frame / 44100.0);
}

Bytes encodeSine (juce::AudioFormat&& format, int bits, int numChannels = 2)
{
    juce::AudioBuffer<float> sine (numChannels, numFrames);

    for (int channel = 0; channel < numChannels; ++channel)
        for (int i = 0; i < numFrames; ++i)
            sine.setSample (channel, i, sineAt (i));

    juce::MemoryBlock block;
    std::unique_ptr<juce::AudioFormatWriter> (format.createWriterFor (new juce::MemoryOutputStream (block, false), 44100.0, (unsigned int) numChannels, bits, {}, 4))
        ->writeFromAudioSampleBuffer (sine, 0, numFrames);
    return { block.begin(), block.end() };
}

/** Overwrites bytes, counting from the first place where a name stands. */
Bytes patched (Bytes file, const char* name, size_t offset, const Bytes& bytes)
{
    return file.replace (file.find (name) + offset, bytes.size(), bytes);
}

/** Silent frames: one at 320 kbit/s, the others at 32. */
[[maybe_unused]] Bytes variableRateMp3 (int numMp3Frames)
{
    auto file = "\xff\xfb\xe0\x04"s + Bytes (1040, '\0');

    for (int i = 1; i < numMp3Frames; ++i)
        file += "\xff\xfb\x10\x04"s + Bytes (100, '\0');

    return file;
}

/** A block of 65535 silent frames that is numbered as the last of 200 million. */
[[maybe_unused]] Bytes lastBlockOfFlac()
{
    return "fLaC\x80\0\0\x22\xff\xff\xff\xff\0\0\0\0\0\0\x0a\xc4\x40\xf0\x0b\xeb\xc2"s + Bytes (17, '\0')
         + "\xff\xf8\x79\x08\xe0\xaf\xab\xff\xfe\x71\0\0\0\x70\x80"s;
}

struct AudioFormatsTests : juce::UnitTest
{
    AudioFormatsTests() : UnitTest ("AudioFormats", "audio") {}

    static juce::File write (const TemporaryFolder& folder, const juce::String& name, const Bytes& bytes)
    {
        const auto file = folder.getChildFile (name);
        file.deleteFile();
        juce::FileOutputStream (file).write (bytes.data(), bytes.size());
        return file;
    }

    void runTest() override
    {
        const TemporaryFolder folder;
        const auto wav = encodeSine (juce::WavAudioFormat(), 16);
        const auto aiff = encodeSine (juce::AiffAudioFormat(), 16);
        const auto flac = encodeSine (juce::FlacAudioFormat(), 16);
        const auto ogg = encodeSine (juce::OggVorbisAudioFormat(), 16);

        juce::MemoryBlock mp3Block;
        testData ("sine_441.mp3").loadFileAsData (mp3Block);
        const Bytes mp3 (mp3Block.begin(), mp3Block.end());

        beginTest ("every format gives its samples from any place, and silence beyond its end");
        for (const auto& [fileName, bytes, tolerance] : std::vector<std::tuple<const char*, Bytes, float>> {
                 { "8.wav", encodeSine (juce::WavAudioFormat(), 8), 0.01f },
                 { "16.wav", wav, 1.0e-4f },
                 { "six channels.wav", encodeSine (juce::WavAudioFormat(), 24, 6), 1.0e-6f },
                 { "float.wav", encodeSine (juce::WavAudioFormat(), 32), 1.0e-6f },
                 { "8.aif", encodeSine (juce::AiffAudioFormat(), 8), 0.01f },
                 { "24.aiff", encodeSine (juce::AiffAudioFormat(), 24, 1), 1.0e-6f },
                 { "a.flac", flac, 1.0e-4f },
                 { "a.ogg", ogg, 0.05f },
                 { "vorbis.wav", patched (wav.substr (0, wav.find ("data") + 8), "fmt ", 8, "\x4f\x67") + ogg, 0.05f },
                 { "a.mp3", mp3, 0.05f },
             })
        {
            const auto reader = openAudioFile (write (folder, fileName, bytes));
            expect (reader != nullptr && reader->lengthInSamples == numFrames && reader->sampleRate == 44100.0, fileName);

            for (const int start : { 15013, 3001, numFrames - 50 })
            {
                juce::AudioBuffer<float> block (2, 100);
                expect (reader != nullptr && reader->read (&block, 0, 100, start, true, true), fileName);
                expectWithinAbsoluteError (block.getSample (1, 10), sineAt (start + 10), tolerance, fileName);
                expectWithinAbsoluteError (block.getSample (0, 75), start + 75 < numFrames ? sineAt (start + 75) : 0.0f, tolerance, fileName);
            }
        }

        beginTest ("a damaged or odd file has the length of what it holds and no burst of noise, or is refused");
        {
            constexpr int refused = -1;
            const auto wavHeader = wav.find ("data") + 8;
            const auto openWav = patched (patched (wav, "RIFF", 4, "\xff\xff\xff\xff"), "data", 4, "\xff\xff\xff\xff");

            juce::AudioFormatManager manager;
            registerAudioFormats (manager);

            for (const auto& [fileName, bytes, length] : std::vector<std::tuple<const char*, Bytes, int>> {
                     { "markers cut off.wav", patched (wav, "RIFF", 4, "\xff\xff\x0f") + "LIST\x40\0\0\0adtllabl"s, numFrames },
                     { "length left open.wav", openWav, numFrames },
                     { "a WAV file.mp3", wav, numFrames },
                     { "an AIFF file.wav", aiff, numFrames },
                     { "cut short.wav", wav.substr (0, wavHeader + 4002), 1000 },
                     { "empty.wav", patched (wav.substr (0, wavHeader), "data", 4, "\0\0\0\0"s), 0 },
                     { "bare header.wav", wav.substr (0, wavHeader), refused },
                     { "wrong frame size.wav", patched (wav, "fmt ", 20, "\x02"), numFrames },
                     { "sizes left open.wav", patched (wav, "fmt ", 16, "\0\0\0\0\0\0"s), numFrames },
                     { "one bit in the channels.wav", patched (wav, "fmt ", 10, "\x02\x10"), refused },
                     { "another bit in the channels.wav", patched (wav, "fmt ", 10, "\x03"), refused },
                     { "65535 channels.wav", patched (wav, "fmt ", 10, "\xff\xff"), refused },
                     { "no rate.wav", patched (wav, "fmt ", 12, "\0\0\0\0"s), refused },
                     { "999 Hz.wav", patched (wav, "fmt ", 12, "\xe7\x03"), refused },
                     { "12 bits.wav", patched (wav, "fmt ", 22, "\x0c"), refused },
                     { "20 bits.wav", patched (encodeSine (juce::WavAudioFormat(), 24), "fmt ", 22, "\x14"), refused },
                     { "0 bits.aiff", patched (aiff, "COMM", 14, "\0\0"s), refused },
                     { "4098 channels.aiff", patched (aiff, "COMM", 8, "\x10\x02"), refused },
                     { "length left open.aiff", patched (patched (aiff, "COMM", 10, "\x7f\xff\xff\xff"), "SSND", 4, "\x7f\xff\xff\xff"), numFrames },
                     { "stereo, then mono.ogg", ogg + encodeSine (juce::OggVorbisAudioFormat(), 16, 1), numFrames },
#if ! JUCE_MAC
                     { "four billion frames.flac", patched (flac, "fLaC", 22, "\xff"), numFrames },
                     { "200 million frames in 57 bytes.flac", lastBlockOfFlac(), 65535 },
                     { "length left open.flac", patched (flac, "fLaC", 22, "\0\0\0\0"s), numFrames },
                     { "bare header.flac", flac.substr (0, flac.find ("\xff\xf8", 42)), refused },
                     { "endless metadata.flac", patched (flac, "fLaC", 43, "\x7f"), refused },
                     { "more channels than its sound.flac", patched (flac, "fLaC", 20, "\x46"), refused },
                     { "stereo, then mono.flac", flac + encodeSine (juce::FlacAudioFormat(), 16, 1), numFrames },
                     { "variable rate.mp3", variableRateMp3 (100), 100 * 1152 },
                     { "an MPEG-4 file.mp3", "\0\0\0\x18" "ftypM4A "s + mp3, refused },
                     { "a FLAC file behind a tag.mp3", "ID3\3\0\0\0\0\0\0" "fLaC"s + mp3, refused },
                     { "picture at the end.mp3", variableRateMp3 (100) + Bytes (5000, 'x'), 100 * 1152 },
                     { "highest gain in the middle.mp3", patched (mp3, "", 1962, "\x7f"), numFrames },
#endif
                     { "text.mp3", Bytes (5000, 'x'), refused },
                 })
            {
                const auto file = write (folder, fileName, bytes);
                const auto reader = openAudioFile (file);
                expectEquals (reader != nullptr ? (int) reader->lengthInSamples : refused, length, fileName);

                const auto audio = readWholeFile (file);
                expectEquals (audio ? audio->buffer.getNumSamples() : 0, juce::jmax (0, length), fileName);
                expect (! audio || audio->buffer.getMagnitude (0, audio->buffer.getNumSamples()) < 1.0f, fileName);

                // As a thumbnail opens it: by its content.
                const std::unique_ptr<juce::AudioFormatReader> byContent (manager.createReaderFor (file.createInputStream()));
                expectEquals (byContent != nullptr ? (int) byContent->lengthInSamples : refused, length, fileName);
            }
        }

#if ! JUCE_MAC
        beginTest ("a passage 12 dB beyond full scale is no damage");
        {
            const auto audio = readWholeFile (write (folder, "loud passage.mp3", patched (mp3, "", 1962, "\x5f")));
            expectWithinAbsoluteError (audio ? audio->buffer.getMagnitude (0, numFrames) : 0.0f, 4.0f, 0.5f);
        }
#endif

        beginTest ("no damage at the head of a file makes it longer than it can be");
        {
            juce::Random random (9);

            for (const auto& [fileName, bytes] : { std::pair ("a.wav", wav), { "a.aiff", aiff }, { "a.flac", flac }, { "a.ogg", ogg }, { "a.mp3", mp3 } })
            {
                for (int round = 0; round < 40; ++round)
                {
                    auto damaged = bytes;
                    damaged[(size_t) random.nextInt (120)] = (char) random.nextInt (256);

                    if (const auto audio = readWholeFile (write (folder, fileName, damaged)))
                        expectLessOrEqual (audio->buffer.getNumSamples(), 4 * numFrames, fileName);
                }
            }
        }
    }
};

AudioFormatsTests audioFormatsTests;

} // namespace

} // namespace kv5
