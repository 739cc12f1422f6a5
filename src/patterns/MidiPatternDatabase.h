#pragma once

#include "patterns/RandomChoice.h"
#include "patterns/StepPattern.h"

#include <random>

namespace kv5
{

/** Multi-track patterns of one bar by genre, read from "midi_patterns.json". PatternLibrary stands in for the genres
    that the file lacks.

    For one thread at a time. The letter case of a genre is ignored.
*/
class MidiPatternDatabase
{
public:
    static MidiPatternDatabase& getInstance();

    /** Searches for the file and loads it. */
    MidiPatternDatabase();

    /** Searches again. After a false the patterns are those from before. */
    bool reload();

    /** Sorted, each spelled as the file first has it. */
    juce::StringArray getGenres() const { return genreNames; }

    /** Those, or the built-in ones when no file is loaded. */
    juce::StringArray getCombinedGenres() const;

    int getPatternCountForGenre (const juce::String& genre) const { return (int) patternsOf (genre).size(); }
    std::vector<FlexiblePatternSet> getAllPatternsForGenre (const juce::String& genre) const { return patternsOf (genre); }

    /** A set without tracks when there is none. */
    FlexiblePatternSet getPattern (const juce::String& genre, int index) const;
    FlexiblePatternSet getRandomPattern (const juce::String& genre);

    /** A pattern of that genre or of one with a similar name, varied. A tempo of 0 leaves the pattern's own. */
    FlexiblePatternSet generatePattern (const juce::String& genre, float variation, double tempoBpm);

private:
    static juce::File findDatabaseFile();
    bool loadFromFile (const juce::File& file);
    void store (FlexiblePatternSet pattern);
    const std::vector<FlexiblePatternSet>& patternsOf (const juce::String& genre) const;
    juce::String findStoredGenre (const juce::String& request) const;

    std::map<juce::String, std::vector<FlexiblePatternSet>> patternsByGenre; ///< By the genre in lower case.
    juce::StringArray genreNames;
    int totalPatterns = 0;
    bool isLoaded = false;
    std::mt19937 rng = makeSeededEngine();

    JUCE_DECLARE_NON_COPYABLE (MidiPatternDatabase)
};

} // namespace kv5
