#pragma once

#include "classification/DrumCategory.h"

namespace kv5
{

/** The "G" beside a sequencer row, which asks for a new pattern in that row. */
class ChannelGenerateButton : public juce::Component
{
public:
    ChannelGenerateButton (int row, DrumCategory category, std::function<void (int row)> onGenerate);

    void paint (juce::Graphics&) override;
    void mouseEnter (const juce::MouseEvent&) override { hovered_ = true; }
    void mouseExit (const juce::MouseEvent&) override { hovered_ = false; }
    void mouseDown (const juce::MouseEvent&) override;

private:
    const int row_;
    const DrumCategory category_;
    const std::function<void (int)> onGenerate_;
    bool hovered_ = false;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (ChannelGenerateButton)
};

} // namespace kv5
