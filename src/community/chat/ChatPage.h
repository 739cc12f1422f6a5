#pragma once

#include "community/chat/ChatMessageList.h"
#include "community/chat/ChatService.h"
#include "community/chat/EmojiPicker.h"

namespace kv5
{

class NicknameDialog;

/** The community chat. Shows what the "chat" service delivers, and makes the calls that wait for the server on workers. */
class ChatPage : public juce::Component,
                 private juce::Timer
{
public:
    using MessageBubble = kv5::MessageBubble;
    using MessageListComponent = kv5::MessageListComponent;
    using EmojiPicker = kv5::EmojiPicker;

    ChatPage();
    ~ChatPage() override;

    std::function<void()> onBack;

    /** Neither waits. */
    void connectToChat();
    void disconnectFromChat();

    void paint (juce::Graphics&) override;
    void resized() override;

protected:
    /** Opens it in a modal window. */
    virtual void showDialog (std::unique_ptr<NicknameDialog>);

private:
    using ConnectionStatus = ChatService::ConnectionStatus;

    // ChatPageLayout.cpp
    void addControls();
    void layOutHeader (juce::Rectangle<int> area);
    void layOutInputRow (juce::Rectangle<int> area);
    void layOutBody (juce::Rectangle<int> area);
    void showEmojiPicker();
    void insertEmoji (const juce::String& emoji);
    void scrollToBottom();

    // ChatPage.cpp
    void connectControls();
    void listenToService();
    void timerCallback() override;
    void updateConnectionUI (ConnectionStatus);
    void showStatus (const juce::String& text, juce::Colour);
    void showNickname (const juce::String& nickname);
    void showError (const juce::String& message);
    void hideError();

    void onSendClicked();
    void finishSending (const juce::String& text, bool wasSent);
    void onSignInClicked();
    void finishSigningIn (bool success, const juce::String& message);
    void showNicknameDialog();
    void saveNickname (const juce::String& nickname, NicknameDialog&);

    juce::Label titleLabel_ { {}, "Community Chat" }, nicknameLabel_, userCountLabel_ { {}, "Users: 0" }, statusLabel_, errorLabel_;
    juce::TextButton backButton_ { "HOME" }, nickButton_ { "Nick" }, reconnectButton_ { "Reconnect" }, signInButton_ { "Sign In" };
    juce::TextButton emojiButton_, sendButton_ { "Send" };
    MessageListComponent messageList_;
    juce::Viewport viewport_;
    juce::TextEditor messageInput_;
    EmojiPicker emojiPicker_;
    SafePointer<juce::DialogWindow> nicknameWindow_;

    ChatService* const chatService_; ///< Null when the program has none.
    ConnectionStatus lastStatus_ = ConnectionStatus::Disconnected;
    bool wasLeft_ = false;
    int lastSignIn_ = 0;

    // Leaving the page gives up connecting, but not what the user has asked to send.
    Worker connector_ { "ChatConnect" }, sender_ { "ChatSend" };
};

} // namespace kv5
