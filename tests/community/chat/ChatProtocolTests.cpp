#include "community/chat/ChatProtocol.h"
#include "core/Json.h"
#include "support/LoopbackServer.h"

namespace kv5
{

struct ChatProtocolTests : juce::UnitTest
{
    ChatProtocolTests() : UnitTest ("ChatProtocol", "community") {}

    static juce::String describe (const chatProtocol::HttpResult& result)
    {
        return juce::String (result.statusCode) + " " + juce::String (result.success ? "ok" : result.error);
    }

    void runTest() override
    {
        beginTest ("what good, bad and broken answers come to");
        const auto answer = LoopbackServer::answer;
        const auto whole = answer (R"({"messages": []})", 200);

        const struct { std::string bytes; const char *toGet, *toPost; } cases[] {
            { whole, "200 ok", "200 ok" },
            { answer ("", 200), "200 Invalid JSON response", "200 ok" },
            { answer (std::string (1000000, '['), 200), "200 Invalid JSON response", "200 ok" },
            { answer ("<!DOCTYPE html><h1>Welcome to our hotel</h1>", 200), "200 Invalid JSON response", "200 Invalid JSON response" },
            { answer (R"({"error": "Busy"})", 200), "200 Busy", "200 ok" },
            { answer (R"({"error": "Second", "detail": "First"})", 404), "404 First", "404 First" },
            { answer (R"({"error": "Muted"})", 403), "403 Muted", "403 Muted" },
            { answer ("<html>\xff\xf0", 500), "500 HTTP 500", "500 HTTP 500" },
            { whole.substr (0, whole.size() - 4), "0 Network error or connection failed", "0 Failed to connect" },
        };

        for (const auto& row : cases)
        {
            LoopbackServer server ([&row] (const juce::String&) { return row.bytes; });
            expectEquals (describe (chatProtocol::get (server.address(), "t", {})), juce::String (row.toGet));
            expectEquals (describe (chatProtocol::post (server.address(), jsonObject ({}), "t", {})), juce::String (row.toPost));
        }

        beginTest ("messages are decoded by the keys they have, and dropped without an id");
        const auto messages = chatProtocol::parseMessages (parseJson (R"([
            { "id": 5000000000, "user_display_name": null, "username": "u", "content": "\ud83e\udd41", "message_text": "no",
              "user_email": "ADA@x.y", "created_at": "2020-01-01T10:00:00.250999+01:00" },
            { "id": 2, "user_email": "Staff@Korvane.example", "message_text": "old", "message_type": "SYSTEM", "created_at": "yesterday" },
            { "id": 3, "username": "mod", "message_type": "moderator" },
            { "id": 0, "content": "dropped" }, { "content": "dropped" }, 7, [] ])"), "ada@X.y");

        expectEquals ((int) messages.size(), 3);
        const auto &own = messages.at (0), &staff = messages.at (1), &moderator = messages.at (2);

        expect (own.id == 5000000000 && own.displayName.empty() && own.content == "🥁" && own.isOwnMessage && ! own.isStaff);
        expectEquals (toEpochMs (own.timestamp), (juce::int64) 1577869200250);
        expect (staff.displayName == "Staff" && staff.content == "old" && staff.type == chatProtocol::MessageType::System && staff.isStaff);
        expect (std::chrono::system_clock::now() - staff.timestamp < std::chrono::minutes (1));
        expect (moderator.displayName == "mod" && moderator.isStaff && ! moderator.isOwnMessage && moderator.timestamp == WallTime());
        expect (! chatProtocol::parseMessage (jsonObject ({ { "id", 1 } }), {}).isOwnMessage);
    }
};

static ChatProtocolTests chatProtocolTests;

} // namespace kv5
