#include "patterns/extraction/IntelligentPatternClassifier.h"
#include "patterns/extraction/ClassifierTrace.h"
#include "patterns/RandomChoice.h"

#include <numeric>
#include <set>

namespace kv5
{

using namespace classifierTrace;

namespace
{
    constexpr float varianceOfSeveralDrums = 0.02f;
    constexpr float varianceOfWholeKit = 0.05f;
    constexpr float mostDoubtfulConfidence = 0.4f;

    constexpr std::array<juce::uint32, 8> coloursOfDoubtfulClusters { 0xffff4444, 0xff00ffff, 0xff44ff44, 0xffffaa00, 0xffff88ff, 0xff88ff88, 0xffffff44, 0xffaa88ff };
    constexpr std::array bandLabels { "SUB (20-80Hz)", "LOW (80-250Hz)", "L-MID (250-800Hz)", "MID (800-2500Hz)", "HIGH (2500-8000Hz)", "AIR (8000+Hz)" };

    float squaredDistance (const SpectralFingerprint& a, const SpectralFingerprint& b) noexcept
    {
        auto sum = 0.0f;

        for (size_t band = 0; band < a.bandEnergies.size(); ++band)
            sum += juce::square (a.bandEnergies[band] - b.bandEnergies[band]);

        return sum < std::numeric_limits<float>::min() ? 0.0f : sum;
    }

    float varianceOf (const std::vector<DetectedHit>& hits)
    {
        PatternCluster all;
        all.hitIndices.resize (hits.size());
        std::iota (all.hitIndices.begin(), all.hitIndices.end(), 0);
        all.computeCentroid (hits);

        auto sum = 0.0f;

        for (const auto& hit : hits)
            sum += squaredDistance (hit.fingerprint, all.centroid);

        return sum / (float) hits.size();
    }

    /** Of equally near ones the first. */
    PatternCluster& nearestCluster (std::vector<PatternCluster>& clusters, const DetectedHit& hit)
    {
        return *std::min_element (clusters.begin(), clusters.end(), [&hit] (const auto& a, const auto& b)
                                  { return squaredDistance (hit.fingerprint, a.centroid) < squaredDistance (hit.fingerprint, b.centroid); });
    }

    /** The farther a hit is from all centres, the likelier it is drawn (k-means++). */
    size_t drawDistantHit (const std::vector<DetectedHit>& hits, std::vector<PatternCluster>& clusters, std::mt19937& engine)
    {
        std::vector<float> runningSums;
        auto total = 0.0f;

        for (const auto& hit : hits)
            runningSums.push_back (total += squaredDistance (hit.fingerprint, nearestCluster (clusters, hit).centroid));

        const auto drawn = total * (float) std::uniform_real_distribution<double>() (engine);
        const auto reached = std::find_if (runningSums.begin(), runningSums.end(), [drawn] (float sum) { return sum >= drawn; });
        return reached == runningSums.end() ? 0 : (size_t) (reached - runningSums.begin());
    }

    std::vector<PatternCluster> seedClusters (const std::vector<DetectedHit>& hits, int numClusters)
    {
        auto engine = makeSeededEngine();
        std::vector<PatternCluster> clusters;

        for (int id = 0; id < numClusters; ++id)
        {
            const auto seed = clusters.empty() ? drawIndex (engine, hits.size()) : drawDistantHit (hits, clusters, engine);
            auto& cluster = clusters.emplace_back();
            cluster.id = id;
            cluster.centroid = hits[seed].fingerprint;
        }

        return clusters;
    }

    void assignAndRecentre (std::vector<PatternCluster>& clusters, std::vector<DetectedHit>& hits)
    {
        for (auto& cluster : clusters)
            cluster.hitIndices.clear();

        for (size_t index = 0; index < hits.size(); ++index)
        {
            auto& nearest = nearestCluster (clusters, hits[index]);
            nearest.hitIndices.push_back ((int) index);
            hits[index].clusterDistance = std::sqrt (squaredDistance (hits[index].fingerprint, nearest.centroid));
        }

        for (auto& cluster : clusters)
            cluster.computeCentroid (hits);
    }

