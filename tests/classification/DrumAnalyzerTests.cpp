#include "audio/AudioFileIO.h"
#include "classification/DrumAnalyzer.h"
#include "support/Signals.h"
#include "support/TemporaryFolder.h"

namespace kv5
{

struct DrumAnalyzerTests : juce::UnitTest
{
    using Band = DrumAnalyzer::DrumBand;
    using SubType = DrumAnalyzer::DrumSubType;

    DrumAnalyzerTests() : UnitTest ("DrumAnalyzer", "classification") {}

    void runTest() override
    {
        testRules();
        testBuffers();
        testFiles();
    }

    void testRules()
    {
        beginTest ("real drums get their names and bands, however bright their attack is");

        struct Case
        {
            float centroid, attackMs, flatness, frequency;
            SubType expected;
        };

        const Case cases[] = {
            { 2800, 4, 0.04f, 54, SubType::Kick808 },          { 3500, 5, 0.1f, 85, SubType::KickAcoustic },
            { 6600, 12, 0.47f, 113, SubType::Kick }, /* a break's */ { 1500, 60, 0.45f, 40, SubType::Impact },
            { 4300, 10, 0.68f, 258, SubType::Snare },          { 3900, 5, 0.42f, 196, SubType::SnareAcoustic },
            { 4150, 28, 0.5f, 1030, SubType::Clap },           { 4100, 2.4f, 0.38f, 910, SubType::Rimshot },
            { 5800, 1.5f, 0.32f, 1300, SubType::Snap },        { 3600, 3, 0.06f, 130, SubType::Tom },
            { 3600, 4, 0.06f, 112, SubType::TomFloor },         { 2060, 3, 0.06f, 290, SubType::Conga },
            { 4150, 2, 0.2f, 760, SubType::Cowbell },          { 3000, 1.5f, 0.15f, 690, SubType::Woodblock },
            { 7200, 2, 0.18f, 1400, SubType::Percussion },     { 9250, 4.5f, 0.68f, 5300, SubType::HiHatClosed },
            { 8050, 15, 0.5f, 5050, SubType::HiHatOpen },     { 4650, 27, 0.39f, 3450, SubType::Crash },
            { 7150, 2, 0.2f, 3500, SubType::Ride },            { 9550, 82, 0.68f, 4750, SubType::HiHatClosed }, /* soft */
            { 15950, 1.3f, 0.26f, 20, SubType::HiHatOpen }, // a drum machine's
        };

        for (const auto& c : cases)
        {
            const auto band = DrumAnalyzer::classifyBandWithFeatures (c.centroid, c.attackMs, c.flatness, c.frequency);
            const auto subType = DrumAnalyzer::classifySubType (band, c.flatness, c.frequency, c.attackMs, c.centroid, 1.0f);
            expectEquals (DrumAnalyzer::getSubTypeName (subType), DrumAnalyzer::getSubTypeName (c.expected));
            expect (DrumAnalyzer::getBandForSubType (subType) == band);
        }

        for (int value : { -1, 24 })
            expect (DrumAnalyzer::getSubTypeColor ((SubType) value) == DrumColors::Unknown);
    }

    void testBuffers()
    {
        beginTest ("a kick is low and a hat is high");
        const auto kick = analyzer.analyze (signals::kick(), signals::sampleRate);
        expect (kick.subType == SubType::Kick808 && kick.colour == DrumColors::Kick808);
        expectWithinAbsoluteError (kick.dominantFrequency, 60.0f, 2.0f);
        expectWithinAbsoluteError (kick.confidence, 0.95f, 1.0e-6f);
        expect (analyzer.analyze (signals::hat(), signals::sampleRate).band == Band::High);

        beginTest ("a bright hit is shown where it is bright, over an offset and a low ring too");
        auto ringingHat = drumAndNoise (400.0, 0.04f, 0.06, 6000.0, 0.05);
        juce::FloatVectorOperations::add (ringingHat.getWritePointer (0), 0.01f, ringingHat.getNumSamples());
        const auto shown = analyzer.analyze (ringingHat, signals::sampleRate);
        expect (shown.loudestFrequency > 5000.0f && shown.dominantFrequency < 500.0f, juce::String (shown.loudestFrequency));

        beginTest ("a hit is named by its own beginning, whatever rings on or follows");
        const std::pair<juce::AudioBuffer<float>, SubType> hits[] = {
            { drumAndNoise (250.0, 0.5f, 0.02, 6000.0, 1.0), SubType::Snare },
            { drumAndNoise (250.0, 0.04f, 0.3, 6000.0, 0.05), SubType::HiHatClosed },
            { drumAndNoise (60.0, 0.1f, 0.3, 6000.0, 0.03), SubType::HiHatClosed }, // on a kick's tail
            { drumAndNoise (250.0, 0.13f, 0.05, 6000.0, 0.05), SubType::HiHatClosed }, // a dull one
            { drumAndNoise (95.0, 0.5f, 0.3, 2000.0, 0.01), SubType::KickAcoustic },
            { drumAndNoise (95.0, 0.04f, 0.3, 2000.0, 0.01), SubType::TomFloor }, // the stick is louder than the bass
            { beforeHat (drumAndNoise (60.0, 0.9f, 0.05, 2000.0, 0.01)), SubType::Kick },
            { drumAndNoise (95.0, 0.2f, 0.1, 6000.0, 0.1), SubType::Kick }, // together with a hat
            { withoutHighs (drumAndNoise (200.0, 0.2f, 0.05, 6000.0, 0.1)), SubType::SnareAcoustic },
        };

        for (const auto& [hit, expected] : hits)
            expectEquals (DrumAnalyzer::getSubTypeName (analyzer.analyze (hit, signals::sampleRate).subType), DrumAnalyzer::getSubTypeName (expected));

        beginTest ("silence behind a hit changes nothing");
        auto hit = drumAndNoise (250.0, 0.5f, 0.02, 6000.0, 0.02);
        const auto alone = analyzer.analyze (hit, signals::sampleRate);
        hit.setSize (1, 110250, true, true);
        const auto followed = analyzer.analyze (hit, signals::sampleRate);
        expect (followed.subType == alone.subType && followed.spectralFlatness == alone.spectralFlatness);

        beginTest ("silence and samples that are no numbers give neutral measures");
        for (const auto value : { 0.0f, NAN, INFINITY })
            for (const auto length : { 1, 22050 })
                expectSilence (analyzer.analyze (filled (1, length, value), 44100.0));

        beginTest ("nothing is analysed without samples or a rate");
        expect (analyzer.analyze ({}, 44100.0).subType == SubType::Unknown);
        expect (analyzer.analyze (signals::kick(), 0.0).subType == SubType::Unknown);

        beginTest ("a long sample is longer than two seconds");
        expect (analyzer.analyze (filled (1, 88200, 0.0f), 44100.0).subType != SubType::LongSample);
        const auto longOne = analyzer.analyze (filled (1, 88201, 0.0f), 44100.0);
        expect (longOne.subType == SubType::LongSample && longOne.band == Band::Low && longOne.colour == DrumColors::LongSample);
    }

