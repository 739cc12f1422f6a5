#pragma once

#include "classification/ml/LabeledHitDatabase.h"

namespace kv5::ml
{

/** Lets the labelled hits that are most like a hit vote on what it is; the nearer, the more weight. */
class HitClassifier
{
public:
    static constexpr float noDistance = 999.0f;

    struct Prediction
    {
        struct Neighbor
        {
            float distance = 0.0f;
            HitTags tags = HitTag::None;
            juce::String tagString;
        };

        HitTags tags = HitTag::None;
        float confidence = 0.0f;
        float avgDistance = noDistance;
        int numNeighbors = 0;
        std::vector<Neighbor> neighbors; ///< Nearest first.
    };

    explicit HitClassifier (const LabeledHitDatabase& labeledHits = LabeledHitDatabase::getInstance()) : database (labeledHits) {}

    Prediction predict (const SpectralFingerprint& fingerprint, int k) const;

private:
    const LabeledHitDatabase& database;
};

} // namespace kv5::ml
