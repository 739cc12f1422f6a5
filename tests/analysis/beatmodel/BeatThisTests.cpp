#include "analysis/beatmodel/BeatThis.h"
#include "analysis/beatmodel/BeatThisDetector.h"
#include "analysis/beatmodel/InferenceProcessor.h"
#include "analysis/beatmodel/MelSpectrogram.h"
#include "analysis/beatmodel/Postprocessor.h"
#include "core/DataPaths.h"
#include "support/TemporaryFolder.h"
#include "support/TestData.h"

#include <future>

namespace
{

/** One-sample clicks every half second at 44100 Hz; the stand-in model hears downbeats in the loud ones. */
std::vector<float> clicks (int count, const std::function<bool (int)>& isLoud)
{
    std::vector<float> samples ((std::size_t) count * 22050);

    for (int i = 0; i < count; ++i)
        samples[(std::size_t) i * 22050] = isLoud (i) ? 1.0f : 0.5f;

    return samples;
}

const std::function<bool (int)> everyFourth = [] (int i)
{ return i % 4 == 0; };

juce::AudioBuffer<float> minuteOfClicks()
{
    auto samples = clicks (120, everyFourth);
    auto* channel = samples.data();
    juce::AudioBuffer<float> buffer;
    buffer.makeCopyOf (juce::AudioBuffer<float> (&channel, 1, (int) samples.size()));
    return buffer;
}

std::string modelPath()
{
    return testData ("models/beat_this.onnx").getFullPathName().toStdString();
}

} // namespace

struct BeatThisDetectorTests : juce::UnitTest
{
    BeatThisDetectorTests()
        : UnitTest ("BeatThisDetector", "analysis")
    {
    }

    void runTest() override
    {
        const auto installed = kv5::DataPaths::getUserDataDirectory().getChildFile ("models/beat_this.onnx");
        const auto buffer = minuteOfClicks();

        beginTest ("answers with an invalid result for good when there was no model at first use");
        kv5::BeatThisDetector withoutModel;
        expect (! withoutModel.isLoaded());

        installed.getParentDirectory().createDirectory();
        expect (testData ("models/beat_this.onnx").copyFileTo (installed));
        expect (! withoutModel.detect (buffer, 44100.0).valid);

        beginTest ("finds every beat and downbeat of a minute, also on two threads at once");
        const auto detect = [&buffer]
        { return kv5::BeatThisDetector().detect (buffer, 44100.0); };
        auto other = std::async (std::launch::async, detect);

        for (const auto& result : { detect(), other.get() })
        {
            expect (result.valid);
            expectWithinAbsoluteError (result.bpm, 120.0, 0.001);
            expectEquals (result.confidence, 1.0);
            expectEquals (result.beatTimes.size(), (std::size_t) 120);
            expectEquals (result.downbeatTimes.size(), (std::size_t) 30);

            for (std::size_t i = 0; i < result.beatTimes.size(); ++i)
                expectWithinAbsoluteError (result.beatTimes[i], 0.5 * (double) i, 0.0001);

            for (std::size_t i = 0; i < result.downbeatTimes.size(); ++i)
                expectWithinAbsoluteError (result.downbeatTimes[i], 2.0 * (double) i, 0.0001);
        }

        beginTest ("refuses unusable input");
        kv5::BeatThisDetector detector;
        expect (! detector.detect ({}, 44100.0).valid);
        expect (! detector.detect (buffer, 0.0).valid);
        expect (! detector.detect (juce::AudioBuffer<float> (1, 1000), 44100.0).valid);
        installed.deleteFile();

        beginTest ("takes the tempo from the steady beats");
        struct Case
        {
            std::vector<double> beats;
            double bpm, confidence;
            bool valid;
        };

        for (const auto& [beats, bpm, confidence, valid] : std::vector<Case> {
                 { { 0.0, 0.5 }, 0.0, 0.0, false },
                 { { 1.0, 1.0, 1.0 }, 0.0, 0.0, false },
                 { { 0.0, 0.5, 1.0, 1.6 }, 120.0, 2.0 / 3.0, true },
                 { { 0.0, 0.4, 1.0 }, 100.0, 0.5, true },
                 { { 0.0, 0.5, 1.0, 1.5, 2.0, 2.5, 3.0, 3.5, 4.0, 4.6 }, 120.0, 8.0 / 9.0, true },
                 { { 0.0, 0.48, 0.98, 1.46, 1.96, 2.44, 2.94, 3.42, 3.92, 4.4 }, 60.0 * 9.0 / 4.4, 1.0, true },
                 { { 0.0, 2.0, 4.0 }, 30.0, 1.0, false } })
        {
            const auto tempo = kv5::BeatThisDetector::tempoFromBeats (beats, {});
            expectWithinAbsoluteError (tempo.bpm, bpm, 0.0001);
            expectWithinAbsoluteError (tempo.confidence, confidence, 0.0001);
            expect (tempo.valid == valid);
            expect (tempo.beatTimes == beats);
        }
    }
};

