#include "classification/ml/DecisionTree.h"

namespace kv5::ml
{

namespace
{
/** Gains that differ by less than this fraction differ by rounding: the earlier split keeps such a tie. */
constexpr double roundingTolerance = 1.0e-9;

struct SplitResult
{
    int featureIndex = 0;
    float threshold = 0.0f;
    double gain = 0.0;
    int numLeft = 0; ///< 0 when no split helps.
};
} // namespace

FeatureRow toFeatureRow (const DrumFeatures& features) noexcept
{
    FeatureRow row;

    for (size_t i = 0; i < row.size(); ++i)
        row[i] = features.*drumFeatureFields[i].member;

    return row;
}

SortedRows::SortedRows (const std::vector<FeatureRow>& rows)
{
    for (size_t feature = 0; feature < columns.size(); ++feature)
    {
        auto& column = columns[feature];
        column.reserve (rows.size());

        for (size_t row = 0; row < rows.size(); ++row)
            column.push_back ({ rows[row][feature], (int) row });

        std::stable_sort (column.begin(), column.end(), [] (Entry a, Entry b) { return a.value < b.value; });
    }
}

/** What a growing tree works on. The samples of a node stand in the same span of every column, sorted there. */
struct DecisionTree::Growth
{
    Growth (SortedRows sortedRows, const std::vector<float>& rowTargets)
        : rows (std::move (sortedRows)), targets (rowTargets), goesLeft (targets.size()), rightSide (targets.size())
    {
    }

    SortedRows::Entry* entries (size_t feature, juce::Range<int> span) { return rows.columns[feature].data() + span.getStart(); }

    template <typename Function>
    double meanOf (juce::Range<int> span, Function ofTarget)
    {
        const auto* samples = entries (0, span);
        double sum = 0.0;

        for (int i = 0; i < span.getLength(); ++i)
            sum += ofTarget ((double) targets[(size_t) samples[i].row]);

        return sum / span.getLength();
    }

    SplitResult findBestSplit (juce::Range<int> span, double mean)
    {
        const auto variance = meanOf (span, [mean] (double target) { return juce::square (target - mean); });

        SplitResult best;
        best.gain = variance * roundingTolerance;

        for (size_t feature = 0; feature < rows.columns.size(); ++feature)
            tryThresholds (feature, span, mean, best);

        return best;
    }

    /** With targets counted from their mean, a split reduces the variance by leftSum² / (numLeft * numRight). */
    void tryThresholds (size_t feature, juce::Range<int> span, double mean, SplitResult& best)
    {
        const auto* samples = entries (feature, span);
        const auto numSamples = span.getLength();
        int numLeft = 0;
        double leftSum = 0.0;

        for (int i = 1; i < numSamples; ++i)
        {
            if (samples[i - 1].value >= samples[i].value)
                continue;

            // The midpoint may round up to the larger value, which then goes left as well.
            const auto threshold = (samples[i - 1].value + samples[i].value) * 0.5f;

            while (numLeft < numSamples && samples[numLeft].value <= threshold)
                leftSum += targets[(size_t) samples[numLeft++].row] - mean;

            if (numLeft == 0 || numLeft == numSamples)
                continue;

            const auto gain = leftSum * leftSum / ((double) numLeft * (numSamples - numLeft));

            if (gain > best.gain * (1.0 + roundingTolerance))
                best = { (int) feature, threshold, gain, numLeft };
        }
    }

    /** Moves the samples that go left to the front of the span, keeping both sides sorted. */
    void partition (juce::Range<int> span, const SplitResult& split)
    {
        const auto* deciding = entries ((size_t) split.featureIndex, span);

        for (int i = 0; i < span.getLength(); ++i)
            goesLeft[(size_t) deciding[i].row] = i < split.numLeft;

        for (size_t feature = 0; feature < rows.columns.size(); ++feature)
        {
            auto* first = entries (feature, span);
            auto* left = first;
            auto* right = rightSide.data();

            // Written to both sides: a branch here is mispredicted half of the time.
            for (int i = 0; i < span.getLength(); ++i)
            {
                const auto entry = first[i];
                const auto isLeft = goesLeft[(size_t) entry.row];
                *left = *right = entry;
                left += isLeft;
                right += 1 - isLeft;
            }

            std::copy (rightSide.data(), right, left);
        }
    }

    SortedRows rows;
    const std::vector<float>& targets;
    std::vector<int> goesLeft; ///< 1 or 0, by row.
    std::vector<SortedRows::Entry> rightSide;
};

void DecisionTree::train (const std::vector<FeatureRow>& rows, const std::vector<float>& targets)
{
    train (SortedRows (rows), targets);
}

void DecisionTree::train (SortedRows rows, const std::vector<float>& targets)
{
    nodes.clear();

    if (targets.empty() || targets.size() != rows.columns.front().size())
        return;

    Growth growth (std::move (rows), targets);
    buildTree (growth, { 0, (int) targets.size() }, 0);
}

int DecisionTree::buildTree (Growth& growth, juce::Range<int> span, int depth)
{
    const auto index = nodes.size();
    nodes.emplace_back();

    const auto mean = growth.meanOf (span, [] (double target) { return target; });
    const auto split = depth < maxDepth ? growth.findBestSplit (span, mean) : SplitResult();

    if (split.numLeft == 0)
    {
        nodes[index] = { true, (float) mean };
        return (int) index;
    }

    growth.partition (span, split);

    const auto middle = span.getStart() + split.numLeft;
    const auto left = buildTree (growth, span.withEnd (middle), depth + 1);
    const auto right = buildTree (growth, span.withStart (middle), depth + 1);

    nodes[index] = { false, 0.0f, split.featureIndex, split.threshold, left, right };
    return (int) index;
}

float DecisionTree::calculateVariance (const std::vector<float>& targets, const std::vector<int>& indices) noexcept
{
    if (indices.empty())
        return 0.0f;

    const auto numTargets = (float) indices.size();
    float sum = 0.0f, squaredDeviations = 0.0f;

    for (const auto index : indices)
        sum += targets[(size_t) index];

    for (const auto index : indices)
        squaredDeviations += juce::square (targets[(size_t) index] - sum / numTargets);

    return squaredDeviations / numTargets;
}

float DecisionTree::predict (const FeatureRow& row) const noexcept
{
    for (int current = 0; current < (int) nodes.size();)
    {
        const auto& node = nodes[(size_t) current];

        if (node.isLeaf)
            return node.value;

        if (node.featureIndex < 0 || node.featureIndex >= (int) row.size())
            break;

        const auto next = row[(size_t) node.featureIndex] > node.threshold ? node.rightChild : node.leftChild;

        if (next <= current)
            break;

        current = next;
    }

    return 0.0f;
}

} // namespace kv5::ml
