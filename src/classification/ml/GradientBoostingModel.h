#pragma once

#include "classification/ml/DecisionTree.h"
#include "classification/ml/TrainingSample.h"

namespace kv5::ml
{

/** Tells the seven drum classes apart by a sequence of small regression trees for each.

    Plain computation without locks: many threads may predict at once, but none while the model is trained or read.
*/
class GradientBoostingModel
{
public:
    using Scores = std::array<float, numModelClasses>;

    struct PredictionResult
    {
        int predictedClass = 0; ///< A DrumCategory.
        float confidence = 0.0f;
        Scores probabilities {};
    };

    static constexpr int minTrainingSamples = 50;

    /** False, with the model as it was, for too few samples or when none of them belongs to a class.
        The features must be finite.
    */
    bool train (const std::vector<TrainingSample>& samples);

    /** All zero while the model is not trained. */
    PredictionResult predict (const DrumFeatures& features) const noexcept;

    /** Whether it was trained on any sample of that class. */
    bool knowsClass (int label) const noexcept { return isModelClass (label) && ! trees[(size_t) label].empty(); }

    /** Whether an example sounds much like this, and the one most like it belongs to that class. */
    bool hasExampleLike (const DrumFeatures& features, int label) const noexcept;

    static Scores softmax (const Scores& scores) noexcept;

    juce::var toJson() const;

    /** False, with the model as it was, for anything but a model of the known version. */
    bool fromJson (const juce::var& json);

    static juce::var treeToJson (const DecisionTree& tree);

    /** Null for anything but an object. */
    static std::unique_ptr<DecisionTree> treeFromJson (const juce::var& json);

    std::array<std::vector<DecisionTree>, numModelClasses> trees;
    Scores initialPredictions {};
    bool isTrained = false;
    int trainingSampleCount = 0;
    std::vector<TrainingSample> examples; ///< What the user taught and hasn't taken back. Not in its file, since the training data hold them.

private:
    void logAccuracy (const std::vector<TrainingSample>& samples) const;
};

} // namespace kv5::ml