static BeatThisDetectorTests beatThisDetectorTests;

struct BeatThisTests : juce::UnitTest
{
    BeatThisTests()
        : UnitTest ("BeatThis", "analysis")
    {
    }

    void runTest() override
    {
        beginTest ("counts the beats of each bar, with a pickup before the first");
        BeatThis::BeatThis model (modelPath());

        struct Case
        {
            std::vector<int> downbeats, counts;
        };

        for (const auto& [downbeats, counts] : std::vector<Case> {
                 { { 0, 4 }, { 1, 2, 3, 4, 1 } },
                 { { 1, 4 }, { 3, 1, 2, 3, 1 } },
                 { { 0, 1 }, { 1, 1, 2 } },
                 { { 1 }, { 2, 1, 2 } },
                 { { 3, 4 }, { 2, 3, 4, 1, 1 } },
                 { {}, { 0, 0, 0 } } })
        {
            const auto samples = clicks ((int) counts.size(), [&d = downbeats] (int i)
                                         { return std::find (d.begin(), d.end(), i) != d.end(); });
            expect (model.process_audio (samples, 44100, 1).beat_counts == counts);
        }

        beginTest ("mixes interleaved channels and takes any rate");
        const auto mono = clicks (8, everyFourth);
        std::vector<float> stereo;

        for (const auto sample : mono)
            stereo.insert (stereo.end(), { 2.0f * sample, 0.0f });

        expectEquals (model.process_audio (stereo, 44100, 2).downbeats.size(), (std::size_t) 2);
        expect (model.process_audio (mono, 22050, 1).beats == std::vector<float> { 0.0f, 1.0f, 2.0f, 3.0f, 4.0f, 5.0f, 6.0f, 7.0f });

        beginTest ("says what failed");
        TemporaryFolder folder;
        const auto broken = folder.getChildFile ("broken.onnx");
        broken.replaceWithText ("no model");

        // Averages over time instead of over the bands, which gives 128 values whatever the length.
        const auto other = folder.getChildFile ("other.onnx");
        juce::MemoryBlock bytes;
        testData ("models/beat_this.onnx").loadFileAsData (bytes);
        const std::string_view axis ("axes@");
        *(std::search (bytes.begin(), bytes.end(), axis.begin(), axis.end()) + axis.size()) = 1;
        other.replaceWithData (bytes.getData(), bytes.getSize());

        struct Failure
        {
            juce::File model;
            std::vector<float> samples;
            int sampleRate;
            juce::String message;
        };

        for (const auto& [file, samples, sampleRate, message] : std::vector<Failure> {
                 { folder.getChildFile ("absent.onnx"), mono, 44100, "ONNX model file not found: " },
                 { broken, mono, 44100, "ONNX Runtime error: " },
                 { other, mono, 44100, "Processing error: The beat model does not give one value per frame" },
                 { testData ("models/beat_this.onnx"), mono, 0, "Processing error: Failed to resample audio" },
                 { testData ("models/beat_this.onnx"), std::vector<float> (512), 22050, "Processing error: Audio too short" } })
        {
            try
            {
                BeatThis::BeatThis (file.getFullPathName().toStdString()).process_audio (samples, sampleRate, 1);
                expect (false, message);
            }
            catch (const std::runtime_error& error)
            {
                expect (juce::String (error.what()).startsWith (message), error.what());
            }
        }
    }
};

