#include "classification/ml/GradientBoostingModel.h"

#include "core/Json.h"
#include "core/TaggedLog.h"

#include <map>

namespace kv5::ml
{

namespace
{
constexpr TaggedLog logLine { "[GradientBoostingModel] " };

constexpr int fileVersion = 1;
constexpr int treesPerClass = 10;
constexpr int treeDepth = 4;
constexpr float learningRate = 0.1f;
constexpr float maxClassWeight = 10.0f;
constexpr float absentClassScore = -10.0f;
constexpr int enoughWholeSamples = 5; ///< Of a class. From fewer the model learns less about other samples than from hits in loops.
constexpr float furthestAlike = 2.0f; ///< In differenceBetween. Half of a drum's other hits are nearer, and hardly any of another drum.

using Scores = GradientBoostingModel::Scores;

/** Relative, so that features of all scales count alike. */
float differenceBetween (const DrumFeatures& first, const DrumFeatures& second) noexcept
{
    auto difference = 0.0f;

    for (const auto& field : drumFeatureFields)
        if (const auto a = first.*field.member, b = second.*field.member; a != b)
            difference += std::abs (a - b) / (std::abs (a) + std::abs (b));

    return difference;
}

/** Leaves out the hits that were labelled in loops where enough whole samples of their class are taught, too. Such a hit is
    a moment of a loop, unlike a whole sample, and many would drown what was taught about those.
*/
std::vector<TrainingSample> withoutNeedlessHits (std::vector<TrainingSample> samples)
{
    const auto isHit = [] (const auto& sample) { return sample.tags != HitTag::None && sample.tags != HitTag::CUSTOM; };
    std::map<int, int> numWholeSamples;

    for (const auto& sample : samples)
        if (! isHit (sample))
            ++numWholeSamples[sample.label];

    const auto isNeedless = [&] (const auto& sample) { return isHit (sample) && numWholeSamples[sample.label] >= enoughWholeSamples; };
    samples.erase (std::remove_if (samples.begin(), samples.end(), isNeedless), samples.end());
    return samples;
}

/** The samples that belong to a class. */
struct TrainingSet
{
    explicit TrainingSet (const std::vector<TrainingSample>& samples)
    {
        for (const auto& sample : samples)
        {
            if (! isModelClass (sample.label))
                continue;

            rows.push_back (toFeatureRow (sample.features));
            labels.push_back ((size_t) sample.label);
            ++counts[labels.back()];
        }
    }