    juce::String describe (const PatternCluster& cluster)
    {
        const auto& energies = cluster.centroid.bandEnergies;
        const auto winner = (size_t) SpectralFingerprint::fromBands (energies).dominantBand;
        const auto letter = [] (bool flag) { return flag ? "Y" : "N"; };

        juce::String text;
        text << "\n========== CLUSTER " << cluster.id << " ANALYSIS ==========\n"
             << "  Hits: " << (int) cluster.hitIndices.size() << "\n"
             << "  Steps: " << listSteps (cluster.pattern.steps) << "\n\n"
             << "  BAND ENERGIES (HIGHEST WINS):\n";

        for (size_t band = 0; band < energies.size(); ++band)
            text << "    " << bandLabels[band] << ": " << juce::String (energies[band], 4) << " -> "
                 << getSuggestedCategoryName (PatternCluster::bandInstruments[band]) << (band == winner ? " <<< WINNER\n" : "\n");

        text << "\n  Dominant band: " << SpectralFingerprint::bandNames[(size_t) cluster.centroid.dominantBand] << "\n"
             << "  Pattern: downbeats=" << letter (cluster.pattern.onDownbeats) << ", backbeats=" << letter (cluster.pattern.onBackbeats)
             << ", offbeat=" << letter (cluster.pattern.offbeatPattern) << ", sparse=" << letter (cluster.pattern.sparse) << "\n"
             << "  -> " << getSuggestedCategoryName (cluster.suggestedCategory) << " (" << percent (cluster.confidence, 1) << " conf)\n";

        if (cluster.alternatives.empty())
            return text;

        text << "  Alternatives: ";

        for (const auto& [instrument, share] : cluster.alternatives)
            text << getSuggestedCategoryName (instrument) << "(" << percent (share, 1) << ") ";

        return text + "\n";
    }
} // namespace

int IntelligentPatternClassifier::determineOptimalClusters (const std::vector<DetectedHit>& hits) const
{
    const auto numHits = (int) hits.size();

    if (numHits < 3)
        return numHits;

    std::set<int> bands, steps;

    for (const auto& hit : hits)
    {
        bands.insert (hit.fingerprint.dominantBand);

        if (hit.step >= 0)
            steps.insert (hit.step);
    }

    const auto variance = varianceOf (hits);
    auto k = variance > varianceOfSeveralDrums ? std::min (maxClusters, (int) bands.size() + 1) : 1;

    if (variance > varianceOfWholeKit && numHits >= 6)
        k = std::max (k, 3);

    k = juce::jlimit (1, numHits, k);

    debugLog ("[IntelligentClassifier] Optimal K determination: " + juce::String (bands.size()) + " unique spectral groups, " + juce::String (steps.size())
              + " unique step positions, variance=" + juce::String (variance, 4) + " -> K=" + juce::String (k));
    return k;
}

std::vector<PatternCluster> IntelligentPatternClassifier::kMeansClustering (std::vector<DetectedHit>& hits, int k) const
{
    if (hits.empty() || k < 1)
        return {};

    k = std::min (k, (int) hits.size());
    debugLog ("[IntelligentClassifier] K-means clustering with K=" + juce::String (k));

    auto clusters = seedClusters (hits, k);

    for (int round = 0; round < maxIterations; ++round)
        assignAndRecentre (clusters, hits);

    clusters.erase (std::remove_if (clusters.begin(), clusters.end(), [] (const auto& cluster) { return cluster.hitIndices.empty(); }), clusters.end());

    for (size_t position = 0; position < clusters.size(); ++position)
    {
        clusters[position].id = (int) position;

        for (const auto index : clusters[position].hitIndices)
            hits[(size_t) index].clusterId = (int) position;
    }

    debugLog ("[IntelligentClassifier] K-means complete: " + juce::String (clusters.size()) + " non-empty clusters");
    return clusters;
}

void IntelligentPatternClassifier::analyzePatterns (std::vector<PatternCluster>& clusters, const std::vector<DetectedHit>& hits, int numSteps) const
{
    for (size_t position = 0; position < clusters.size(); ++position)
    {
        auto& cluster = clusters[position];
        cluster.analyzePattern (hits, numSteps);
        cluster.suggestCategory();

        if (cluster.confidence <= mostDoubtfulConfidence)
            cluster.colour = juce::Colour (coloursOfDoubtfulClusters[position % coloursOfDoubtfulClusters.size()]);

        debugLog (describe (cluster));
    }
}

} // namespace kv5
