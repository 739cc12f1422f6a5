#include "community/chat/NicknameDialog.h"
#include "community/CommunityLook.h"

namespace kv5
{

NicknameDialog::NicknameDialog (const juce::String& currentNickname)
{
    namespace look = communityLook;

    look::style (promptLabel_, juce::Font (14.0f), look::white);
    look::style (input_, "Your nickname...");
    look::style (hintLabel_, juce::Font (11.0f), juce::Colour (0xff888888));
    look::style (errorLabel_, juce::Font (11.0f), look::errorText);
    look::style (saveButton_, look::confirmFace, look::white);
    look::style (cancelButton_, juce::Colour (0xff444444), look::white);

    input_.setText (currentNickname, false);
    input_.onReturnKey = saveButton_.onClick = [this] { save(); };
    input_.onEscapeKey = cancelButton_.onClick = [this] { close (false); };

    const std::pair<Component*, juce::Rectangle<int>> places[] { { &promptLabel_, { 10, 10, 280, 20 } },
                                                                 { &input_, { 10, 35, 280, 30 } },
                                                                 { &hintLabel_, { 10, 70, 280, 16 } },
                                                                 { &errorLabel_, { 10, 70, 280, 16 } },
                                                                 { &saveButton_, { 130, 90, 70, 25 } },
                                                                 { &cancelButton_, { 210, 90, 70, 25 } } };

    for (const auto& [child, bounds] : places)
    {
        child->setBounds (bounds);
        addAndMakeVisible (child);
    }

    setSize (300, 130);
}

void NicknameDialog::save()
{
    const auto nickname = input_.getText().trim();

    if (nickname.isEmpty())
    {
        showError ("Enter a nickname");
    }
    else if (onSave != nullptr && saveButton_.isEnabled())
    {
        communityLook::setWaiting (saveButton_, true);
        onSave (nickname);
    }
}

void NicknameDialog::showError (const juce::String& message)
{
    hintLabel_.setVisible (false); // they share a line
    errorLabel_.setText (message, juce::dontSendNotification);
    communityLook::setWaiting (saveButton_, false);
}

void NicknameDialog::close (bool wasSaved)
{
    if (auto* window = findParentComponentOfClass<juce::DialogWindow>())
        window->exitModalState (wasSaved ? 1 : 0); // which deletes it later
}

} // namespace kv5
