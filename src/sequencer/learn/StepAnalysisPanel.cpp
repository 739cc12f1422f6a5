#include "sequencer/learn/StepAnalysisPanel.h"

#include "classification/ClassificationService.h"
#include "sequencer/learn/LearnLook.h"

namespace kv5
{

namespace
{
using Fingerprint = ml::SpectralFingerprint;

constexpr auto noStepText = "Click a waveform column to analyze";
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
} // namespace

StepAnalysisPanel::StepAnalysisPanel()
{
    setInterceptsMouseClicks (false, true); // else a click beside the button would take the keyboard to it

    for (auto* label : { &stepTitleLabel_, &stepTimeLabel_, &stepPredictionLabel_, &stepFeaturesLabel_ })
        addAndMakeVisible (label);

    applyToSimilarButton_.setColour (juce::TextButton::buttonColourId, juce::Colour (0xff404858));
    applyToSimilarButton_.onClick = [this] { onApplyToSimilar(); };
    addAndMakeVisible (applyToSimilarButton_);
    showNoStep();
}

void StepAnalysisPanel::showNoStep()
{
    step_ = -1;
    stepFingerprint_ = {};
    stepTitleLabel_.setText (noStepText, juce::dontSendNotification);

    for (auto* label : { &stepTimeLabel_, &stepPredictionLabel_, &stepFeaturesLabel_ })
        label->setText ({}, juce::dontSendNotification);

    repaint();
}

void StepAnalysisPanel::showStep (int step, float seconds, const std::optional<Fingerprint>& fingerprint)
{
    step_ = step;
    stepFingerprint_ = fingerprint.value_or (Fingerprint());
    stepTitleLabel_.setText ("STEP " + juce::String (step + 1) + " ANALYSIS", juce::dontSendNotification);
    stepTimeLabel_.setText ("@ " + juce::String (seconds, 3) + "s", juce::dontSendNotification);
    stepPredictionLabel_.setText (describePrediction (fingerprint), juce::dontSendNotification);
    stepFeaturesLabel_.setText (describeFeatures (stepFingerprint_), juce::dontSendNotification);
    repaint();
}

void StepAnalysisPanel::resized()
{
    applyToSimilarButton_.setBounds (getFrame().reduced (10, 6).removeFromBottom (22).removeFromRight (120));
}

void StepAnalysisPanel::paint (juce::Graphics& g)
{
    const auto panel = getFrame();

    g.setColour (LearnLook::background.brighter (0.08f));
    g.fillRoundedRectangle (panel.toFloat(), 6.0f);
    g.setColour (LearnLook::accent.withAlpha (0.4f));
    g.drawRoundedRectangle (panel.toFloat(), 6.0f, 2.0f);

    const auto drawText = [&g] (const juce::String& text, juce::Rectangle<int> area, juce::Colour colour, float height, juce::Justification justification)
    {
        g.setColour (colour);
        g.setFont (height);
        g.drawText (text, area, justification);
    };

    if (step_ < 0)
        return drawText (noStepText, panel, LearnLook::text.withAlpha (0.4f), 12.0f, juce::Justification::centred);

    auto area = panel.reduced (10, 8);
    auto line = area.removeFromTop (18);
    drawText ("STEP " + juce::String (step_ + 1), line.removeFromLeft (60), LearnLook::accent, 11.0f, juce::Justification::centredLeft);
    drawText (stepTimeLabel_.getText(), line.removeFromLeft (80), LearnLook::text.withAlpha (0.6f), 10.0f, juce::Justification::centredLeft);
    drawText (stepPredictionLabel_.getText(), line, juce::Colour (0xff44ff88), 11.0f, juce::Justification::centredRight);

    drawFingerprintBars (g, area.withTrimmedTop (5));
}

void StepAnalysisPanel::drawFingerprintBars (juce::Graphics& g, juce::Rectangle<int> area) const
{
    auto spectral = area.removeFromLeft (area.getWidth() / 2 - 5);
    auto temporal = area.withTrimmedLeft (10);

    g.setFont (9.0f);
    g.setColour (LearnLook::text.withAlpha (0.5f));
    g.drawText ("SPECTRAL", spectral.removeFromTop (barRowHeight), juce::Justification::centredLeft);
    g.drawText ("TEMPORAL", temporal.removeFromTop (barRowHeight), juce::Justification::centredLeft);

    const auto drawBar = [&g] (juce::Rectangle<int>& column, const char* label, float value, juce::uint32 argb)
    {
        auto line = column.removeFromTop (barRowHeight);
        g.setColour (LearnLook::text.withAlpha (0.6f));
        g.drawText (label, line.removeFromLeft (35), juce::Justification::centredLeft);

        const auto track = line.withTrimmedLeft (3).withTrimmedRight (2).reduced (0, 1).toFloat();
        g.setColour (LearnLook::cellOff);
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
