#include "sequencer/learn/PatternPreviewDialog.h"

#include "classification/ClassificationService.h"

namespace kv5
{

namespace
{
constexpr int fewestLabelsToPredict = 5;

// The items before these are the values of SuggestedCategory.
constexpr int discardItem = 13, deleteItem = 100, firstRowItem = 200;

SuggestedCategory instrumentOf (DrumCategory category)
{
    switch (category)
    {
        case DrumCategory::Kick:  return SuggestedCategory::Kick;
        case DrumCategory::Snare: return SuggestedCategory::Snare;
        case DrumCategory::HiHat: return SuggestedCategory::HiHat;
        default:                  return SuggestedCategory::Perc;
    }
}

/** One for each marker, or none while too few hits are labelled. */
std::vector<ClassificationService::Result> predict (const std::vector<LoopTranscription::HitMarker>& markers, const Worker::Job& job)
{
    const auto& service = ClassificationService::getInstance();
    std::vector<ClassificationService::Result> predictions;

    if (service.hasEnoughData (fewestLabelsToPredict))
        for (size_t i = 0; i < markers.size() && ! job.shouldStop(); ++i)
            predictions.push_back (service.classify (markers[i].fingerprint));

    return predictions;
}

void takePredictions (std::vector<LoopTranscription::HitMarker>& markers, const std::vector<ClassificationService::Result>& predictions)
{
    for (auto& marker : markers)
    {
        if (juce::isPositiveAndBelow (marker.extractedHit, predictions.size()))
        {
            marker.predictedTags = predictions[(size_t) marker.extractedHit].tags;
            marker.predictedConfidence = predictions[(size_t) marker.extractedHit].confidence;
        }
    }
}
} // namespace

void PatternPreviewDialog::rebuildHitMarkers()
{
    grid_.takeMarkers (extractedHits_);

    worker_.add ([this, markers = grid_.hitMarkers] (const Worker::Job& job)
                 {
                     job.post ([this, predictions = predict (markers, job)] { takePredictions (grid_.hitMarkers, predictions); });
                 });
}

void PatternPreviewDialog::runIntelligentClassification()
{
    logLine ("=== RUNNING INTELLIGENT CLASSIFICATION ===");

    if (sound_.isEmpty())
        return logLine ("No audio data for classification");

    worker_.add ([this, numSteps = grid_.gridSize, bpm = bpm_] (const Worker::Job& job)
                 {
                     job.post ([this, found = IntelligentPatternClassifier().classify (sound_.audio, sound_.sampleRate, numSteps, bpm)]
                               {
                                   logLine ("Classification complete: " + juce::String (found.clusters.size()) + " clusters found");
                                   grid_.takeMarkers (found);
                                   applyClassificationToPatterns (found);
                               });
                 });
}

void PatternPreviewDialog::applyClassificationToPatterns (const LoopTranscription::Classification& found)
{
    logLine ("=== APPLYING CLASSIFICATION TO PATTERNS ===");
    logLine ("  Clusters found: " + juce::String (found.clusters.size()));

    grid_.takeClusters (found);
    rebuildSaveToggles (true);
    logLine ("  Total rows created: " + juce::String (grid_.getNumRows()));

    if (const auto needed = getGeometry().getStride() * grid_.getNumRows() + 575; grid_.getNumRows() > 4 && getHeight() < needed)
    {
        logLine ("  Resized dialog height: " + juce::String (getHeight()) + " -> " + juce::String (needed));
        setSize (getWidth(), needed);
    }

    rowsChanged();
    logLine ("=== CLASSIFICATION APPLICATION COMPLETE ===");
}

//==============================================================================
juce::PopupMenu PatternPreviewDialog::createHitMenu (int hit) const
{
    juce::PopupMenu menu;

    if (! grid_.hasHit (hit))
        return menu;

    const auto& marker = grid_.hitMarkers[(size_t) hit];
    menu.addSectionHeader ("Current: " + juce::String (getSuggestedCategoryName (marker.suggestedCategory)));
    menu.addSectionHeader ("Standard Categories");

    for (auto id = (int) SuggestedCategory::Kick; id < discardItem; ++id)
        menu.addItem (id, getSuggestedCategoryName ((SuggestedCategory) id), true, id == (int) marker.suggestedCategory);

    menu.addSeparator();
    menu.addItem (discardItem, "DISCARD (X)", true, (marker.userTags & ml::HitTag::DISCARD) != 0);

    auto hasHeader = false;

    for (int rowIndex = 0; rowIndex < grid_.getNumRows(); ++rowIndex)
    {
        const auto& row = grid_.rows[(size_t) rowIndex];

        if (! row.isCustom && ! row.isSubcategory)
            continue;

        if (! std::exchange (hasHeader, true))
        {
            menu.addSeparator();
            menu.addSectionHeader ("Custom Categories");
        }

        menu.addItem (firstRowItem + rowIndex, row.name);
    }

    menu.addSeparator();
    menu.addItem (deleteItem, "Delete Hit");
    return menu;
}

void PatternPreviewDialog::showHitContextMenu (int hit, juce::Point<int> screenPosition)
{
    if (! grid_.hasHit (hit))
        return;

    createHitMenu (hit).showMenuAsync (juce::PopupMenu::Options().withTargetScreenArea ({ screenPosition.x, screenPosition.y, 1, 1 }),
                                       [self = SafePointer<PatternPreviewDialog> (this), hit] (int itemId)
                                       {
                                           if (self != nullptr)
                                               self->handleHitMenuResult (hit, itemId);
                                       });
}

void PatternPreviewDialog::handleHitMenuResult (int hit, int itemId)
{
    if (itemId >= firstRowItem)
        assignHitToCustomRow (hit, itemId - firstRowItem);
    else if (itemId == deleteItem)
        deleteHit (hit);
    else if (itemId == discardItem)
        toggleDiscard (hit);
    else if (itemId > 0 && itemId < discardItem)
        changeHitSuggestedCategory (hit, (SuggestedCategory) itemId);
}

//==============================================================================
void PatternPreviewDialog::toggleDiscard (int hit)
{
    if (! grid_.hasHit (hit))
        return;

    auto& marker = grid_.hitMarkers[(size_t) hit];
    marker.userTags ^= ml::HitTag::DISCARD;
    marker.isUserLabelled = true;

    trainer_.teach ({ { marker.userTags, marker.fingerprint, marker.timeSeconds, sound_.cutAround (marker.timeSeconds, longestLessonSeconds),
                        "_hit" + juce::String (hit) } });

    juce::Logger::writeToLog ("[PatternPreview] Hit " + juce::String (hit) + ((marker.userTags & ml::HitTag::DISCARD) != 0 ? " marked DISCARD" : " unmarked DISCARD"));
    content_.repaint();
}

void PatternPreviewDialog::changeHitCategory (int hit, DrumCategory category)
{
    changeHitSuggestedCategory (hit, instrumentOf (category));
}

void PatternPreviewDialog::changeHitSuggestedCategory (int hit, SuggestedCategory instrument)
{
    if (const auto placement = grid_.changeHitSuggestedCategory (hit, instrument))
    {
        saveClassificationForStep (placement->step, placement->row);
        showPlacement (*placement);
    }
}

void PatternPreviewDialog::assignHitToCustomRow (int hit, int row)
{
    if (const auto placement = grid_.assignHitToCustomRow (hit, row))
    {
        saveClassificationForStep (placement->step, placement->row);
        showPlacement (*placement);
    }
}

void PatternPreviewDialog::deleteHit (int hit)
{
    grid_.deleteHit (hit);
    rowsChanged();
}

void PatternPreviewDialog::addHitAtTime (float seconds, DrumCategory category)
{
    addHitAtTimeWithCategory (seconds, instrumentOf (category));
}

void PatternPreviewDialog::addHitAtTimeWithCategory (float seconds, SuggestedCategory instrument)
{
    showPlacement (grid_.addHitAtTimeWithCategory (seconds, instrument));
}

void PatternPreviewDialog::showPlacement (const LoopTranscription::Placement& placement)
{
    if (placement.isNewRow && grid_.hasRow (placement.row))
    {
        // Its toggle, which is on, takes the place of the one that the category had.
        const auto& row = grid_.rows[(size_t) placement.row];
        saveControls_.addSaveToggle (row, true);
        grid_.switchSaving (row.category, true);
    }

    rowsChanged();
}

} // namespace kv5
