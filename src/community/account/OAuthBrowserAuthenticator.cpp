#include "community/account/OAuthBrowserAuthenticator.h"
#include "community/account/CallbackListener.h"
#include "community/HttpRequest.h"
#include "core/DataPaths.h"
#include "core/ErrorText.h"
#include "core/Json.h"
#include "core/TaggedLog.h"
#include "core/Text.h"

#include <random>

namespace kv5
{

namespace
{
using AuthResult = OAuthBrowserAuthenticator::AuthResult;

constexpr TaggedLog logLine { "[OAuth] " };

constexpr int passMs = 50; // how long a cancel may have to wait
constexpr int traceIntervalMs = 10000;
constexpr int cancelTimeoutMs = 5000;
constexpr int exchangeTimeoutMs = 10000;
constexpr size_t numStateBytes = 32;

constexpr auto listenerFailure = "Failed to start local authentication server";

juce::String makePage (const juce::String& title, const juce::String& colour, const juce::String& icon, const juce::String& content)
{
    return "<!DOCTYPE html><html><head><title>" + title + "</title><style>"
           "body { font-family: 'Segoe UI', sans-serif; background: #050506; color: #fafafa; display: flex; align-items: center; "
           "justify-content: center; min-height: 100vh; margin: 0; }"
           ".container { text-align: center; padding: 2rem; }"
           ".icon { font-size: 4rem; color: " + colour + "; }"
           "h1 { color: " + colour + "; margin: 1rem 0; }"
           "p { color: #a1a1aa; }"
           "</style></head><body><div class='container'><div class='icon'>" + icon + "</div>" + content + "</div></body></html>";
}

juce::String pageFor (const AuthResult& result)
{
    if (result.success && ! result.accessToken.empty())
        return makePage ("Success", "#22c55e", "&#10004;", "<h1>Authorization Complete!</h1><p>You can close this window and return to Korvane.</p>");

    return makePage ("Failed", "#ef4444", "&#10008;", "<p>Authorization failed. Return to Korvane and try again.</p>");
}

void trace (const juce::String& text)
{
    static std::mutex mutex;
    const std::lock_guard lock (mutex);
    getLogDirectory().getChildFile ("oauth_debug.txt").appendText ("[" + juce::Time::getCurrentTime().toString (true, true, true, false) + "] " + text + "\n");
}

AuthResult failure (const juce::String& logText, const juce::String& error)
{
    logLine (logText);
    return { false, error.toStdString(), {}, {}, {} };
}

template <class Fields>
AuthResult successWith (const Fields& field)
{
    return { true, {}, field ("token").toStdString(), field ("email").toStdString(), field ("expires_at").toStdString() };
}

juce::StringPairArray parseQuery (const juce::String& query)
{
    juce::StringPairArray parameters;

    for (const auto& piece : juce::StringArray::fromTokens (query, "&", {}))
    {
        if (const auto equals = piece.indexOfChar ('='); equals > 0)
        {
            // Escapes can spell bytes that are no UTF-8.
            const auto bytes = juce::URL::removeEscapeChars (piece.substring (equals + 1)).toStdString();
            parameters.set (piece.substring (0, equals), juce::String::createStringFromData (bytes.data(), (int) bytes.size()));
        }
    }

    return parameters;
}

/** Names and lengths, for the log. */
juce::String withoutValues (const juce::StringPairArray& parameters)
{
    juce::StringArray pieces;

    for (const auto& name : parameters.getAllKeys())
        pieces.add (name + "(" + juce::String (parameters[name].length()) + ")");

    return pieces.joinIntoString (" ").substring (0, 100);
}

juce::String beginningOf (const std::string& stateToken)
{
    return stateToken.substr (0, 8) + "...";
}

AuthResult readExchange (const HttpResponse& response)
{
    if (! response.arrived())
        return failure ("ERROR: Failed to connect to token exchange endpoint", "Failed to connect to account server");

    const juce::String status (response.statusCode);
    logLine ("Token exchange response status: " + status);
    logLine ("Response length: " + juce::String (response.text().length()));

    const auto answer = parseJson (response.text());
    const auto field = [&answer] (const char* key) { return answer[key].toString(); };

    if (response.statusCode != 200)
        return failure ("ERROR: Token exchange failed with status " + status,
                        field ("error").isNotEmpty() ? field ("error") : "Account server returned error: " + status);

    if (! isJsonObject (answer))
        return failure ("ERROR: Invalid JSON response from server", "Invalid response from account server");

    if (! (bool) answer["success"])
    {
        const auto error = answer.getProperty ("error", "Authentication failed").toString();
        return failure ("Token exchange failed: " + error, error);
    }

    logLine ("Token exchange successful!");
    logLine ("  Email: " + field ("email"));
    return successWith (field);
}
} // namespace

OAuthBrowserAuthenticator::OAuthBrowserAuthenticator() : juce::Thread ("OAuthAuthenticator")
{
    logLine ("OAuthBrowserAuthenticator created");
}

OAuthBrowserAuthenticator::~OAuthBrowserAuthenticator()
{
    trace ("~OAuthBrowserAuthenticator DESTRUCTOR called!");
    cancelAuthentication();
    waitForThreadToExit (-1);
    logLine ("OAuthBrowserAuthenticator destroyed");
}

void OAuthBrowserAuthenticator::startAuthentication (const std::string& serverUrl, Callback callback)
{
    logLine ("=== Starting OAuth authentication ===");
    logLine ("Server: " + serverUrl);

    if (isRunning_.exchange (true))
    {
        deliver (std::move (callback), failure ("ERROR: Authentication already in progress", "Authentication already in progress"));
        return;
    }

    waitForThreadToExit (-1); // the last run has nothing left to do but return

    serverUrl_ = serverUrl;
    callback_ = callback;
    shouldStop_ = false;
    stateToken_ = generateStateToken();
    logLine ("Generated state token: " + beginningOf (stateToken_));

    if (! startThread())
    {
        isRunning_ = false;
        deliver (std::move (callback), failure ("ERROR: Failed to start the thread", listenerFailure));
    }
}

void OAuthBrowserAuthenticator::cancelAuthentication()
{
    logLine ("Cancelling authentication");
    trace ("cancelAuthentication() called - isRunning: " + trueOrFalse (isRunning_) + ", shouldStop: " + trueOrFalse (shouldStop_));
    shouldStop_ = true;
    waitForThreadToExit (cancelTimeoutMs);
}

void OAuthBrowserAuthenticator::run()
{
    logLine ("Authentication thread started");
    trace ("OAuth thread started");
    AuthResult result;

    try
    {
        result = signIn();
    }
    catch (const std::exception& error)
    {
        result = failure ("ERROR: " + describeError (error), describeError (error));
    }

    isRunning_ = false;
    deliver (std::exchange (callback_, nullptr), result);
}

AuthResult OAuthBrowserAuthenticator::signIn()
{
    CallbackListener listener;

    if (listener.getPort() == 0)
        return failure ("ERROR: Failed to start callback server", listenerFailure);

    logLine ("Callback server started on port " + juce::String (listener.getPort()));
    trace ("Server started on port " + juce::String (listener.getPort()));

    if (! openSignInPage (listener.getPort()))
        return failure ("ERROR: Failed to open browser - check default browser settings", "Failed to open browser. Please check your default browser settings.");

    logLine ("Browser launched successfully, waiting for callback...");
    logLine ("Waiting for browser callback (timeout: " + juce::String (timeoutMs / 1000) + "s)...");
    trace ("Waiting for callback...");
    const auto result = waitForCallback (listener);

    if (shouldStop_)
        return failure ("Authentication cancelled by user", "Authentication cancelled");

    return result ? *result : failure ("ERROR: Timeout waiting for callback", "Authentication timed out. Please try again.");
}

bool OAuthBrowserAuthenticator::openSignInPage (int callbackPort) const
{
    const auto addressWith = [&] (const juce::String& state)
    {
        return juce::String (serverUrl_) + "/auth/app-login?callback_host=localhost&callback_port=" + juce::String (callbackPort)
             + "&state=" + state + "&product_id=KV5&app_version=" + juce::String (urlEncode (KORVANE_VERSION));
    };

    logLine ("Attempting to open browser...");
    logLine ("URL: " + addressWith (beginningOf (stateToken_)));

    const auto isOpen = openBrowser (addressWith (urlEncode (stateToken_)));
    logLine (juce::String ("launchInDefaultBrowser returned: ") + (isOpen ? "SUCCESS" : "FAILED"));
    return isOpen;
}

std::optional<AuthResult> OAuthBrowserAuthenticator::waitForCallback (CallbackListener& listener) const
{
    std::optional<AuthResult> result;
    int queryLength = 0;

    const auto takeCallback = [&] (const juce::String& query)
    {
        queryLength = query.length();
        result = readCallback (query);
        return pageFor (*result);
    };

    const auto startMs = juce::Time::getMillisecondCounter();
    auto outcome = CallbackListener::Outcome::waiting;

    for (int nextTraceMs = 0; outcome == CallbackListener::Outcome::waiting && ! shouldStop_; outcome = listener.serve (passMs, takeCallback))
    {
        const auto elapsedMs = (int) (juce::Time::getMillisecondCounter() - startMs);
        const auto elapsed = juce::String (elapsedMs / 1000) + "s";

        if (elapsedMs >= nextTraceMs)
        {
            trace ("Still waiting... elapsed: " + elapsed + ", shouldStop: " + trueOrFalse (shouldStop_));
            nextTraceMs = elapsedMs + traceIntervalMs;
        }

        if (elapsedMs > timeoutMs)
        {
            trace ("TIMEOUT after " + elapsed);
            break;
        }
    }

    if (shouldStop_)
        trace ("Exited wait loop - shouldStop is TRUE (cancelled)");

    trace ("waitForCallback returned, response length: " + juce::String (queryLength));
    return result;
}

AuthResult OAuthBrowserAuthenticator::readCallback (const juce::String& query) const
{
    const auto parameters = parseQuery (query);
    const auto field = [&parameters] (const char* name) { return parameters[name]; };
    logLine ("Received callback query: " + withoutValues (parameters) + "...");

    if (field ("state").toStdString() != stateToken_)
        return failure ("ERROR: State token mismatch - possible CSRF attack!", "Security verification failed. Please try again.");

    if (field ("error").isNotEmpty())
        return failure ("Auth failed: " + field ("error"), field ("error"));

    if (field ("success") != "true")
        return failure ("ERROR: Authentication not successful", "Authentication failed on server");

    logLine ("Authentication successful");
    return successWith (field);
}

void OAuthBrowserAuthenticator::deliver (Callback callback, const AuthResult& result) const
{
    if (callback != nullptr)
        callAsyncWhileAlive (liveness_, [handler = std::move (callback), result] { handler (result); });
}

AuthResult OAuthBrowserAuthenticator::exchangeCodeForToken (const std::string& code, const std::function<bool()>& shouldStop) const
{
    const auto json = juce::JSON::toString (jsonObject ({ { "code", juce::String (code) }, { "state", juce::String (stateToken_) } }), true);

    logLine ("Server: " + serverUrl_);
    logLine ("Sending token exchange request...");
    logLine ("JSON payload: code(" + juce::String (code.size()) + ") state=" + beginningOf (stateToken_));

    // The server takes the JSON as an uploaded file.
    const auto boundary = juce::Uuid().toString();
    const auto form = "--" + boundary + "\r\nContent-Disposition: form-data; name=\"json\"; filename=\"\"\r\nContent-Type: application/json\r\n"
                    + "Content-Transfer-Encoding: binary\r\n\r\n" + json + "\r\n--" + boundary + "--\r\n";

    return readExchange (HttpRequest (serverUrl_ + "/auth/token-exchange")
                             .withHeader ("Accept", "application/json")
                             .withHeader ("Content-Type", "multipart/form-data; boundary=" + boundary)
                             .withBody (form)
                             .withTimeout (exchangeTimeoutMs)
                             .send (shouldStop));
}

std::string OAuthBrowserAuthenticator::generateStateToken()
{
    std::random_device entropy;
    std::array<juce::uint8, numStateBytes> bytes;
    std::generate (bytes.begin(), bytes.end(), [&entropy] { return (juce::uint8) entropy(); });
    return juce::String::toHexString (bytes.data(), (int) bytes.size(), 0).toStdString();
}

std::string OAuthBrowserAuthenticator::urlEncode (const std::string& text)
{
    return juce::URL::addEscapeChars (text, true, true).toStdString();
}

} // namespace kv5
