#include "community/account/CallbackListener.h"
#include "core/DataPaths.h"
#include "support/CommunityFixture.h"
#include "support/FullDisk.h"
#include "support/RecordedLog.h"

namespace kv5
{

namespace
{
/** A sign-in that has opened its page, with the test as the browser. */
struct WaitingSignIn
{
    explicit WaitingSignIn (const juce::String& server = "http://127.0.0.1:1") : serverUrl (server.toStdString()) { start(); }

    void start()
    {
        std::promise<juce::String> opened;
        authenticator.openBrowser = [&opened] (const juce::String& page) { return opened.set_value (page), true; };
        result.reset();
        authenticator.startAuthentication (serverUrl, [this] (const auto& outcome) { result = outcome; });

        address = opened.get_future().get();
        port = address.fromFirstOccurrenceOf ("callback_port=", false, false).getIntValue();
        state = address.fromFirstOccurrenceOf ("state=", false, false).upToFirstOccurrenceOf ("&", false, false);
    }

    std::unique_ptr<juce::StreamingSocket> connect (const juce::String& beginning = {}) const
    {
        auto socket = std::make_unique<juce::StreamingSocket>();
        socket->connect ("127.0.0.1", port);
        socket->write (beginning.toRawUTF8(), (int) beginning.getNumBytesAsUTF8());
        return socket;
    }

    HttpResponse visit (const juce::String& path) const { return HttpRequest ("http://127.0.0.1:" + juce::String (port) + path.replace ("<state>", state)).send(); }

    /** The error, or the token. */
    juce::String waitForResult()
    {
        return ! pumpMessagesUntil ([this] { return result.has_value(); }) ? "no result" : result->success ? result->accessToken : result->error;
    }

    const std::string serverUrl;
    juce::String address, state;
    int port = 0;
    std::optional<OAuthBrowserAuthenticator::AuthResult> result;
    OAuthBrowserAuthenticator authenticator;
};
} // namespace

struct SignInTests : juce::UnitTest
{
    SignInTests() : UnitTest ("SignIn", "community") {}

    void runTest() override
    {
        testHalfTakenPort();
        testUnrulyBrowser();
        testCallbacks();
        testEndsWithoutCallback();
        testExchange();
        testAccount();
    }

    void testHalfTakenPort()
    {
        beginTest ("passes over a port that another program holds on one of the two addresses");
        juce::StreamingSocket squatter;
        auto port = 9876;

        while (port < 9900 && ! squatter.createListener (port, "127.0.0.1"))
            ++port;

        const CallbackListener listener;
        expect (listener.getPort() != 0 && listener.getPort() != port);
    }

    void testUnrulyBrowser()
    {
        beginTest ("gets past a taken port, spare connections and stray requests, and writes no secret down");
        const RecordedLog log;
        const CallbackListener squatter;
        WaitingSignIn signIn;

        expect (signIn.port != squatter.getPort() && signIn.port >= 9876 && signIn.port <= 9900);
        expect (signIn.state.length() == 64 && signIn.state.containsOnly ("0123456789abcdef"));
        expectEquals (signIn.address, "http://127.0.0.1:1/auth/app-login?callback_host=localhost&callback_port=" + juce::String (signIn.port)
                                          + "&state=" + signIn.state + "&product_id=KV5&app_version=" KORVANE_VERSION);

        const auto silent = signIn.connect(), halfSpoken = signIn.connect ("GET /callback?state=");
        signIn.connect ("GET /gone HTTP/1.1\r\n\r\n")->close();
        signIn.connect (juce::String::repeatedString ("x", 20000))->close();

        for (const auto* path : { "/favicon.ico", "/callback", "/callback?" })
            expectEquals (signIn.visit (path).statusCode, 404);

        expect (signIn.visit ("/callback?token=first&STATE=<state>&success=true&token=s3cr%2Bt+1&email=a%40b.c&x&=y").text().contains ("Authorization Complete!"));
        expectEquals (signIn.waitForResult(), juce::String ("s3cr+t 1"));
        expect (signIn.result->email == "a@b.c" && ! signIn.authenticator.isRunning());

        const auto trace = getLogDirectory().getChildFile ("oauth_debug.txt").loadFileAsString();
        expect (trace.contains ("Still waiting... elapsed: 0s, shouldStop: false\r\n"));

        for (const auto& secret : { juce::String ("s3cr"), signIn.state.substring (0, 9) })
            expect (log.count (secret) == 0 && ! trace.contains (secret), secret);
    }

    void testCallbacks()
    {
        beginTest ("a bad callback fails in the browser too, and the next sign-in can start at once");
        const std::pair<const char*, const char*> cases[] {
            { "state=guess&success=true&token=t&error=x", "Security verification failed. Please try again." },
            { "success=true&token=%F0", "Security verification failed. Please try again." },
            { "state=<state>&success=true&token=t&error=Account+locked", "Account locked" },
            { "state=<state>&success=True&token=t", "Authentication failed on server" },
        };

        WaitingSignIn signIn;

        for (const auto& [query, error] : cases)
        {
            const auto page = signIn.visit (juce::String ("/callback?") + query).text();
            expect (page.contains ("Authorization failed.") && ! page.contains ("Complete"), query);
            expectEquals (signIn.waitForResult(), juce::String (error));

            const auto oldState = signIn.state;
            signIn.start();
            expect (signIn.state != oldState);
        }
    }

