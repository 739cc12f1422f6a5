#pragma once

#include "community/account/AccountSession.h"
#include "community/chat/ChatService.h"
#include "community/Endpoints.h"
#include "community/HttpRequest.h"
#include "core/ServiceLocator.h"
#include "support/CommunityServer.h"
#include "support/MessageLoop.h"

#include <future>

namespace kv5
{

/** Account and chat service with a local server, and a browser that follows the sign-in page. Nobody is signed in at first. */
class CommunityFixture
{
public:
    CommunityFixture()
    {
        wipeSessions();
        Endpoints::setServer (server.address());
        registry.registerService ("account", std::unique_ptr<IService> (&account));
        registry.registerService ("chat", std::unique_ptr<IService> (&chat));
        registry.initialiseAll();
    }

    ~CommunityFixture()
    {
        registry.shutdownAll();
        Endpoints::setServer ({});
        wipeSessions();
    }

    static void wipeSessions() { SecureSessionManager().getEncryptionKeyFile().getParentDirectory().deleteRecursively(); }

    /** The error, or "ok". */
    juce::String signIn()
    {
        const auto outcome = std::make_shared<juce::String>();
        account.startBrowserAuthentication ([outcome] (bool success, const std::string& message) { *outcome = success ? "ok" : message; });
        pumpMessagesUntil ([outcome] { return outcome->isNotEmpty(); });
        return *outcome;
    }

    CommunityServer server;

private:
    bool browse (const juce::String& address)
    {
        browser.add ([address] (const Worker::Job& job) { HttpRequest (address).send (job.stopCheck()); });
        return true;
    }

    Worker browser { "Browser" };

public:
    EventBus bus;
    ServiceRegistry registry; // owns the two below
    AccountSession& account = *new AccountSession ([this] (const juce::String& address) { return browse (address); });
    ChatService& chat = *new ChatService (bus);

private:
    const juce::ScopedValueSetter<ServiceRegistry*> registryInUse { ServiceLocator::registry_, &registry };
};

/** How long the call takes. */
template <class Function>
double secondsFor (Function&& function)
{
    const auto startMs = juce::Time::getMillisecondCounterHiRes();
    function();
    return (juce::Time::getMillisecondCounterHiRes() - startMs) / 1000.0;
}

} // namespace kv5
