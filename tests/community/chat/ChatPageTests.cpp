#include "community/chat/ChatPage.h"
#include "community/chat/NicknameDialog.h"
#include "core/Text.h"
#include "support/CommunityFixture.h"
#include "support/Widgets.h"

namespace kv5
{

namespace
{
/** Keeps its dialog instead of opening a window. */
struct WindowlessChatPage : ChatPage
{
    WindowlessChatPage() { setSize (800, 400); }

    void showDialog (std::unique_ptr<NicknameDialog> shown) override { dialog = std::move (shown); }

    juce::TextEditor& input() { return *findWidgets<juce::TextEditor> (*this).front(); }
    void click (const juce::String& text) { findButton (*this, text).onClick(); }
    int countBubbles() { return (int) findWidgets<kv5::MessageBubble> (*this).size(); }
    bool comesToShow (const juce::String& text) { return pumpMessagesUntil ([&] { return hasVisibleLabel (*this, text); }); }
    bool comesToShow (int numBubbles) { return pumpMessagesUntil ([&] { return countBubbles() == numBubbles && findWidgets<juce::Viewport> (*this).front()->getWidth() > 0; }); }

    void send (const juce::String& text)
    {
        input().setText (text);
        click ("Send");
    }

    void saveNickname (const juce::String& nickname)
    {
        findWidgets<juce::TextEditor> (*dialog).front()->setText (nickname);
        findButton (*dialog, "Save").onClick();
    }

    std::unique_ptr<NicknameDialog> dialog;
};
} // namespace

struct ChatPageTests : juce::UnitTest
{
    ChatPageTests() : UnitTest ("ChatPage", "community") {}

    void runTest() override
    {
        testVisit();
        testUnfinishedSignIn();
        testHangingServer();
        testList();
    }

    void testVisit()
    {
        beginTest ("asks to sign in, then shows the conversation at its end");
        CommunityFixture fixture;
        fixture.server.addConversation();
        WindowlessChatPage page;

        page.connectToChat();
        expect (page.comesToShow ("Please sign in to chat"));
        expect (findButton (page, "Sign In").isVisible() && ! findButton (page, "Reconnect").isVisible());
        page.click ("Sign In");
        expect (page.comesToShow (6));

        const auto& viewport = *findWidgets<juce::Viewport> (page).front();
        expect (viewport.getViewPositionY() > 0 && viewport.getViewArea().getBottom() == viewport.getViewedComponent()->getHeight());

        beginTest ("sends, and keeps what was typed meanwhile");
        page.send (" hello ");
        page.click ("Send");
        page.input().setText (" hello and more");
        expect (page.comesToShow (7) && page.comesToShow ("Users: 2"));
        expect (pumpMessagesUntil ([&] { return page.input().getText() == "and more"; }));

        beginTest ("says why a message is refused, and keeps it");
        fixture.server.answerWith ("POST", "garbage");

        for (const auto& [text, reason] : { std::pair ("x", "Message too short (min 2 characters)"),
                                            std::pair ("Hello", "Please don't send the same message repeatedly"),
                                            std::pair ("fine", "Failed to send message. Please try again.") })
        {
            page.send (text);
            expect (page.comesToShow (juce::String ("  ") + reason) && page.input().getText() == text, text);
        }

        beginTest ("an emoji goes in at the caret");
        auto& picker = *findWidgets<EmojiPicker> (page).front();
        page.input().setCaretPosition (2);
        page.click (utf8 ("😀"));
        picker.mouseDown (mouseEventAt (picker, { 11, 20 }));
        expect (picker.isVisible());
        picker.mouseDown (mouseEventAt (picker, { 12 + 4 * 32, 6 + 3 * 32 }));
        expect (page.input().getText() == utf8 ("fi🥁ne") && ! picker.isVisible());

        beginTest ("the nickname dialog shows refusals, and may be closed while it saves");
        fixture.server.setMischief (nullptr);
        page.click ("Nick");
        page.saveNickname ("  ");
        expect (hasVisibleLabel (*page.dialog, "Enter a nickname"));
        page.saveNickname ("mo");
        expect (pumpMessagesUntil ([&] { return hasVisibleLabel (*page.dialog, "That nickname is taken"); }));
        page.saveNickname ("Ada");
        page.dialog.reset();
        expect (page.comesToShow ("as: Ada"));

        beginTest ("coming back shows no message twice");
        page.click ("HOME");
        expect (page.comesToShow ("Disconnected") && ! fixture.chat.isPolling());
        fixture.server.addMessage ("mo@studio.example", "while you were away");
        page.click ("Reconnect");
        expect (page.comesToShow (8));
    }

