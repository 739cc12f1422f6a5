#pragma once

#include "core/Liveness.h"
#include "core/WebLink.h"

namespace kv5
{

class CallbackListener;

/** Signs the user in through the default browser, one sign-in at a time.

    Its thread opens the account server's page and waits for the browser to bring the result to a CallbackListener.
    Neither the log nor the trace file ever gets a token, or more of the state token than its beginning.
*/
class OAuthBrowserAuthenticator : private juce::Thread
{
public:
    struct AuthResult
    {
        bool success = false;
        std::string error; ///< For the user.
        std::string accessToken;
        std::string email;
        std::string expiresAt; ///< ISO 8601, or empty.
    };

    using Callback = std::function<void (const AuthResult&)>;
    using BrowserOpener = std::function<bool (const juce::String& address)>;

    OAuthBrowserAuthenticator();
    ~OAuthBrowserAuthenticator() override;

    /** Both are used by the thread: set them before starting. */
    BrowserOpener openBrowser = openWebLink;
    int timeoutMs = 300000;

    /** The callback gets one result, later and on the message thread, unless this object is gone by then. */
    void startAuthentication (const std::string& serverUrl, Callback callback);

    /** Waits a moment for the thread, which ends with a result that says so. */
    void cancelAuthentication();

    bool isRunning() const noexcept { return isRunning_; }

    /** Asks the server of the last sign-in to turn a code into a token. Blocks: for workers. */
    AuthResult exchangeCodeForToken (const std::string& code, const std::function<bool()>& shouldStop = {}) const;

    /** 64 hexadecimal digits that can't be guessed: they are the only proof that a callback is the awaited one. */
    static std::string generateStateToken();
    static std::string urlEncode (const std::string& text);

private:
    void run() override;
    AuthResult signIn();
    bool openSignInPage (int callbackPort) const;
    std::optional<AuthResult> waitForCallback (CallbackListener&) const;
    AuthResult readCallback (const juce::String& query) const;
    void deliver (Callback, const AuthResult&) const;

    // Written only while the thread rests.
    std::string serverUrl_, stateToken_;
    Callback callback_;

    std::atomic<bool> isRunning_ { false }, shouldStop_ { false };
    Liveness liveness_;
};

} // namespace kv5
