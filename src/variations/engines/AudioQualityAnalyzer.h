#pragma once

#include "core/Juce.h"

namespace kv5
{

/** Measures a drum hit: where its attack lies, how its level divides between three bands, and how it dies away.

    Levels are linear. A step that finds nothing to measure leaves its fields as they were.
*/
class AudioQualityAnalyzer
{
public:
    struct TransientInfo
    {
        int startSample = 0;
        int endSample = 0; ///< The levels are measured up to here, without it.
        float peakLevel = 0.0f;
        float rmsLevel = 0.0f;
        bool isStrong = false; ///< Short, and with a peak of more than twice its RMS.

        juce::String toString() const;
    };

    struct FrequencyProfile
    {
        enum DrumType : int
        {
            UNKNOWN,
            KICK,
            SNARE,
            HIHAT,
            TOM,
            CYMBAL
        };

        /** RMS levels, not their squares: below 200 Hz, up to 5 kHz, and above. */
        float lowEnergy = 0.0f, midEnergy = 0.0f, highEnergy = 0.0f;
        float spectralCentroid = 0.0f; ///< Hz, estimated from the three levels.
        DrumType drumType = UNKNOWN;

        juce::String toString() const;
    };

    struct EnvelopeInfo
    {
        int peakSample = 0;
        float attackTime = 0.0f;   ///< Seconds from the transient's start to the peak; negative when the peak comes first.
        float decayTime = 0.0f;    ///< Seconds from the peak to the first sample below a tenth of it.
        float sustainLevel = 0.0f; ///< The RMS from there on.
        float crestFactorDb = 0.0f;

        juce::String toString() const;
    };

    /** Takes the four steps below and logs what they found. */
    static void analyze (const juce::AudioBuffer<float>&, double sampleRate, TransientInfo&, FrequencyProfile&, EnvelopeInfo&);

    static void detectTransient (const juce::AudioBuffer<float>&, double sampleRate, TransientInfo&);
    static void analyzeFrequency (const juce::AudioBuffer<float>&, double sampleRate, FrequencyProfile&);
    static void classifyDrumType (FrequencyProfile&, const TransientInfo&);
    static void analyzeEnvelope (const juce::AudioBuffer<float>&, double sampleRate, const TransientInfo&, EnvelopeInfo&);

    /** Over all channels from start up to end; 0 for a range that is empty or leaves the buffer. */
    static float findPeak (const juce::AudioBuffer<float>&, int start, int end);
    static float calculateRMS (const juce::AudioBuffer<float>&, int start, int end);
};

using TransientInfo = AudioQualityAnalyzer::TransientInfo;
using FrequencyProfile = AudioQualityAnalyzer::FrequencyProfile;
using EnvelopeInfo = AudioQualityAnalyzer::EnvelopeInfo;

} // namespace kv5
