#include "analysis/BeatAnalysisService.h"
#include "analysis/HybridTempo.h"
#include "analysis/TempoCache.h"
#include "core/DataPaths.h"
#include "support/MessageLoop.h"
#include "support/Signals.h"
#include "support/TestData.h"

namespace kv5
{

struct HybridTempoTests : juce::UnitTest
{
    HybridTempoTests() : UnitTest ("HybridTempo", "analysis") {}

    void runTest() override
    {
        beginTest ("rules between the estimators");

        struct Case
        {
            float dwtBPM, dwtConfidence, ioiBPM, ioiConfidence;
            int numOnsets;
            float bpm, confidence;
            const char* source;
        };

        for (const auto& c : { Case { 120.0f, 0.8f, 120.2f, 0.7f, 16, 120.0933f, 0.8f, "DWT+IOI (early-exit, LTE skipped)" },
                               Case { 120.0f, 0.8f, 120.2f, 0.7f, 11, 120.0933f, 0.8f, "DWT+IOI (merged)" },
                               Case { 100.0f, 0.2f, 128.0f, 0.6f, 16, 128.0f, 0.6f, "IOI (direct transient)" },
                               Case { 100.0f, 0.2f, 128.0f, 0.3f, 16, 100.0f, 0.2f, "DWT+LTE" },
                               Case { 0.0f, 0.0f, 128.0f, 0.3f, 16, 128.0f, 0.3f, "IOI (fallback)" },
                               Case { 0.0f, 0.0f, 0.0f, 0.0f, 0, 120.0f, 0.0f, "Default" } })
        {
            BPMResult result;
            result.dwtBPM = c.dwtBPM;
            result.dwtConfidence = c.dwtConfidence;
            result.ioiBPM = c.ioiBPM;
            result.ioiConfidence = c.ioiConfidence;
            result.ioiOnsetCount = c.numOnsets;

            if (! hybridTempo::acceptEarlyAgreement (result))
            {
                BeatAnalysisService::applyOctaveCorrection (result);
                hybridTempo::selectTempo (result);
            }

            expectEquals (result.detectorSource, juce::String (c.source));
            expectWithinAbsoluteError (result.bpm, c.bpm, 0.001f);
            expectEquals (result.confidence, c.confidence);
        }

        beginTest ("octaves of the wavelet's tempo");
        expectEquals (hybridTempo::foldWaveletTempo (240.0f), 120.0f);
        expectEquals (hybridTempo::foldWaveletTempo (45.0f), 90.0f);
        expectEquals (hybridTempo::foldWaveletTempo (0.0f), 0.0f);

        beginTest ("octave correction between wavelet and loop stage");
        for (const auto& [dwt, lte, corrected, halved] : { std::tuple { 100.0f, 200.0f, 100.0f, true },
                                                           std::tuple { 100.0f, 210.0f, 100.0f, false },
                                                           std::tuple { 100.0f, 50.0f, 50.0f, false },
                                                           std::tuple { 100.0f, 102.0f, 101.0f, false },
                                                           std::tuple { 0.0f, 90.0f, 90.0f, false },
                                                           std::tuple { 120.0f, 0.0f, 120.0f, false } })
        {
            BPMResult result;
            result.dwtBPM = dwt;
            result.lteBPM = lte;
            BeatAnalysisService::applyOctaveCorrection (result);
            expectEquals (result.correctedBPM, corrected);
            expect (result.octaveCorrected == halved);
        }

        beginTest ("the wavelet sees a bounded excerpt at a bounded rate");
        std::vector<float> samples (90 * 48000, 0.0f);
        samples[(size_t) (22.5 * 48000)] = 1.0f; // where the excerpt starts
        const auto input = hybridTempo::prepareWaveletInput (samples.data(), (int) samples.size(), 48000.0);

        expect (input.isExcerpt);
        expectEquals (input.levels, 1);
        expectEquals (input.sampleRate, 24000.0);
        expectEquals (input.audio.getNumSamples(), 30 * 24000);
        expectGreaterThan (input.audio.getMagnitude (0, 4), 0.1f);
    }
};

static HybridTempoTests hybridTempoTests;

struct BeatAnalysisServiceTests : juce::UnitTest
{
    BeatAnalysisServiceTests() : UnitTest ("BeatAnalysisService", "analysis") {}

