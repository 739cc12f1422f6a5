#include "separation/OnnxSeparationProvider.h"
#include "core/SafeFiles.h"
#include "audio/AudioFileIO.h"
#include "support/TemporaryFolder.h"
#include "support/TestData.h"
#include "support/TestSong.h"

#include <filesystem>

namespace kv5
{

struct OnnxSeparationProviderTests : juce::UnitTest
{
    OnnxSeparationProviderTests() : UnitTest ("OnnxSeparationProvider", "separation") {}

    void runTest() override
    {
        const TemporaryFolder folder;
        juce::String error;
        std::vector<float> left, right;

        beginTest ("any rate and number of channels becomes stereo at 44.1 kHz, from the first sample to the last");
        {
            struct Case
            {
                double rate;
                int numChannels, numFrames, expectedFrames;
            };

            for (const auto [rate, numChannels, numFrames, expectedFrames] : {
                     Case { 44100.0, 1, 1000, 1000 },
                     Case { 44101.0, 2, 88202, 88200 },
                     Case { 48000.0, 2, 48000, 44100 },
                     Case { 22050.0, 6, 22050, 44100 },
                     Case { 192000.0, 2, 2, 0 },
                 })
            {
                // A ramp in each channel, down in the odd ones.
                juce::AudioBuffer<float> ramps (numChannels, numFrames);

                for (int channel = 0; channel < numChannels; ++channel)
                    for (int i = 0; i < numFrames; ++i)
                        ramps.setSample (channel, i, (channel % 2 == 0 ? 1.0f : -1.0f) * (float) (i + 1) / (float) numFrames);

                const auto file = folder.getChildFile ("ramps.wav");
                writeWav (file, ramps, 0, numFrames, rate, 32, numChannels);

                expect (OnnxSeparationProvider::loadAudio441Stereo (file, left, right, error));
                expectEquals ((int) left.size(), expectedFrames);
                expectEquals ((int) right.size(), expectedFrames);

                if (expectedFrames == 0)
                    continue;

                const auto sign = numChannels == 1 ? 1.0f : -1.0f;
                expectWithinAbsoluteError (left.front(), ramps.getSample (0, 0), 0.001f);
                expectWithinAbsoluteError (left[left.size() / 2], 0.5f, 0.001f);
                expectWithinAbsoluteError (right[right.size() / 2], sign * 0.5f, 0.001f);
                expectWithinAbsoluteError (right[right.size() - 4], sign, 0.1f); // a song that breaks off rings there
            }
        }

        beginTest ("the highs of a song keep their level and get no noise, neither from what only higher rates can hold");
        for (const auto& [rate, frequency, level] : { std::tuple (48000.0, 12000.0, 0.5), { 96000.0, 30000.0, 0.0 } })
        {
            const auto toneAt = [hz = frequency] (double atRate, int frame) { return std::sin (juce::MathConstants<double>::twoPi * hz * frame / atRate); };
            juce::AudioBuffer<float> tone (1, (int) rate / 5);

            for (int i = 0; i < tone.getNumSamples(); ++i)
                tone.setSample (0, i, 0.5f * (float) toneAt (rate, i));

            const auto file = folder.getChildFile ("tone.wav");
            writeWav (file, tone, 0, tone.getNumSamples(), rate, 32, 1);
            expect (OnnxSeparationProvider::loadAudio441Stereo (file, left, right, error));

            auto largestError = 0.0;

            for (int i = 1000; i < 8000; ++i)
                largestError = std::max (largestError, std::abs (left[(size_t) i] - level * toneAt (44100.0, i)));

            expectLessThan (largestError, 0.0001);
        }

        beginTest ("a broken sample doesn't silence the stems, the song's offset stays out of them, and a second run needs no new model");
        {
            OnnxSeparationProvider provider (testData ("models/htdemucs.onnx"));
            juce::AudioBuffer<float> song (2, 300000); // reaches into a second segment
            constexpr auto offset = 0.1f;

            for (int i = 0; i < song.getNumSamples(); ++i)
            {
                song.setSample (0, i, offset);
                song.setSample (1, i, offset + (i < 200000 ? 0.0f : i % 2 == 0 ? 0.8f : -0.8f));
            }

            song.setSample (0, 1000, std::numeric_limits<float>::quiet_NaN());

            const auto file = childNamed (folder.get(), "~broken.wav");
            writeWav (file, song, 0, song.getNumSamples(), 44100.0, 32, 2);

            for (const bool drumsOnly : { true, false })
            {
                expect (provider.separate (file, folder.getChildFile ("stems"), drumsOnly, {}, {}), provider.lastError);
                expect (provider.bassStem.existsAsFile() == ! drumsOnly);

                const auto drums = readWholeFile (provider.drumsStem);
                expectEquals (drums->buffer.getNumSamples(), 300000);
                expectWithinAbsoluteError (drums->buffer.getSample (1, 199999), 0.0f, 1.0e-4f);
                expectWithinAbsoluteError (drums->buffer.getSample (1, 200000), 0.4f, 1.0e-4f);
            }
        }

        beginTest ("the runtime that has just run a model left nothing in the user's home");
        {
            const auto home = juce::File::getSpecialLocation (juce::File::userHomeDirectory);

            for (const auto& entry : home.findChildFiles (juce::File::findFilesAndDirectories, true))
                if (const auto path = entry.getRelativePathFrom (home); ! path.contains ("Korvane"))
                    expect (! path.containsIgnoreCase ("onnx"), path);
        }

        beginTest ("what the model or the disk refuses is reported");
        {
            const auto song = writeTestSong (folder.getChildFile ("song.wav"));
            const auto blocked = folder.getChildFile ("blocked");
            blocked.create();

            for (const auto& [model, error] : {
                     std::pair ("one_stem", "ONNX Run returned an unexpected output at chunk 0"),
                     std::pair ("not_finite", "ONNX Run returned an unexpected output at chunk 0"),
                     std::pair ("channels_last", "ONNX Run returned an unexpected output at chunk 0"),
                     std::pair ("sequence_output", "ONNX Run returned no tensor at chunk 0"),
                 })
            {
                OnnxSeparationProvider otherModel (testData ("models/" + juce::String (model) + ".onnx"));
                expect (! otherModel.separate (song, folder.get(), false, {}, {}));
                expectEquals (otherModel.lastError, juce::String (error));
            }

            OnnxSeparationProvider provider (testData ("models/htdemucs.onnx"));
            expect (! provider.separate (song, blocked, false, {}, {}));
            expect (provider.lastError.startsWith ("Cannot open stem file for writing: "), provider.lastError);

            const auto blockedStem = folder.getChildFile ("half/song_Other.wav");
            blockedStem.getChildFile ("folder").createDirectory();
            expect (! provider.separate (song, folder.getChildFile ("half"), false, {}, {}));
            expectEquals (provider.lastError, "Cannot open stem file for writing: " + blockedStem.getFullPathName());
            expect (provider.drumsStem.existsAsFile() && provider.bassStem == juce::File());

            for (const auto& throwError : std::initializer_list<std::function<bool()>> {
                     []() -> bool { throw std::bad_alloc(); },
                     []() -> bool { throw std::runtime_error ("/bfc_arena.cc:359 Failed to allocate memory for requested buffer of size 66060288"); } })
            {
                expect (! provider.separate (song, folder.get(), false, {}, throwError));
                expectEquals (provider.lastError, juce::String ("Not enough memory"));
            }

#if JUCE_LINUX
            // Eleven days of silence that take no room on the disk: refused before they are decoded, for the stems' sake.
            const auto endless = folder.getChildFile ("endless.wav");
            const char header[] = "RIFF\xff\xff\xff\xffWAVEfmt \x10\0\0\0\1\0\1\0\xe8\3\0\0\xe8\3\0\0\1\0\x08\0data\xff\xff\xff\xff";
            endless.replaceWithData (header, sizeof (header) - 1);
            std::filesystem::resize_file (endless.getFullPathName().toStdString(), 1'000'000'000);
            expect (! provider.separate (endless, folder.get(), false, {}, {}));
            expectEquals (provider.lastError, juce::String ("Not enough memory"));
#endif

            const OnnxSeparationProvider noModel (song);
            expect (! noModel.ready && noModel.lastError.startsWith ("ONNX session init failed: "));
        }
    }
};

static OnnxSeparationProviderTests onnxSeparationProviderTests;

} // namespace kv5
