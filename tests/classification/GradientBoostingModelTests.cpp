#include "classification/ml/GradientBoostingModel.h"

#include "support/RecordedLog.h"

#include <set>

namespace kv5::ml
{
namespace
{

DrumFeatures at (float hz)
{
    return { hz };
}

/** 25 low samples of class 0 and 25 high ones of class 1. */
std::vector<TrainingSample> lowAndHigh()
{
    std::vector<TrainingSample> samples (50);

    for (int i = 0; i < 50; ++i)
    {
        samples[(size_t) i].features = at ((float) (i < 25 ? 50 + i : 400 + i));
        samples[(size_t) i].label = i / 25;
    }

    return samples;
}

/** A tree grown the slow and obvious way: every midpoint is tried by measuring both of its sides. */
struct ExhaustiveTree
{
    using Indices = std::vector<size_t>;

    const std::vector<FeatureRow>& rows;
    const std::vector<float>& targets;
    std::vector<DecisionTree::Node> nodes;

    double mean (const Indices& indices) const
    {
        double sum = 0.0;

        for (const auto i : indices)
            sum += targets[i];

        return sum / (double) indices.size();
    }

    double squaredError (const Indices& indices) const
    {
        const auto centre = mean (indices);
        double sum = 0.0;

        for (const auto i : indices)
            sum += juce::square (targets[i] - centre);

        return sum;
    }

    void grow (const Indices& indices, int levelsLeft)
    {
        DecisionTree::Node node { true, (float) mean (indices) };
        std::array<Indices, 2> bestSides;
        auto leastError = squaredError (indices);

        for (size_t feature = 0; levelsLeft > 0 && feature < FeatureRow().size(); ++feature)
        {
            std::set<float> values;

            for (const auto i : indices)
                values.insert (rows[i][feature]);

            for (auto low = values.begin(), high = std::next (low); high != values.end(); ++low, ++high)
            {
                const auto threshold = (*low + *high) * 0.5f;
                std::array<Indices, 2> sides;

                for (const auto i : indices)
                    sides[rows[i][feature] > threshold ? 1 : 0].push_back (i);

                if (const auto error = squaredError (sides[0]) + squaredError (sides[1]); error < leastError - 1.0e-10)
                {
                    leastError = error;
                    bestSides = sides;
                    node = { false, 0.0f, (int) feature, threshold };
                }
            }
        }

        nodes.push_back (node);

        if (! node.isLeaf)
            for (const auto& side : bestSides)
                grow (side, levelsLeft - 1);
    }
};

struct GradientBoostingModelTests : juce::UnitTest
{
    GradientBoostingModelTests() : UnitTest ("GradientBoostingModel", "classification") {}

    void expectLowAndHighApart (const GradientBoostingModel& model)
    {
        for (const auto& [hz, label] : { std::pair (60.0f, 0), std::pair (430.0f, 1) })
        {
            expectEquals (model.predict (at (hz)).predictedClass, label);
            expectWithinAbsoluteError (model.predict (at (hz)).confidence, 0.6898f, 0.0005f);
        }
    }

    void compareWithExhaustiveSearch (juce::Random& random)
    {
        std::vector<FeatureRow> rows (60);
        std::vector<float> targets;
        ExhaustiveTree::Indices all;

        for (auto& row : rows)
        {
            row[0] = 1.0f + (float) random.nextInt (6) * std::numeric_limits<float>::epsilon(); // midpoints round up and down
            row[3] = row[7] = (float) random.nextInt (4);                                      // repeated values, and ties
            row[12] = random.nextFloat();
            all.push_back (targets.size());
            targets.push_back ((float) random.nextInt (3) * 0.3f);
        }

        DecisionTree tree (4);
        tree.train (rows, targets);
        ExhaustiveTree expected { rows, targets, {} };
        expected.grow (all, 4);

        const auto isSame = [] (const auto& a, const auto& b)
        {
            return a.isLeaf == b.isLeaf && a.featureIndex == b.featureIndex && a.threshold == b.threshold && std::abs (a.value - b.value) < 1.0e-6f;
        };

        expect (std::equal (tree.nodes.begin(), tree.nodes.end(), expected.nodes.begin(), expected.nodes.end(), isSame));
    }

