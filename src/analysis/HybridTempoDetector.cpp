#include "analysis/HybridTempoDetector.h"

#include "analysis/DWTTempoDetector.h"
#include "audio/AudioFileIO.h"
#include "core/TaggedLog.h"

namespace kv5
{

static constexpr TaggedLog logLine { "[Hybrid] " };

static juce::String describe (float bpm, float confidence)
{
    return juce::String (bpm, 2) + " BPM (conf: " + juce::String (confidence, 2) + ")";
}

static const char* nameOf (HybridTempoDetector::Source source)
{
    switch (source)
    {
        case HybridTempoDetector::Source::FFT: return "FFT";
        case HybridTempoDetector::Source::DWT: return "DWT";
        case HybridTempoDetector::Source::Merged: return "Merged";
        case HybridTempoDetector::Source::None: break;
    }

    return "None";
}

HybridTempoDetector::Result HybridTempoDetector::detect (const juce::AudioBuffer<float>& buffer, double sampleRate)
{
    return detect (buffer, sampleRate, Config());
}

HybridTempoDetector::Result HybridTempoDetector::detect (const juce::AudioBuffer<float>& buffer, double sampleRate, const Config& config)
{
    juce::Logger::writeToLog ("=== HYBRID TEMPO DETECTOR ===");
    logLine ("Starting dual-detector analysis...");

    logLine ("Running FFT detector...");
    const auto fft = analyzer.analyze (buffer, sampleRate, { config.fftSize, config.hopSize, config.minBPM, config.maxBPM, config.targetBPM, 0.1f, true });
    logLine ("FFT Result: " + describe (fft.bpm, fft.confidence));

    logLine ("Running DWT detector...");
    const auto dwt = DWTTempoDetector::detect (buffer, sampleRate, { config.dwtLevels, config.minBPM, config.maxBPM, config.dwtWindowSeconds, config.dwtHopSeconds });
    logLine ("DWT Result: " + describe (dwt.bpm, dwt.confidence));

    const auto result = mergeResults (fft.bpm, fft.confidence, dwt.bpm, dwt.confidence, config);

    juce::Logger::writeToLog ("=== HYBRID RESULT ===");
    logLine ("Final BPM: " + juce::String (result.bpm, 2));
    logLine ("Final Confidence: " + juce::String (result.confidence, 2));
    logLine (juce::String ("Source: ") + nameOf (result.source));
    return result;
}

HybridTempoDetector::Result HybridTempoDetector::detect (const juce::File& file)
{
    return detect (file, Config());
}

HybridTempoDetector::Result HybridTempoDetector::detect (const juce::File& file, const Config& config)
{
    if (const auto audio = readMonoFile (file))
        return detect (audio->buffer, audio->sampleRate, config);

    logLine ("Failed to load: " + file.getFullPathName());
    return {};
}

HybridTempoDetector::Result HybridTempoDetector::mergeResults (float fftBPM, float fftConfidence, float dwtBPM, float dwtConfidence, const Config& config)
{
    logLine ("=== MERGING RESULTS ===");

    const auto decide = [&] (float bpm, float confidence, Source source)
    {
        return Result { bpm, confidence, fftBPM, fftConfidence, dwtBPM, dwtConfidence, source };
    };

    if (fftBPM <= 0.0f && dwtBPM <= 0.0f)
    {
        logLine ("Both detectors failed");
        return decide (0.0f, 0.0f, Source::None);
    }

    if (fftBPM <= 0.0f)
    {
        logLine ("Using DWT only (FFT failed)");
        return decide (dwtBPM, dwtConfidence, Source::DWT);
    }

    if (dwtBPM <= 0.0f)
    {
        logLine ("Using FFT only (DWT failed)");
        return decide (fftBPM, fftConfidence, Source::FFT);
    }

    const auto ratio = fftBPM / dwtBPM;
    const auto difference = std::abs (ratio - 1.0f);
    logLine ("BPM ratio: " + juce::String (ratio, 3));
    logLine ("Percent difference: " + juce::String (100.0f * difference, 1) + "%");

    if (difference <= config.agreementTolerance)
    {
        logLine ("AGREEMENT - Confidence weighted average");
        const auto total = fftConfidence + dwtConfidence;

        return total > 0.0f ? decide ((fftConfidence * fftBPM + dwtConfidence * dwtBPM) / total, std::min (0.6f * total, 1.0f), Source::Merged)
                            : decide (0.5f * (fftBPM + dwtBPM), 0.5f, Source::Merged);
    }

    if (const auto relation = getHarmonicRelation (fftBPM, dwtBPM); relation > 0.0f)
    {
        logLine ("HARMONIC RELATIONSHIP detected: " + juce::String (relation, 2) + "x");
        const auto bpm = resolveHarmonic (fftBPM, fftConfidence, dwtBPM, dwtConfidence, relation, config);
        logLine ("Resolved to: " + juce::String (bpm, 2) + " BPM");
        return decide (bpm, std::max (fftConfidence, dwtConfidence) * config.harmonicConfidenceScale, Source::Merged);
    }

    logLine ("DISAGREEMENT - Using higher confidence detector");

    if (fftConfidence > dwtConfidence)
    {
        logLine ("Choosing FFT (higher confidence)");
        return decide (fftBPM, 0.8f * fftConfidence, Source::FFT);
    }

    logLine ("Choosing DWT (higher confidence)");
    return decide (dwtBPM, 0.8f * dwtConfidence, Source::DWT);
}

float HybridTempoDetector::getHarmonicRelation (float first, float second)
{
    if (first > 0.0f && second > 0.0f)
        for (const auto relation : { 1.0f, 2.0f, 0.5f, 3.0f, 0.333f, 1.5f, 0.667f })
            if (std::abs (first / second - relation) < 0.05f)
                return relation;

    return 0.0f;
}

/** Favours the tempos that drum music mostly has. */
static float weightOfTempo (float bpm)
{
    if (bpm >= 80.0f && bpm <= 160.0f)
        return 1.0f;

    return bpm >= 60.0f && bpm <= 180.0f ? 0.7f : 0.3f;
}

float HybridTempoDetector::resolveHarmonic (float fftBPM, float fftConfidence, float dwtBPM, float dwtConfidence, float, const Config& config)
{
    const auto fftScore = weightOfTempo (fftBPM) * fftConfidence;
    const auto dwtScore = weightOfTempo (dwtBPM) * dwtConfidence;

    if (fftScore > 1.2f * dwtScore)
        return fftBPM;

    if (dwtScore > 1.2f * fftScore)
        return dwtBPM;

    return std::abs (fftBPM - config.targetBPM) < std::abs (dwtBPM - config.targetBPM) ? fftBPM : dwtBPM;
}

} // namespace kv5
