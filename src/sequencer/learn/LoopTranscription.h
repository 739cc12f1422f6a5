#pragma once

#include "classification/CustomCategoryManager.h"
#include "classification/ml/LabeledHit.h"
#include "patterns/extraction/IntelligentPatternClassifier.h"
#include "sequencer/learn/LearnedBeat.h"
#include "sequencer/learn/LoopTiming.h"

namespace kv5
{

/** What the user makes of a drum loop: rows of steps, and a marker for every hit.

    Rows and markers are two models, and an operation keeps them in step only where it says so. A row may be shorter or
    longer than the grid. A row, step or hit that doesn't exist is ignored.
*/
struct LoopTranscription
{
    struct RowInfo
    {
        DrumCategory category = DrumCategory::Perc;
        SuggestedCategory suggestedCategory = SuggestedCategory::None; ///< Of a row that was made for classified hits.
        juce::String name, subcategoryName;
        juce::Colour colour;
        StepRow steps;
        bool saveEnabled = false;
        bool isCustom = false; ///< May be removed.
        bool isSubcategory = false;
        juce::String customCategoryId;
        bool isSwitchedOff = false; ///< By the user. Only this keeps a row from being saved: most start without saveEnabled.

        bool hasStep (int step) const noexcept { return juce::isPositiveAndBelow (step, steps.size()); }
        bool isOn (int step) const noexcept { return hasStep (step) && steps[(size_t) step] != 0; }

        /** The grey of discarded hits is too dark to be read. */
        juce::Colour getTextColour() const noexcept { return colour.getBrightness() < 0.55f ? colour.withBrightness (0.55f) : colour; }
    };

    struct HitMarker
    {
        float timeSeconds = 0.0f;
        DrumCategory category = DrumCategory::Perc;
        SuggestedCategory suggestedCategory = SuggestedCategory::None;
        float strength = 1.0f;
        int index = 0;
        int clusterId = -1;
        juce::Colour colour; ///< Transparent stands for that of the category.
        ml::SpectralFingerprint fingerprint;
        ml::HitTags userTags = ml::HitTag::None, predictedTags = ml::HitTag::None;
        float predictedConfidence = 0.0f;
        bool isUserLabelled = false;
        int extractedHit = -1; ///< Its place among the extractor's hits, which a deletion doesn't change.
    };

    /** Where an edit has put a hit. */
    struct Placement
    {
        int step = 0, row = -1;
        bool isNewRow = false;
    };

    using Classification = IntelligentPatternClassifier::ClassificationResult;

    static constexpr std::uint8_t labelledVelocity = 127;

    int gridSize = 16;
    float durationSeconds = 0.0f;
    std::vector<RowInfo> rows;
    std::vector<HitMarker> hitMarkers;
    Classification classification_; ///< The last that was taken.

    int getNumRows() const noexcept { return (int) rows.size(); }
    bool hasRow (int row) const noexcept { return juce::isPositiveAndBelow (row, rows.size()); }
    bool hasStep (int step) const noexcept { return juce::isPositiveAndBelow (step, gridSize); }
    bool hasCell (int row, int step) const noexcept { return hasRow (row) && rows[(size_t) row].hasStep (step); }
    bool hasHit (int hit) const noexcept { return juce::isPositiveAndBelow (hit, hitMarkers.size()); }

    float getStepSeconds() const noexcept { return gridSize > 0 ? durationSeconds / (float) gridSize : 0.0f; }

    /** The step that the time lies in. */
    int stepAt (float seconds) const noexcept;

    /** The colour of a marker that has none of its own. */
    static juce::Colour getCategoryColor (DrumCategory category) noexcept;

    //==============================================================================
    // Rows

    /** One empty row for each category that users choose from. */
    void createStandardRows();

    /** Appends an empty row of the user's, in the usual colour of its category. */
    RowInfo& addCustomRow (DrumCategory category, const juce::String& name, const juce::String& subcategoryName, bool isSubcategory);

    /** One row a band, as long as its pattern; three empty rows when there is no band. */
    void takeBands (const std::vector<std::vector<bool>>& patterns, const std::vector<std::string>& names, const std::vector<CustomCategory>& userCategories);
    void takeClusters (const Classification& found);

    /** Fills the rows anew, each hit on the nearest step of the first row of its category. */
    void requantize (const timing::Hits& hits);
    void clearSteps();

    /** For all rows of the category. */
    void switchSaving (DrumCategory category, bool shouldSave);

    /** The rows that have a hit and weren't switched off. */
    std::vector<LearnedBeat::PatternEntry> getPatternsToSave() const;

    //==============================================================================
    // Cells

    /** Adds a marker in the middle of the step, or removes those of the row's instrument in it. */
    void toggleCell (int row, int step);

    /** Leaves the markers alone. True when the cell went on. */
    bool toggleLabel (int row, int step);

    //==============================================================================
    // Markers. The edits also move the hit's step in the rows.

    void takeMarkers (const timing::Hits& hits);
    void takeMarkers (const Classification& found);

    /** This and deleteHit() remove every row that is empty afterwards. */
    std::optional<Placement> changeHitSuggestedCategory (int hit, SuggestedCategory instrument);
    void deleteHit (int hit);

    /** Clears the step in all other rows. */
    std::optional<Placement> assignHitToCustomRow (int hit, int row);
    Placement addHitAtTimeWithCategory (float seconds, SuggestedCategory instrument);

private:
    RowInfo& addRow (DrumCategory category, const juce::String& name, juce::Colour colour);
    RowInfo& addRowFor (SuggestedCategory instrument);
    int findRowOf (SuggestedCategory instrument) const noexcept;
    void removeEmptyRows();

    HitMarker& addMarker (float seconds, DrumCategory category, SuggestedCategory instrument, juce::Colour colour);
    void addHitAtStep (const RowInfo& row, int step);
    void removeHitAtStep (const RowInfo& row, int step);
    void renumberMarkers();
    void clearStepOf (const HitMarker& marker);
    Placement place (SuggestedCategory instrument, int step, const juce::String& rowPrefixInLog);
};

} // namespace kv5
