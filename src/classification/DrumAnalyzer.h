#pragma once

#include "core/Juce.h"

namespace kv5
{

/** One colour for each sub-type; those of a band are of a family. */
namespace DrumColors
{
    inline const juce::Colour Kick { 0xffff0066 };
    inline const juce::Colour Kick808 { 0xffff0000 };
    inline const juce::Colour KickAcoustic { 0xffff3366 };
    inline const juce::Colour Impact { 0xffff6600 };
    inline const juce::Colour Snare { 0xff00ffff };
    inline const juce::Colour SnareAcoustic { 0xff00ccff };
    inline const juce::Colour Clap { 0xff0099ff };
    inline const juce::Colour Rimshot { 0xff00ffcc };
    inline const juce::Colour Snap { 0xff66ffff };
    inline const juce::Colour Tom { 0xffffff00 };
    inline const juce::Colour TomFloor { 0xffffcc00 };
    inline const juce::Colour Conga { 0xffff9900 };
    inline const juce::Colour Cowbell { 0xffffee00 };
    inline const juce::Colour Woodblock { 0xffccaa00 };
    inline const juce::Colour Percussion { 0xffffdd44 };
    inline const juce::Colour HiHatClosed { 0xff00ff66 };
    inline const juce::Colour HiHatOpen { 0xff00ff99 };
    inline const juce::Colour Crash { 0xff66ff00 };
    inline const juce::Colour Ride { 0xff99ff33 };
    inline const juce::Colour Shaker { 0xff00ff00 };
    inline const juce::Colour Tambourine { 0xff33ff66 };
    inline const juce::Colour LongSample { 0xff666666 };
    inline const juce::Colour Loop { 0xffffffff };
    inline const juce::Colour Unknown { 0xff888888 };
} // namespace DrumColors

/** Decides by fixed rules what kind of drum a one-shot is: first its band, then the sub-type within the band.

    Keeps no state, so several threads may use one analyser at once.
*/
class DrumAnalyzer
{
public:
    enum class DrumBand
    {
        Low,
        LowMid,
        Mid,
        High
    };

    /** Files store the values. */
    enum class DrumSubType
    {
        Kick,
        Kick808,
        KickAcoustic,
        Impact,
        Snare,
        SnareAcoustic,
        Clap,
        Rimshot,
        Snap,
        Tom,
        TomFloor,
        Conga,
        Cowbell,
        Woodblock,
        Percussion,
        HiHatClosed,
        HiHatOpen,
        Crash,
        Ride,
        Shaker,
        Tambourine,
        LongSample, ///< Over two seconds, and therefore not classified.
        Loop,       ///< For callers that mark loops themselves.
        Unknown     ///< Could not be analysed.
    };

    struct AnalysisResult
    {
        float dominantFrequency = 1000.0f; ///< Hz; what the rules go by
        float loudestFrequency = 1000.0f;  ///< Hz; what users are shown
        DrumBand band = DrumBand::Mid;
        DrumSubType subType = DrumSubType::Unknown;
        float spectralFlatness = 0.5f;
        float attackTimeMs = 10.0f;
        float durationMs = 100.0f;
        float transientCentroid = 1000.0f; ///< Hz
        float transientRatio = 0.5f;
        float confidence = 0.5f;
        juce::Colour colour = DrumColors::Unknown;
    };

    /** Analyses the first 131072 frames, mixed to mono. The default result when the file can't be read. */
    AnalysisResult analyze (const juce::File& file) const;

    /** Analyses all of channel 0. The default result without samples or without a rate. */
    AnalysisResult analyze (const juce::AudioBuffer<float>& buffer, double sampleRate) const;

    static DrumBand frequencyToBand (float frequencyHz) noexcept;

    /** Raised with every change of the rules, so that stored samples get their new names and frequencies. */
    static constexpr int rulesVersion = 4;

    /** By these measures alone. analyze() asks it about tones only, and first how a hit begins. */
    static DrumBand classifyBandWithFeatures (float transientCentroid, float attackTimeMs, float spectralFlatness,
                                              float dominantFrequency) noexcept;
    static DrumSubType classifySubType (DrumBand band, float spectralFlatness, float dominantFrequency, float attackTimeMs,
                                        float transientCentroid, float transientRatio) noexcept;

    /** Values outside the enumeration look like Unknown. */
    static juce::String getSubTypeName (DrumSubType subType);
    static juce::Colour getSubTypeColor (DrumSubType subType) noexcept;
    static DrumBand getBandForSubType (DrumSubType subType) noexcept;

    /** Single measures; SpectralMeasures.h says what they mean. */
    static float calculateDominantFrequency (const float* samples, int numSamples, double sampleRate);
    static float calculateSpectralFlatness (const float* samples, int numSamples, double sampleRate);
    static float calculateTransientCentroid (const float* samples, int numSamples, double sampleRate);
    static float calculateTransientRatio (const float* samples, int numSamples, double sampleRate);
};

} // namespace kv5
