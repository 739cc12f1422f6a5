#include "analysis/DWTTempoDetector.h"
#include "analysis/IOIDetector.h"
#include "audio/AudioFileIO.h"
#include "support/Signals.h"
#include "support/TemporaryFolder.h"

namespace kv5
{

struct IOIDetectorTests : juce::UnitTest
{
    IOIDetectorTests() : UnitTest ("IOIDetector", "analysis") {}

    static IOIResult detectClicks (double intervalSeconds, double seconds)
    {
        std::vector<float> samples ((size_t) (seconds * 44100.0), 0.0f);

        for (double time = 0.05; time < seconds; time += intervalSeconds)
            samples[(size_t) (time * 44100.0)] = 1.0f;

        return detectBPMFromTransients (samples.data(), (int) samples.size(), 44100.0);
    }

    void runTest() override
    {
        struct Case
        {
            const char* name;
            double interval, seconds;
            float bpm, confidence;
            int numOnsets;
        };

        for (const auto& c : { Case { "clicks on the beat", 0.5, 10.0, 120.0f, 1.0f, 20 },
                               Case { "subdivisions: a line through every fourth", 0.2, 10.0, 75.0f, 1.0f, 50 },
                               Case { "too few for a line: the mean interval, folded", 0.2, 3.0, 150.0f, 0.9f, 15 },
                               Case { "too few clicks", 0.5, 3.0, 0.0f, 0.0f, 0 },
                               Case { "intervals too long", 1.6, 15.0, 0.0f, 0.0f, 10 },
                               Case { "too short", 0.2, 1.9, 0.0f, 0.0f, 0 },
                               Case { "silence", 100.0, 3.0, 0.0f, 0.0f, 0 } })
        {
            beginTest (c.name);
            const auto result = detectClicks (c.interval, c.seconds);

            expectWithinAbsoluteError (result.bpm, c.bpm, 0.01f);
            expectWithinAbsoluteError (result.confidence, c.confidence, 0.001f);
            expectEquals (result.numOnsets, c.numOnsets);
            expectEquals ((int) result.onsetTimes.size(), c.bpm > 0.0f ? c.numOnsets : 0);
        }
    }
};

static IOIDetectorTests ioiDetectorTests;

struct DWTTempoDetectorTests : juce::UnitTest
{
    DWTTempoDetectorTests() : UnitTest ("DWTTempoDetector", "analysis") {}

    void expectTempoOfPeaks (std::map<int, float> peaks, float expectedBPM, float expectedConfidence)
    {
        std::vector<float> correlation (200, 0.0f);

        for (const auto& [lag, value] : peaks)
            correlation[(size_t) lag] = value;

        float confidence = -1.0f;
        // 100 frames a second: lag 50 is 120 BPM.
        expectWithinAbsoluteError (DWTTempoDetector::findBPMFromAutocorr (correlation, 200.0, 2, {}, confidence), expectedBPM, 0.001f);
        expectEquals (confidence, expectedConfidence);
    }

    void runTest() override
    {
        beginTest ("the autocorrelation equals the plain sums");
        juce::Random random (5);
        std::vector<float> signal (301);
        std::generate (signal.begin(), signal.end(), [&random] { return random.nextFloat(); });

        const auto mean = std::accumulate (signal.begin(), signal.end(), 0.0) / (double) signal.size();
        const auto sumAt = [&] (size_t lag)
        {
            double sum = 0.0;
            for (size_t i = 0; i + lag < signal.size(); ++i)
                sum += (signal[i] - mean) * (signal[i + lag] - mean);
            return sum;
        };

        const auto correlation = DWTTempoDetector::autocorrelate (signal);
        expectEquals (correlation.size(), signal.size());

        for (const size_t lag : { 0, 1, 150, 300 })
            expectWithinAbsoluteError ((double) correlation[lag], sumAt (lag) / sumAt (0), 1e-6);

        beginTest ("the highest weighted peak in the range gives the tempo");
        expectTempoOfPeaks ({ { 49, 0.5f }, { 50, 0.8f }, { 51, 0.6f } }, 6000.0f / 50.1f, 0.8f);
        expectTempoOfPeaks ({ { 50, 0.5f }, { 32, 0.7f } }, 120.0f, 0.5f);
        expectTempoOfPeaks ({ { 50, 0.5f }, { 60, 0.5f } }, 120.0f, 0.5f);
        expectTempoOfPeaks ({ { 20, 0.9f } }, 0.0f, 0.0f);

        beginTest ("windows agree on the tempo of a steady beat");
        const auto beats = signals::beats128();
        const auto result = DWTTempoDetector::detect (beats, signals::sampleRate);
        expectWithinAbsoluteError (result.bpm, 128.0f, 0.1f);
        expectEquals ((int) result.windowEstimates.size(), 5);

        beginTest ("a file counts with the mean of its first two channels");
        const TemporaryFolder folder;
        const auto file = folder.getChildFile ("beats.wav");
        juce::AudioBuffer<float> channels (3, beats.getNumSamples());

        for (int channel = 0; channel < 3; ++channel)
            channels.copyFrom (channel, 0, beats, 0, 0, beats.getNumSamples());

        expect (writeWav (file, channels, 0, channels.getNumSamples(), signals::sampleRate, 32, 3));
        expectWithinAbsoluteError (DWTTempoDetector::detect (file).bpm, 128.0f, 0.1f);

        channels.applyGain (1, 0, channels.getNumSamples(), -1.0f);
        expect (writeWav (file, channels, 0, channels.getNumSamples(), signals::sampleRate, 32, 3));
        expectEquals (DWTTempoDetector::detect (file).bpm, 0.0f);
        expectEquals (DWTTempoDetector::detect (folder.getChildFile ("missing.wav")).bpm, 0.0f);

        beginTest ("nothing is found in nothing");
        expectEquals (DWTTempoDetector::detect ({}, 44100.0).bpm, 0.0f);
        expectEquals (DWTTempoDetector::detect (beats, 0.0).bpm, 0.0f);
        expect (DWTTempoDetector::detect (juce::AudioBuffer<float> (1, 0), 44100.0).windowEstimates == std::vector<float> { 0.0f });
    }
};

static DWTTempoDetectorTests dwtTempoDetectorTests;

} // namespace kv5
