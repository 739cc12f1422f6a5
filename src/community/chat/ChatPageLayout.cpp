#include "community/chat/ChatPage.h"
#include "community/CommunityLook.h"
#include "core/TaggedLog.h"
#include "core/Text.h"

namespace kv5
{

namespace
{
namespace look = communityLook;

constexpr TaggedLog logLine { "[ChatPage] " };
constexpr int inputRowHeight = 50, errorStripHeight = 24;
constexpr int scrollBarRoom = 20;
} // namespace

void ChatPage::addControls()
{
    const juce::Font small (12.0f);

    look::style (titleLabel_, { 18.0f, juce::Font::bold }, look::gold);
    look::style (userCountLabel_, small, look::cyan, juce::Justification::centredRight);
    look::style (nicknameLabel_, small.italicised(), juce::Colour (0xff88ffff));
    look::style (statusLabel_, small, look::white, juce::Justification::centred);
    look::style (errorLabel_, small, look::errorText);
    errorLabel_.setColour (juce::Label::backgroundColourId, juce::Colour (0xff2a1515));

    look::style (backButton_, look::face, look::white);
    look::style (nickButton_, look::face, look::cyan);
    look::style (reconnectButton_, look::face, look::cyan);
    look::style (signInButton_, look::confirmFace, look::white);
    look::style (emojiButton_, look::face, look::white);
    look::style (sendButton_, look::confirmFace, look::white);
    emojiButton_.setButtonText (utf8 ("😀"));

    look::style (messageInput_, "Type your message...");
    messageInput_.setColour (juce::TextEditor::focusedOutlineColourId, look::cyan);

    viewport_.setViewedComponent (&messageList_, false);
    viewport_.setScrollBarsShown (true, false);

    for (auto* child : std::initializer_list<Component*> { &titleLabel_, &backButton_, &userCountLabel_, &nicknameLabel_, &nickButton_, &viewport_,
                                                           &messageInput_, &emojiButton_, &sendButton_ })
        addAndMakeVisible (child);

    for (auto* child : std::initializer_list<Component*> { &statusLabel_, &reconnectButton_, &signInButton_, &errorLabel_, &emojiPicker_ })
        addChildComponent (child);
}

void ChatPage::paint (juce::Graphics& g)
{
    look::paintPage (g, getLocalBounds());

    const auto inputBand = getLocalBounds().removeFromBottom (inputRowHeight + (errorLabel_.isVisible() ? errorStripHeight : 0));
    look::paintBand (g, inputBand, inputBand.getY());
}

void ChatPage::resized()
{
    auto area = getLocalBounds();
    layOutHeader (look::takeHeader (area));

    if (errorLabel_.isVisible())
        errorLabel_.setBounds (area.removeFromBottom (errorStripHeight).reduced (8, 2));

    layOutInputRow (area.removeFromBottom (inputRowHeight).reduced (8));
    layOutBody (area);
}

void ChatPage::layOutHeader (juce::Rectangle<int> area)
{
    backButton_.setBounds (area.removeFromLeft (60));
    area.removeFromLeft (8);
    nickButton_.setBounds (area.removeFromRight (40));
    area.removeFromRight (4);
    userCountLabel_.setBounds (area.removeFromRight (80));
    area.removeFromRight (8);
    titleLabel_.setBounds (area.removeFromLeft (140));
    area.removeFromLeft (4);
    nicknameLabel_.setBounds (area);
}

void ChatPage::layOutInputRow (juce::Rectangle<int> area)
{
    sendButton_.setBounds (area.removeFromRight (60));
    area.removeFromRight (4);
    emojiButton_.setBounds (area.removeFromRight (36));
    area.removeFromRight (4);
    messageInput_.setBounds (area);

    emojiPicker_.setTopLeftPosition (std::max (8, std::min (getWidth() - 288, emojiButton_.getX() - 100)), std::max (emojiButton_.getY(), 260) - 210);
}

void ChatPage::layOutBody (juce::Rectangle<int> area)
{
    const auto isConnected = lastStatus_ == ConnectionStatus::Connected;

    statusLabel_.setVisible (! isConnected);
    reconnectButton_.setVisible (lastStatus_ == ConnectionStatus::Disconnected || lastStatus_ == ConnectionStatus::Error);
    signInButton_.setVisible (lastStatus_ == ConnectionStatus::AuthRequired);

    statusLabel_.setBounds (4 + (area.getWidth() - 8 - 300) / 2, area.getY() + 4 + (area.getHeight() - 108) / 2, 300, 30);
    reconnectButton_.setBounds (statusLabel_.getX() + 90, statusLabel_.getY() + 42, 120, 36);
    signInButton_.setBounds (reconnectButton_.getBounds());

    // Who follows the newest message keeps it in view when there is less room; a view without size shows none.
    const auto showsNewest = viewport_.getBounds().isEmpty() || viewport_.getViewArea().getBottom() >= messageList_.getHeight();

    viewport_.setBounds (isConnected ? area.reduced (4) : juce::Rectangle<int>());
    messageList_.updateLayout (viewport_.getWidth() - scrollBarRoom);

    if (showsNewest)
        scrollToBottom();
}

void ChatPage::scrollToBottom()
{
    viewport_.setViewPosition (0, messageList_.getContentHeight());
}

void ChatPage::showEmojiPicker()
{
    if (! emojiPicker_.isVisible())
        logLine ("Opening emoji picker");

    emojiPicker_.setVisible (! emojiPicker_.isVisible());
}

void ChatPage::insertEmoji (const juce::String& emoji)
{
    logLine ("Inserting emoji: " + emoji);
    messageInput_.insertTextAtCaret (emoji);
    emojiPicker_.setVisible (false);

    if (isShowing())
        messageInput_.grabKeyboardFocus();
}

} // namespace kv5
