#include "community/chat/ChatRules.h"

namespace kv5
{

struct ChatRulesTests : juce::UnitTest
{
    ChatRulesTests() : UnitTest ("ChatRules", "community") {}

    /** Each row is a text and the beginning of the reason for refusing it. */
    void expectVerdicts (bool (*validate) (const std::string&, std::string&), std::initializer_list<std::pair<std::string, const char*>> rows)
    {
        for (const auto& [text, reason] : rows)
        {
            std::string error = "ok";
            expect (validate (text, error) == (juce::String (reason) == "ok"), text);
            expect (juce::String (error).startsWith (reason), text + ": " + error);
        }
    }

    void runTest() override
    {
        beginTest ("messages: length in bytes, then links, then e-mail addresses");
        expectVerdicts (chatRules::validateContent,
                        { { "a", "Message too short" }, { "ñ", "ok" }, { "  ", "ok" },
                          { std::string (500, 'a'), "ok" }, { std::string (499, 'a') + "ñ", "Message too long" },
                          { "HTTP://x", "Links" }, { "awww.nice", "Links" }, { "Beats.COM", "Links" }, { "808.io/kit", "Links" },
                          { "a.company and b.com\nnow", "Links" }, { "me@beats.com", "Links" },
                          { "beats.com, really", "ok" }, { ".com", "ok" }, { "dot .com", "ok" }, { "é.com", "ok" },
                          { "me@beats.studio", "Email" }, { "hi _@-.x1 there", "Email" },
                          { "@you me@beats.studio", "ok" }, { "see @beats.studio", "ok" }, { "me@.studio", "ok" }, { "kick@120.5 bpm", "ok" } });

        beginTest ("nicknames");
        expectVerdicts (chatRules::validateNickname,
                        { { "a", "Nickname too short" }, { " DJ_808 ", "ok" }, { std::string (30, 'a'), "ok" }, { std::string (31, 'a'), "Nickname too long" },
                          { "a-b", "Nickname can only" }, { "José", "Nickname can only" } });

        using namespace std::chrono_literals;
        const auto start = std::chrono::steady_clock::now();
        chatRules::SendHistory history;

        beginTest ("a repeat is refused for less than 30 seconds, an eleventh message for 10");
        for (int i = 0; i < 10; ++i)
        {
            expect (history.checkRateLimit (start));
            history.record ("Hello " + std::to_string (i), start);
        }

        expect (history.isDuplicate ("  hELLO 0 ", start + 30s - 1ms) && ! history.isDuplicate ("Hello 0", start + 30s));
        expect (! history.checkRateLimit (start + 10s) && history.checkRateLimit (start + 10s + 1ms));

        beginTest ("only the last twenty messages count as repeats");
        for (int i = 10; i < 21; ++i)
            history.record ("Hello " + std::to_string (i), start);

        expect (! history.isDuplicate ("Hello 0", start) && history.isDuplicate ("Hello 1", start));
    }
};

static ChatRulesTests chatRulesTests;

} // namespace kv5
