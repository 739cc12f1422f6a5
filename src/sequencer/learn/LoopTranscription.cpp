#include "sequencer/learn/LoopTranscription.h"

#include "core/TaggedLog.h"
#include "patterns/LoopMeasures.h"

namespace kv5
{

namespace
{
using Row = LoopTranscription::RowInfo;

constexpr TaggedLog logLine { "[PatternPreviewDialog] " };

/** The category of the row that is made for an instrument. */
DrumCategory rowCategoryOf (SuggestedCategory instrument) noexcept
{
    using S = SuggestedCategory;
    const auto isAnyOf = [instrument] (auto... others) { return ((instrument == others) || ...); };

    return isAnyOf (S::Kick)                                   ? DrumCategory::Kick
         : isAnyOf (S::Snare, S::Clap, S::Rim)                 ? DrumCategory::Snare
         : isAnyOf (S::HiHat, S::OpenHat, S::Crash, S::Ride)   ? DrumCategory::HiHat
                                                               : DrumCategory::Perc;
}

/** The row of an instrument that is a category of its own is saved as that, and so comes back with its sound. */
DrumCategory savedCategoryOf (const Row& row) noexcept
{
    switch (row.suggestedCategory)
    {
        case SuggestedCategory::Clap:  return DrumCategory::Clap;
        case SuggestedCategory::Ride:  return DrumCategory::Ride;
        case SuggestedCategory::Crash: return DrumCategory::Cymbal;
        case SuggestedCategory::Tom:   return DrumCategory::Tom;
        default:                       return row.category;
    }
}

juce::Colour customRowColour (DrumCategory category) noexcept
{
    constexpr juce::uint32 kickToPerc[] = { 0xffff4444, 0xff00ffff, 0xff44ff44, 0xff88ff88, 0xffffcc44, 0xffaa88ff };
    return juce::Colour ((size_t) category < std::size (kickToPerc) ? kickToPerc[(size_t) category] : 0xffaaaaaa);
}

/** A built-in category by its name, else the base, the colour and the name of the user's category of that name. */
std::tuple<DrumCategory, juce::Colour, juce::String> lookUpBand (const juce::String& name, const std::vector<CustomCategory>& userCategories)
{
    const auto category = DrumMapping::getCategoryFromName (name);

    if (category == DrumCategory::Unknown || category == DrumCategory::Custom)
        for (const auto& candidate : userCategories)
            if (candidate.enabled && candidate.name.equalsIgnoreCase (name))
                return { candidate.baseCategory, candidate.color, candidate.name };

    return { category, DrumMapping::getCategoryColour (category), {} };
}

void setStep (Row& row, int step, const juce::String& prefixInLog = {})
{
    if (! row.hasStep (step))
        return;

    row.steps[(size_t) step] = defaultStepVelocity;
    logLine ("  Set step " + juce::String (step) + " in " + prefixInLog + row.name);
}

void clearStep (Row& row, int step)
{
    row.steps[(size_t) step] = 0;
    logLine ("  Cleared step " + juce::String (step) + " from " + row.name);
}

template <typename Item, typename Predicate>
void removeIf (std::vector<Item>& items, Predicate shouldGo)
{
    items.erase (std::remove_if (items.begin(), items.end(), shouldGo), items.end());
}
} // namespace

int LoopTranscription::stepAt (float seconds) const noexcept
{
    const auto position = durationSeconds > 0.0f ? (float) gridSize * seconds / durationSeconds : 0.0f;
    return position > 0.0f && gridSize > 0 ? (int) std::min (position, (float) (gridSize - 1)) : 0;
}

juce::Colour LoopTranscription::getCategoryColor (DrumCategory category) noexcept
{
    switch (category)
    {
        case DrumCategory::Kick:  return juce::Colour (0xffff4444);
        case DrumCategory::Snare: return juce::Colour (0xff00ffff);
        case DrumCategory::HiHat: return juce::Colour (0xff44ff44);
        case DrumCategory::Perc:  return juce::Colour (0xffffaa00);
        default:                  return juce::Colour (0xffe0e0e0);
    }
}

//==============================================================================
Row& LoopTranscription::addRow (DrumCategory category, const juce::String& name, juce::Colour colour)
{
    return rows.emplace_back (Row { category, SuggestedCategory::None, name, {}, colour, StepRow ((size_t) std::max (gridSize, 0)) });
}

Row& LoopTranscription::addRowFor (SuggestedCategory instrument)
{
    auto& row = addRow (rowCategoryOf (instrument), getSuggestedCategoryName (instrument), getSuggestedCategoryColour (instrument));
    row.suggestedCategory = instrument;
    row.saveEnabled = true;
    return row;
}

int LoopTranscription::findRowOf (SuggestedCategory instrument) const noexcept
{
    const auto found = std::find_if (rows.begin(), rows.end(), [instrument] (const Row& row) { return row.suggestedCategory == instrument; });
    return found != rows.end() ? (int) (found - rows.begin()) : -1;
}

void LoopTranscription::removeEmptyRows()
{
    removeIf (rows, [] (const Row& row) { return countHits (row.steps) == 0; });
}

void LoopTranscription::createStandardRows()
{
    rows.clear();

    for (const auto category : DrumMapping::userFacingCategories)
        addRow (category, DrumMapping::getCategoryLabel (category), DrumMapping::getCategoryColour (category)).isCustom = category > DrumCategory::Perc;
}

Row& LoopTranscription::addCustomRow (DrumCategory category, const juce::String& name, const juce::String& subcategoryName, bool isSubcategory)
{
    auto& row = addRow (category, name, customRowColour (category).brighter (isSubcategory ? 0.2f : 0.0f));
    row.subcategoryName = subcategoryName;
    row.saveEnabled = row.isCustom = true;
    row.isSubcategory = isSubcategory;
    row.customCategoryId = juce::Uuid().toString();
    return row;
}

void LoopTranscription::takeBands (const std::vector<std::vector<bool>>& patterns, const std::vector<std::string>& names,
                                   const std::vector<CustomCategory>& userCategories)
{
    rows.clear();

    for (size_t band = 0; band < std::min (patterns.size(), names.size()); ++band)
    {
        const juce::String name (names[band]);
        const auto [category, colour, subcategoryName] = lookUpBand (name, userCategories);

        auto& row = addRow (category, name.toUpperCase(), colour);
        row.steps.assign (patterns[band].begin(), patterns[band].end());
        row.saveEnabled = countHits (row.steps) > 0;
        row.isCustom = true;
        row.subcategoryName = subcategoryName;
        row.isSubcategory = subcategoryName.isNotEmpty();

        logLine ("  " + name + ": " + juce::String (countHits (row.steps)) + " hits (category: " + DrumMapping::getCategoryName (category)
                 + ", color: " + colour.toDisplayString (true) + ")");
    }

    logLine ("Created " + juce::String (rows.size()) + " spectral band rows");

    if (! rows.empty())
        return;

    logLine ("No spectral bands had activity, creating default empty rows");

    for (const auto& [category, name] : { std::pair { DrumCategory::Kick, "LOW" }, { DrumCategory::Snare, "MID" }, { DrumCategory::HiHat, "HIGH" } })
        addRow (category, name, getCategoryColor (category));
}

void LoopTranscription::takeClusters (const Classification& found)
{
    classification_ = found;
    rows.clear();

    for (const auto& cluster : found.clusters)
    {
        if (cluster.hitIndices.empty())
            continue;

        auto& row = addRowFor (cluster.suggestedCategory);

        for (const auto step : cluster.pattern.steps)
            if (row.hasStep (step))
                row.steps[(size_t) step] = defaultStepVelocity;

        logLine ("  Row: " + row.name + " (cluster " + juce::String (cluster.id) + ", " + juce::String (countHits (row.steps)) + " hits)");
    }
}

void LoopTranscription::requantize (const timing::Hits& hits)
{
    for (auto& row : rows)
        row.steps.assign ((size_t) std::max (gridSize, 0), 0);

    if (durationSeconds <= 0.0f || gridSize <= 0)
        return;

    for (const auto& hit : hits)
    {
        const auto row = std::find_if (rows.begin(), rows.end(), [&hit] (const Row& candidate) { return candidate.category == hit.category; });

        // The nearest step, not the one that the time lies in: a hit may come a little early.
        if (row != rows.end())
            row->steps[(size_t) loops::nearestStep ((float) gridSize * hit.time / durationSeconds, gridSize)]
                = (std::uint8_t) juce::jlimit (1, 127, (int) (127.0f * hit.strength));
    }
}

void LoopTranscription::clearSteps()
{
    for (auto& row : rows)
        row.steps.assign (row.steps.size(), 0);
}

void LoopTranscription::switchSaving (DrumCategory category, bool shouldSave)
{
    for (auto& row : rows)
    {
        if (row.category == category)
        {
            row.saveEnabled = shouldSave;
            row.isSwitchedOff = ! shouldSave;
        }
    }
}

std::vector<LearnedBeat::PatternEntry> LoopTranscription::getPatternsToSave() const
{
    std::vector<LearnedBeat::PatternEntry> entries;

    for (const auto& row : rows)
        if (! row.isSwitchedOff && countHits (row.steps) > 0)
            entries.push_back ({ savedCategoryOf (row), row.name, row.subcategoryName, row.steps, row.isSubcategory });

    return entries;
}

//==============================================================================
void LoopTranscription::toggleCell (int rowIndex, int step)
{
    if (! hasCell (rowIndex, step))
        return;

    auto& row = rows[(size_t) rowIndex];
    const auto goesOn = ! row.isOn (step);
    row.steps[(size_t) step] = goesOn ? defaultStepVelocity : 0;
    logLine ("Toggle " + row.name + " step " + juce::String (step + 1) + " -> " + (goesOn ? "ON" : "OFF"));

    if (goesOn)
        addHitAtStep (row, step);
    else
        removeHitAtStep (row, step);
}

bool LoopTranscription::toggleLabel (int rowIndex, int step)
{
    if (! hasStep (step) || ! hasCell (rowIndex, step))
        return false;

    auto& row = rows[(size_t) rowIndex];
    const auto goesOn = ! row.isOn (step);
    row.steps[(size_t) step] = goesOn ? labelledVelocity : 0;
    row.saveEnabled = countHits (row.steps) > 0;
    logLine ("Toggled " + row.name + " step " + juce::String (step + 1) + " to " + (goesOn ? "ON" : "OFF"));
    return goesOn;
}

void LoopTranscription::addHitAtStep (const Row& row, int step)
{
    const auto seconds = ((float) step + 0.5f) * getStepSeconds();
    logLine ("Adding hit marker at step " + juce::String (step) + " (" + juce::String (seconds, 3) + "s) for " + row.name);
    addMarker (seconds, row.category, row.suggestedCategory, row.colour);
}

void LoopTranscription::removeHitAtStep (const Row& row, int step)
{
    logLine ("Removing hit marker at step " + juce::String (step) + " for " + row.name);
    const juce::Range<float> window ((float) step * getStepSeconds(), (float) (step + 1) * getStepSeconds());
    removeIf (hitMarkers, [&] (const HitMarker& marker) { return marker.suggestedCategory == row.suggestedCategory && window.contains (marker.timeSeconds); });
    renumberMarkers();
}

//==============================================================================
LoopTranscription::HitMarker& LoopTranscription::addMarker (float seconds, DrumCategory category, SuggestedCategory instrument, juce::Colour colour)
{
    return hitMarkers.emplace_back (HitMarker { seconds, category, instrument, 1.0f, (int) hitMarkers.size(), -1, colour });
}

void LoopTranscription::renumberMarkers()
{
    for (size_t i = 0; i < hitMarkers.size(); ++i)
        hitMarkers[i].index = (int) i;
}

void LoopTranscription::takeMarkers (const timing::Hits& hits)
{
    hitMarkers.clear();

    for (const auto& hit : hits)
    {
        auto& marker = addMarker (hit.time, hit.category, SuggestedCategory::None, {});
        marker.strength = hit.strength;
        marker.fingerprint = { hit.bandEnergies, hit.strength };
        marker.extractedHit = marker.index;
    }

    logLine ("Rebuilt hit markers: " + juce::String (hitMarkers.size()) + " markers with fingerprints");
}

void LoopTranscription::takeMarkers (const Classification& found)
{
    const auto& clusters = found.clusters;
    hitMarkers.clear();

    for (const auto& hit : found.hits)
    {
        auto& marker = addMarker (hit.timeSeconds, DrumCategory::Perc, SuggestedCategory::None, {});
        marker.strength = hit.strength;
        marker.clusterId = hit.clusterId;

        const auto cluster = std::find_if (clusters.begin(), clusters.end(), [&hit] (const auto& candidate) { return candidate.id == hit.clusterId; });

        if (cluster == clusters.end())
            continue;

        marker.suggestedCategory = cluster->suggestedCategory;
        marker.colour = cluster->colour;

        // A crash shares the row of the hi-hats, but isn't marked as one.
        if (cluster->suggestedCategory != SuggestedCategory::Crash)
            marker.category = rowCategoryOf (cluster->suggestedCategory);
    }

    logLine ("Rebuilt hit markers from classification: " + juce::String (hitMarkers.size()) + " markers");
}

void LoopTranscription::clearStepOf (const HitMarker& marker)
{
    const auto step = stepAt (marker.timeSeconds);

    for (auto& row : rows)
    {
        // Most rows have no instrument, so there the category has to tell them apart.
        const auto isItsRow = row.suggestedCategory == marker.suggestedCategory
                           && (marker.suggestedCategory != SuggestedCategory::None || row.category == marker.category);

        if (isItsRow && row.hasStep (step))
            return clearStep (row, step);
    }
}

LoopTranscription::Placement LoopTranscription::place (SuggestedCategory instrument, int step, const juce::String& rowPrefixInLog)
{
    const auto isNewRow = findRowOf (instrument) < 0;

    if (isNewRow)
    {
        logLine ("  Creating new row for " + juce::String (getSuggestedCategoryName (instrument)));
        addRowFor (instrument);
    }

    const auto row = findRowOf (instrument);
    setStep (rows[(size_t) row], step, isNewRow ? juce::String() : rowPrefixInLog);
    return { step, row, isNewRow };
}

std::optional<LoopTranscription::Placement> LoopTranscription::changeHitSuggestedCategory (int hit, SuggestedCategory instrument)
{
    if (! hasHit (hit) || hitMarkers[(size_t) hit].suggestedCategory == instrument)
        return std::nullopt;

    auto& marker = hitMarkers[(size_t) hit];
    logLine ("=== CHANGING HIT CATEGORY ===");
    logLine ("  Hit " + juce::String (hit) + ": " + getSuggestedCategoryName (marker.suggestedCategory) + " -> " + getSuggestedCategoryName (instrument));

    clearStepOf (marker);
    marker.suggestedCategory = instrument;
    marker.category = rowCategoryOf (instrument);
    marker.colour = getSuggestedCategoryColour (instrument);

    auto placement = place (instrument, stepAt (marker.timeSeconds), {});
    removeEmptyRows();
    placement.row = findRowOf (instrument);

    logLine ("=== CATEGORY CHANGE COMPLETE ===");
    return placement;
}

void LoopTranscription::deleteHit (int hit)
{
    if (! hasHit (hit))
        return;

    const auto& marker = hitMarkers[(size_t) hit];
    logLine ("=== DELETING HIT ===");
    logLine ("  Hit " + juce::String (hit) + " at " + juce::String (marker.timeSeconds, 3) + "s (" + getSuggestedCategoryName (marker.suggestedCategory) + ")");

    clearStepOf (marker);
    hitMarkers.erase (hitMarkers.begin() + hit);
    renumberMarkers();
    removeEmptyRows();
    logLine ("=== DELETE COMPLETE ===");
}

std::optional<LoopTranscription::Placement> LoopTranscription::assignHitToCustomRow (int hit, int rowIndex)
{
    if (! hasHit (hit) || ! hasRow (rowIndex))
        return std::nullopt;

    auto& marker = hitMarkers[(size_t) hit];
    auto& target = rows[(size_t) rowIndex];
    const auto step = stepAt (marker.timeSeconds);
    logLine ("=== ASSIGNING HIT TO CUSTOM ROW ===");
    logLine ("  Hit " + juce::String (hit) + " -> Row " + target.name);

    for (auto& row : rows)
        if (row.isOn (step))
            clearStep (row, step);

    setStep (target, step);
    target.saveEnabled = target.saveEnabled || target.hasStep (step);
    marker.category = target.category;
    marker.colour = target.colour;

    logLine ("=== CUSTOM ROW ASSIGNMENT COMPLETE ===");
    return Placement { step, rowIndex };
}

LoopTranscription::Placement LoopTranscription::addHitAtTimeWithCategory (float seconds, SuggestedCategory instrument)
{
    logLine ("=== ADDING HIT ===");
    logLine ("  Time: " + juce::String (seconds, 3) + "s, Category: " + getSuggestedCategoryName (instrument));

    addMarker (seconds, rowCategoryOf (instrument), instrument, getSuggestedCategoryColour (instrument));
    const auto placement = place (instrument, stepAt (seconds), "existing row ");

    logLine ("=== ADD HIT COMPLETE ===");
    return placement;
}

} // namespace kv5
