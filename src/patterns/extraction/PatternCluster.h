#pragma once

#include "classification/DrumCategory.h"
#include "classification/SpectralFingerprint.h"

namespace kv5
{

/** One transient of a loop, as the hit classifier sees it. */
struct DetectedHit
{
    int index = 0; ///< In order of detection.
    float timeSeconds = 0.0f;
    int samplePosition = 0;
    int step = -1;
    SpectralFingerprint fingerprint;
    int clusterId = -1;
    float clusterDistance = 0.0f;
    float strength = 0.0f; ///< Of the onset, up to 1.
    SuggestedCategory suggestedCategory = SuggestedCategory::None;
    float confidence = 0.0f; ///< The winning band's share of the energy.
    int winningBand = -1;
};

/** The rhythm of the steps that a group's hits fall on. */
struct PatternAnalysis
{
    std::vector<int> steps;
    int hitCount = 0;
    float regularity = 0.0f; ///< Share of the intervals that equal the most common one.
    int dominantInterval = 0;
    bool onDownbeats = false;
    bool onBackbeats = false;
    bool offbeatPattern = false;
    bool sparse = false;
    float patternScore = 0.0f;

    /** Sorts the steps and derives the rest from them; what too few steps can't tell stays as it was. The beats are
        those of a bar of sixteenths, whatever numSteps says.
    */
    void analyze (int numSteps);
};

/** The hits of a loop that are taken for one instrument. */
struct PatternCluster
{
    int id = 0;
    std::vector<int> hitIndices;
    SpectralFingerprint centroid;
    PatternAnalysis pattern;
    SuggestedCategory suggestedCategory = SuggestedCategory::None;
    float confidence = 0.0f;
    std::vector<std::pair<SuggestedCategory, float>> alternatives; ///< With their shares of the energy, best first.
    float avgStrength = 0.0f;
    float maxStrength = 0.0f;
    juce::Colour colour;

    /** Sets the centroid and the strengths. A member outside the list counts as silence. */
    void computeCentroid (const std::vector<DetectedHit>& hits);

    /** Leaves out the members that have no step. */
    void analyzePattern (const std::vector<DetectedHit>& hits, int numSteps);

    /** Sets instrument, confidence, alternatives and colour from the centroid. */
    void suggestCategory();

    /** What suggestCategory() takes each band for. A single hit in the low mids counts as a snare instead. */
    static constexpr std::array bandInstruments { SuggestedCategory::Kick,  SuggestedCategory::Kick,  SuggestedCategory::Tom,
                                                  SuggestedCategory::Snare, SuggestedCategory::HiHat, SuggestedCategory::Crash };
};

} // namespace kv5
