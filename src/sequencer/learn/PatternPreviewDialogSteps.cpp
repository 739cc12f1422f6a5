#include "sequencer/learn/PatternPreviewDialog.h"

#include "classification/ClassificationService.h"

namespace kv5
{

namespace
{
using Fingerprint = ml::SpectralFingerprint;

constexpr TaggedLog logSimilar { "[ApplyToSimilar] " };
constexpr float leastShownConfidence = 0.3f;

/** Low enough for all six bands to fit the panel, and for the five other bars to end above the button. */
constexpr int barRowHeight = 10;

constexpr juce::uint32 bandColours[] = { 0xffff4444, 0xffff8844, 0xffffcc44, 0xff44ff44, 0xff44ffff, 0xffaa88ff };

struct TemporalBar
{
    const char* label;
    float Fingerprint::*value;
    juce::uint32 argb;
};

constexpr TemporalBar temporalBars[] = {
    { "ATK", &Fingerprint::attackTimeMs, 0xffff77ff },
    { "CRST", &Fingerprint::crestFactor, 0xff77ffff },
    { "ZCR", &Fingerprint::zeroCrossingRate, 0xffffff77 },
    { "DEC", &Fingerprint::decayFactor, 0xff77ff77 },
    { "TCTR", &Fingerprint::temporalCentroid, 0xffff7777 },
};

juce::String describePrediction (const std::optional<Fingerprint>& fingerprint)
{
    using Method = ClassificationService::Method;
    const auto prediction = fingerprint ? ClassificationService::getInstance().classify (*fingerprint) : ClassificationService::Result();

    if (prediction.confidence <= leastShownConfidence)
        return "Prediction: uncertain (train more samples)";

    return "Prediction: " + ml::getCompoundTagString (prediction.tags) + " (" + juce::String ((int) (prediction.confidence * 100.0f)) + "% conf)"
         + (prediction.method == Method::KNN ? " (KNN)" : prediction.method == Method::Hybrid ? " (Hybrid)" : " (Heuristic)");
}

juce::String describeFeatures (const Fingerprint& step)
{
    const auto grade = [] (float value, float high, float medium, const char* highWord, const char* lowWord)
    {
        return juce::String (value > high ? highWord : value > medium ? "Med" : lowWord);
    };

    return "Atk:" + juce::String (step.attackTimeMs < 0.2f ? "Fast" : step.attackTimeMs < 0.5f ? "Med" : "Slow")
         + " Crest:" + grade (step.crestFactor, 0.6f, 0.3f, "Punchy", "Soft")
         + " ZCR:" + grade (step.zeroCrossingRate, 0.5f, 0.2f, "Bright", "Dark")
         + " Decay:" + grade (step.decayFactor, 0.6f, 0.3f, "Tight", "Long");
}

juce::String listBands (const Fingerprint& fingerprint)
{
    juce::StringArray values;

    for (const auto energy : fingerprint.bandEnergies)
        values.add (juce::String (energy, 3));

    return values.joinIntoString (", ");
}
} // namespace

/** Also due whenever the grid changes, since the selected step is then another stretch of the loop, or gone. */
void PatternPreviewDialog::updateStepAnalysisPanel()
{
    if (! grid_.hasStep (selectedStep_))
        selectedStep_ = -1;

    const auto isSelected = selectedStep_ >= 0;
    const auto fingerprint = sound_.computeFingerprintForStep (selectedStep_, grid_.gridSize, true);
    stepFingerprint_ = fingerprint.value_or (Fingerprint());

    const auto show = [isSelected] (juce::Label& label, const juce::String& text, const juce::String& otherwise = {})
    {
        label.setText (isSelected ? text : otherwise, juce::dontSendNotification);
    };

    show (stepTitleLabel_, "STEP " + juce::String (selectedStep_ + 1) + " ANALYSIS", noStepText);
    show (stepTimeLabel_, "@ " + juce::String ((float) selectedStep_ * grid_.getStepSeconds(), 3) + "s");
    show (stepPredictionLabel_, describePrediction (fingerprint));
    show (stepFeaturesLabel_, describeFeatures (stepFingerprint_));
    repaint();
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
    logSimilar ("selectedStep_: " + juce::String (selectedStep_) + ", gridSize_: " + juce::String (grid_.gridSize));

    if (! grid_.hasStep (selectedStep_))
        return logSimilar ("ERROR: No step selected");

    juce::String activeRows;

    for (const auto& row : grid_.rows)
        if (row.isOn (selectedStep_))
            activeRows << row.name << " ";

    logSimilar ("Active rows at step " + juce::String (selectedStep_ + 1) + ": " + (activeRows.isEmpty() ? "NONE" : activeRows));

    if (activeRows.isEmpty())
        return logSimilar ("ERROR: No hits at selected step - nothing to apply");

    if (sound_.isEmpty())
        return logSimilar ("ERROR: No source audio loaded");

    logSimilar ("Reference fingerprint bands: [" + listBands (stepFingerprint_) + "]");

    worker_.add ([this, step = selectedStep_, numSteps = grid_.gridSize] (const Worker::Job& job)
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

//==============================================================================
void PatternPreviewDialog::drawStepAnalysisPanel (juce::Graphics& g) const
{
    const auto panel = getStepPanelArea();

    g.setColour (Palette::background.brighter (0.08f));
    g.fillRoundedRectangle (panel.toFloat(), 6.0f);
    g.setColour (Palette::accent.withAlpha (0.4f));
    g.drawRoundedRectangle (panel.toFloat(), 6.0f, 2.0f);

    const auto drawText = [&g] (const juce::String& text, juce::Rectangle<int> area, juce::Colour colour, float height, juce::Justification justification)
    {
        g.setColour (colour);
        g.setFont (height);
        g.drawText (text, area, justification);
    };

    if (selectedStep_ < 0)
        return drawText (noStepText, panel, Palette::text.withAlpha (0.4f), 12.0f, juce::Justification::centred);

    auto area = panel.reduced (10, 8);
    auto line = area.removeFromTop (18);
    drawText ("STEP " + juce::String (selectedStep_ + 1), line.removeFromLeft (60), Palette::accent, 11.0f, juce::Justification::centredLeft);
    drawText (stepTimeLabel_.getText(), line.removeFromLeft (80), Palette::text.withAlpha (0.6f), 10.0f, juce::Justification::centredLeft);
    drawText (stepPredictionLabel_.getText(), line, juce::Colour (0xff44ff88), 11.0f, juce::Justification::centredRight);

    drawFingerprintBars (g, area.withTrimmedTop (5));
}

void PatternPreviewDialog::drawFingerprintBars (juce::Graphics& g, juce::Rectangle<int> area) const
{
    auto spectral = area.removeFromLeft (area.getWidth() / 2 - 5);
    auto temporal = area.withTrimmedLeft (10);

    g.setFont (9.0f);
    g.setColour (Palette::text.withAlpha (0.5f));
    g.drawText ("SPECTRAL", spectral.removeFromTop (barRowHeight), juce::Justification::centredLeft);
    g.drawText ("TEMPORAL", temporal.removeFromTop (barRowHeight), juce::Justification::centredLeft);

    const auto drawBar = [&g] (juce::Rectangle<int>& column, const char* label, float value, juce::uint32 argb)
    {
        auto line = column.removeFromTop (barRowHeight);
        g.setColour (Palette::text.withAlpha (0.6f));
        g.drawText (label, line.removeFromLeft (35), juce::Justification::centredLeft);

        const auto track = line.withTrimmedLeft (3).withTrimmedRight (2).reduced (0, 1).toFloat();
        g.setColour (Palette::cellOff);
        g.fillRoundedRectangle (track, 2.0f);
        g.setColour (juce::Colour (argb));
        g.fillRoundedRectangle (track.withWidth (std::floor (track.getWidth() * value)), 2.0f);
    };

    g.setFont (8.0f);

    for (size_t band = 0; band < std::size (bandColours); ++band)
        drawBar (spectral, Fingerprint::BAND_NAMES[band], stepFingerprint_.bandEnergies[band], bandColours[band]);

    for (const auto& bar : temporalBars)
        drawBar (temporal, bar.label, stepFingerprint_.*bar.value, bar.argb);
}

} // namespace kv5
