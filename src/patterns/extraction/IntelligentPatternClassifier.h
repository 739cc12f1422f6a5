#pragma once

#include "patterns/extraction/PatternCluster.h"

namespace kv5
{

/** Finds the hits of a drum loop, names each after its strongest band and groups them by instrument.

    Traces its work to the log and to "classifier_debug.log" beside the program. Any thread may call it.
*/
class IntelligentPatternClassifier
{
public:
    /** Without groups nothing was classified, and the report's last line says why. */
    struct ClassificationResult
    {
        std::vector<DetectedHit> hits;
        std::vector<PatternCluster> clusters; ///< In the order of SuggestedCategory; an id is the position here.
        int numClusters = 0;
        float overallConfidence = 0.0f; ///< Mean of the groups'.
        juce::String report;
    };

    /** All bars are folded onto one of numSteps steps. */
    ClassificationResult classify (const juce::AudioBuffer<float>& buffer, double sampleRate, int numSteps, float bpm) const;

    std::vector<DetectedHit> detectTransients (const juce::AudioBuffer<float>& buffer, double sampleRate) const;
    void extractSpectralFingerprints (std::vector<DetectedHit>& hits, const juce::AudioBuffer<float>& buffer, double sampleRate) const;

    /** A hit in the last half step of a bar lands on the bar's last step. */
    void quantizeToSteps (std::vector<DetectedHit>& hits, double sampleRate, int numSteps, float bpm, int numSamples) const;

    //==============================================================================
    // Another way to group hits, by the likeness of their fingerprints. To be called in this order.

    int determineOptimalClusters (const std::vector<DetectedHit>& hits) const;

    /** At most k clusters, none of them empty. The start is random, so two calls may disagree. */
    std::vector<PatternCluster> kMeansClustering (std::vector<DetectedHit>& hits, int k) const;

    /** Gives every cluster its rhythm, its instrument and a colour. */
    void analyzePatterns (std::vector<PatternCluster>& clusters, const std::vector<DetectedHit>& hits, int numSteps) const;

    float onsetThreshold = 0.1f;
    int maxClusters = 8;
    int maxIterations = 20;
};

} // namespace kv5
