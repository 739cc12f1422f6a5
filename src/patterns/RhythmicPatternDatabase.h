#pragma once

#include "patterns/RandomChoice.h"
#include "patterns/StepPattern.h"

#include <random>

namespace kv5
{

/** The roll settings of a step in a shipped file. Unlike in StepData::fromVar, what is missing reads as 0. */
StepData parseStepData (const juce::var& value);

/** The patterns that ship with the program, by genre, category and rhythmic type. Empty until a file is loaded;
    findShippedFile() finds those.

    Any thread may call anything; load on a worker. The letter case of a genre counts.
*/
class RhythmicPatternDatabase
{
public:
    static RhythmicPatternDatabase& getInstance();

    RhythmicPatternDatabase() = default;

    /** Replaces the contents. They stay when the file is no JSON object; an object without genres leaves none. */
    bool loadFromFile (const juce::File& file);

    /** Adds to the contents; true when the file had a pattern. Doesn't make the database count as loaded. */
    bool loadAdditionalFile (const juce::File& file);

    /** Back to empty and not loaded. */
    void clear();

    bool isLoaded() const noexcept { return loaded; }
    int getTotalPatternCount() const;

    /** Sorted. */
    std::vector<std::string> getGenres() const;

    std::vector<RhythmicPattern> getPatterns (const std::string& genre, DrumCategory category, RhythmicType type) const;
    std::vector<RhythmicPattern> getPatternsByGrid (const std::string& genre, DrumCategory category, RhythmicType type, int gridSize) const;
    std::vector<RhythmicPattern> getAllPatternsForGenre (const std::string& genre, DrumCategory category) const;

    /** A grid size of 0 stands for any. Falls back to any grid, then to Foundation, then to a pattern without steps. */
    RhythmicPattern getRandomPattern (const std::string& genre, DrumCategory category, RhythmicType type, int gridSize = 0) const;

    /** "house|kick|foundation" */
    static std::string makeKey (const std::string& genre, DrumCategory category, RhythmicType type);

    /** "kick" for the categories after Other. */
    static std::string categoryToString (DrumCategory category);
    static std::string typeToString (RhythmicType type) { return rhythmicTypeToString (type); }

private:
    struct Contents
    {
        std::map<std::string, std::vector<RhythmicPattern>> patterns;
        std::vector<std::string> genres;
        int numPatterns = 0;

        static std::optional<Contents> fromJson (const juce::var& root);
        void add (const std::string& key, RhythmicPattern pattern);
    };

    mutable std::mutex mutex;
    Contents contents;
    mutable std::mt19937 rng = makeSeededEngine();
    std::atomic<bool> loaded { false };

    JUCE_DECLARE_NON_COPYABLE (RhythmicPatternDatabase)
};

} // namespace kv5
