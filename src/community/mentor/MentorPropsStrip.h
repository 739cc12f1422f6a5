#pragma once

#include "core/Juce.h"

namespace kv5
{

/** A row of small replicas of the controls that a step of a lesson speaks of. What doesn't fit is cut off. */
class MentorPropsStrip : public juce::Component
{
public:
    struct Prop
    {
        enum class Kind { button, dropdown, icon, card, plain, stem };

        /** From "BTN:HOME", "DROPDOWN:a|b|c", "ICON:?", "CARD:…" or "STEM:V"; any other kind is plain. */
        static Prop parse (const juce::String& text);

        Kind kind = Kind::plain;
        juce::String label;
        juce::StringArray options; ///< Of a dropdown, whose label is the first.
    };

    void setProps (const juce::StringArray& texts);
    int getPreferredHeight() const noexcept { return props.isEmpty() ? 0 : 48; }

    void paint (juce::Graphics&) override;

private:
    juce::Array<Prop> props;
};

} // namespace kv5
