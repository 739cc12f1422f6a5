#pragma once

#include "patterns/StepPattern.h"

namespace kv5
{

/** The named rows of one category in one genre. */
struct CategoryPatternBank
{
    DrumCategory category = DrumCategory::Kick;
    std::vector<StepRow> patterns;
    juce::StringArray patternNames;

    /** Sixteen rests when the bank is empty. */
    StepRow getRandomPattern (juce::Random& random) const;
};

struct EnhancedGenre
{
    juce::String name, family;
    double bpm = 120.0;
    int grid = 16; ///< Steps of the rows in the banks.
    std::map<DrumCategory, CategoryPatternBank> banks;

    CategoryPatternBank& getOrCreateBank (DrumCategory category);

    /** Kick, snare, hi-hat and percussion, each from its bank. */
    FlexiblePatternSet generate (float variation, GridType targetGrid, juce::Random& random) const;
};

/** Fills rows from the patterns that the user has taught the program, and holds banks of built-in rows for ten genres.
    Any thread may call it.
*/
class EnhancedPatternLibrary
{
public:
    /** A learned row of the category, by preference of the genre, fitted to the grid and varied; rests when there is none.
        A row of another length that is asked for in sixteenths keeps its length.
    */
    static StepRow generateCategoryPattern (const juce::String& genre, DrumCategory category, GridType grid, float variation,
                                            bool useUserPatterns = true);

    /** Such a row for kick, snare, hi-hat and percussion. */
    static FlexiblePatternSet generateFullPattern (const juce::String& genre, GridType grid, float variation, bool useUserPatterns = true);

    /** Adds and removes hits at random, by an amount from 0 to 1. */
    static StepRow applyVariation (const StepRow& row, DrumCategory category, float amount);

    /** Repeats steps for a finer grid and drops steps for a coarser one. */
    static StepRow convertGrid (const StepRow& row, GridType from, GridType to);

    //==============================================================================
    static std::vector<EnhancedGenre> createLibrary();
    static const std::vector<EnhancedGenre>& getLibrary();
    static const std::vector<EnhancedGenre>& getAllGenres() { return getLibrary(); }

    /** Null when there is none. Letter case is ignored. */
    static const EnhancedGenre* getGenre (const juce::String& name);
    static const EnhancedGenre* getGenreByIndex (int index);

    static juce::StringArray getGenreNames();
    static int getGenreCount() { return (int) getLibrary().size(); }

    /** The built-in genres, then the user's. */
    static juce::StringArray getCombinedGenreNames();

    EnhancedPatternLibrary() = delete;
};

} // namespace kv5
