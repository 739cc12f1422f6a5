#pragma once

#include "sequencer/PatternSet.h"

namespace kv5
{

class StepSequencerComponent;
class UserPatternDatabase;

/** What the learn dialog returns. A row of discarded hits is neither stored nor applied. */
struct LearnedBeat
{
    struct PatternEntry
    {
        DrumCategory category = DrumCategory::Perc;
        juce::String name, subcategoryName;
        StepRow steps;
        bool isSubcategory = false;
    };

    bool accepted = false;
    std::vector<PatternEntry> patterns; ///< Only rows that have a hit.
    juce::String name;
    juce::String genre; ///< In lower case; may be empty.
    float bpm = 0.0f;
    int numBars = 0; ///< That the loop lasts, whatever its number of steps.

    /** The library lists patterns by genre, and would never show those without one. */
    juce::String getStoredGenre() const;

    /** One row a channel, so two bands of one drum are played together. Empty when there is no row. */
    std::optional<PatternSet> toPatternSet() const;

    /** Every channel under a name by which the library finds them together, and apart from all earlier beats.
        Writes the file; false when that fails.
    */
    bool storeIn (UserPatternDatabase& database) const;

    /** Gives the sequencer the rows that it lacks, the beat's grid and tempo, and as many of its bars as it can hold. */
    void applyTo (StepSequencerComponent& sequencer) const;
};

} // namespace kv5
