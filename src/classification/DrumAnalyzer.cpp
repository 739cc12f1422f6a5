#include "classification/DrumAnalyzer.h"
#include "classification/SpectralMeasures.h"

namespace kv5
{

namespace
{
    using Band = DrumAnalyzer::DrumBand;
    using SubType = DrumAnalyzer::DrumSubType;
    using Result = DrumAnalyzer::AnalysisResult;

    constexpr TaggedLog logLine { "[DrumAnalyzer] " };

    constexpr float longestOneShotSeconds = 2.0f;
    constexpr float sharpAttackMs = 8.0f;
    constexpr float minConfidence = 0.3f, maxConfidence = 0.95f;

    struct SubTypeRow
    {
        const char* name;
        Band band;
        const juce::Colour& colour;
    };

    // clang-format off
    constexpr SubTypeRow subTypeRows[] = {
        { "Kick",             Band::Low,    DrumColors::Kick },
        { "808/Sub",          Band::Low,    DrumColors::Kick808 },
        { "Kick (Acoustic)",  Band::Low,    DrumColors::KickAcoustic },
        { "Impact/Boom",      Band::Low,    DrumColors::Impact },
        { "Snare",            Band::LowMid, DrumColors::Snare },
        { "Snare (Acoustic)", Band::LowMid, DrumColors::SnareAcoustic },
        { "Clap",             Band::LowMid, DrumColors::Clap },
        { "Rimshot",          Band::LowMid, DrumColors::Rimshot },
        { "Snap",             Band::LowMid, DrumColors::Snap },
        { "Tom",              Band::Mid,    DrumColors::Tom },
        { "Floor Tom",        Band::Mid,    DrumColors::TomFloor },
        { "Conga/Bongo",      Band::Mid,    DrumColors::Conga },
        { "Cowbell",          Band::Mid,    DrumColors::Cowbell },
        { "Woodblock",        Band::Mid,    DrumColors::Woodblock },
        { "Percussion",       Band::Mid,    DrumColors::Percussion },
        { "HH Closed",        Band::High,   DrumColors::HiHatClosed },
        { "HH Open",          Band::High,   DrumColors::HiHatOpen },
        { "Crash",            Band::High,   DrumColors::Crash },
        { "Ride",             Band::High,   DrumColors::Ride },
        { "Shaker",           Band::High,   DrumColors::Shaker },
        { "Tambourine",       Band::High,   DrumColors::Tambourine },
        { "Long Sample",      Band::Mid,    DrumColors::LongSample },
        { "Loop",             Band::Mid,    DrumColors::Loop },
        { "Unknown",          Band::Mid,    DrumColors::Unknown },
    };
    // clang-format on

    const SubTypeRow& rowOf (SubType subType) noexcept
    {
        return subTypeRows[std::min ((size_t) subType, (size_t) SubType::Unknown)];
    }

    SubType lowSubType (float flatness, float frequency, float attackMs, float centroid) noexcept
    {
        if (frequency < 80.0f || centroid < 100.0f)
            return flatness < 0.3f ? SubType::Kick808 : SubType::Impact;

        if (flatness < 0.25f && attackMs < 10.0f)
            return SubType::KickAcoustic;

        return flatness < 0.45f ? SubType::Kick : SubType::Impact;
    }

    SubType lowMidSubType (float flatness, float centroid) noexcept
    {
        if (flatness < 0.3f)
            return centroid < 600.0f ? SubType::Rimshot : SubType::Snap;

        if (flatness < 0.45f)
            return SubType::Clap;

        return flatness < 0.6f ? SubType::SnareAcoustic : SubType::Snare;
    }

    SubType midSubType (float flatness, float centroid) noexcept
    {
        if (flatness < 0.2f)
            return centroid > 1200.0f ? SubType::Cowbell : SubType::Woodblock;

        if (flatness < 0.35f)
            return SubType::Conga;

        if (flatness < 0.5f)
            return centroid < 300.0f ? SubType::TomFloor : SubType::Tom;

        return SubType::Percussion;
    }