    void testFiles()
    {
        const TemporaryFolder folder;
        const auto file = folder.getChildFile ("sample.wav");

        beginTest ("a missing or damaged file is unknown");
        expect (analyzer.analyze (file).subType == SubType::Unknown);
        file.replaceWithText ("not audio");
        expect (analyzer.analyze (file).subType == SubType::Unknown);

        beginTest ("a file is read up to a limit, as the mean of all its channels");
        auto cancelling = filled (3, 140000, 0.0f);
        cancelling.setSample (0, 5000, 0.5f);
        cancelling.setSample (2, 5000, -0.5f);
        cancelling.setSample (1, 131072, 0.5f);
        expect (writeWav (file, cancelling, 0, cancelling.getNumSamples(), 96000.0, 32, 3));

        const auto result = analyzer.analyze (file);
        expectSilence (result);
        expectWithinAbsoluteError (result.durationMs, 131072.0f / 96.0f, 0.01f);
    }

    void expectSilence (const DrumAnalyzer::AnalysisResult& result)
    {
        expectEquals (result.dominantFrequency, 20.0f);
        expectEquals (result.attackTimeMs, 0.0f);
        expectEquals (result.spectralFlatness, 0.5f);
        expectEquals (result.transientCentroid, 1000.0f);
        expectEquals (result.transientRatio, 0.5f);
        expectEquals (result.confidence, 0.7f);
        expect (result.subType == SubType::SnareAcoustic);
    }

    /** Each with its own time to fall. */
    static juce::AudioBuffer<float> drumAndNoise (double drumHz, float drumLevel, double drumSeconds, double noiseHz, double noiseSeconds)
    {
        auto buffer = filled (1, 13230, 0.0f);
        juce::Random random (1);
        juce::IIRFilter filter;
        filter.setCoefficients (juce::IIRCoefficients::makeBandPass (signals::sampleRate, noiseHz, 1.0));

        for (int i = 0; i < buffer.getNumSamples(); ++i)
        {
            const auto seconds = i / signals::sampleRate;
            const auto drum = drumLevel * std::sin (juce::MathConstants<double>::twoPi * drumHz * seconds) * std::exp (-seconds / drumSeconds);
            const auto noise = filter.processSingleSampleRaw (random.nextFloat() - 0.5f) * std::exp (-seconds / noiseSeconds);
            buffer.setSample (0, i, (float) (drum + noise));
        }

        return buffer;
    }

    static juce::AudioBuffer<float> beforeHat (juce::AudioBuffer<float> hit)
    {
        hit.addFrom (0, 4410, signals::hat(), 0, 0, hit.getNumSamples() - 4410, 0.5f);
        return hit;
    }

    /** As old or lossy recordings are. */
    static juce::AudioBuffer<float> withoutHighs (juce::AudioBuffer<float> hit)
    {
        for (int i = 0; i < 4; ++i)
        {
            juce::IIRFilter filter;
            filter.setCoefficients (juce::IIRCoefficients::makeLowPass (signals::sampleRate, 6000.0));
            filter.processSamples (hit.getWritePointer (0), hit.getNumSamples());
        }

        return hit;
    }

    static juce::AudioBuffer<float> filled (int numChannels, int numSamples, float value)
    {
        juce::AudioBuffer<float> buffer (numChannels, numSamples);

        for (int channel = 0; channel < numChannels; ++channel)
            juce::FloatVectorOperations::fill (buffer.getWritePointer (channel), value, numSamples);

        return buffer;
    }

    const DrumAnalyzer analyzer {};
};

static DrumAnalyzerTests drumAnalyzerTests;

} // namespace kv5
