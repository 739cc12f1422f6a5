#pragma once

#include "community/account/OAuthBrowserAuthenticator.h"
#include "community/account/SecureSessionManager.h"
#include "core/ServiceRegistry.h"

namespace kv5
{

/** The user's account for the online community features, which other services find as "account".

    Address, token and e-mail may be asked for on any thread; the rest belongs to the message thread.
*/
class AccountSession final : public IService
{
public:
    explicit AccountSession (OAuthBrowserAuthenticator::BrowserOpener openBrowser = openWebLink) : openBrowser_ (std::move (openBrowser)) {}

    /** Takes up the session that an earlier run has stored. */
    void initialise() override;
    void shutdown() override;

    std::string getServerUrl() const;

    /** Read from disk; empty when nobody has signed in. Whether it has expired is for the server to say. */
    std::string getAccessToken() const;
    std::string getSignedInEmail() const;

    using Completion = std::function<void (bool success, const std::string& message)>;

    /** The completion is called once, later. A success means that the session is stored. */
    void startBrowserAuthentication (Completion onComplete);

    /** Waits a moment for it to end, so that another can start at once. */
    void cancelBrowserAuthentication();
    bool isBrowserAuthInProgress() const;

private:
    void onBrowserAuthResult (const OAuthBrowserAuthenticator::AuthResult&, const Completion&);
    std::optional<SecureSessionManager::SessionData> retrieveSession() const;
    bool storeSession (const OAuthBrowserAuthenticator::AuthResult&);

    mutable std::mutex mutex_; ///< For the next two; taken before the store's own.
    std::string signedInEmail_;
    std::unique_ptr<SecureSessionManager> store_; ///< Exists while initialised.

    const OAuthBrowserAuthenticator::BrowserOpener openBrowser_;
    std::unique_ptr<OAuthBrowserAuthenticator> authenticator_;
};

} // namespace kv5
