#include "community/account/AccountSession.h"
#include "community/Endpoints.h"
#include "core/TaggedLog.h"
#include "core/Text.h"

namespace kv5
{

namespace
{
constexpr TaggedLog logLine { "[AccountSession] " };
constexpr auto sessionKey = "account"; // the folder is the user's own, and has one account
} // namespace

void AccountSession::initialise()
{
    logLine ("=== initialise ===");
    const std::lock_guard lock (mutex_);

    if (store_ == nullptr)
        store_ = std::make_unique<SecureSessionManager>();

    if (const auto session = retrieveSession())
        signedInEmail_ = session->userEmail;
}

void AccountSession::shutdown()
{
    logLine ("=== shutdown ===");

    if (isBrowserAuthInProgress()) // its result could no longer be stored
        authenticator_->cancelAuthentication();

    const std::lock_guard lock (mutex_);
    store_.reset();
    signedInEmail_.clear();
}

std::string AccountSession::getServerUrl() const
{
    return Endpoints::server().toStdString();
}

std::string AccountSession::getAccessToken() const
{
    const std::lock_guard lock (mutex_);
    const auto session = retrieveSession();
    return session ? session->accessToken : std::string();
}

std::string AccountSession::getSignedInEmail() const
{
    const std::lock_guard lock (mutex_);
    return signedInEmail_;
}

void AccountSession::startBrowserAuthentication (Completion onComplete)
{
    logLine ("=== startBrowserAuthentication START ===");

    if (onComplete == nullptr)
        onComplete = [] (bool, const std::string&) {};

    if (store_ == nullptr) // only this thread changes it
    {
        logLine ("ERROR: Service not initialised");
        juce::MessageManager::callAsync ([onComplete] { onComplete (false, "Service not initialised"); });
        return;
    }

    if (authenticator_ == nullptr)
    {
        authenticator_ = std::make_unique<OAuthBrowserAuthenticator>();
        authenticator_->openBrowser = openBrowser_;
    }

    logLine ("Starting OAuth flow with server: " + getServerUrl());
    authenticator_->startAuthentication (getServerUrl(), [this, onComplete] (const auto& result) { onBrowserAuthResult (result, onComplete); });
}

void AccountSession::cancelBrowserAuthentication()
{
    logLine ("Cancelling browser authentication");

    if (authenticator_ != nullptr)
        authenticator_->cancelAuthentication();
}

bool AccountSession::isBrowserAuthInProgress() const
{
    return authenticator_ != nullptr && authenticator_->isRunning();
}

void AccountSession::onBrowserAuthResult (const OAuthBrowserAuthenticator::AuthResult& result, const Completion& onComplete)
{
    logLine ("OAuth callback received - success: " + yesOrNo (result.success));

    const auto fail = [&onComplete] (const std::string& error)
    {
        logLine ("OAuth failed: " + error);
        onComplete (false, error);
    };

    if (! result.success)
        return fail (result.error);

    logLine ("Email: " + result.email);

    if (result.accessToken.empty())
        return fail ("Authentication failed on server");

    if (! storeSession (result))
        return fail ("The sign-in could not be saved on this computer.");

    logLine ("Session stored");
    onComplete (true, "Signed in");
}

std::optional<SecureSessionManager::SessionData> AccountSession::retrieveSession() const
{
    return store_ != nullptr ? store_->retrieveSession (sessionKey) : std::nullopt;
}

bool AccountSession::storeSession (const OAuthBrowserAuthenticator::AuthResult& result)
{
    const auto expiresAt = parseWallTime (result.expiresAt).value_or (WallTime());
    const std::lock_guard lock (mutex_);

    if (store_ == nullptr || ! store_->storeSession ({ result.accessToken, result.email, 0, expiresAt, sessionKey }))
        return false;

    signedInEmail_ = result.email;
    return true;
}

} // namespace kv5
