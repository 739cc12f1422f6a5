#pragma once

#include "model/StepData.h"

namespace kv5
{

/** Edits the roll of one step: the number of hits, their timing, their velocity contour and its strength.

    It works on a copy, which it hands back; the other fields of the step pass through. Empty callbacks are skipped.
*/
class RatchetEditorPopup : public juce::Component,
                           public juce::Timer
{
public:
    using StepCallback = std::function<void (const StepData&)>;

    /** Opens a call-out box that points at the position. A click outside closes it without onApply or onCancel. */
    static void show (juce::Component* parent, const StepData& step, juce::Point<int> screenPosition, StepCallback onApply,
                      std::function<void()> onCancel, StepCallback onPreview);

    RatchetEditorPopup (const StepData& step, StepCallback onApply, std::function<void()> onCancel, StepCallback onPreview);
    ~RatchetEditorPopup() override;

    /** Count and style go together: one hit has no style, and a style has at least two hits. Each calls onPreview. */
    void setHitCount (int count);
    void setRollStyle (RollStyle style);
    void setVelocityShape (VelocityShape shape);

    void applyAndClose();
    void cancelAndClose();

    void paint (juce::Graphics&) override;
    void resized() override;
    bool keyPressed (const juce::KeyPress&) override;
    void timerCallback() override;

private:
    using Buttons = std::vector<std::unique_ptr<juce::TextButton>>;

    void addChoice (Buttons& group, const juce::String& text, std::function<void()> onClick);
    void createHitCountButtons();
    void createRollStyleButtons();
    void createVelocityShapeButtons();
    void createLabels();
    void createIntensitySlider();
    void createActionButtons();

    void stepChanged();
    void updateButtonStates();
    void dismiss();
    void drawTimingPreview (juce::Graphics&, juce::Rectangle<int> area) const;

    StepData step_;
    const StepCallback onApply_;
    const std::function<void()> onCancel_;
    const StepCallback onPreview_;

    Buttons hitCountButtons_, rollStyleButtons_, velocityShapeButtons_;
    juce::Slider intensitySlider_ { juce::Slider::LinearHorizontal, juce::Slider::TextBoxRight };
    juce::TextButton applyButton_ { "Apply" }, cancelButton_ { "Cancel" };
    juce::Label hitsLabel_ { {}, "HITS" }, styleLabel_ { {}, "STYLE" }, velocityLabel_ { {}, "VELOCITY" };
    juce::Label previewLabel_ { {}, "PREVIEW" }, intensityLabel_ { {}, "INTENSITY" };

    float playheadPhase_ = 0.0f;
    bool isAnimating_ = false;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (RatchetEditorPopup)
};

} // namespace kv5