    SubType highSubType (float flatness, float centroid, float transientRatio) noexcept
    {
        if (flatness < 0.4f)
            return centroid > 6000.0f ? SubType::Ride : SubType::Crash;

        if (flatness < 0.55f)
            return transientRatio > 0.6f ? SubType::HiHatOpen : SubType::Tambourine;

        return flatness < 0.7f ? SubType::HiHatClosed : SubType::Shaker;
    }

    /** The more a sound behaves like a struck drum, the better the rules fit it. */
    float confidenceOf (const Result& result) noexcept
    {
        auto confidence = result.attackTimeMs < sharpAttackMs ? 0.7f : (result.attackTimeMs <= 20.0f ? 0.5f : 0.35f);

        if (result.transientRatio > 0.6f)
            confidence += 0.15f;
        else if (result.transientRatio < 0.3f)
            confidence -= 0.1f;

        if (result.spectralFlatness > 0.7f || result.spectralFlatness < 0.2f)
            confidence += 0.1f;

        return juce::jlimit (minConfidence, maxConfidence, confidence);
    }

    void classifyOneShot (measures::Sound sound, const measures::Spectrum& spectrum, Result& result)
    {
        logLine ("Pass 1: dominantFreq=" + juce::String (result.dominantFrequency, 1) + "Hz, attackTime="
                 + juce::String (result.attackTimeMs, 1) + "ms");

        result.spectralFlatness = measures::spectralFlatness (spectrum);
        result.transientCentroid = measures::transientCentroid (sound);
        result.transientRatio = measures::transientRatio (sound);
        logLine ("Pass 2-3: flatness=" + juce::String (result.spectralFlatness, 3) + ", centroid=" + juce::String (result.transientCentroid, 1)
                 + "Hz, transientRatio=" + juce::String (result.transientRatio, 2));

        result.band = DrumAnalyzer::classifyBandWithFeatures (result.transientCentroid, result.attackTimeMs, result.spectralFlatness,
                                                              result.dominantFrequency);
        result.subType = DrumAnalyzer::classifySubType (result.band, result.spectralFlatness, result.dominantFrequency, result.attackTimeMs,
                                                        result.transientCentroid, result.transientRatio);
        result.confidence = confidenceOf (result);
        logLine ("Result: " + DrumAnalyzer::getSubTypeName (result.subType) + " (band=" + juce::String ((int) result.band)
                 + ", confidence=" + juce::String (result.confidence, 2) + ")");
    }

    void markAsLong (float seconds, Result& result)
    {
        result.band = DrumAnalyzer::frequencyToBand (result.dominantFrequency);
        result.subType = SubType::LongSample;
        result.confidence = maxConfidence;
        logLine ("Result: LONG SAMPLE (duration=" + juce::String (seconds, 2) + "s, freq=" + juce::String (result.dominantFrequency, 1)
                 + "Hz) -> GRAY");
    }

