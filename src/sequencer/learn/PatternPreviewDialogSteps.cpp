#include "sequencer/learn/PatternPreviewDialog.h"

namespace kv5
{

static constexpr TaggedLog logSimilar { "[ApplyToSimilar] " };

static juce::String listBands (const ml::SpectralFingerprint& fingerprint)
{
    juce::StringArray values;

    for (const auto energy : fingerprint.bandEnergies)
        values.add (juce::String (energy, 3));

    return values.joinIntoString (", ");
}

/** Also due whenever the grid changes, since the selected step is then another stretch of the loop, or gone. */
void PatternPreviewDialog::updateStepAnalysisPanel()
{
    auto& step = content_.selectedStep_;

    if (! grid_.hasStep (step))
        step = -1;

    if (step < 0)
        stepPanel_.showNoStep();
    else
        stepPanel_.showStep (step, (float) step * grid_.getStepSeconds(), sound_.computeFingerprintForStep (step, grid_.gridSize, true));

    content_.repaint();
}

//==============================================================================
void PatternPreviewDialog::saveClassificationForStep (int step, int row)
{
    if (! grid_.hasRow (row))
        return;

    std::vector<HitTrainer::Lesson> lessons;
    addLesson (lessons, step, grid_.rows[(size_t) row]);
    trainer_.teach (std::move (lessons));
}

void PatternPreviewDialog::addLesson (std::vector<HitTrainer::Lesson>& lessons, int step, const RowInfo& row) const
{
    const auto fingerprint = sound_.computeFingerprintForStep (step, grid_.gridSize);

    if (! fingerprint)
        return logLine ("WARNING: Could not extract audio slice for step " + juce::String (step + 1));

    const auto tags = HitTrainer::tagOf (row.category);
    const auto seconds = (float) step * grid_.getStepSeconds();
    const auto length = std::min ((double) grid_.getStepSeconds(), longestLessonSeconds);

    lessons.push_back ({ tags, *fingerprint, seconds, sound_.cutAround (seconds, length), "_step" + juce::String (step) });
    logLine ("Saved to DrumMLClassifier: " + row.name + " at step " + juce::String (step + 1) + " (tag=" + ml::getTagString (tags) + ")");
}

void PatternPreviewDialog::applyClassificationToSimilarSteps()
{
    logSimilar ("=== STARTING Apply to Similar ===");
    logSimilar ("selectedStep_: " + juce::String (content_.selectedStep_) + ", gridSize_: " + juce::String (grid_.gridSize));

    if (! grid_.hasStep (content_.selectedStep_))
        return logSimilar ("ERROR: No step selected");

    juce::String activeRows;

    for (const auto& row : grid_.rows)
        if (row.isOn (content_.selectedStep_))
            activeRows << row.name << " ";

    logSimilar ("Active rows at step " + juce::String (content_.selectedStep_ + 1) + ": " + (activeRows.isEmpty() ? "NONE" : activeRows));

    if (activeRows.isEmpty())
        return logSimilar ("ERROR: No hits at selected step - nothing to apply");

    if (sound_.isEmpty())
        return logSimilar ("ERROR: No source audio loaded");

    logSimilar ("Reference fingerprint bands: [" + listBands (stepPanel_.getFingerprint()) + "]");

    worker_.add ([this, step = content_.selectedStep_, numSteps = grid_.gridSize] (const Worker::Job& job)
                 {
                     job.post ([this, step, numSteps, found = sound_.findStepsLike (step, numSteps, job.stopCheck())]
                               {
                                   if (numSteps == grid_.gridSize)
                                       applyToSteps (step, found);
                               });
                 });
}

void PatternPreviewDialog::applyToSteps (int sourceStep, const LoopSound::SimilarSteps& found)
{
    std::vector<HitTrainer::Lesson> lessons;
    int numApplied = 0, numSkipped = 0;

    for (const auto& [step, distance] : found.similar)
    {
        logSimilar ("Step " + juce::String (step + 1) + " is SIMILAR (distance=" + juce::String (distance, 3) + ")");

        for (auto& row : grid_.rows)
        {
            if (! row.isOn (sourceStep) || ! row.hasStep (step))
                continue;

            if (row.isOn (step))
            {
                ++numSkipped;
                continue;
            }

            row.steps[(size_t) step] = LoopTranscription::labelledVelocity;
            addLesson (lessons, step, row);
            logSimilar ("  -> Applied " + row.name + " to step " + juce::String (step + 1));
            ++numApplied;
        }
    }

    trainer_.teach (std::move (lessons));
    content_.repaint();

    logSimilar ("=== RESULTS ===");
    logSimilar ("Applied to " + juce::String (numApplied) + " cells");
    logSimilar ("Skipped (already has hit): " + juce::String (numSkipped));
    logSimilar ("Closest non-matching step: " + juce::String (found.closestOther.step + 1) + " (distance=" + juce::String (found.closestOther.distance, 3)
                + ", threshold=" + juce::String (found.threshold, 3) + ")");

    if (numApplied == 0)
        logSimilar ("WARNING: No similar steps found! Threshold may be too strict or audio too varied.");
}

} // namespace kv5