static BeatThisTests beatThisTests;

struct BeatModelStagesTests : juce::UnitTest
{
    BeatModelStagesTests()
        : UnitTest ("Beat model stages", "analysis")
    {
    }

    void runTest() override
    {
        beginTest ("the spectrogram shows a click in one frame with the weights of the mel bands");
        BeatThis::MelSpectrogram mel;
        std::vector<float> samples (22050);
        samples[441 * 25] = 1.0f;
        const auto frames = mel.compute (samples);
        expectEquals (frames.size(), (std::size_t) 51);

        // A click in the middle of the window has the magnitude 1 / 32 in every bin.
        const auto energy = [&frames] (std::size_t band)
        { return 32.0 * std::expm1 (frames[25][band]) / 1000.0; };
        expectWithinAbsoluteError (energy (0), 0.511526 + 0.645488, 0.00001);
        expectWithinAbsoluteError (energy (127), 13.1, 0.2);
        expectWithinAbsoluteError ((double) frames[0][64], 1e-7, 1e-9);

        beginTest ("every frame keeps its place whatever the length");
        Ort::Env env;
        Ort::Session session (env, modelPath().c_str(), Ort::SessionOptions());
        const BeatThis::InferenceProcessor processor (session, env);

        for (const auto length : { 0, 1, 1488, 1489, 1501, 2976, 4000 })
        {
            BeatThis::Spectrogram spectrogram;

            for (int i = 0; i < length; ++i)
                spectrogram.emplace_back (128, (float) i);

            const auto [beats, downbeats] = processor.process_spectrogram (spectrogram);
            auto allInPlace = beats.size() == spectrogram.size() && downbeats.size() == spectrogram.size();

            for (std::size_t i = 0; allInPlace && i < beats.size(); ++i)
                allInPlace = std::abs (beats[i] - ((float) i - 2.5f)) < 0.01f && std::abs (downbeats[i] - ((float) i - 4.2f)) < 0.01f;

            expect (allInPlace, juce::String (length));
        }

        beginTest ("the earlier chunk counts where two overlap, and borders are dropped");
        const auto chunk = [] (float value)
        { return BeatThis::Logits { std::vector<float> (14, value), std::vector<float> (14, -value) }; };
        const auto joined = processor.aggregate_prediction ({ chunk (1.0f), chunk (2.0f) }, { -2, 1 }, 11, 14, 2);
        expect (joined.first == std::vector<float> { 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 2 });
        expect (joined.second.back() == -2.0f);

        beginTest ("peaks close together become one, and downbeats move onto beats");
        using Peaks = std::vector<int>;
        expect (BeatThis::Postprocessor::deduplicate_peaks ({ 10, 11, 12, 20, 22, 30 }, 1) == Peaks { 11, 12, 20, 22, 30 });

        const auto process = [] (const std::map<int, float>& beats, const std::map<int, float>& downbeats)
        {
            std::vector<float> logits[2] { std::vector<float> (200, -1.0f), std::vector<float> (200, -1.0f) };

            for (const auto& [frame, logit] : beats)
                logits[0][(std::size_t) frame] = logit;

            for (const auto& [frame, logit] : downbeats)
                logits[1][(std::size_t) frame] = logit;

            return BeatThis::Postprocessor (50.0f).process (logits[0], logits[1]);
        };

        using Times = std::pair<std::vector<float>, std::vector<float>>;
        expect (process ({}, { { 100, 1.0f } }) == Times { {}, { 2.0f } });
        expect (process ({ { 100, 1.0f }, { 102, 0.5f }, { 150, 1.0f } }, { { 90, 1.0f }, { 105, 1.0f }, { 125, 1.0f } }) == Times { { 2.0f, 3.0f }, { 2.0f } });
        expect (process ({ { 198, 1.0f } }, { { 0, 2.0f } }).first.empty());
    }
};

static BeatModelStagesTests beatModelStagesTests;
