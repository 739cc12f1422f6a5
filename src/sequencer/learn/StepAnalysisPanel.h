#pragma once

#include "classification/ml/LabeledHit.h"

namespace kv5
{

/** Shows what one step of a loop sounds like, and offers to label those that sound alike. */
class StepAnalysisPanel : public juce::Component
{
public:
    StepAnalysisPanel();

    std::function<void()> onApplyToSimilar;

    /** Without a fingerprint the step has no sound. */
    void showStep (int step, float seconds, const std::optional<ml::SpectralFingerprint>& fingerprint);
    void showNoStep();
    const ml::SpectralFingerprint& getFingerprint() const noexcept { return stepFingerprint_; }

    void paint (juce::Graphics&) override;
    void resized() override;

private:
    juce::Rectangle<int> getFrame() const noexcept { return getLocalBounds().reduced (1); } ///< With room for half its outline.
    void drawFingerprintBars (juce::Graphics&, juce::Rectangle<int> area) const;

    int step_ = -1;
    ml::SpectralFingerprint stepFingerprint_;
    juce::Label stepTitleLabel_, stepTimeLabel_, stepPredictionLabel_, stepFeaturesLabel_; // without bounds: the panel is painted
    juce::TextButton applyToSimilarButton_ { "Apply to Similar" };

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (StepAnalysisPanel)
};

} // namespace kv5
