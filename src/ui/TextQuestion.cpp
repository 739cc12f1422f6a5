#include "ui/TextQuestion.h"
#include "ui/DialogWindows.h"

namespace kv5
{

void askForText (const TextQuestion& question, std::function<void (const juce::String&)> onEntered)
{
    static constexpr auto fieldName = "answer";

    auto* window = new juce::AlertWindow (question.title, question.message, question.icon);
    window->addTextEditor (fieldName, question.initialText, question.label);
    window->addButton (question.okText, 1, juce::KeyPress (juce::KeyPress::returnKey));
    window->addButton ("Cancel", 0, juce::KeyPress (juce::KeyPress::escapeKey));

    // The window may become active only later, and then gives the focus to its first control: else a button.
    window->getTextEditor (fieldName)->setExplicitFocusOrder (1);

    const auto onClosed = [window, answer = std::move (onEntered)] (int button)
    {
        if (button == 1)
            answer (window->getTextEditorContents (fieldName));
    };

    putOnDesktop (*window);
    window->enterModalState (true, juce::ModalCallbackFunction::create (onClosed), true);
}

} // namespace kv5
