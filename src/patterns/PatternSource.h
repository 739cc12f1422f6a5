#pragma once

#include "patterns/RandomChoice.h"
#include "patterns/UserPattern.h"

namespace kv5
{

/** Chooses a stored pattern for a row, among those the user has taught and those that ship with the program.

    For the message thread only.
*/
class PatternSource
{
public:
    /** How often the generators prefer a learned pattern where there is one. */
    static constexpr float usualUserPatternProb = 0.7f;

    /** Whose shipped patterns stand in for those that a genre lacks. */
    static constexpr auto fallbackGenre = "hip_hop";

    static PatternSource& getInstance();

    /** A learned pattern with the given probability, else a shipped one; without steps when there is none.

        A gridSize below 1 accepts every grid. Shipped patterns of another grid, of the foundation type or of the
        fallback genre stand in for missing ones.
    */
    RhythmicPattern getRandomPattern (const std::string& genre, DrumCategory category, RhythmicType type, int gridSize, float userPatternProb);

    /** The learned patterns first. Nothing stands in for missing ones. */
    std::vector<RhythmicPattern> getAllMatchingPatterns (const std::string& genre, DrumCategory category, RhythmicType type, int gridSize) const;

    bool hasUserPatterns (const std::string& genre, DrumCategory category, RhythmicType type) const;

    /** The numbers of learned and of shipped patterns, of any grid. */
    std::pair<int, int> getPatternCounts (const std::string& genre, DrumCategory category, RhythmicType type) const;

    static RhythmicPattern toRhythmicPattern (const UserPattern& pattern);

private:
    PatternSource() = default;

    std::optional<RhythmicPattern> pickLearned (const std::string& genre, DrumCategory category, RhythmicType type, int gridSize, float probability);

    std::mt19937 rng_ = makeSeededEngine();

    JUCE_DECLARE_NON_COPYABLE (PatternSource)
};

} // namespace kv5
