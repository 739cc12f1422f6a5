#pragma once

#include "core/Juce.h"

namespace kv5
{

/** The content of the window that asks for a chat nickname. */
class NicknameDialog : public juce::Component
{
public:
    explicit NicknameDialog (const juce::String& currentNickname);

    /** Gets a nickname that isn't empty. The dialog then waits for showError() or close(). */
    std::function<void (const juce::String&)> onSave;

    void showError (const juce::String& message);

    /** Ends the window around it. */
    void close (bool wasSaved);

private:
    void save();

    juce::Label promptLabel_ { {}, "Enter your chat nickname:" };
    juce::TextEditor input_;
    juce::Label hintLabel_ { {}, "2-30 characters, letters/numbers/spaces only" }, errorLabel_;
    juce::TextButton saveButton_ { "Save" }, cancelButton_ { "Cancel" };
};

} // namespace kv5
