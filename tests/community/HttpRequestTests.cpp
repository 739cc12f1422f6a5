#include "community/HttpRequest.h"
#include "core/Text.h"
#include "support/LoopbackServer.h"
#include "support/MessageLoop.h"

#include <future>

namespace kv5
{

struct HttpRequestTests : juce::UnitTest
{
    HttpRequestTests() : UnitTest ("HttpRequest", "community") {}

    void runTest() override
    {
        beginTest ("sends query, headers and body as they are, and returns an error status with its body");
        {
            LoopbackServer echo ([] (const juce::String& request) { return LoopbackServer::answer (request.toStdString(), 401); });
            const auto body = utf8 ("{\"content\": \"¡hola!\"}");
            const auto response = HttpRequest (echo.address ("/send?key=a%2Fb+c")).withHeader ("Authorization", "Bearer t\r\nEvil: 1").withBody (body).send();

            expectEquals (response.statusCode, 401);
            expect (response.text().startsWith ("POST /send?key=a%2Fb+c HTTP"), response.text());
            expect (response.text().contains ("\r\nAuthorization: Bearer tEvil: 1\r\n"));
            expect (response.text().endsWith ("\r\n\r\n" + body));
            expect (HttpRequest (echo.address ("/history")).send().text().startsWith ("GET /history HTTP"));
        }

        beginTest ("takes only a whole answer within the size limit");
        {
            const auto whole = LoopbackServer::answer ("12345678");
            const std::pair<std::string, bool> cases[] = { { whole, true },
                                                           { LoopbackServer::answer (""), true },
                                                           { LoopbackServer::answer ("123456789"), false },
                                                           { whole.substr (0, whole.size() - 3), false },
                                                           { "garbage", false } };

            for (const auto& row : cases)
            {
                LoopbackServer server ([&row] (const juce::String&) { return row.first; });
                expect (HttpRequest (server.address()).withSizeLimit (8).send().arrived() == row.second, row.first);
            }
        }

        beginTest ("reads no local file, not even when a server redirects to one");
        {
            const juce::TemporaryFile file;
            file.getFile().replaceWithText ("private");
            const auto address = "file://" + file.getFile().getFullPathName();
            LoopbackServer server ([&] (const juce::String&) { return "HTTP/1.1 302 Found\r\nContent-Length: 0\r\nLocation: " + address.toStdString() + "\r\n\r\n"; });

            expect (HttpRequest (address).send().body.isEmpty());
            expect (HttpRequest (server.address()).send().body.isEmpty());
        }

        beginTest ("can be given up while the server hangs");
        {
            LoopbackServer silent ([] (const juce::String&) { return std::string(); });
            HttpRequest request (silent.address());
            auto response = std::async (std::launch::async, [&] { return request.withTimeout (60000).send(); });

            expect (pumpMessagesUntil ([&] { return silent.getNumRequests() == 1; }));
            request.cancel();
            expect (response.wait_for (std::chrono::seconds (10)) == std::future_status::ready);
            expect (! response.get().arrived());

            // Nothing has been said yet when a handshake hangs.
            const auto startMs = juce::Time::getMillisecondCounter();
            const auto elapsedMs = [startMs] { return juce::Time::getMillisecondCounter() - startMs; };
            HttpRequest (silent.address().replace ("http", "https")).withTimeout (20000).send ([&] { return elapsedMs() > 1000; });
            expectLessThan ((int) elapsedMs(), 10000);
        }
    }
};

static HttpRequestTests httpRequestTests;

} // namespace kv5
