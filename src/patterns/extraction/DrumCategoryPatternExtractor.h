#pragma once

#include "patterns/StepPattern.h"

namespace kv5
{

/** Turns a drum loop into step rows hit by hit. What a hit is, is decided by the user's frequency categories, else by
    the learning classifier where it is sure, else by the drum analyser's rules.

    Keeps no state. Belongs on a worker, since the learning classifier may train when it is first asked.
*/
class DrumCategoryPatternExtractor
{
public:
    struct Config
    {
        float onsetThreshold = 0.15f;
        float minOnsetGapMs = 40.0f;
        int fftSize = 2048;
        int hopSize = 512;
        int segmentMs = 50; ///< Half the length that is classified of every hit.
        bool useML = true;
        bool useCustomCategories = true;
        float mlConfidenceThreshold = 0.7f;
        float knownBPM = 0.0f; ///< Above 0 it takes the place of tempo detection.
        float minBPM = 60.0f;
        float maxBPM = 200.0f;
        float minDurationSec = 0.5f;
    };

    struct HitInfo
    {
        float time = 0.0f;     ///< Seconds.
        float strength = 0.0f; ///< Up to 1.
        int step = -1;
        std::uint8_t velocity = 0;
        DrumCategory category = DrumCategory::Unknown;
        juce::Uuid customCategoryId = juce::Uuid::null();
        juce::Colour colour;
        juce::String label;       ///< "KICK"
        juce::String categoryKey; ///< Names its row: "Kick", or the id of a user's category.
        float frequency = 0.0f;   ///< Hz
    };

    struct Result
    {
        bool success = false; ///< Also when there were no onsets; the message then says so.
        juce::String errorMessage;
        float bpm = 120.0f;
        float bpmConfidence = 0.0f;
        float duration = 0.0f; ///< Seconds.
        int numBars = 1;
        int gridSize = 16; ///< Steps of the whole loop.
        std::vector<HitInfo> hits;
        std::map<juce::String, StepRow> patterns; ///< A hit is its velocity.
        std::map<juce::String, juce::Colour> colours;
        std::map<juce::String, juce::String> labels;
        int totalClassified = 0;
        std::map<juce::String, int> hitCounts;
    };

    /** Analyses the mean of all channels. */
    static Result extract (const juce::AudioBuffer<float>& buffer, double sampleRate);
    static Result extract (const juce::AudioBuffer<float>& buffer, double sampleRate, const Config& config);

    //==============================================================================
    /** The spectral flux of the first channel, its peak at 1. */
    static std::vector<float> computeOnsetEnvelope (const juce::AudioBuffer<float>& buffer, double sampleRate, int fftSize, int hopSize);

    /** 120 when none is found. */
    static float detectBPM (const std::vector<float>& envelope, double frameRate, const Config& config, float& confidence);

    /** From the first channel, cut short by its ends. */
    static juce::AudioBuffer<float> extractSegment (const juce::AudioBuffer<float>& buffer, int centreSample, int halfWidthSamples);

    /** Sets everything but the hit's time, strength, step and velocity. */
    static HitInfo classifyHit (const juce::AudioBuffer<float>& segment, double sampleRate, const Config& config);

    static void quantizeHitsToGrid (std::vector<HitInfo>& hits, int gridSize, float duration);

    /** A row for every key among the hits. Of several hits on one step the strongest stays. */
    static void buildPatterns (const std::vector<HitInfo>& hits, int gridSize, std::map<juce::String, StepRow>& patterns,
                               std::map<juce::String, juce::Colour>& colours, std::map<juce::String, juce::String>& labels);

    static juce::Colour getCategoryColor (DrumCategory category) noexcept { return DrumMapping::getCategoryColour (category); }
    static juce::String getCategoryLetter (DrumCategory category) { return DrumMapping::getCategoryLabel (category); }
    static juce::String getCategoryKey (DrumCategory category) { return DrumMapping::getCategoryKey (category); }
};

} // namespace kv5
