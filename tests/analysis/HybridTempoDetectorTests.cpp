#include "analysis/HybridTempoDetector.h"
#include "audio/AudioFileIO.h"
#include "support/Signals.h"
#include "support/TemporaryFolder.h"

namespace kv5
{

struct HybridTempoDetectorTests : juce::UnitTest
{
    HybridTempoDetectorTests() : UnitTest ("HybridTempoDetector", "analysis") {}

    void runTest() override
    {
        using Source = HybridTempoDetector::Source;

        beginTest ("merges two tempos");
        struct Case
        {
            float fftBPM, fftConfidence, dwtBPM, dwtConfidence, bpm, confidence;
            Source source;
        };

        for (const auto& c : { Case { 120.0f, 0.6f, 121.0f, 0.4f, 120.4f, 0.6f, Source::Merged },  // agree
                               Case { 120.0f, 0.0f, 121.0f, 0.0f, 120.5f, 0.5f, Source::Merged },
                               Case { 120.0f, 0.5f, 124.0f, 0.5f, 120.0f, 0.4f, Source::Merged },  // all but equal
                               Case { 140.0f, 0.5f, 70.0f, 0.5f, 140.0f, 0.4f, Source::Merged },   // an octave apart
                               Case { 150.0f, 0.5f, 100.0f, 0.5f, 100.0f, 0.4f, Source::Merged },  // three to two, the nearer to the target
                               Case { 100.0f, 0.5f, 133.0f, 0.5f, 133.0f, 0.4f, Source::DWT },     // unrelated
                               Case { 100.0f, 0.6f, 133.0f, 0.5f, 100.0f, 0.48f, Source::FFT },
                               Case { 0.0f, 0.0f, 133.0f, 0.5f, 133.0f, 0.5f, Source::DWT },       // one without an answer
                               Case { 100.0f, 0.6f, 0.0f, 0.0f, 100.0f, 0.6f, Source::FFT },
                               Case { 0.0f, 0.9f, 0.0f, 0.9f, 0.0f, 0.0f, Source::None } })
        {
            const auto result = HybridTempoDetector::mergeResults (c.fftBPM, c.fftConfidence, c.dwtBPM, c.dwtConfidence, {});
            expectWithinAbsoluteError (result.bpm, c.bpm, 0.001f);
            expectWithinAbsoluteError (result.confidence, c.confidence, 0.001f);
            expect (result.source == c.source);
        }

        beginTest ("finds the tempo of a stereo file in the mean of its channels");
        const TemporaryFolder folder;
        const auto file = folder.getChildFile ("beats.wav");
        const auto beats = signals::beats128();
        juce::AudioBuffer<float> stereo (2, beats.getNumSamples());
        stereo.clear();
        stereo.copyFrom (1, 0, beats, 0, 0, beats.getNumSamples());
        expect (writeWav (file, stereo, 0, stereo.getNumSamples(), signals::sampleRate, 24, 2));

        HybridTempoDetector detector;
        const auto result = detector.detect (file);
        expectWithinAbsoluteError (result.bpm, 128.0f, 1.0f);
        expectWithinAbsoluteError (result.dwtBPM, 128.0f, 0.5f);
        expect (result.source == Source::Merged);

        beginTest ("finds nothing in nothing");
        expect (detector.detect (folder.getChildFile ("absent.wav")).source == Source::None);
        expectEquals (detector.detect (juce::AudioBuffer<float>(), 0.0).bpm, 0.0f);
    }
};

static HybridTempoDetectorTests hybridTempoDetectorTests;

} // namespace kv5
