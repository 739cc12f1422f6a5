#include "patterns/PatternSource.h"
#include "core/TaggedLog.h"
#include "patterns/RhythmicPatternDatabase.h"
#include "patterns/UserPatternDatabase.h"

namespace kv5
{

namespace
{
    constexpr TaggedLog logLine { "[PatternSource] " };

    std::vector<UserPattern> learnedPatterns (const std::string& genre, DrumCategory category, RhythmicType type)
    {
        return UserPatternDatabase::getInstance().getPatternsForQuery (genre, category, type);
    }

    std::vector<UserPattern> onGrid (std::vector<UserPattern> patterns, int gridSize)
    {
        const auto hasOtherGrid = [gridSize] (const UserPattern& pattern) { return gridSize > 0 && pattern.gridType != gridSize; };

        patterns.erase (std::remove_if (patterns.begin(), patterns.end(), hasOtherGrid), patterns.end());
        return patterns;
    }

    std::vector<RhythmicPattern> shippedPatterns (const std::string& genre, DrumCategory category, RhythmicType type, int gridSize)
    {
        const auto& database = RhythmicPatternDatabase::getInstance();

        if (! database.isLoaded())
            return {};

        return gridSize > 0 ? database.getPatternsByGrid (genre, category, type, gridSize) : database.getPatterns (genre, category, type);
    }

    std::optional<RhythmicPattern> pickShipped (const std::string& genre, DrumCategory category, RhythmicType type, int gridSize)
    {
        const auto& database = RhythmicPatternDatabase::getInstance();

        if (! database.isLoaded())
        {
            logLine ("  MIDI database not loaded!");
            return {};
        }

        logLine ("  Trying MIDI database (patterns_with_rolls.json)...");
        auto pattern = database.getRandomPattern (genre, category, type, gridSize);

        // None answers before a genre is chosen, nor for one of the user's own.
        if (pattern.steps.empty())
            pattern = database.getRandomPattern (PatternSource::fallbackGenre, category, type, gridSize);

        if (pattern.steps.empty())
            return {};

        logLine ("  Using DATABASE pattern: " + juce::String (pattern.name));
        logLine ("    rollData count: " + juce::String (pattern.rollData.size()));
        return pattern;
    }
} // namespace

PatternSource& PatternSource::getInstance()
{
    static PatternSource instance;
    return instance;
}

RhythmicPattern PatternSource::getRandomPattern (const std::string& genre, DrumCategory category, RhythmicType type, int gridSize, float userPatternProb)
{
    logLine ("=== getRandomPattern START ===");
    logLine ("  genre: " + juce::String (genre));
    logLine ("  category: " + juce::String ((int) category));
    logLine ("  type: " + juce::String (rhythmicTypeToString (type)));
    logLine ("  gridSize: " + juce::String (gridSize));
    logLine ("  userPatternProb: " + juce::String (userPatternProb, 2));

    auto pattern = pickLearned (genre, category, type, gridSize, userPatternProb);

    if (! pattern)
        pattern = pickShipped (genre, category, type, gridSize);

    if (! pattern)
        logLine ("  No patterns found in user DB or MIDI database");

    logLine ("=== getRandomPattern END ===");
    return std::move (pattern).value_or (RhythmicPattern());
}

std::optional<RhythmicPattern> PatternSource::pickLearned (const std::string& genre, DrumCategory category, RhythmicType type, int gridSize, float probability)
{
    auto candidates = learnedPatterns (genre, category, type);
    logLine ("  Found " + juce::String (candidates.size()) + " user patterns");
    candidates = onGrid (std::move (candidates), gridSize);

    if (candidates.empty() || ! (drawFraction (rng_) < probability))
        return {};

    const auto chosen = pickAtRandom (candidates, rng_);
    UserPatternDatabase::getInstance().markPatternUsed (chosen.id);
    logLine ("  Using USER pattern: " + chosen.name);
    return toRhythmicPattern (chosen);
}

std::vector<RhythmicPattern> PatternSource::getAllMatchingPatterns (const std::string& genre, DrumCategory category, RhythmicType type, int gridSize) const
{
    std::vector<RhythmicPattern> patterns;

    for (const auto& learned : onGrid (learnedPatterns (genre, category, type), gridSize))
        patterns.push_back (toRhythmicPattern (learned));

    for (auto& shipped : shippedPatterns (genre, category, type, gridSize))
        patterns.push_back (std::move (shipped));

    return patterns;
}

bool PatternSource::hasUserPatterns (const std::string& genre, DrumCategory category, RhythmicType type) const
{
    return ! learnedPatterns (genre, category, type).empty();
}

std::pair<int, int> PatternSource::getPatternCounts (const std::string& genre, DrumCategory category, RhythmicType type) const
{
    return { (int) learnedPatterns (genre, category, type).size(), (int) shippedPatterns (genre, category, type, 0).size() };
}

RhythmicPattern PatternSource::toRhythmicPattern (const UserPattern& pattern)
{
    return { pattern, 1.0f, pattern.name.toStdString(), pattern.getStepsPerBar() };
}

} // namespace kv5