    void runTest() override
    {
        EventBus bus;
        BeatAnalysisService service (bus);

        beginTest ("finds tempo and phase without the model, then remembers the tempo");
        const auto beats = signals::beats128();
        const auto found = service.detectBPM (beats, signals::sampleRate);

        expectWithinAbsoluteError (found.bpm, 128.0f, 0.02f);
        expectEquals (found.detectorSource, juce::String ("DWT+IOI (early-exit, LTE skipped)"));
        expectEquals (found.ioiOnsetCount, 43);
        expectEquals ((int) found.onsetTimes.size(), 43);
        expectWithinAbsoluteError (found.optimalPhase, 0.1, 1e-9);
        expectGreaterThan (found.phaseConfidence, 0.99f);

        const auto remembered = service.detectBPM (beats, signals::sampleRate);
        expectEquals (remembered.bpm, found.bpm);
        expect (remembered.onsetTimes.empty());

        beginTest ("short audio gives the default tempo");
        const juce::AudioBuffer<float> shortAudio (const_cast<float**> (beats.getArrayOfReadPointers()), 1, 66150);
        const auto unknown = service.detectBPM (shortAudio, signals::sampleRate);
        expectEquals (unknown.bpm, 120.0f);
        expectEquals (unknown.confidence, 0.1f);
        expectEquals (unknown.detectorSource, juce::String ("Default"));

        testAsyncRequests (service, beats);
        testModel (bus);
        testOnsetFunction();
        testTaps();
    }

    void testAsyncRequests (BeatAnalysisService& service, const juce::AudioBuffer<float>& beats)
    {
        beginTest ("an invalid request is answered at once");
        int numAnswers = 0;
        const auto expectDefault = [this, &numAnswers] (const BPMResult& result)
        {
            ++numAnswers;
            expectEquals (result.bpm, 120.0f);
            expectEquals (result.confidence, 0.0f);
        };
        service.detectBPMAsync ({}, 44100.0, expectDefault);
        service.detectBPMAsync (juce::AudioBuffer<float> (0, 100), 44100.0, expectDefault);
        service.detectBPMAsync (beats, 0.0, expectDefault);
        expectEquals (numAnswers, 3);

        beginTest ("others are answered on the message thread, known or not, and may drop their buffer");
        std::vector<int> answers;
        const auto note = [this, &answers] (int request)
        {
            return [this, &answers, request] (const BPMResult& result)
            {
                expect (juce::MessageManager::getInstance()->isThisTheMessageThread());
                expectWithinAbsoluteError (result.bpm, 128.0f, 0.05f);
                answers.push_back (request);
            };
        };

        service.detectBPMAsync (beats, signals::sampleRate, note (0));
        expect (answers.empty());
        expect (pumpMessagesUntil ([&] { return answers.size() == 1; }));

        for (int request : { 1, 2 })
        {
            auto quieter = beats;
            quieter.setSize (1, 6 * (int) signals::sampleRate, true); // enough for a tempo, and quick under the sanitizers
            quieter.applyGain (1.0f / (float) (1 + request));
            service.detectBPMAsync (quieter, signals::sampleRate, note (request));
        }

        expect (pumpMessagesUntil ([&] { return answers.size() == 3; }));
        expect (answers == std::vector<int> { 0, 1, 2 });
    }

    /** Clicks at 120 BPM with a stronger one every other second, which the small model takes for downbeats. */
    void testModel (EventBus& bus)
    {
        beginTest ("a confident beat model replaces the tempo, also one that is remembered from before there was a model, or from a detection that was stopped");
        const auto installed = DataPaths::getUserDataDirectory().getChildFile ("models/beat_this.onnx");
        installed.getParentDirectory().createDirectory();
        expect (testData ("models/beat_this.onnx").copyFileTo (installed));

        juce::AudioBuffer<float> clicks (1, 60 * 44100);
        clicks.clear();

        for (int beat = 0; beat < 120; ++beat)
            clicks.setSample (0, 22050 * beat, beat % 4 == 0 ? 1.0f : 0.5f);

        BeatAnalysisService service (bus);
        expect (! service.detectBPM (clicks, 44100.0).beatThisUsed);
        service.initialise();
        expect (! service.detectBPM (clicks, 44100.0, [timesAsked = 0]() mutable { return ++timesAsked > 1; }).beatThisUsed);
        const auto result = service.detectBPM (clicks, 44100.0);

        expect (result.beatThisUsed);
        expectWithinAbsoluteError (result.bpm, 120.0f, 0.01f);
        expectEquals ((int) result.beatThisBeats.size(), 120);
        expectEquals ((int) result.beatThisDownbeats.size(), 30);
        expect (result.detectorSource.isNotEmpty());

        const auto remembered = service.detectBPM (clicks, 44100.0);
        expect (remembered.bpm == result.bpm && remembered.beatThisUsed && remembered.beatThisBeats.empty());

        beginTest ("the phase belongs to the model's tempo where that differs");
        juce::AudioBuffer<float> slowClicks (1, 30 * 44100);
        slowClicks.clear();

        // 50 BPM from 0.9 s on, which the other estimators take for 100 BPM from 0.3 s on.
        for (int beat = 0; beat < 24; ++beat)
            slowClicks.setSample (0, 39690 + 52920 * beat, beat % 4 == 0 ? 1.0f : 0.5f);

        const auto slow = service.detectBPM (slowClicks, 44100.0);
        expectWithinAbsoluteError (slow.ioiBPM, 100.0f, 0.01f);
        expectWithinAbsoluteError (slow.bpm, 50.0f, 0.01f);
        expectWithinAbsoluteError (slow.optimalPhase, 0.9, 0.006);

        service.shutdown();
        installed.deleteFile();
    }

