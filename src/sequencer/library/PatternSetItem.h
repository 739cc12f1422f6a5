#pragma once

#include "sequencer/PatternSet.h"

namespace kv5
{

/** One set in the pattern library's list: its label and a line of cells for each drum. The set must outlive it. */
class PatternSetItem : public juce::Component
{
public:
    PatternSetItem (const PatternSet& set, int index);

    std::function<void (const juce::MouseEvent&)> onPress;
    std::function<void()> onDoubleClick;

    /** Shipped sets go by their place in the list: their stored names mean nothing to a user. */
    juce::String getLabel() const;
    bool matches (const juce::String& searchText) const;
    int getPreferredHeight() const noexcept;

    void setSelected (bool shouldBeSelected);
    bool isSelected() const noexcept { return selected_; }

    void paint (juce::Graphics&) override;
    void mouseDown (const juce::MouseEvent& event) override { onPress (event); }
    void mouseDoubleClick (const juce::MouseEvent&) override { onDoubleClick(); }

private:
    void drawHeading (juce::Graphics&) const;
    void drawRow (juce::Graphics&, int y, const juce::String& label, float labelAlpha, const StepRow& steps, juce::Colour colour) const;

    const PatternSet& set_;
    const int index_;
    bool selected_ = false;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (PatternSetItem)
};

} // namespace kv5
