#include "classification/ml/HitClassifier.h"

#include "core/TaggedLog.h"

namespace kv5::ml
{

namespace
{
constexpr TaggedLog logLine { "[HitClassifier] " };

constexpr float distanceOffset = 0.01f; ///< Keeps the weight of an identical hit finite.
constexpr float distanceOfNoConfidence = 0.5f;
} // namespace

HitClassifier::Prediction HitClassifier::predict (const SpectralFingerprint& fingerprint, int k) const
{
    const auto nearest = database.findSimilarHits (fingerprint, k);
    Prediction prediction;

    if (nearest.empty())
    {
        logLine ("No labeled data available for prediction");
        return prediction;
    }

    std::map<HitTags, double> votes;
    double distanceSum = 0.0, voteSum = 0.0;

    for (const auto& [distance, hit] : nearest)
    {
        const auto vote = 1.0 / (distance + distanceOffset);
        votes[hit.userTags] += vote;
        voteSum += vote;
        distanceSum += distance;
        prediction.neighbors.push_back ({ distance, hit.userTags, getCompoundTagString (hit.userTags) });
    }

    const auto winner = *std::max_element (votes.begin(), votes.end(), [] (const auto& a, const auto& b) { return a.second < b.second; });

    prediction.tags = winner.first;
    prediction.numNeighbors = (int) nearest.size();
    prediction.avgDistance = (float) (distanceSum / prediction.numNeighbors);
    prediction.confidence = (float) (winner.second / voteSum) * (1.0f - std::min (prediction.avgDistance / distanceOfNoConfidence, 1.0f));

    logLine ("Prediction: " + getCompoundTagString (prediction.tags) + " (conf=" + juce::String (prediction.confidence * 100.0f, 1)
             + "%, avgDist=" + juce::String (prediction.avgDistance, 3) + ")");
    return prediction;
}

} // namespace kv5::ml
