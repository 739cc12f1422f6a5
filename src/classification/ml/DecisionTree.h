#pragma once

#include "classification/ml/DrumFeatures.h"
#include "core/Juce.h"

namespace kv5::ml
{

/** The values of DrumFeatures in their declared order. */
using FeatureRow = std::array<float, drumFeatureFields.size()>;

FeatureRow toFeatureRow (const DrumFeatures& features) noexcept;

/** Finite rows, sorted by each of their features. Sorting costs more than growing a tree, so all trees over the same
    rows share it.
*/
struct SortedRows
{
    struct Entry
    {
        float value;
        int row;
    };

    explicit SortedRows (const std::vector<FeatureRow>& rows);

    std::array<std::vector<Entry>, drumFeatureFields.size()> columns;
};

/** A regression tree whose every split is the one that reduces the variance of the targets most. */
class DecisionTree
{
public:
    struct Node
    {
        bool isLeaf = false;
        float value = 0.0f; ///< What a leaf answers.
        int featureIndex = 0;
        float threshold = 0.0f; ///< Values up to and including it go left.
        int leftChild = -1, rightChild = -1;
    };

    explicit DecisionTree (int depthLimit) noexcept : maxDepth (depthLimit) {}

    /** Leaves the tree empty unless there is one target for every row. */
    void train (const std::vector<FeatureRow>& rows, const std::vector<float>& targets);
    void train (SortedRows rows, const std::vector<float>& targets);

    /** 0 for an empty tree, and where the nodes of a damaged file lead nowhere. */
    float predict (const FeatureRow& row) const noexcept;

    /** The population variance of the targets at these indices, 0 for none. */
    static float calculateVariance (const std::vector<float>& targets, const std::vector<int>& indices) noexcept;

    /** In pre-order: every child stands after its parent. */
    std::vector<Node> nodes;

private:
    struct Growth;

    int buildTree (Growth& growth, juce::Range<int> span, int depth);

    int maxDepth;
};

} // namespace kv5::ml
