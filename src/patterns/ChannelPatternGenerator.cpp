#include "patterns/ChannelPatternGenerator.h"
#include "core/TaggedLog.h"
#include "patterns/PatternAnalyzer.h"
#include "patterns/PatternSource.h"

namespace kv5
{

namespace
{
    using Type = RhythmicType;

    constexpr TaggedLog logLine { "[ChannelPatternGenerator] " };
    constexpr float mostSimilarity = 0.9f;
    constexpr float variationOfSimilarRows = 0.25f;

    std::mt19937& getRng()
    {
        static auto rng = makeSeededEngine();
        return rng;
    }

    StepRow rests (int numSteps)
    {
        return StepRow ((size_t) std::max (0, numSteps), 0);
    }

    std::vector<Type> typesThatSuit (DrumCategory category)
    {
        if (category == DrumCategory::Kick)
            return { Type::Foundation, Type::Syncopated, Type::Sparse, Type::Dense };

        if (category == DrumCategory::Snare)
            return { Type::Backbeat, Type::Syncopated, Type::Sparse, Type::Dense, Type::Rolling };

        if (category == DrumCategory::HiHat)
            return { Type::Straight8th, Type::Straight16th, Type::Syncopated, Type::Sparse };

        if (category == DrumCategory::Perc)
            return { Type::Foundation, Type::Syncopated, Type::Sparse, Type::Accent };

        return { Type::Foundation };
    }

    RhythmicPattern pick (const std::string& genre, DrumCategory category, Type type, int gridSize)
    {
        return PatternSource::getInstance().getRandomPattern (genre, category, type, gridSize, PatternSource::usualUserPatternProb);
    }

    RhythmicPattern pickWithFallbacks (const std::string& genre, DrumCategory category, Type preferredType, int gridSize)
    {
        if (auto pattern = pick (genre, category, preferredType, gridSize); ! pattern.steps.empty())
            return pattern;

        logLine ("No pattern found, trying default type");

        if (auto pattern = pick (genre, category, ChannelPatternGenerator::getDefaultTypeForCategory (category), gridSize); ! pattern.steps.empty())
            return pattern;

        logLine ("Still no pattern, trying any type");

        for (const auto type : typesThatSuit (category))
            if (auto pattern = pick (genre, category, type, gridSize); ! pattern.steps.empty())
                return pattern;

        return {};
    }

    StepRow fitToGrid (const RhythmicPattern& pattern, int gridSize)
    {
        return pattern.gridType == gridSize ? pattern.steps : ChannelPatternGenerator::adaptPatternToGrid (pattern.steps, pattern.gridType, gridSize);
    }
} // namespace

StepRow ChannelPatternGenerator::generateFullPattern (const std::string& genre, DrumCategory category, int gridSize, RhythmicType preferredType)
{
    logLine ("=== generateFullPattern START ===");
    logLine ("  genre: " + juce::String (genre));
    logLine ("  category: " + juce::String ((int) category));
    logLine ("  gridSize: " + juce::String (gridSize));
    logLine ("  preferredType: " + juce::String (rhythmicTypeToString (preferredType)));

    const auto [numLearned, numShipped] = PatternSource::getInstance().getPatternCounts (genre, category, preferredType);
    logLine ("  Available: " + juce::String (numLearned) + " user, " + juce::String (numShipped) + " MIDI patterns");

    const auto pattern = pickWithFallbacks (genre, category, preferredType, gridSize);

    if (pattern.steps.empty())
    {
        logLine ("No patterns available - returning empty");
        logLine ("  (Learn patterns first via Loop Learning dialog)");
        return rests (gridSize);
    }

    if (pattern.gridType != gridSize)
        logLine ("Adapting from grid " + juce::String (pattern.gridType) + " to " + juce::String (gridSize));

    auto row = fitToGrid (pattern, gridSize);
    logLine ("  Generated pattern size: " + juce::String (row.size()));
    logLine ("=== generateFullPattern END ===");
    return row;
}

StepRow ChannelPatternGenerator::generateFullPatternWithContext (const std::string& genre, DrumCategory category, int gridSize, const StepRow& existing)
{
    logLine ("=== generateFullPatternWithContext START ===");

    if (existing.empty())
        return generateFullPattern (genre, category, gridSize, Type::Foundation);

    const auto type = PatternAnalyzer::analyze (existing, gridSize, category).type;
    logLine ("  Existing pattern type: " + juce::String (rhythmicTypeToString (type)));

    const auto pattern = pick (genre, category, type, gridSize);

    if (pattern.steps.empty())
    {
        logLine ("No user patterns available - returning empty");
        return rests (gridSize);
    }

    const auto similarity = PatternAnalyzer::calculateSimilarity (existing, pattern.steps);
    const auto [numLearned, numShipped] = PatternSource::getInstance().getPatternCounts (genre, category, type);
    logLine ("  Similarity to existing: " + juce::String (similarity, 2));
    logLine ("  Available patterns: " + juce::String (numLearned + numShipped));

    if (similarity > mostSimilarity)
    {
        if (numLearned + numShipped >= 2)
        {
            logLine ("Too similar, applying variation");
            return applyVariation (pattern.steps, variationOfSimilarRows);
        }

        logLine ("Only 1 pattern available - returning exact match");
    }

    auto row = fitToGrid (pattern, gridSize);
    logLine ("=== generateFullPatternWithContext END ===");
    return row;
}

StepRow ChannelPatternGenerator::adaptPatternToGrid (const StepRow& steps, int fromGrid, int toGrid)
{
    logLine ("=== adaptPatternToGrid ===");
    auto row = rests (toGrid);

    if (fromGrid < 1 || toGrid < 1)
        return row;

    for (size_t step = 0; step < steps.size(); ++step)
        if (const auto position = (size_t) ((float) step * (float) toGrid * (1.0f / (float) fromGrid)); steps[step] != 0 && position < row.size())
            row[position] = steps[step];

    return row;
}

StepRow ChannelPatternGenerator::applyVariation (const StepRow& steps, float amount)
{
    logLine ("=== applyVariation amount=" + juce::String (amount, 2) + " ===");

    if (steps.empty())
        return {};

    auto row = steps;

    for (auto flips = std::max (1, (int) ((float) row.size() * amount)); flips > 0; --flips)
    {
        auto& step = row[drawIndex (getRng(), row.size())];
        step = step == 0 ? 1 : 0;
    }

    return row;
}

RhythmicType ChannelPatternGenerator::getDefaultTypeForCategory (DrumCategory category) noexcept
{
    if (category == DrumCategory::Snare)
        return Type::Backbeat;

    if (category == DrumCategory::HiHat)
        return Type::Straight8th;

    return category == DrumCategory::Perc ? Type::Syncopated : Type::Foundation;
}

} // namespace kv5
