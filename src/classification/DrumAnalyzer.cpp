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
    constexpr float sharpAttackMs = 8.0f, slowAttackMs = 50.0f;
    constexpr float tonalFlatness = 0.25f;    ///< Below it a sound is a tone rather than noise.
    constexpr float rustlingFlatness = 0.42f; ///< From it on, what sounds up to highestDrumHz are wires, not a skin.
    constexpr double highestDrumHz = 8000.0;  ///< Many recordings have nothing above it, which makes tones of their snares.
    constexpr float lowestFrequency = 20.0f;  ///< Measured of silence and rumble.
    constexpr float lowestTom = 80.0f;        ///< What sounds lower is a kick, even one that distortion has robbed of its bass.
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

    SubType lowSubType (float flatness, float frequency, float attackMs) noexcept
    {
        if (flatness < tonalFlatness)
            return frequency < 80.0f ? SubType::Kick808 : SubType::KickAcoustic;

        return attackMs < slowAttackMs ? SubType::Kick : SubType::Impact;
    }

    SubType lowMidSubType (float flatness, float frequency, float attackMs) noexcept
    {
        if (frequency < 500.0f || frequency >= 2000.0f) // the drum sounds below its wires, and a hat may ring above them
            return flatness < 0.6f ? SubType::SnareAcoustic : SubType::Snare;

        if (attackMs >= sharpAttackMs) // many hands don't meet at once
            return SubType::Clap;

        return frequency < 1000.0f ? SubType::Rimshot : SubType::Snap;
    }

    SubType midSubType (float frequency, float centroid) noexcept
    {
        if (frequency < 250.0f)
            return frequency < 120.0f ? SubType::TomFloor : SubType::Tom;

        if (frequency < 500.0f)
            return SubType::Conga;

        if (frequency < 1000.0f)
            return centroid > 4000.0f ? SubType::Cowbell : SubType::Woodblock;

        return SubType::Percussion;
    }

    /** Shakers and tambourines measure like hats, which are far more common. */
    SubType highSubType (float flatness, float centroid) noexcept
    {
        if (flatness < 0.4f && centroid <= 12000.0f) // it rings; only the hats of drum machines are brighter
            return centroid > 6000.0f ? SubType::Ride : SubType::Crash;

        return flatness < 0.55f ? SubType::HiHatOpen : SubType::HiHatClosed;
    }

    /** A hat's attack is loudest in the treble. A cymbal may ping as loud as a snare's wires, but then its pitch is high. */
    bool hasDrumAttack (const measures::AttackEnergy& energy, float frequency) noexcept
    {
        return std::max (energy.drum, energy.wires) >= energy.treble && (frequency < 2000.0f || energy.drum > energy.wires);
    }

    /** The attack comes first, since a hat's pitch and flatness are often those of a drum that rings on under it. */
    Band bandOf (const measures::AttackEnergy& energy, bool isTone, const Result& result) noexcept
    {
        if (! hasDrumAttack (energy, result.dominantFrequency))
            return Band::High;

        const auto isKick = energy.bass > 16.0 * energy.wires; // a stick makes the attack of other drums brighter

        if (! isTone)
            return isKick ? Band::Low : Band::LowMid;

        const auto band = DrumAnalyzer::classifyBandWithFeatures (result.transientCentroid, result.attackTimeMs, result.spectralFlatness,
                                                                  result.dominantFrequency);

        return band == Band::Low && result.dominantFrequency >= lowestTom && ! isKick ? Band::Mid : band;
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

        const auto isTone = measures::spectralFlatness (spectrum, highestDrumHz) < rustlingFlatness;
        result.band = bandOf (measures::attackEnergy (sound), isTone, result);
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

    Result analyzeSound (measures::Sound recording)
    {
        const auto sound = measures::withoutSilentEnd (recording);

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
        result.loudestFrequency = measures::loudestFrequency (spectrum);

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

DrumAnalyzer::DrumBand DrumAnalyzer::classifyBandWithFeatures (float centroid, float, float flatness, float frequency) noexcept
{
    // The pitch comes first: sticks and beaters make the attack of every drum bright.
    if (flatness < tonalFlatness)
    {
        if (frequency < 100.0f)
            return Band::Low;

        return frequency < 1500.0f ? Band::Mid : Band::High;
    }

    // Bleed and room make a loop's kick noisy too.
    if (frequency > lowestFrequency && frequency < 120.0f)
        return Band::Low;

    return centroid < 6500.0f && frequency < 2000.0f ? Band::LowMid : Band::High;
}

DrumAnalyzer::DrumSubType DrumAnalyzer::classifySubType (DrumBand band, float flatness, float frequency, float attackMs, float centroid, float) noexcept
{
    switch (band)
    {
        case Band::Low:
            return lowSubType (flatness, frequency, attackMs);
        case Band::LowMid:
            return lowMidSubType (flatness, frequency, attackMs);
        case Band::Mid:
            return midSubType (frequency, centroid);
        case Band::High:
            return highSubType (flatness, centroid);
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