    void testEndsWithoutCallback()
    {
        beginTest ("a second start is turned away; cancelling doesn't wait for a silent connection");
        WaitingSignIn signIn;
        auto& authenticator = signIn.authenticator;
        const auto silent = signIn.connect();
        juce::StringArray errors;
        const auto noteError = [&errors] (const auto& result) { errors.add (result.error); };

        authenticator.startAuthentication ({}, noteError);
        expect (errors.isEmpty() && authenticator.isRunning());
        expectLessThan (secondsFor ([&] { authenticator.cancelAuthentication(); }), 1.5);
        expectEquals (signIn.waitForResult(), juce::String ("Authentication cancelled"));
        expectEquals (errors[0], juce::String ("Authentication already in progress"));

        beginTest ("a browser that never comes back, or doesn't open");
        authenticator.timeoutMs = 0;
        signIn.start();
        expectEquals (signIn.waitForResult(), juce::String ("Authentication timed out. Please try again."));

        authenticator.openBrowser = [] (const juce::String&) { return false; };
        authenticator.startAuthentication ({}, noteError);
        expect (pumpMessagesUntil ([&] { return errors[1].startsWith ("Failed to open browser."); }));
    }

    void testExchange()
    {
        beginTest ("a code is exchanged for a token, and neither is logged");
        const RecordedLog log;
        CommunityServer server;
        WaitingSignIn signIn (server.address());

        const std::pair<std::string, const char*> cases[] {
            { LoopbackServer::answer (R"({"success": true, "token": "s3cret"})"), "s3cret" },
            { LoopbackServer::answer ("{}"), "Authentication failed" },
            { LoopbackServer::answer ("[]"), "Invalid response from account server" },
            { LoopbackServer::answer (R"({"error": "Used"})", 400), "Used" },
            { LoopbackServer::answer ("", 502), "Account server returned error: 502" },
            { "garbage", "Failed to connect to account server" },
        };

        for (const auto& row : cases)
        {
            server.setMischief ([bytes = row.first, state = signIn.state] (const juce::String& request)
                                {
                                    const auto form = "*name=\"json\"*{\"code\": \"s3code\", \"state\": \"" + state + "\"}\r\n--*";
                                    return request.matchesWildcard ("POST /auth/token-exchange *multipart/form-data" + form, false) ? std::optional (bytes) : std::nullopt;
                                });

            const auto result = signIn.authenticator.exchangeCodeForToken ("s3code");
            expectEquals (juce::String (result.success ? result.accessToken : result.error), juce::String (row.second));
        }

        expectEquals (log.count ("s3c") + log.count (signIn.state), 0);
    }

    void testAccount()
    {
        beginTest ("the account stays signed in from run to run");
        CommunityFixture fixture;
        auto& account = fixture.account;
        const auto isSignedIn = [&] { return account.getAccessToken() == CommunityServer::token && account.getSignedInEmail() == CommunityServer::email; };

        expect (account.getAccessToken().empty());
        expectEquals (fixture.signIn(), juce::String ("ok"));
        expect (isSignedIn() && ! account.isBrowserAuthInProgress());

        account.shutdown();
        expect (account.getAccessToken().empty() && account.getSignedInEmail().empty());
        expectEquals (fixture.signIn(), juce::String ("Service not initialised"));
        account.initialise();
        expect (isSignedIn());

        beginTest ("a sign-in that brings no token, or can't be saved, fails and changes nothing");
        const auto signInWith = [&] (const juce::String& parameters)
        {
            fixture.server.setMischief ([parameters] (const juce::String& request)
                                        {
                                            const auto rest = request.fromFirstOccurrenceOf ("callback_port=", false, false).upToFirstOccurrenceOf (" ", false, false);
                                            const auto target = "http://127.0.0.1:" + rest.replaceFirstOccurrenceOf ("&", "/callback?") + "&success=true&email=b" + parameters;
                                            return "HTTP/1.1 302 Found\r\nContent-Length: 0\r\nLocation: " + target.toStdString() + "\r\n\r\n";
                                        });
            return fixture.signIn();
        };

        expectEquals (signInWith ({}), juce::String ("Authentication failed on server"));
        const auto onFullDisk = [&] { return FullDisk (20), signInWith ("&token=other"); }();
        expectEquals (onFullDisk, juce::String ("The sign-in could not be saved on this computer."));
        expect (isSignedIn());

        beginTest ("an expired token is still handed out");
        expectEquals (signInWith ("&token=old&expires_at=2001-01-01T00:00:00Z"), juce::String ("ok"));
        expect (account.getAccessToken() == "old" && ! SecureSessionManager().isSessionValid ("account"));

        beginTest ("quitting in the middle of a sign-in ends it without a call");
        auto wasCalled = false;
        {
            AccountSession quitting ([] (const juce::String&) { return true; });
            quitting.initialise();
            quitting.startBrowserAuthentication ([&] (bool, const std::string&) { wasCalled = true; });
            quitting.shutdown();
            expect (! quitting.isBrowserAuthInProgress());
        }
        expect (deliverPostedMessages() && ! wasCalled);
    }
};

static SignInTests signInTests;

} // namespace kv5
