#include "support/CommunityFixture.h"
#include "support/RecordedLog.h"

namespace kv5
{

namespace
{
/** Signed in, with two messages on the server, and noting what the callbacks bring. */
struct HeardChat : CommunityFixture
{
    HeardChat()
    {
        server.addMessage ("mo@studio.example", "five", "text", 5);
        server.addMessage (CommunityServer::email, "seven", "text", 7);
        signIn();

        chat.setStatusCallback ([this] (auto status, const std::string& text) { heard.add (std::to_string ((int) status) + " " + text); });
        chat.setNicknameCallback ([this] (const std::string& nickname) { heard.add ("as " + nickname); });
        chat.setMessageCallback ([this] (const auto& messages)
                                 {
                                     for (const auto& message : messages)
                                         heard.add (message.content + (message.isOwnMessage ? " (own)" : ""));
                                 });
    }

    /** Since the last call. */
    juce::String takeHeard()
    {
        deliverPostedMessages();
        return std::exchange (heard, {}).joinIntoString (", ");
    }

    /** Calls the function on another thread, and returns when that many more requests have reached the server. */
    template <class Function>
    auto startUntilRequests (int numRequests, Function function)
    {
        const auto numAwaited = server.getRequests().size() + numRequests;
        auto running = std::async (std::launch::async, function);
        pumpMessagesUntil ([&] { return server.getRequests().size() >= numAwaited; });
        return running;
    }

    juce::StringArray heard;
};
} // namespace

struct ChatServiceTests : juce::UnitTest
{
    using Status = ChatService::ConnectionStatus;

    ChatServiceTests() : UnitTest ("ChatService", "community") {}

    void runTest() override
    {
        testConversation();
        testFailures();
        testRaces();
        testQuitting();
    }

    void testConversation()
    {
        beginTest ("connects, then polls for what is newer than its history");
        const RecordedLog log;
        HeardChat fixture;
        auto& chat = fixture.chat;
        std::vector<std::string> online;

        chat.setPresenceCallback ([&] (int, const auto& names) { online = names; });
        chat.setPollingInterval (1);
        chat.connect();
        chat.connect();
        expectEquals (fixture.takeHeard(), juce::String ("1 Connecting to chat..., five, seven (own), 2 Connected"));

        fixture.server.addMessage ("mo@studio.example", "eight");
        expect (pumpMessagesUntil ([&] { return online.size() == 2; }));
        chat.setPollingInterval (30000);
        expectEquals (fixture.takeHeard(), juce::String ("eight"));
        expectEquals (fixture.server.getRequests().joinIntoString (", ", 1, 3),
                      juce::String ("GET /api/chat/history?limit=50, GET /api/chat/nickname, GET /api/chat/history?after_id=7"));
        expect (chat.getOnlineUserCount() == 2 && chat.getCurrentUsername() == "ada");

        beginTest ("a sent message comes back at once; only what was sent counts as a repeat");
        fixture.server.answerWith ("POST", LoopbackServer::answer ("", 500));
        expect (! chat.sendMessage ("nice 🥁"));
        fixture.server.setMischief (nullptr);
        expect (chat.sendMessage ("nice 🥁") && ! chat.sendMessage ("NICE 🥁") && ! chat.sendMessage ("www.x"));
        expect (fixture.takeHeard().toStdString() == "nice 🥁 (own)");

        beginTest ("a nickname is checked, saved, and found at the next connection");
        std::string error;
        expect (! chat.setNickname ("mo", error) && error == "That nickname is taken");
        expect (! chat.setNickname ("a-b", error) && chat.setNickname ("Ada L", error));
        chat.disconnect();
        expect (! chat.isPolling() && ! chat.sendMessage ("too late"));
        expectEquals (fixture.takeHeard(), juce::String ("as Ada L, 0 Disconnected"));
        chat.connect();
        expect (fixture.takeHeard().endsWith ("2 Connected, as Ada L"));

        beginTest ("keeps the newest 200 messages");
        for (int i = 0; i < 210; ++i)
            fixture.server.addMessage ("mo@studio.example", juce::String (i));

        chat.pollMessages();
        expect (chat.getRecentMessages (1000).size() == 200 && chat.getRecentMessages (2).front().content == "208" && chat.getRecentMessages (-1).empty());

        online.clear();
        chat.pollPresence();
        expect (deliverPostedMessages() && online.size() == 2);
        expectEquals (log.count ("secret"), 0);
    }

