#include "separation/BandProcessor.h"

namespace kv5
{

struct BandProcessorTests : juce::UnitTest
{
    BandProcessorTests() : UnitTest ("BandProcessor", "separation") {}

    static constexpr double sampleRate = 44100.0;

    static juce::AudioBuffer<float> bufferOf (std::initializer_list<float> samples)
    {
        juce::AudioBuffer<float> buffer (1, (int) samples.size());
        std::copy (samples.begin(), samples.end(), buffer.getWritePointer (0));
        return buffer;
    }

    static std::vector<float> samplesOf (const juce::AudioBuffer<float>& buffer)
    {
        return { buffer.getReadPointer (0), buffer.getReadPointer (0) + buffer.getNumSamples() };
    }

    /** How loud a tone leaves the processor in the band from 500 to 2500 Hz, once the filters have settled. */
    static float gainAt (double frequency, const BandProcessor::Settings& settings)
    {
        juce::AudioBuffer<float> tone (1, 22050);

        for (int i = 0; i < tone.getNumSamples(); ++i)
            tone.setSample (0, i, (float) std::sin (juce::MathConstants<double>::twoPi * frequency * i / sampleRate));

        return BandProcessor().computeDisplayBuffer (tone, sampleRate, 500.0f, 2500.0f, settings).getMagnitude (11025, 11025);
    }

    void runTest() override
    {
        beginTest ("the amounts place the cut-offs inside the band");
        {
            BandProcessor::Settings highPass, lowPass, tooSmall;
            highPass.highPassAmount = 0.25f;
            lowPass.lowPassAmount = 0.25f;
            tooSmall.highPassAmount = tooSmall.lowPassAmount = 0.001f;

            const auto atCutoff = 0.707f;
            expectWithinAbsoluteError (gainAt (1000.0, highPass), atCutoff, 0.01f);
            expectWithinAbsoluteError (gainAt (2000.0, lowPass), atCutoff, 0.01f);
            expectLessThan (gainAt (250.0, highPass), 0.08f);
            expectLessThan (gainAt (8000.0, lowPass), 0.08f);
            expectWithinAbsoluteError (gainAt (100.0, tooSmall), 1.0f, 1.0e-4f);
        }

        beginTest ("the gates silence single samples beyond their thresholds");
        {
            auto band = bufferOf ({ 0.05f, 0.1f, -0.5f, -0.05f, 0.9f, -0.95f });
            BandProcessor::Settings settings;
            settings.floorGateEnabled = settings.ceilingGateEnabled = true;
            BandProcessor().process (band, sampleRate, 0.0f, 150.0f, settings);
            expect (samplesOf (band) == std::vector<float> { 0.0f, 0.1f, -0.5f, 0.0f, 0.9f, 0.0f });
        }

        beginTest ("the transient boost lifts the attack and leaves the decay");
        {
            juce::AudioBuffer<float> band (1, 4410);

            for (int i = 0; i < 4410; ++i)
                band.setSample (0, i, i < 2205 ? 0.5f : 0.25f);

            BandProcessor::Settings settings;
            settings.transientBoostDb = 6.0f;
            BandProcessor().process (band, sampleRate, 0.0f, 150.0f, settings);
            expectWithinAbsoluteError (band.getSample (0, 0), 0.5f * 1.9953f, 1.0e-3f);
            expectWithinAbsoluteError (band.getSample (0, 2000), 0.5f, 1.0e-3f);
            expectEquals (band.getSample (0, 3000), 0.25f);
        }

        beginTest ("waveform peaks");
        {
            const auto peaks = BandProcessor::computeWaveformPeaks (bufferOf ({ 0.1f, -0.3f, 1.5f, 0.0f, 0.9f }), 2);
            expect (peaks == std::vector<float> { 0.3f, 1.0f }, "the remainder is not seen");
            expect (BandProcessor::computeWaveformPeaks (bufferOf ({ 0.5f }), 3) == std::vector<float> { 0.5f, 0.0f, 0.0f });
            expect (BandProcessor::computeWaveformPeaks ({}, 2) == std::vector<float> { 0.0f, 0.0f });
        }
    }
};

static BandProcessorTests bandProcessorTests;

} // namespace kv5
