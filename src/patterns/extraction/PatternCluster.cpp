#include "patterns/extraction/PatternCluster.h"

namespace kv5
{

namespace
{
    constexpr float leastAudibleEnergy = 0.001f;

    bool isOnBeat (int step) noexcept { return step == 0 || step == 4 || step == 8 || step == 12; }
    bool isOnBackbeat (int step) noexcept { return step == 4 || step == 12; }

    /** The interval and how often it occurs. Of equally common ones the smallest. */
    std::pair<int, int> mostCommonInterval (const std::vector<int>& sortedSteps)
    {
        std::map<int, int> counts;

        for (size_t i = 1; i < sortedSteps.size(); ++i)
            ++counts[sortedSteps[i] - sortedSteps[i - 1]];

        return *std::max_element (counts.begin(), counts.end(), [] (const auto& a, const auto& b) { return a.second < b.second; });
    }

    std::vector<const DetectedHit*> membersOf (const PatternCluster& cluster, const std::vector<DetectedHit>& hits)
    {
        std::vector<const DetectedHit*> members;

        for (const auto index : cluster.hitIndices)
            if (juce::isPositiveAndBelow (index, hits.size()))
                members.push_back (&hits[(size_t) index]);

        return members;
    }
} // namespace

void PatternAnalysis::analyze (int)
{
    hitCount = (int) steps.size();

    if (steps.empty())
        return;

    std::sort (steps.begin(), steps.end());
    sparse = hitCount < 3;
    onDownbeats = 10 * std::count_if (steps.begin(), steps.end(), isOnBeat) >= 7 * hitCount;
    onBackbeats = hitCount < 5 && 2 * std::count_if (steps.begin(), steps.end(), isOnBackbeat) >= hitCount;

    if (hitCount >= 2)
    {
        const auto [interval, count] = mostCommonInterval (steps);
        dominantInterval = interval;
        regularity = (float) count / (float) (hitCount - 1);
        offbeatPattern = interval == 2 && regularity > 0.7f;
    }

    patternScore = std::min (1.0f, (onDownbeats ? 0.3f : 0.0f) + (onBackbeats ? 0.3f : 0.0f) + (offbeatPattern ? 0.3f : 0.0f)
                                       + (regularity > 0.5f ? 0.2f : 0.0f) + (sparse ? 0.0f : 0.1f));
}

void PatternCluster::computeCentroid (const std::vector<DetectedHit>& hits)
{
    if (hitIndices.empty())
        return;

    const auto members = membersOf (*this, hits);
    SpectralFingerprint::Bands energies {};
    auto totalStrength = 0.0f;

    if (! members.empty())
        maxStrength = 0.0f;

    for (const auto* hit : members)
    {
        std::transform (energies.begin(), energies.end(), hit->fingerprint.bandEnergies.begin(), energies.begin(), std::plus());
        totalStrength += hit->strength;
        maxStrength = std::max (maxStrength, hit->strength);
    }

    for (auto& energy : energies)
        energy /= (float) hitIndices.size();

    centroid = SpectralFingerprint::fromBands (energies);
    avgStrength = totalStrength / (float) hitIndices.size();
}

void PatternCluster::analyzePattern (const std::vector<DetectedHit>& hits, int numSteps)
{
    pattern.steps.clear();

    for (const auto* hit : membersOf (*this, hits))
        if (hit->step >= 0)
            pattern.steps.push_back (hit->step);

    pattern.analyze (numSteps);
}

void PatternCluster::suggestCategory()
{
    const auto bands = SpectralFingerprint::fromBands (centroid.bandEnergies);
    const auto winner = (size_t) bands.dominantBand;
    alternatives.clear();

    if (bands.totalEnergy < leastAudibleEnergy)
    {
        suggestedCategory = SuggestedCategory::None;
        confidence = 0.0f;
        return;
    }

    suggestedCategory = bandInstruments[winner];
    confidence = bands.dominantRatio;
    colour = getSuggestedCategoryColour (suggestedCategory);

    for (size_t band = 0; band < bandInstruments.size(); ++band)
        if (band != winner && bands.bandEnergies[band] > 0.5f * bands.bandEnergies[winner])
            alternatives.emplace_back (bandInstruments[band], bands.bandEnergies[band] / bands.totalEnergy);

    std::stable_sort (alternatives.begin(), alternatives.end(), [] (const auto& a, const auto& b) { return a.second > b.second; });
}

} // namespace kv5