    void testUnfinishedSignIn()
    {
        beginTest ("a sign-in in the browser outlives leaving the page, until the user asks for another");
        CommunityFixture fixture;
        fixture.server.answerWith ("GET /auth", LoopbackServer::answer ("a page that nobody has filled in yet"));
        WindowlessChatPage page;
        juce::String request;

        const auto comeAndAskToSignIn = [&]
        {
            page.connectToChat();
            expect (page.comesToShow ("Please sign in to chat") && findButton (page, "Sign In").isEnabled());
            page.click ("Sign In");
            expect (pumpMessagesUntil ([&] { return (request = fixture.server.getRequests().strings.getLast()).startsWith ("GET /auth"); }));
            expect (deliverPostedMessages() && hasVisibleLabel (page, "Opening browser...") && ! findButton (page, "Sign In").isEnabled());
            page.click ("HOME");
        };

        comeAndAskToSignIn();
        comeAndAskToSignIn();
        page.connectToChat();
        fixture.server.setMischief (nullptr);
        HttpRequest (fixture.server.address() + request.fromFirstOccurrenceOf (" ", false, false)).send();
        expect (pumpMessagesUntil ([&] { return fixture.chat.isConnected(); }));
    }

    void testHangingServer()
    {
        beginTest ("a server that hangs holds up neither the page nor its end");
        CommunityFixture fixture;
        fixture.signIn();
        fixture.server.answerWith ("POST", {});
        const auto lastRequestIs = [&] (const char* line) { return pumpMessagesUntil ([&] { return fixture.server.getRequests().strings.getLast() == line; }); };

        expectLessThan (secondsFor ([&]
                                    {
                                        WindowlessChatPage page;
                                        page.connectToChat();
                                        expect (lastRequestIs ("GET /api/chat/nickname"));
                                        page.send ("anybody there?");
                                        expect (lastRequestIs ("POST /api/chat/send"));

                                        page.click ("HOME");
                                        page.connectToChat();
                                        expect (page.comesToShow ("Connecting..."));
                                    }),
                        6.0);

        expect (deliverPostedMessages() && fixture.chat.getConnectionStatus() == ChatService::ConnectionStatus::Disconnected);
    }

    void testList()
    {
        beginTest ("the list stacks the newest 500 messages, however many and however long they are");
        std::vector<ChatService::ChatMessage> flood (5000);

        for (size_t i = 0; i < flood.size(); ++i)
            flood[i].id = (juce::int64) i + 1;

        flood[4996].content = "one line";
        flood[4997].content = std::string (64, 'n'); // all but fills the bubble's width
        flood[4998].type = ChatService::MessageType::Join;
        flood[4999].content = std::string (1000000, 'x');

        MessageListComponent list;
        list.updateLayout (600);
        list.addMessages ({ flood.begin(), flood.begin() + 3 });
        list.addMessages (flood);

        const auto bubbles = findWidgets<MessageBubble> (list);
        expect (bubbles.size() == 500 && bubbles[0]->getMessageId() == 4501);
        expect (bubbles[1]->getBounds() == juce::Rectangle<int> (0, 61, 600, 53) && bubbles[498]->getHeight() == 40);
        expectEquals (bubbles[497]->getHeight(), bubbles[496]->getHeight());
        expect (bubbles[499]->getHeight() < 250 && list.getHeight() == bubbles[499]->getBottom() + 4);
    }
};

static ChatPageTests chatPageTests;

} // namespace kv5
