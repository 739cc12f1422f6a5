#include "audio/AudioFileIO.h"
#include "classification/ml/FeatureExtractor.h"
#include "support/TemporaryFolder.h"

namespace kv5::ml
{

struct FeatureExtractorTests : juce::UnitTest
{
    FeatureExtractorTests() : UnitTest ("FeatureExtractor", "classification") {}

    void runTest() override
    {
        const FeatureExtractor extractor;
        auto sound = makeSound();

        beginTest ("the features stay what stored training data holds");
        // Worked out apart from this code, in double precision.
        const DrumFeatures expected { 220.715f, 0.699342f, 5.01134f, 7200.12f, 1.0f, 2990.42f, 8.13055f,
                                      0.102456f, 0.198369f, -2.24887f, 8.19215f, 16.6843f, 4.87389f };
        expectFeatures (extractor.extractFeatures (sound, sampleRate), expected);

        beginTest ("a file gives the same; a missing one, no samples or no rate the defaults");
        const TemporaryFolder folder;
        const auto file = folder.getChildFile ("sample.wav");
        expectFeatures (extractor.extractFeatures (file), {});
        expectFeatures (extractor.extractFeatures ({}, sampleRate), {});
        expectFeatures (extractor.extractFeatures (sound, -1.0), {});

        writeWav (file, sound, 0, sound.getNumSamples(), sampleRate, 32, 1);
        expectFeatures (extractor.extractFeatures (file), expected);

        beginTest ("features are finite whatever the length, the rate and the samples");
        for (const auto damage : { 0.5f, NAN, INFINITY, 3.0e38f })
        {
            sound.setSample (0, 1, damage);
            sound.setSample (0, 100, damage);

            for (const auto length : { 1, 2, 3, 127, 128, 1000 })
                for (const auto rate : { 1.0, 8000.0, 192000.0 })
                    expect (isFinite (extractor.extractFeatures ({ sound.getArrayOfWritePointers(), 1, length }, rate)));
        }

        beginTest ("silence");
        sound.clear();
        expectFeatures (extractor.extractFeatures (sound, sampleRate), { 20.0f, 0.5f, 0.0f, 1000.0f, 0.5f, 4000.0f, 0.0f, 0.0f, 0.0f });
    }

    void expectFeatures (const DrumFeatures& found, const DrumFeatures& expected)
    {
        for (const auto& [key, member] : drumFeatureFields)
            expectWithinAbsoluteError (found.*member, expected.*member, 5.0e-4f + 1.0e-4f * std::abs (expected.*member), key);
    }

    static bool isFinite (const DrumFeatures& features)
    {
        return std::all_of (drumFeatureFields.begin(), drumFeatureFields.end(), [&] (const auto& field) { return std::isfinite (features.*field.member); });
    }

    /** A noisy tone that rises and decays, with a high tone joining in its second half. */
    static juce::AudioBuffer<float> makeSound()
    {
        juce::AudioBuffer<float> sound (1, 9000);
        juce::uint32 seed = 1;

        for (int i = 0; i < sound.getNumSamples(); ++i)
        {
            const auto seconds = i / sampleRate;
            const auto tone = [=] (double hz) { return std::sin (juce::MathConstants<double>::twoPi * hz * seconds); };
            const auto level = std::min (i / 200.0, 1.0) * std::exp (-12.0 * seconds);

            seed = seed * 1664525u + 1013904223u;
            const auto noise = seed / 2147483648.0 - 1.0;
            sound.setSample (0, i, (float) (level * (0.6 * tone (220.0) + 0.2 * noise) + (i >= 4500 ? 0.1 * tone (3000.0) : 0.0)));
        }

        return sound;
    }

    static constexpr double sampleRate = 44100.0;
};

static FeatureExtractorTests featureExtractorTests;

} // namespace kv5::ml