    void testFailures()
    {
        beginTest ("a failed history says why, and polls nothing");
        HeardChat fixture;
        auto& chat = fixture.chat;

        const std::pair<std::string, juce::String> cases[] { { LoopbackServer::answer ("", 401), "3 Please sign in" },
                                                             { LoopbackServer::answer ("<html>"), "4 Invalid JSON response" },
                                                             { "garbage", "4 Network error or connection failed" } };

        for (const auto& [bytes, status] : cases)
        {
            fixture.server.answerWith ({}, bytes);
            chat.connect();
            expectEquals (fixture.takeHeard(), "1 Connecting to chat..., " + status);
            expect (! chat.isPolling());
        }

        beginTest ("polling outlasts every failure but an expired session");
        fixture.server.setMischief (nullptr);
        chat.connect();
        fixture.takeHeard();

        for (const auto& bytes : { std::string ("garbage"), LoopbackServer::answer ("", 503), LoopbackServer::answer ("[1]"), LoopbackServer::answer ("", 401) })
        {
            expect (chat.isConnected() && chat.isPolling());
            fixture.server.answerWith ({}, bytes);
            chat.pollMessages();
        }

        const auto numRequests = fixture.server.getRequests().size();
        chat.pollMessages();
        expectEquals (fixture.takeHeard(), juce::String ("3 Session expired"));
        expect (! chat.isPolling() && fixture.server.getRequests().size() == numRequests);
    }

    void testRaces()
    {
        beginTest ("a message sent during a slow poll is delivered once");
        HeardChat fixture;
        auto& chat = fixture.chat;
        chat.setPollingInterval (30000);
        chat.connect();
        fixture.takeHeard();

        juce::WaitableEvent released (true);
        fixture.server.setMischief ([&] (const juce::String&) { return released.wait(), std::nullopt; });
        auto send = fixture.startUntilRequests (1, [&] { return chat.sendMessage ("once"); });
        const RecordedLog log;
        auto poll = std::async (std::launch::async, [&] { chat.pollMessages(); });
        expect (pumpMessagesUntil ([&] { return log.count ("Polling messages (since ID: 7)") == 1; }));
        released.signal();
        expect (send.get());
        poll.get();
        expectEquals (fixture.takeHeard(), juce::String ("once (own)"));

        beginTest ("a disconnect wins over a connect that waits for the server");
        chat.disconnect();
        fixture.server.answerWith ({}, {});
        auto connecting = fixture.startUntilRequests (1, [&] { chat.connect(); });
        chat.disconnect();
        expectLessThan (secondsFor ([&] { connecting.get(); }), 4.0);
        expectEquals (fixture.takeHeard(), juce::String ("0 Disconnected, 1 Connecting to chat..., 0 Disconnected"));

        beginTest ("who hears of the connection may end it, and a cleared callback stays silent");
        fixture.server.setMischief (nullptr);
        fixture.bus.subscribe ("chat.status", [&] (const juce::var& payload) { if (payload["connected"]) chat.disconnect(); });
        chat.connect();
        chat.setMessageCallback (nullptr);
        expect (chat.getConnectionStatus() == Status::Disconnected && ! chat.isPolling());
        expectEquals (fixture.takeHeard(), juce::String ("1 Connecting to chat..., 2 Connected, 0 Disconnected"));
    }

    void testQuitting()
    {
        beginTest ("shutting down ends a poll that hangs and the calls that wait behind it");
        HeardChat fixture;
        auto& chat = fixture.chat;
        chat.setPollingInterval (1000);
        chat.connect();
        fixture.server.answerWith ({}, {});
        fixture.startUntilRequests (1, [] {});

        std::string error;
        auto naming = std::async (std::launch::async, [&] { return chat.setNickname ("Ada", error); });

        expectLessThan (secondsFor ([&] { chat.shutdown(), naming.wait(); }), 4.0);
        expect (! naming.get() && fixture.server.getRequests().strings.getLast().startsWith ("GET /api/chat/history?after_id"));
    }
};

static ChatServiceTests chatServiceTests;

} // namespace kv5