    Result analyzeSound (measures::Sound sound)
    {
        if (sound.isEmpty())
            return {};

        const auto seconds = (float) (sound.numSamples / sound.sampleRate);
        const auto isLong = seconds > longestOneShotSeconds;
        logLine ("Duration check: " + juce::String (seconds, 2) + (isLong ? "s > 2.0s -> GRAY" : "s <= 2.0s -> NOT gray"));

        const measures::Spectrum spectrum (sound);

        Result result;
        result.durationMs = seconds * 1000.0f;
        result.attackTimeMs = measures::attackTimeMs (sound);
        result.dominantFrequency = measures::dominantFrequency (spectrum);

        if (isLong)
            markAsLong (seconds, result);
        else
            classifyOneShot (sound, spectrum, result);

        result.colour = DrumAnalyzer::getSubTypeColor (result.subType);
        return result;
    }
} // namespace

DrumAnalyzer::AnalysisResult DrumAnalyzer::analyze (const juce::File& file) const
{
    return analyzeSound (measures::readStartOf (file, logLine).sound());
}

DrumAnalyzer::AnalysisResult DrumAnalyzer::analyze (const juce::AudioBuffer<float>& buffer, double sampleRate) const
{
    return analyzeSound (measures::firstChannelOf (buffer, sampleRate).sound());
}

DrumAnalyzer::DrumBand DrumAnalyzer::frequencyToBand (float frequencyHz) noexcept
{
    if (frequencyHz < 250.0f)
        return Band::Low;

    if (frequencyHz < 800.0f)
        return Band::LowMid;

    return frequencyHz < 3000.0f ? Band::Mid : Band::High;
}

DrumAnalyzer::DrumBand DrumAnalyzer::classifyBandWithFeatures (float centroid, float attackMs, float flatness, float frequency) noexcept
{
    const auto isSharp = attackMs < sharpAttackMs;

    if ((isSharp && centroid < 350.0f && (frequency < 300.0f || flatness < 0.5f)) || (centroid < 120.0f && frequency < 100.0f))
        return Band::Low;

    if ((isSharp && (centroid > 4000.0f || (centroid > 2000.0f && flatness > 0.6f))) || (flatness > 0.7f && attackMs < 5.0f))
        return Band::High;

    if (isSharp && centroid >= 200.0f && centroid < 2000.0f && flatness > 0.35f && (flatness > 0.4f || frequency > 180.0f))
        return Band::LowMid;

    // A kick's click lifts the centroid to that of a woodblock or conga, neither of which sounds this deep.
    const auto isDeepTone = frequency < 100.0f && flatness < 0.35f;

    if (centroid >= 80.0f && centroid < 800.0f && flatness < 0.45f && ! isDeepTone)
        return Band::Mid;

    if (frequency < 200.0f)
        return Band::Low;

    if (frequency < 600.0f)
        return Band::LowMid;

    return frequency < 2500.0f ? Band::Mid : Band::High;
}

DrumAnalyzer::DrumSubType DrumAnalyzer::classifySubType (DrumBand band, float flatness, float frequency, float attackMs, float centroid,
                                                         float transientRatio) noexcept
{
    switch (band)
    {
        case Band::Low:
            return lowSubType (flatness, frequency, attackMs, centroid);
        case Band::LowMid:
            return lowMidSubType (flatness, centroid);
        case Band::Mid:
            return midSubType (flatness, centroid);
        case Band::High:
            return highSubType (flatness, centroid, transientRatio);
    }

    return SubType::Unknown;
}

juce::String DrumAnalyzer::getSubTypeName (DrumSubType subType)
{
    return rowOf (subType).name;
}

juce::Colour DrumAnalyzer::getSubTypeColor (DrumSubType subType) noexcept
{
    return rowOf (subType).colour;
}

DrumAnalyzer::DrumBand DrumAnalyzer::getBandForSubType (DrumSubType subType) noexcept
{
    return rowOf (subType).band;
}

float DrumAnalyzer::calculateDominantFrequency (const float* samples, int numSamples, double sampleRate)
{
    return measures::dominantFrequency (measures::Spectrum ({ samples, numSamples, sampleRate }));
}

float DrumAnalyzer::calculateSpectralFlatness (const float* samples, int numSamples, double sampleRate)
{
    return measures::spectralFlatness (measures::Spectrum ({ samples, numSamples, sampleRate }));
}

float DrumAnalyzer::calculateTransientCentroid (const float* samples, int numSamples, double sampleRate)
{
    return measures::transientCentroid ({ samples, numSamples, sampleRate });
}

float DrumAnalyzer::calculateTransientRatio (const float* samples, int numSamples, double sampleRate)
{
    return measures::transientRatio ({ samples, numSamples, sampleRate });
}

} // namespace kv5
