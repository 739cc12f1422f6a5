#pragma once

#include "core/Juce.h"

namespace kv5
{

/** The texts of a window that asks for one line. */
struct TextQuestion
{
    juce::MessageBoxIconType icon;
    juce::String title, message, label, initialText, okText;
};

/** Opens a modal window and returns at once. There is no answer when the user cancels. */
void askForText (const TextQuestion& question, std::function<void (const juce::String&)> onEntered);

} // namespace kv5
