#include "separation/SpectralSeparator.h"

namespace kv5
{

struct SpectralSeparatorTests : juce::UnitTest
{
    SpectralSeparatorTests() : UnitTest ("SpectralSeparator", "separation") {}

    static constexpr double sampleRate = 44100.0;

    static juce::AudioBuffer<float> tones (std::initializer_list<float> frequencies, int numSamples, int numChannels = 1)
    {
        juce::AudioBuffer<float> buffer (numChannels, numSamples);
        buffer.clear();

        for (int channel = 0; channel < numChannels; ++channel)
            for (int i = 0; i < numSamples; ++i)
                for (const auto frequency : frequencies)
                    buffer.addSample (channel,
                                      i,
                                      (float) std::sin (juce::MathConstants<double>::twoPi * frequency * i / sampleRate)
                                          / (float) (channel + 4));

        return buffer;
    }

    /** The largest difference between a and gain * b in frames [from, to). */
    static float difference (const juce::AudioBuffer<float>& a,
                             const juce::AudioBuffer<float>& b,
                             float gain = 1.0f,
                             int from = 0,
                             int to = std::numeric_limits<int>::max())
    {
        auto rest = a;

        for (int channel = 0; channel < a.getNumChannels(); ++channel)
            rest.addFrom (channel, 0, b, channel, 0, b.getNumSamples(), -gain);

        return rest.getMagnitude (from, juce::jmin (to, rest.getNumSamples()) - from);
    }

    static bool sameBands (const SpectralSeparator::SeparationResult& a, const SpectralSeparator::SeparationResult& b)
    {
        for (size_t i = 0; i < a.bands.size(); ++i)
            if (difference (a.bands[i], b.bands[i]) != 0.0f)
                return false;

        return a.success && b.success;
    }

    void runTest() override
    {
        beginTest ("every tone lands in its band and the bands add up to the input");
        {
            const std::array<float, 5> frequencies { 70.0f, 300.0f, 1000.0f, 4000.0f, 12000.0f };
            const auto input = tones ({ 70.0f, 300.0f, 1000.0f, 4000.0f, 12000.0f }, 20000, 2);
            const auto result = SpectralSeparator().separate (input, sampleRate, {});
            expect (result.success);

            juce::AudioBuffer<float> sum (2, 20000);
            sum.clear();

            for (size_t i = 0; i < frequencies.size(); ++i)
            {
                expectLessThan (difference (result.bands[i], tones ({ frequencies[i] }, 20000, 2), 0.75f, 4096, 15000), 0.01f);
                expectEquals (result.bands[i].getSample (0, 0), 0.0f);

                for (int channel = 0; channel < 2; ++channel)
                    sum.addFrom (channel, 0, result.bands[i], channel, 0, 20000);
            }

            expectLessThan (difference (sum, input, 0.75f, 3072), 1.0e-5f);
        }

        beginTest ("a moved crossover and a new buffer give what a fresh splitter gives");
        {
            const auto first = tones ({ 100.0f, 900.0f }, 9000);
            const auto second = tones ({ 200.0f, 5000.0f }, 9000);
            SpectralSeparator::CrossoverFrequencies moved;
            moved.midLowToMid = 950.0f;

            SpectralSeparator splitter;
            splitter.separate (first, sampleRate, {});
            expect (sameBands (splitter.separate (first, sampleRate, moved), SpectralSeparator().separate (first, sampleRate, moved)));
            expect (sameBands (splitter.separate (second, sampleRate, moved), SpectralSeparator().separate (second, sampleRate, moved)));
            expect (sameBands (splitter.separate (second, 48000.0, moved), SpectralSeparator().separate (second, 48000.0, moved)));
        }

        beginTest ("crossovers at the limits or out of order silence bands");
        {
            struct Case
            {
                SpectralSeparator::CrossoverFrequencies crossovers;
                std::array<bool, 5> sounds;
            };

            const Case cases[] = {
                { { 22050.0f, 30000.0f, 30000.0f, 30000.0f }, { true, false, false, false, false } },
                { { 0.0f, 0.0f, 0.0f, 0.0f }, { false, false, false, false, true } },
                { { 150.0f, 2000.0f, 2000.0f, 6000.0f }, { true, true, false, true, true } },
                { { 2000.0f, 500.0f, 3000.0f, 6000.0f }, { true, false, true, true, true } },
            };

            const auto input = tones ({ 100.0f, 300.0f, 1000.0f, 4000.0f, 12000.0f }, 8192);
            SpectralSeparator splitter;

            for (const auto& testCase : cases)
            {
                const auto result = splitter.separate (input, sampleRate, testCase.crossovers);

                for (size_t i = 0; i < result.bands.size(); ++i)
                    expect ((result.bands[i].getMagnitude (0, 8192) > 0.0f) == testCase.sounds[i]);
            }
        }

        beginTest ("short and empty input");
        {
            SpectralSeparator splitter;
            const auto shortInput = tones ({ 1000.0f }, 255);
            const auto copies = splitter.separate (shortInput, sampleRate, {});
            expect (copies.success);
            expectLessThan (difference (copies.bands[3], shortInput, 0.2f), 1.0e-7f);
            expect (! splitter.separateFromCache ({}).success, "a short input is not analysed");

            expect (splitter.separate (tones ({ 1000.0f }, 256), sampleRate, {}).success);
            expect (splitter.separateFromCache ({}).success);

            const auto empty = splitter.separate ({}, sampleRate, {});
            expect (! empty.success);
            expectEquals (empty.errorMessage, juce::String ("Input buffer is empty"));
        }
    }
};

static SpectralSeparatorTests spectralSeparatorTests;

} // namespace kv5