    void runTest() override
    {
        const RecordedLog log;

        beginTest ("a tree is the one that trying every split would grow");
        juce::Random random (7);

        for (int round = 0; round < 20; ++round)
            compareWithExhaustiveSearch (random);

        expectEquals (DecisionTree::calculateVariance ({ 1.0f, 100.0f, 2.0f, 6.0f }, { 3, 0, 2 }), 14.0f / 3.0f);
        expectEquals (DecisionTree::calculateVariance ({ 1.0f }, {}), 0.0f);

        beginTest ("learns two classes, and knows them after a round through its file");
        GradientBoostingModel model;
        expectEquals (model.predict (at (60.0f)).confidence, 0.0f);
        expect (model.train (lowAndHigh()));
        expectLowAndHighApart (model);
        expectEquals (model.trees[0][0].nodes[0].threshold, 249.5f);
        expectEquals ((int) model.trees[0][0].nodes.size(), 3, "equal targets are not split");

        GradientBoostingModel restored;
        expect (restored.fromJson (juce::JSON::parse (juce::JSON::toString (model.toJson(), true))));
        expectLowAndHighApart (restored);
        expectEquals (restored.trainingSampleCount, 50);

        for (size_t c = 0; c < restored.trees.size(); ++c)
            expectEquals ((int) restored.trees[c].size(), c < 2 ? 10 : 0);

        beginTest ("too few samples, samples without a class and foreign files change nothing");
        auto samples = lowAndHigh();
        expect (! model.train ({ samples.begin() + 1, samples.end() }));

        for (auto& sample : samples)
            sample.label = sample.label == 0 ? -1 : 11;

        expect (! model.train (samples));

        for (const auto* text : { "[1]", "{}", R"({"version": 2, "isTrained": false})" })
            expect (! model.fromJson (juce::JSON::parse (text)));

        expectLowAndHighApart (model);

        beginTest ("a rare class weighs more, up to a limit; samples without a class count only in the total");
        samples[0].label = 4;

        for (size_t i = 30; i < 50; ++i)
            samples[i].label = 2;

        expect (model.train (samples));
        expectEquals (log.count ("class 2: 20 samples, weight=1.2500") + log.count ("class 4: 1 samples, weight=10.0000"), 2);
        expectEquals (model.predict (samples[0].features).predictedClass, 4);

        beginTest ("hits of loops are learned only for classes of which few whole samples are taught");
        samples = lowAndHigh();
        samples.resize (250, { at (60.0f), 1, HitTag::S, {}, {}, {} });
        expect (model.train (samples));
        expectLowAndHighApart (model);

        samples.resize (254, { at (3000.0f), 2, HitTag::None, {}, {}, {} });
        samples.resize (264, { at (900.0f), 2, HitTag::H, {}, {}, {} });
        expect (model.train (samples));
        expectEquals (model.predict (at (900.0f)).predictedClass, 2);

        beginTest ("the trees of a damaged file count as nothing");
        expect (model.fromJson (juce::JSON::parse (R"({"version": 1, "isTrained": true, "initialPredictions": [0, 0, 0, 0, 0, 0, 0],
            "trees": [[{"nodes": [{}]}, 5], 7, [{}, {"nodes": [{"leftChild": 9, "rightChild": 9}]}],
                      [{"nodes": [{"featureIndex": 13, "leftChild": 1, "rightChild": 1}, {"isLeaf": true, "value": 9}]}]]})")));
        expectEquals (model.predict ({}).predictedClass, 0);
        expectWithinAbsoluteError (model.predict ({}).confidence, 1.0f / 7.0f, 1.0e-6f);
    }
};

GradientBoostingModelTests gradientBoostingModelTests;

} // namespace
} // namespace kv5::ml
