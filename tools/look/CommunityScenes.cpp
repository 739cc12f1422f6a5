#include "Scene.h"
#include "community/chat/NicknameDialog.h"
#include "support/CommunityFixture.h"
#include "support/Widgets.h"

using namespace kv5;

static void shootChat (Stage& stage)
{
    CommunityFixture fixture;
    fixture.server.addConversation();

    ChatPage page;
    page.setSize (900, 600);
    page.connectToChat();
    pumpMessagesUntil ([&] { return hasVisibleLabel (page, "Please sign in to chat"); });
    stage.shoot (page, "community-sign-in");

    findButton (page, "Sign In").onClick();
    pumpMessagesUntil ([&] { return fixture.chat.isPolling(); });

    std::string error;
    fixture.chat.setNickname ("Ada", error);
    fixture.chat.pollMessages();
    deliverPostedMessages();
    stage.shoot (page, "community-chat");

    findWidgets<juce::TextEditor> (page).front()->setText ("see beats.com");
    findButton (page, "Send").onClick();
    findWidgets<EmojiPicker> (page).front()->setVisible (true);
    stage.shoot (page, "community-chat-error");

    NicknameDialog dialog ("Ada-");
    chatRules::validateNickname ("Ada-", error);
    dialog.showError (error);
    stage.shoot (dialog, "community-nickname");
}

static void shootUpdate (Stage& stage)
{
    UpdateDialog dialog ({ true, "1.5.0", "1.4.1", {}, {}, { "Faster slicing", "More patterns, among them two hundred from Latin America and the Caribbean" } });
    stage.shoot (dialog, "community-update");
}

static const Scene chat ("community-chat", shootChat), update ("community-update", shootUpdate);
