#pragma once

#include "core/TaggedLog.h"
#include "patterns/RhythmicPatternDatabase.h"
#include "patterns/UserPatternDatabase.h"
#include "sequencer/PatternSet.h"

/** What the pattern library shows: the single rows of the two stores, put together into beats by their names. */
namespace kv5::PatternLibraryContents
{

inline constexpr TaggedLog logLine { "[PatternLibraryDialog] " };

struct GenreInfo
{
    juce::String name;
    int patternCount = 0; ///< The shipped foundation rows and the user's rows.
    int userPatternCount = 0;
};

/** Loads the shipped files, or only the Latin one where that is all that is missing. */
void loadShippedPatterns (RhythmicPatternDatabase& shipped);

/** By name, those with patterns of the user first. */
std::vector<GenreInfo> listGenres (const UserPatternDatabase& learned, const RhythmicPatternDatabase& shipped);

/** The name without its instrument: "Funk" for "Funk_Kick". */
juce::String getGroupName (const juce::String& patternName);

/** The name, or with " 2", " 3" and so on the first under which rows would join no set that the genre has. */
juce::String findFreeSetName (const juce::String& name, const juce::String& genre, const UserPatternDatabase& learned);

/** One set for every group of the user's, then the first hundred shipped groups of at least two drums. */
std::vector<PatternSet> assembleSets (const juce::String& genre, const UserPatternDatabase& learned, const RhythmicPatternDatabase& shipped);

/** The stored rows of a user's set, also those that a later row of the same drum hides. */
std::vector<UserPattern> findMembers (const PatternSet& set, const UserPatternDatabase& learned);

/** The set with hits added and removed at random, by an amount from 0 to 1. */
PatternSet vary (PatternSet set, float amount);

} // namespace kv5::PatternLibraryContents