    std::vector<FeatureRow> rows;
    std::vector<size_t> labels;
    std::array<int, numModelClasses> counts {};
};

/** Rare classes weigh more, or the frequent ones would drown them. */
Scores weighClasses (const std::array<int, numModelClasses>& counts, int numSamples)
{
    const auto numPresent = (int) std::count_if (counts.begin(), counts.end(), [] (int count) { return count > 0; });
    Scores weights {};

    logLine ("Class distribution and weights (max=" + juce::String (maxClassWeight, 1) + "):");

    for (size_t c = 0; c < counts.size(); ++c)
    {
        if (counts[c] > 0)
            weights[c] = std::min ((float) numSamples / (float) (counts[c] * numPresent), maxClassWeight);

        logLine ("  class " + juce::String (c) + ": " + juce::String (counts[c]) + " samples, weight=" + juce::String (weights[c], 4));
    }

    return weights;
}

/** Grows the trees of one class, each on what those before it have left unexplained, and adds them to the scores. */
std::vector<DecisionTree> boostClass (size_t c, const TrainingSet& set, const SortedRows& sortedRows, const Scores& weights,
                                      std::vector<Scores>& scores)
{
    std::vector<DecisionTree> trees ((size_t) treesPerClass, DecisionTree (treeDepth));
    std::vector<float> residuals (set.rows.size());

    for (auto& tree : trees)
    {
        for (size_t k = 0; k < residuals.size(); ++k)
        {
            const auto wanted = set.labels[k] == c ? 1.0f : 0.0f;
            residuals[k] = (wanted - GradientBoostingModel::softmax (scores[k])[c]) * weights[set.labels[k]];
        }

        tree.train (sortedRows, residuals);

        for (size_t k = 0; k < residuals.size(); ++k)
            scores[k][c] += learningRate * tree.predict (set.rows[k]);
    }

    return trees;
}
} // namespace

juce::var GradientBoostingModel::treeToJson (const DecisionTree& tree)
{
    juce::Array<juce::var> nodes;

    for (const auto& node : tree.nodes)
        nodes.add (jsonObject ({ { "isLeaf", node.isLeaf },
                                 { "value", node.value },
                                 { "featureIndex", node.featureIndex },
                                 { "threshold", node.threshold },
                                 { "leftChild", node.leftChild },
                                 { "rightChild", node.rightChild } }));

    return jsonObject ({ { "nodes", nodes } });
}

std::unique_ptr<DecisionTree> GradientBoostingModel::treeFromJson (const juce::var& json)
{
    if (! isJsonObject (json))
        return nullptr;

    auto tree = std::make_unique<DecisionTree> (treeDepth);

    for (const auto& node : jsonElements (json["nodes"]))
        if (isJsonObject (node))
            tree->nodes.push_back ({ node["isLeaf"], node["value"], node["featureIndex"], node["threshold"], node["leftChild"], node["rightChild"] });

    return tree;
}

bool GradientBoostingModel::train (const std::vector<TrainingSample>& samples)
{
    const auto numSamples = (int) samples.size();
    logLine ("=== TRAINING START ===");
    logLine ("  samples: " + juce::String (numSamples));

    if (numSamples < minTrainingSamples)
    {
        logLine ("Not enough samples (need " + juce::String (minTrainingSamples) + ")");
        return false;
    }

    const auto chosen = withoutNeedlessHits (samples);
    const TrainingSet set (chosen);

    if (set.rows.empty())
    {
        logLine ("No sample belongs to a built-in class");
        return false;
    }

    *this = {};
    trainingSampleCount = numSamples;
    examples = samples;

    for (size_t c = 0; c < trees.size(); ++c)
        initialPredictions[c] = set.counts[c] > 0 ? 0.0f : absentClassScore;

    const auto weights = weighClasses (set.counts, (int) chosen.size());
    const SortedRows sortedRows (set.rows);
    std::vector<Scores> scores (set.rows.size(), initialPredictions);

    for (size_t c = 0; c < trees.size(); ++c)
    {
        if (set.counts[c] == 0)
        {
            logLine ("Skipping class " + juce::String (c) + " (no samples)");
            continue;
        }

        logLine ("Training class " + juce::String (c) + "...");
        trees[c] = boostClass (c, set, sortedRows, weights, scores);
    }

    isTrained = true;
    logLine ("=== TRAINING COMPLETE ===");
    logAccuracy (samples);
    return true;
}

void GradientBoostingModel::logAccuracy (const std::vector<TrainingSample>& samples) const
{
    const auto numCorrect = std::count_if (samples.begin(), samples.end(),
                                           [this] (const auto& sample) { return predict (sample.features).predictedClass == sample.label; });

    logLine ("  Training accuracy: " + juce::String ((double) numCorrect * 100.0 / (double) samples.size(), 1) + "%");
}

GradientBoostingModel::PredictionResult GradientBoostingModel::predict (const DrumFeatures& features) const noexcept
{
    if (! isTrained)
        return {};

    const auto row = toFeatureRow (features);
    auto scores = initialPredictions;

    for (size_t c = 0; c < trees.size(); ++c)
        for (const auto& tree : trees[c])
            scores[c] += learningRate * tree.predict (row);

    PredictionResult result;
    result.probabilities = softmax (scores);

    for (size_t c = 0; c < trees.size(); ++c)
    {
        if (result.probabilities[c] > result.confidence)
        {
            result.confidence = result.probabilities[c];
            result.predictedClass = (int) c;
        }
    }

    return result;
}

bool GradientBoostingModel::hasExampleLike (const DrumFeatures& features, int label) const noexcept
{
    auto smallest = furthestAlike;
    auto isOfClass = false;

    for (const auto& example : examples)
    {
        if (const auto difference = differenceBetween (features, example.features); difference < smallest)
        {
            smallest = difference;
            isOfClass = example.label == label;
        }
    }

    return isOfClass;
}

Scores GradientBoostingModel::softmax (const Scores& scores) noexcept
{
    const auto largest = *std::max_element (scores.begin(), scores.end());
    Scores probabilities;
    float sum = 0.0f;

    for (size_t c = 0; c < scores.size(); ++c)
    {
        probabilities[c] = std::exp (scores[c] - largest);
        sum += probabilities[c];
    }

    for (auto& probability : probabilities)
        probability /= sum;

    return probabilities;
}

juce::var GradientBoostingModel::toJson() const
{
    juce::Array<juce::var> initialScores, treeLists;

    for (size_t c = 0; c < trees.size(); ++c)
    {
        juce::Array<juce::var> list;

        for (const auto& tree : trees[c])
            list.add (treeToJson (tree));

        treeLists.add (juce::var (list));
        initialScores.add (initialPredictions[c]);
    }

    return jsonObject ({ { "version", fileVersion },
                         { "isTrained", isTrained },
                         { "trainingSampleCount", trainingSampleCount },
                         { "initialPredictions", initialScores },
                         { "trees", treeLists } });
}

bool GradientBoostingModel::fromJson (const juce::var& json)
{
    if (! isJsonObject (json))
        return false;

    if (const int version = json["version"]; version != fileVersion)
    {
        logLine ("Unknown model version: " + juce::String (version));
        return false;
    }

    isTrained = json["isTrained"];
    trainingSampleCount = json["trainingSampleCount"];

    const auto& initialScores = jsonElements (json["initialPredictions"]);
    const auto& treeLists = jsonElements (json["trees"]);

    for (size_t c = 0; c < trees.size(); ++c)
    {
        if ((int) c < initialScores.size())
            initialPredictions[c] = initialScores[(int) c];

        const auto list = treeLists[(int) c];
        trees[c].clear();

        for (const auto& element : jsonElements (list))
            if (auto tree = treeFromJson (element))
                trees[c].push_back (std::move (*tree));
    }

    logLine ("Loaded model with " + juce::String (trainingSampleCount) + " training samples");
    return true;
}

} // namespace kv5::ml
