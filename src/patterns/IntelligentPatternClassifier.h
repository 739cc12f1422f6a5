#pragma once

#include "patterns/PatternCluster.h"

namespace kv5
{

/** Finds the hits of a drum loop, names each after its strongest band and groups them by instrument. */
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

    ClassificationResult classify (const juce::AudioBuffer<float>& buffer, double sampleRate, int numSteps, float bpm);
};

} // namespace kv5