    void testOnsetFunction()
    {
        beginTest ("the energy's rise from hop to hop tells the tempo");
        std::vector<float> clicks (5100, 0.0f);

        for (size_t i = 0; i < clicks.size(); i += 50 * 43)
            clicks[i] = 0.5f;

        const auto onsets = BeatAnalysisService::computeOnsetFunction (clicks.data(), (int) clicks.size(), 5000.0, 50);
        expectEquals ((int) onsets.size(), 102);
        expectEquals (onsets[43], 1.0f);

        float confidence = 0.0f;
        expectWithinAbsoluteError (BeatAnalysisService::findBestBPM (onsets, 5000.0, 50, confidence), 6000.0f / 43.0f, 0.001f);
        expectEquals (BeatAnalysisService::findBestBPM (onsets, 5000.0, 0, confidence), 0.0f);
        expect (BeatAnalysisService::computeOnsetFunction (clicks.data(), 99, 5000.0, 50).empty());
    }

    void testTaps()
    {
        beginTest ("the tempo of the recent taps");
        std::vector<double> taps;
        float bpm = 0.0f;

        for (const auto time : { 0.0, 1.02, 1.98, 3.01, 4.0 }) // more taps even out the hand
            bpm = BeatAnalysisService::addTap (taps, time);

        expectWithinAbsoluteError (bpm, 60.0f, 0.001f);
        expectEquals (BeatAnalysisService::addTap (taps, 6.5), 0.0f);

        for (int i = 1; i < 10; ++i)
            bpm = BeatAnalysisService::addTap (taps, 6.5 + 0.2 * i);

        expectWithinAbsoluteError (bpm, 300.0f, 0.01f);
        expectEquals ((int) taps.size(), 8);
    }
};

static BeatAnalysisServiceTests beatAnalysisServiceTests;

struct FingerprintLoopsTests : juce::UnitTest
{
    FingerprintLoopsTests() : UnitTest ("FingerprintLoops", "analysis") {}

    static constexpr double sampleRate = 8000.0;
    static constexpr int chunkLength = 64000; // four bars at 120 BPM

    /** Four chunks, each loud in one of its sixteen parts. */
    static juce::AudioBuffer<float> song (std::array<int, 4> loudParts)
    {
        juce::AudioBuffer<float> buffer (1, 4 * chunkLength);
        buffer.clear();

        for (int chunk = 0; chunk < 4; ++chunk)
            for (int i = 0; i < chunkLength / 16; ++i)
                buffer.setSample (0, chunk * chunkLength + loudParts[(size_t) chunk] * chunkLength / 16 + i, 0.5f);

        return buffer;
    }

    static juce::String describe (const std::vector<LoopBoundary>& loops)
    {
        juce::StringArray texts;

        for (const auto& loop : loops)
            texts.add (juce::String (loop.startTime, 1) + "-" + juce::String (loop.endTime, 1) + " " + juce::String (loop.numBars));

        return texts.joinIntoString (", ");
    }

    void runTest() override
    {
        BeatGridInfo grid;
        grid.bpmResult.bpm = 120.0f;

        const auto loopsOf = [&grid] (const juce::AudioBuffer<float>& buffer)
        {
            return describe (BeatAnalysisService::detectLoops (buffer, sampleRate, grid));
        };

        beginTest ("a loop reaches to the next chunk that sounds alike");
        expectEquals (loopsOf (song ({ 1, 1, 1, 1 })), juce::String ("0.0-8.0 4, 8.0-16.0 4, 16.0-24.0 4, 24.0-32.0 4"));
        expectEquals (loopsOf (song ({ 1, 2, 1, 3 })), juce::String ("0.0-16.0 8, 16.0-32.0 8"));
        expectEquals (loopsOf (song ({ 1, 2, 3, 4 })), juce::String ("0.0-32.0 16"));

        beginTest ("too little audio for two chunks is one loop");
        grid.downbeatTime = 20.0;
        expectEquals (loopsOf (song ({ 1, 1, 1, 1 })), juce::String ("20.0-32.0 4"));
        grid.downbeatTime = 40.0;
        expectEquals (loopsOf (song ({ 1, 1, 1, 1 })), juce::String ("40.0-32.0 4"));
        grid.bpmResult.bpm = 1.0f;
        expectEquals (loopsOf (song ({ 1, 1, 1, 1 })), juce::String ("40.0-32.0 1"));

        beginTest ("the asynchronous search answers with the same loops");
        grid = {};
        EventBus bus;
        BeatAnalysisService service (bus);
        juce::String answer;
        service.detectLoopsAsync (song ({ 1, 2, 1, 3 }), sampleRate, grid, [&answer] (const auto& loops) { answer = describe (loops); });
        expect (pumpMessagesUntil ([&] { return answer.isNotEmpty(); }));
        expectEquals (answer, juce::String ("0.0-16.0 8, 16.0-32.0 8"));
    }
};

static FingerprintLoopsTests fingerprintLoopsTests;

} // namespace kv5
