#pragma once

#include "core/Juce.h"

/** The components of that class anywhere below the parent, in the order in which they were added. */
template <class Widget>
std::vector<Widget*> findWidgets (juce::Component& parent)
{
    std::vector<Widget*> found;

    for (auto* child : parent.getChildren())
    {
        if (auto* widget = dynamic_cast<Widget*> (child))
            found.push_back (widget);

        for (auto* below : findWidgets<Widget> (*child))
            found.push_back (below);
    }

    return found;
}

inline juce::Button& findButton (juce::Component& parent, const juce::String& text)
{
    for (auto* button : findWidgets<juce::Button> (parent))
        if (button->getButtonText() == text)
            return *button;

    throw std::logic_error ("No button says " + text.toStdString());
}

inline bool hasVisibleLabel (juce::Component& parent, const juce::String& text)
{
    const auto labels = findWidgets<juce::Label> (parent);
    return std::any_of (labels.begin(), labels.end(), [&] (auto* label) { return label->isVisible() && label->getText() == text; });
}

/** For calling a component's mouse functions without a window. */
inline juce::MouseEvent mouseEventAt (juce::Component& component, juce::Point<int> position, int modifiers = juce::ModifierKeys::leftButtonModifier)
{
    return { juce::Desktop::getInstance().getMainMouseSource(), position.toFloat(), modifiers, 0.0f, 0.0f, 0.0f, 0.0f, 0.0f,
             &component, &component, {}, position.toFloat(), {}, 1, false };
}
