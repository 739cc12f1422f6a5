#pragma once

#include "core/Juce.h"

namespace kv5
{

/** The look of the wave preview page: dark cards, cyan for what is chosen, gold for the bars. */
class WavePreviewLook : public juce::LookAndFeel_V4
{
public:
    inline static const juce::Colour night { 0xff0b0f14 }, card { 0xff141b23 }, control { 0xff222c38 }, edge { 0xff303d4c };
    inline static const juce::Colour text { 0xffe8eef4 }, dimText { 0xff8fa0b2 };
    inline static const juce::Colour accent { 0xff2fdde6 }, gold { 0xffffcf4a }, violet { 0xffa48bff }, red { 0xffff5d6c };

    static constexpr float cardCorner = 8.0f;

    WavePreviewLook();

    static void drawCard (juce::Graphics&, juce::Rectangle<int> bounds, juce::Colour fill = card);

    /** Fills the button with the accent: the way on. */
    static void makePrimary (juce::TextButton&);

    /** Joins the buttons into one bar that fills the area. */
    static void layOutSegments (const juce::OwnedArray<juce::TextButton>& buttons, juce::Rectangle<int> area);

    juce::Font getTextButtonFont (juce::TextButton&, int buttonHeight) override;
    juce::Font getComboBoxFont (juce::ComboBox&) override;
    juce::Label* createSliderTextBox (juce::Slider&) override;
    void drawButtonBackground (juce::Graphics&, juce::Button&, const juce::Colour&, bool highlighted, bool down) override;
    void drawButtonText (juce::Graphics&, juce::TextButton&, bool highlighted, bool down) override;
    void drawLinearSlider (juce::Graphics&, int x, int y, int width, int height, float position, float minPosition, float maxPosition,
                           juce::Slider::SliderStyle, juce::Slider&) override;
    void drawRotarySlider (juce::Graphics&, int x, int y, int width, int height, float proportion, float startAngle, float endAngle,
                           juce::Slider&) override;
};

/** "1 loop", "2 loops". */
inline juce::String countOf (size_t number, const juce::String& noun)
{
    return juce::String (number) + " " + noun + (number == 1 ? "" : "s");
}

/** "1:07.25" with two decimals, "1:07" with none. */
juce::String formatClock (double seconds, int numDecimals);

} // namespace kv5
