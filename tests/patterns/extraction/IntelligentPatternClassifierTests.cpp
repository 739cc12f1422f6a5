#include "patterns/extraction/IntelligentPatternClassifier.h"
#include "core/DataPaths.h"
#include "support/RecordedLog.h"
#include "support/Signals.h"

namespace kv5
{

struct IntelligentPatternClassifierTests : juce::UnitTest
{
    IntelligentPatternClassifierTests() : UnitTest ("IntelligentPatternClassifier", "patterns") {}

    using Steps = std::vector<int>;

    void runTest() override
    {
        testClassifying();
        testClusters();
        testKMeans();
    }

    void testClassifying()
    {
        beginTest ("hits are named, placed and grouped, broken samples or not");
        auto loop = signals::loopA();
        loop.setSample (0, 10500, std::numeric_limits<float>::quiet_NaN());

        const auto result = classifier.classify (loop, signals::sampleRate, 16, 120.0f);
        const std::pair<SuggestedCategory, Steps> expected[] = { { SuggestedCategory::Kick, { 2, 8 } },
                                                                 { SuggestedCategory::Snare, { 4, 12 } },
                                                                 { SuggestedCategory::Crash, { 6, 10, 14 } } };

        expect (std::equal (result.clusters.begin(), result.clusters.end(), std::begin (expected), std::end (expected), [] (const auto& cluster, const auto& row)
                            { return cluster.suggestedCategory == row.first && cluster.pattern.steps == row.second; }),
                result.report);

        for (const auto& hit : result.hits)
            expect (result.clusters[(size_t) hit.clusterId].suggestedCategory == hit.suggestedCategory);

        expect (result.overallConfidence > 0.4f && result.overallConfidence <= 1.0f);
        expect (result.report.endsWith ("Step 5: Created 3 category groups\n  KICK: 2 hits\n  SNARE: 2 hits\n  CRASH: 3 hits\n"));

        const auto trace = DataPaths::getExecutableFile().getSiblingFile ("classifier_debug.log").loadFileAsString();
        expect (trace.startsWith ("=== CLASSIFIER DEBUG LOG ===\n") && trace.contains ("  SNARE: 2 hits on steps: 5 13 \n"));

        beginTest ("all bars fold onto one, and a bar's last half step stays in it");
        std::vector<DetectedHit> hits { { 0, 0.5f }, { 1, 1.97f }, { 2, 2.5f } };
        classifier.quantizeToSteps (hits, 1000.0, 16, 120.0f, 4000);
        expect (Steps { hits[0].step, hits[1].step, hits[2].step } == Steps { 4, 15, 4 });

        beginTest ("the report says why nothing was classified");
        const juce::AudioBuffer<float> tooShort (loop.getArrayOfWritePointers(), 1, 2000);

        for (const auto& [nothing, reason] : { std::pair (classifier.classify ({}, 44100.0, 16, 120.0f), "ERROR: Empty audio buffer\n"),
                                               std::pair (classifier.classify (loop, 0.0, 16, 120.0f), "ERROR: Empty audio buffer\n"),
                                               std::pair (classifier.classify (loop, 44100.0, 0, 120.0f), "ERROR: Empty step grid\n"),
                                               std::pair (classifier.classify (tooShort, 44100.0, 16, 120.0f), "No hits detected - aborting\n") })
            expect (nothing.hits.empty() && nothing.numClusters == 0 && nothing.report.endsWith (reason), reason);
    }

    void testClusters()
    {
        beginTest ("steps are scored by their rhythm");
        for (const auto& [steps, interval, score] : { std::tuple (Steps { 12, 0, 8, 4 }, 4, 0.9f),
                                                      std::tuple (Steps { 0, 2, 4, 6, 8, 10, 12, 14 }, 2, 0.6f),
                                                      std::tuple (Steps { 0, 0, 8 }, 0, 0.4f),
                                                      std::tuple (Steps { 4 }, 0, 0.6f),
                                                      std::tuple (Steps {}, 0, 0.0f) })
        {
            PatternAnalysis analysis { steps };
            analysis.analyze (16);
            expectEquals (analysis.dominantInterval, interval);
            expectWithinAbsoluteError (analysis.patternScore, score, 1.0e-6f);
        }

        beginTest ("a centroid suggests its strongest band, and those half as strong; a missing member is silence");
        PatternCluster cluster;
        cluster.hitIndices = { 0, 7 };
        cluster.computeCentroid ({ hitWith ({ 2.0f, 1.2f, 0.0f, 0.0f, 1.8f, 1.0f }) });
        cluster.suggestCategory();
        expectEquals (cluster.centroid.totalEnergy, 3.0f);
        expect (cluster.suggestedCategory == SuggestedCategory::Kick && cluster.alternatives.size() == 2);
        expect (cluster.alternatives[0].first == SuggestedCategory::HiHat);

        cluster.centroid.bandEnergies.fill (0.0001f);
        cluster.suggestCategory();
        expect (cluster.suggestedCategory == SuggestedCategory::None && cluster.alternatives.empty());
    }

    void testKMeans()
    {
        beginTest ("hits that sound alike end in one cluster, wherever the search starts");
        const RecordedLog log;
        std::vector<DetectedHit> hits;

        for (size_t i = 0; i < 12; ++i)
        {
            SpectralFingerprint::Bands bands {};
            bands[i % 3 * 2] = 5.0f;
            hits.push_back (hitWith (bands));
        }

        expectEquals (classifier.determineOptimalClusters (hits), 4);
        expectEquals (classifier.determineOptimalClusters (std::vector (10, hits[0])), 1);

        for (const auto k : { 3, 4, 100 })
        {
            auto clusters = classifier.kMeansClustering (hits, k);
            classifier.analyzePatterns (clusters, hits, 16);
            expectEquals ((int) clusters.size(), 3);

            for (size_t i = 0; i < hits.size(); ++i)
                expect (clusters.at ((size_t) hits[i].clusterId).suggestedCategory == std::array { SuggestedCategory::Kick, SuggestedCategory::Tom, SuggestedCategory::HiHat }[i % 3]);
        }

        expectEquals (log.count ("L-MID (250-800Hz): 5.0000 -> TOM <<< WINNER"), 3);
        expect (classifier.kMeansClustering (hits, 0).empty());
    }

    static DetectedHit hitWith (const SpectralFingerprint::Bands& bands)
    {
        DetectedHit hit;
        hit.fingerprint = SpectralFingerprint::fromBands (bands);
        return hit;
    }

    const IntelligentPatternClassifier classifier {};
};

static IntelligentPatternClassifierTests intelligentPatternClassifierTests;

} // namespace kv5
