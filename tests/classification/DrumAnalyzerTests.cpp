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
        beginTest ("the rules reach every sub-type, in its band");

        struct Case
        {
            float centroid, attackMs, flatness, frequency, ratio;
            SubType expected;
        };

        const Case cases[] = {
            { 200, 2, 0.25f, 80, 1, SubType::Kick },         { 110, 30, 0.1f, 50, 1, SubType::Kick808 },
            { 200, 2, 0.2f, 90, 1, SubType::KickAcoustic },  { 99, 2, 0.3f, 90, 1, SubType::Impact },
            { 200, 2, 0.45f, 90, 1, SubType::Impact },       { 1000, 2, 0.6f, 100, 1, SubType::Snare },
            { 1000, 2, 0.45f, 100, 1, SubType::SnareAcoustic }, { 700, 2, 0.38f, 190, 1, SubType::Clap },
            { 50, 9, 0.1f, 200, 1, SubType::Rimshot },       { 800, 9, 0.1f, 599, 1, SubType::Snap },
            { 700, 2, 0.38f, 170, 1, SubType::Tom },         { 299, 8, 0.35f, 100, 1, SubType::TomFloor },
            { 350, 2, 0.2f, 100, 1, SubType::Conga },        { 1300, 2, 0.1f, 600, 1, SubType::Cowbell },
            { 1200, 2, 0.1f, 900, 1, SubType::Woodblock },   { 5000, 8, 0.5f, 2499, 1, SubType::Percussion },
            { 2100, 2, 0.65f, 100, 1, SubType::HiHatClosed }, { 4100, 2, 0.4f, 100, 0.7f, SubType::HiHatOpen },
            { 6000, 9, 0.3f, 2500, 1, SubType::Crash },      { 6100, 2, 0.3f, 100, 1, SubType::Ride },
            { 1000, 4, 0.8f, 100, 1, SubType::Shaker },      { 4100, 2, 0.5f, 100, 0.6f, SubType::Tambourine },
            { 500, 2, 0.1f, 55, 1, SubType::Kick808 }, // a kick with a click is no woodblock
        };

        for (const auto& c : cases)
        {
            const auto band = DrumAnalyzer::classifyBandWithFeatures (c.centroid, c.attackMs, c.flatness, c.frequency);
            const auto subType = DrumAnalyzer::classifySubType (band, c.flatness, c.frequency, c.attackMs, c.centroid, c.ratio);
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
