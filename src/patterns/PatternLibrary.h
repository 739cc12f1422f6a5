#pragma once

#include "patterns/StepPattern.h"

namespace kv5
{

/** One bar of one role: 1 is a hit, 0 a rest. */
using CorePattern = std::array<std::uint8_t, 16>;

struct GenrePatterns
{
    juce::String name, family;
    CorePattern kick {}, snare {}, hihat {}, perc {};
};

/** The roles of sequencer rows, and a built-in bar for each of forty genres. Any thread may call it. */
class PatternLibrary
{
public:
    static juce::String getRoleName (PatternRole role);

    /** Goes by the words in a row's name; Kick when it knows none. */
    static PatternRole parseRole (const juce::String& name);

    static DrumCategory roleToCategory (PatternRole role) noexcept;
    static PatternRole categoryToRole (DrumCategory category) noexcept;

    //==============================================================================
    static std::vector<GenrePatterns> createPatternLibrary();
    static const std::vector<GenrePatterns>& getLibrary();
    static const std::vector<GenrePatterns>& getAllGenres() { return getLibrary(); }

    /** Null when there is none. Letter case is ignored. */
    static const GenrePatterns* getGenre (const juce::String& name);
    static const GenrePatterns* getGenreByIndex (int index);

    static juce::StringArray getGenreNames();
    static int getGenreCount() { return (int) getLibrary().size(); }

    //==============================================================================
    /** The genre's four rows as tracks. */
    static FlexiblePatternSet toFlexible (const GenrePatterns& genre, double tempoBpm);

    /** The instruments that the words in a genre's name call for, without hits. */
    static std::vector<DrumTrack> getGenreDefaultTracks (const juce::String& genreName);

    /** The four rows and the genre's further instruments. A set without tracks for an index outside the library. */
    static FlexiblePatternSet generateFlexiblePattern (int genreIndex, float variation, double tempoBpm);

    /** These add and remove hits at random, by an amount from 0 to 1. */
    static CorePattern applyVariation (const CorePattern& pattern, PatternRole role, float amount);
    static void applyFlexibleVariation (FlexiblePatternSet& set, float amount);

    PatternLibrary() = delete;
};

} // namespace kv5
