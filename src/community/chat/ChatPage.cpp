#include "community/chat/ChatPage.h"
#include "community/account/AccountSession.h"
#include "community/CommunityLook.h"
#include "community/chat/NicknameDialog.h"
#include "core/AppAccess.h"
#include "core/TaggedLog.h"
#include "ui/DialogWindows.h"

namespace kv5
{

namespace
{
constexpr TaggedLog logLine { "[ChatPage] " };
constexpr int statusCheckMs = 100, errorVisibleMs = 4000;

const juce::Colour good { 0xff00ff00 }, pending { 0xffffaa00 }, bad { 0xffff4444 };

/** In the order of the statuses. */
const std::pair<const char*, juce::Colour> statusLooks[] { { "Disconnected", bad },
                                                           { "Connecting...", pending },
                                                           { "Connected", good },
                                                           { "Please sign in to chat", pending },
                                                           { "Connection error", bad } };

AccountSession* findAccount()
{
    return AppAccess::service<AccountSession> ("account");
}
} // namespace

ChatPage::ChatPage() : chatService_ (AppAccess::service<ChatService> ("chat"))
{
    logLine ("=== CONSTRUCTOR START ===");
    addControls();
    connectControls();
    updateConnectionUI (lastStatus_);
    logLine (chatService_ != nullptr ? "ChatService found" : "WARNING: ChatService not found!");

    if (chatService_ != nullptr)
    {
        listenToService();
        startTimer (statusCheckMs);
    }

    logLine ("=== CONSTRUCTOR END ===");
}

ChatPage::~ChatPage()
{
    stopTimer();
    sender_.cancel();
    nicknameWindow_.deleteAndZero();

    if (chatService_ != nullptr)
    {
        chatService_->setMessageCallback (nullptr);
        chatService_->setStatusCallback (nullptr);
        chatService_->setPresenceCallback (nullptr);
        chatService_->setNicknameCallback (nullptr);
    }

    disconnectFromChat();
}

void ChatPage::connectControls()
{
    backButton_.onClick = [this]
    {
        logLine ("Back button clicked");
        disconnectFromChat();
        juce::NullCheckedInvocation::invoke (onBack);
    };
    nickButton_.onClick = [this]
    {
        logLine ("Settings clicked");
        showNicknameDialog();
    };
    reconnectButton_.onClick = [this]
    {
        logLine ("Reconnect clicked");
        connectToChat();
    };

    signInButton_.onClick = [this] { onSignInClicked(); };
    messageInput_.onReturnKey = sendButton_.onClick = [this] { onSendClicked(); };
    emojiButton_.onClick = [this] { showEmojiPicker(); };
    emojiPicker_.onEmojiSelected = [this] (const juce::String& emoji) { insertEmoji (emoji); };
}

void ChatPage::listenToService()
{
    chatService_->setMessageCallback ([this] (const auto& messages)
                                      {
                                          logLine ("Received " + juce::String (messages.size()) + " messages");
                                          messageList_.addMessages (messages);
                                          scrollToBottom();
                                      });

    chatService_->setStatusCallback ([this] (ConnectionStatus status, const std::string& message)
                                     {
                                         logLine ("Status changed: " + std::to_string ((int) status) + " - " + message);
                                         updateConnectionUI (status);
                                     });

    chatService_->setPresenceCallback ([this] (int count, const auto&) { userCountLabel_.setText ("Users: " + juce::String (count), juce::dontSendNotification); });
    chatService_->setNicknameCallback ([this] (const std::string& nickname) { showNickname (nickname); });
}

//==============================================================================
void ChatPage::connectToChat()
{
    logLine ("=== connectToChat START ===");
    wasLeft_ = false;
    communityLook::setWaiting (signInButton_, false); // for a user who has closed the browser's page

    if (chatService_ != nullptr)
    {
        connector_.add ([service = chatService_] (const Worker::Job& job) { service->connect (job.stopCheck()); });
    }
    else
    {
        logLine ("ERROR: No chat service");
        showStatus ("Chat service unavailable", bad);
    }

    logLine ("=== connectToChat END ===");
}

void ChatPage::disconnectFromChat()
{
    logLine ("=== disconnectFromChat ===");
    wasLeft_ = true;
    connector_.cancel();

    if (chatService_ != nullptr)
        chatService_->disconnect();
}

void ChatPage::timerCallback()
{
    if (const auto status = chatService_->getConnectionStatus(); status != lastStatus_)
        updateConnectionUI (status);
}

void ChatPage::updateConnectionUI (ConnectionStatus status)
{
    lastStatus_ = status;

    const auto& [text, colour] = statusLooks[(size_t) status];
    showStatus (text, colour);
    resized();
}

void ChatPage::showStatus (const juce::String& text, juce::Colour colour)
{
    statusLabel_.setText (text, juce::dontSendNotification);
    statusLabel_.setColour (juce::Label::textColourId, colour);
}

void ChatPage::showNickname (const juce::String& nickname)
{
    nicknameLabel_.setText (nickname.isNotEmpty() ? "as: " + nickname : juce::String(), juce::dontSendNotification);
}

void ChatPage::showError (const juce::String& message)
{
    logLine ("Showing error: " + message);
    errorLabel_.setText ("  " + message, juce::dontSendNotification);
    errorLabel_.setVisible (true);
    resized();
    repaint();

    callAfterDelay (errorVisibleMs, [safeThis = SafePointer<ChatPage> (this)]
                    {
                        if (auto* page = safeThis.getComponent())
                            page->hideError();
                    });
}

void ChatPage::hideError()
{
    if (! errorLabel_.isVisible())
        return;

    errorLabel_.setVisible (false);
    resized();
    repaint();
}

//==============================================================================
void ChatPage::onSendClicked()
{
    const auto text = messageInput_.getText().trim();

    if (text.isEmpty() || ! sendButton_.isEnabled())
        return;

    hideError();

    if (std::string reason; ! chatRules::validateContent (text.toStdString(), reason))
        return showError (reason);

    if (chatService_ != nullptr && chatService_->isDuplicate (text.toStdString()))
        return showError ("Please don't send the same message repeatedly");

    logLine ("Sending message: " + text.substring (0, 50) + "...");

    if (chatService_ == nullptr)
        return finishSending (text, false);

    communityLook::setWaiting (sendButton_, true);
    sender_.add ([this, text] (const Worker::Job& job)
                 {
                     const auto wasSent = chatService_->sendMessage (text.toStdString(), job.stopCheck());
                     job.post ([this, text, wasSent] { finishSending (text, wasSent); });
                 });
}

void ChatPage::finishSending (const juce::String& text, bool wasSent)
{
    communityLook::setWaiting (sendButton_, false);

    if (! wasSent)
    {
        showError ("Failed to send message. Please try again.");
        logLine ("Failed to send message");
    }
    else if (const auto typed = messageInput_.getText().trimStart(); typed.startsWith (text))
    {
        messageInput_.setText (typed.substring (text.length()).trimStart(), false); // the user may have typed on
        messageInput_.moveCaretToEnd();
    }
}

void ChatPage::onSignInClicked()
{
    logLine ("Sign in clicked - starting browser authentication");
    auto* account = findAccount();

    if (account == nullptr)
    {
        logLine ("ERROR: Account service not found");
        statusLabel_.setText ("Account service unavailable", juce::dontSendNotification);
        return;
    }

    showStatus ("Opening browser...", pending);
    communityLook::setWaiting (signInButton_, true);

    account->cancelBrowserAuthentication();
    account->startBrowserAuthentication ([safeThis = SafePointer<ChatPage> (this), number = ++lastSignIn_] (bool success, const std::string& message)
                                         {
                                             // One that was given up for another may still have succeeded.
                                             if (auto* page = safeThis.getComponent(); page != nullptr && (success || number == page->lastSignIn_))
                                                 page->finishSigningIn (success, message);
                                         });
}

void ChatPage::finishSigningIn (bool success, const juce::String& message)
{
    communityLook::setWaiting (signInButton_, false);

    if (! success)
    {
        logLine ("Browser auth failed: " + message);
        showStatus ("Sign in failed: " + message, bad);
    }
    else if (! wasLeft_) // else nobody would disconnect again
    {
        logLine ("Browser auth successful, connecting to chat...");
        showStatus ("Signed in! Connecting...", good);
        connectToChat();
    }
}

//==============================================================================
void ChatPage::showNicknameDialog()
{
    logLine ("=== showNicknameDialog ===");
    auto dialog = std::make_unique<NicknameDialog> (chatService_ != nullptr ? chatService_->getNickname() : std::string());

    if (chatService_ != nullptr)
        dialog->onSave = [this, &asking = *dialog] (const juce::String& nickname) { saveNickname (nickname, asking); };

    showDialog (std::move (dialog));
}

void ChatPage::showDialog (std::unique_ptr<NicknameDialog> dialog)
{
    juce::DialogWindow::LaunchOptions options;
    options.content.setOwned (dialog.release());
    options.dialogTitle = "Set Chat Nickname";
    options.dialogBackgroundColour = communityLook::band;
    options.useNativeTitleBar = false;
    options.resizable = false;

    nicknameWindow_ = createDialogWindow (options);
    nicknameWindow_->setWantsKeyboardFocus (false); // or it would keep the keys from the text field
    nicknameWindow_->enterModalState (true, nullptr, true);
}

void ChatPage::saveNickname (const juce::String& nickname, NicknameDialog& asking)
{
    const auto finish = [nickname, safeDialog = SafePointer<NicknameDialog> (&asking)] (bool wasSaved, const juce::String& error)
    {
        if (wasSaved) // the label follows the service's callback
            logLine ("Nickname updated in UI: " + nickname);

        if (auto* dialog = safeDialog.getComponent())
            wasSaved ? dialog->close (true) : dialog->showError (error);
    };

    sender_.add ([service = chatService_, nickname, finish] (const Worker::Job& job)
                 {
                     std::string error = "Failed to set nickname";
                     const auto wasSaved = service->setNickname (nickname.toStdString(), error, job.stopCheck());
                     job.post ([finish, wasSaved, error] { finish (wasSaved, error); });
                 });
}

} // namespace kv5
