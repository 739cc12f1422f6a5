#pragma once

#include "pages/wavepreview/WavePreviewLook.h"

namespace kv5
{

/** What the panels of the four steps share: controls under small captions. */
class StepPanel : public juce::Component
{
public:
    void paint (juce::Graphics&) override;
    void resized() final;

protected:
    static constexpr int captionHeight = 15, controlHeight = 28, rowHeight = captionHeight + controlHeight;
    static constexpr int gap = 6, groupGap = 22;

    virtual void layOut (juce::Rectangle<int> area) = 0;

    /** For layOut(): writes the caption at the top of the area and returns the rest. */
    juce::Rectangle<int> underCaption (const juce::String& text, juce::Rectangle<int> area,
                                       juce::Justification justification = juce::Justification::topLeft);

    void addButton (juce::TextButton& button, std::function<void()> onClick);
    void addHint (juce::Label& label);

private:
    struct Caption
    {
        juce::String text;
        juce::Rectangle<int> area;
        juce::Justification justification;
    };

    std::vector<Caption> captions;
};

} // namespace kv5
