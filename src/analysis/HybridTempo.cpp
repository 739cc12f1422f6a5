#include "analysis/HybridTempo.h"
#include "analysis/BeatAnalysisService.h"
#include "analysis/BeatPhase.h"
#include "analysis/beatmodel/BeatThisDetector.h"
#include "analysis/DWTTempoDetector.h"
#include "analysis/IOIDetector.h"
#include "core/Text.h"

#include <future>

namespace kv5
{

static void log (const juce::String& line)
{
    juce::Logger::writeToLog (line);
}

static juce::String percent (double share)
{
    return juce::String (100.0 * share, 1) + "%";
}

static void logDecision (const BPMResult& result, const char* manner)
{
    log (utf8 ("✅ [BeatAnalysisService] Hybrid BPM Detection Complete") + manner + ":");
    log ("   Final BPM: " + juce::String (result.bpm, 3) + " (confidence: " + percent (result.confidence) + ")");
    log ("   Source: " + result.detectorSource);
}

/** The mean of both estimators' tempos, each counting as much as its confidence. */
static void mergeEstimators (BPMResult& result, const char* source)
{
    result.bpm = (result.dwtConfidence * result.dwtBPM + result.ioiConfidence * result.ioiBPM)
               / (result.dwtConfidence + result.ioiConfidence);
    result.confidence = std::max (result.dwtConfidence, result.ioiConfidence);
    result.detectorSource = source;
}

namespace hybridTempo
{

static constexpr double longestWholeSeconds = 60.0;
static constexpr double excerptSeconds = 30.0;
static constexpr double highestWaveletRate = 30000.0;

/** Takes every second sample behind a second-order low-pass at 10 kHz. */
static juce::AudioBuffer<float> halveRate (const float* samples, int numSamples, double sampleRate)
{
    const auto w = juce::MathConstants<double>::twoPi * 10000.0 / sampleRate;
    const auto alpha = std::sin (w) / juce::MathConstants<double>::sqrt2;
    const auto a0 = 1.0 + alpha;
    const auto b1 = (1.0 - std::cos (w)) / a0;
    const auto b0 = 0.5 * b1;
    const auto a1 = -2.0 * std::cos (w) / a0;
    const auto a2 = (1.0 - alpha) / a0;

    juce::AudioBuffer<float> halved (1, numSamples / 2);
    auto* output = halved.getWritePointer (0);
    double x1 = 0.0, x2 = 0.0, y1 = 0.0, y2 = 0.0;

    for (int i = 0; i < numSamples; ++i)
    {
        const double x = samples[i];
        const auto y = b0 * (x + x2) + b1 * x1 - a1 * y1 - a2 * y2;

        if (i % 2 == 1)
            output[i / 2] = (float) y;

        x2 = std::exchange (x1, x);
        y2 = std::exchange (y1, y);
    }

    return halved;
}

WaveletInput prepareWaveletInput (const float* samples, int numSamples, double sampleRate)
{
    WaveletInput input;
    input.sampleRate = sampleRate;
    input.isExcerpt = numSamples / sampleRate > longestWholeSeconds;

    auto length = numSamples;

    if (input.isExcerpt)
    {
        const auto start = numSamples / 4;
        samples += start;
        length = std::min (numSamples - start, (int) (excerptSeconds * sampleRate));

        log (utf8 ("🎵 [BeatAnalysisService] A3 window: ") + juce::String (length / sampleRate, 2) + "s starting at "
             + juce::String (start / sampleRate, 2) + "s (full file: " + juce::String (numSamples / sampleRate, 2) + "s)");
    }

    if (sampleRate > highestWaveletRate)
    {
        input.audio = halveRate (samples, length, sampleRate);
        input.sampleRate = 0.5 * sampleRate;
        input.levels = 1;

        log (utf8 ("🎵 [BeatAnalysisService] A5 decimate 2x: ") + juce::String (sampleRate) + utf8 (" Hz → ")
             + juce::String (input.sampleRate) + " Hz, " + juce::String (length) + utf8 (" → ")
             + juce::String (input.audio.getNumSamples()) + " samples");
    }
    else
    {
        input.audio.setSize (1, length);
        input.audio.copyFrom (0, 0, samples, length);
    }

    return input;
}

float foldWaveletTempo (float bpm)
{
    while (bpm > 200.0f)
        bpm *= 0.5f;

    while (bpm > 0.0f && bpm < 60.0f)
        bpm *= 2.0f;

    return bpm;
}

bool acceptEarlyAgreement (BPMResult& result)
{
    const auto difference = std::abs (result.ioiBPM - result.dwtBPM);

    if (! (result.dwtBPM > 0.0f && difference <= 0.3f && result.dwtConfidence >= 0.5f
           && result.ioiConfidence >= 0.5f && result.ioiOnsetCount >= 12))
        return false;

    mergeEstimators (result, "DWT+IOI (early-exit, LTE skipped)");
    result.correctedBPM = result.bpm;
    result.octaveCorrected = false;

    log (utf8 ("🎵 [BeatAnalysisService] *** A2 EARLY-EXIT *** DWT+IOI agree within ") + juce::String (difference, 3)
         + " BPM @ conf (DWT " + percent (result.dwtConfidence) + ", IOI " + percent (result.ioiConfidence)
         + utf8 (") — skipping LTE"));
    log ("   Merged BPM: " + juce::String (result.bpm, 3));
    logDecision (result, " (EARLY-EXIT)");

    return true;
}

static void logCandidates (const BPMResult& result)
{
    log (utf8 ("🎵 [BeatAnalysisService] --- Final BPM Selection ---"));
    log ("   Candidates:");
    log ("     DWT: " + juce::String (result.dwtBPM, 2) + " BPM (" + percent (result.dwtConfidence) + ")");
    log ("     LTE: " + juce::String (result.lteBPM, 2) + " BPM (" + percent (result.lteScore) + ")");
    log ("     IOI: " + juce::String (result.ioiBPM, 3) + " BPM (" + percent (result.ioiConfidence) + ")");
}

void selectTempo (BPMResult& result)
{
    logCandidates (result);

    const auto choose = [&result] (float bpm, float confidence, const char* source, const juce::String& reason)
    {
        result.bpm = bpm;
        result.confidence = confidence;
        result.detectorSource = source;
        log (utf8 ("   ✓ Selected: ") + reason);
    };

    const auto hasIntervalTempo = result.ioiBPM > 0.0f;

    if (hasIntervalTempo && result.dwtBPM > 0.0f && std::abs (result.ioiBPM - result.dwtBPM) < 1.0f && result.dwtConfidence > 0.3f)
    {
        mergeEstimators (result, "DWT+IOI (merged)");
        log (utf8 ("   ✓ Selected: DWT+IOI weighted average"));
        log ("     DWT=" + juce::String (result.dwtBPM, 3) + " (w=" + juce::String (result.dwtConfidence, 2)
             + "), IOI=" + juce::String (result.ioiBPM, 3) + " (w=" + juce::String (result.ioiConfidence, 2) + ")");
        log ("     Merged: " + juce::String (result.bpm, 3) + " BPM");
    }
    else if (hasIntervalTempo && result.ioiConfidence > 0.4f)
        choose (result.ioiBPM, result.ioiConfidence, "IOI (direct transient)", "IOI (direct transient measurement)");
    else if (result.correctedBPM > 0.0f)
        choose (result.correctedBPM, result.dwtConfidence, "DWT+LTE", "DWT+LTE");
    else if (hasIntervalTempo)
        choose (result.ioiBPM, result.ioiConfidence, "IOI (fallback)", "IOI (fallback)");
    else
        choose (120.0f, result.dwtConfidence, "Default", "Default (fallback)");

    logDecision (result, "");
}

} // namespace hybridTempo

/** Starts an estimator on a thread of its own. One that throws, for want of memory, has no result. */
template <class Estimator>
static auto startEstimator (Estimator estimator)
{
    return std::async (std::launch::async,
                       [estimator]() -> decltype (estimator())
                       {
                           try
                           {
                               return estimator();
                           }
                           catch (const std::exception& error)
                           {
                               log (utf8 ("❌ [BeatAnalysisService] A tempo estimator failed: ") + error.what());
                               return {};
                           }
                       });
}

static void runEstimators (const float* samples, int numSamples, double sampleRate,
                           const hybridTempo::WaveletInput& waveletInput, BPMResult& result)
{
    log (utf8 ("🎵 [BeatAnalysisService] --- Running DWT + IOI (parallel) ---"));

    auto pendingWavelet = startEstimator ([&waveletInput]
                                          {
                                              DWTTempoDetector::Config config;
                                              config.levels = waveletInput.levels;
                                              config.minBPM = 60.0f;
                                              config.maxBPM = 200.0f;
                                              return DWTTempoDetector::detect (waveletInput.audio, waveletInput.sampleRate, config);
                                          });
    auto pendingIntervals = startEstimator ([=] { return detectBPMFromTransients (samples, numSamples, sampleRate); });

    const auto wavelet = pendingWavelet.get();
    auto intervals = pendingIntervals.get();

    result.dwtBPM = hybridTempo::foldWaveletTempo (wavelet.bpm);
    result.dwtConfidence = wavelet.confidence;
    log ("   DWT BPM: " + juce::String (result.dwtBPM, 2) + " (confidence: " + percent (result.dwtConfidence) + ")");

    result.ioiBPM = intervals.bpm;
    result.ioiConfidence = intervals.confidence;
    result.ioiOnsetCount = intervals.numOnsets;
    result.onsetTimes = std::move (intervals.onsetTimes);

    if (result.ioiBPM > 0.0f)
        log ("   IOI BPM: " + juce::String (result.ioiBPM, 3) + " (confidence: " + percent (result.ioiConfidence)
             + ", " + juce::String (result.ioiOnsetCount) + " onsets)");
    else
        log ("   IOI: No result (not enough transients)");
}

/** This build has no loop-tempo stage; its fields keep their defaults. */
static void logMissingLoopStage (const BPMResult& result, bool isExcerpt)
{
    log (utf8 ("🎵 [BeatAnalysisService] --- Running LTE Detector ---"));
    log (utf8 ("❌❌❌ [LTE] STUB VERSION - WITH_LTE=OFF - Library not linked! ❌❌❌"));

    if (isExcerpt)
        log ("   (ODF skipped on windowed run to avoid relative-coordinate mismatch)");

    log ("   LTE: Not classified as loop (score: " + juce::String (result.lteScore, 3) + ")");
}

/** Lets the beat-tracking model replace the tempo when it is confident. */
static void askBeatModel (BeatThisDetector& detector, const float* samples, int numSamples, double sampleRate, const std::function<bool()>& shouldStop, BPMResult& result)
{
    auto* channel = const_cast<float*> (samples); // the buffer only refers to the samples and is read from
    const juce::AudioBuffer<float> audio (&channel, 1, numSamples);
    auto tracked = detector.detect (audio, sampleRate, shouldStop);

    result.beatThisBPM = tracked.bpm;
    result.beatThisConfidence = tracked.confidence;
    result.beatThisUsed = tracked.valid && tracked.confidence >= 0.5;

    log ("[BeatAnalysis] Beat This: bpm=" + juce::String (tracked.bpm, 2) + " conf=" + juce::String (tracked.confidence, 3)
         + " used=" + (result.beatThisUsed ? "1" : "0") + " downbeats=" + juce::String (tracked.downbeatTimes.size()));

    if (! result.beatThisUsed)
        return;

    result.bpm = (float) tracked.bpm;
    result.beatThisBeats = std::move (tracked.beatTimes);
    result.beatThisDownbeats = std::move (tracked.downbeatTimes);

    if (! result.beatThisDownbeats.empty())
        result.beatThisFirstDownbeat = result.beatThisDownbeats.front();
}

static void reconcileOctaves (BPMResult& result)
{
    const auto wavelet = result.dwtBPM, loop = result.lteBPM;
    result.octaveCorrected = false;

    if (! (wavelet > 0.0f && loop > 0.0f))
    {
        result.correctedBPM = wavelet > 0.0f ? wavelet : loop;
        log ("   No correction possible (missing detector result)");
        return;
    }

    const auto ratio = loop / wavelet;
    const auto isBetween = [ratio] (float low, float high) { return ratio > low && ratio < high; };

    log ("   DWT: " + juce::String (wavelet, 3) + " BPM");
    log ("   LTE: " + juce::String (loop, 3) + " BPM");
    log ("   Ratio (LTE/DWT): " + juce::String (ratio, 3));

    if (isBetween (1.9f, 2.1f))
    {
        result.correctedBPM = 0.5f * loop;
        result.octaveCorrected = true;
        log (utf8 ("   ⚡ OCTAVE CORRECTION: LTE was 2x DWT, halving LTE"));
    }
    else if (isBetween (0.45f, 0.55f))
    {
        result.correctedBPM = loop;
        log ("   DWT was 2x LTE, using LTE directly");
    }
    else if (isBetween (0.95f, 1.05f))
    {
        result.correctedBPM = 0.5f * (wavelet + loop);
        log ("   Detectors agree - averaging for precision");
    }
    else
    {
        result.correctedBPM = wavelet;
        log ("   Detectors disagree - using DWT as reference");
    }
}

void BeatAnalysisService::applyOctaveCorrection (BPMResult& result)
{
    log (utf8 ("🎵 [BeatAnalysisService] --- Octave Correction ---"));
    reconcileOctaves (result);
    log ("   Corrected BPM: " + juce::String (result.correctedBPM, 3));
}

BPMResult BeatAnalysisService::performBPMDetection (const float* samples, int numSamples, double sampleRate, const std::function<bool()>& shouldStop)
{
    log (utf8 ("🎵 [BeatAnalysisService] === STARTING HYBRID BPM DETECTION (DWT + LTE + IOI) ==="));
    log (utf8 ("🎵 [BeatAnalysisService] Samples: ") + juce::String (numSamples) + ", SampleRate: " + juce::String (sampleRate));

    BPMResult result;
    result.beatThisPresent = beatThisDetector != nullptr;

    if (const auto seconds = numSamples / sampleRate; seconds < 2.0)
    {
        log (utf8 ("⚠️ [BeatAnalysisService] Audio too short (") + juce::String (seconds, 2) + "s), defaulting to 120 BPM");
        result.confidence = 0.1f;
        result.detectorSource = "Default";
        return result;
    }

    const auto waveletInput = hybridTempo::prepareWaveletInput (samples, numSamples, sampleRate);
    runEstimators (samples, numSamples, sampleRate, waveletInput, result);

    if (! hybridTempo::acceptEarlyAgreement (result))
    {
        logMissingLoopStage (result, waveletInput.isExcerpt);
        applyOctaveCorrection (result);
        hybridTempo::selectTempo (result);
    }

    if (beatThisDetector != nullptr && ! (shouldStop && shouldStop()))
    {
        const auto fallBack = [] (const juce::String& what)
        {
            log (utf8 ("❌ [BeatAnalysis] Beat This threw ") + what + utf8 (" — falling back to classical consensus BPM"));
        };

        try
        {
            askBeatModel (*beatThisDetector, samples, numSamples, sampleRate, shouldStop, result);
        }
        catch (const std::exception& error)
        {
            fallBack (juce::String ("std::exception: ") + error.what());
        }
        catch (...)
        {
            fallBack ("non-std exception");
        }
    }

    if (shouldStop && shouldStop())
        result.beatThisPresent = false; // it didn't hear all, so the next request for this audio asks it again

    // Last, because a phase belongs to one tempo, and the model may have replaced it.
    const auto phase = fitBeatPhase (result.onsetTimes, result.bpm);
    result.optimalPhase = phase.seconds;
    result.phaseConfidence = phase.confidence;
    return result;
}

} // namespace kv5
