#pragma once

#include "core/EventBus.h"
#include "core/ServiceLocator.h"
#include "core/ServiceRegistry.h"

namespace kv5
{

/** What the running application offers to everybody. App derives from it, so that nobody links the window to reach a service. */
class AppAccess
{
public:
    virtual ~AppAccess() = default;

    /** False when the code runs inside a plug-in host or another program. */
    static bool isStandalone();

    /** The registry of the running application, else of the ServiceLocator; null when there is none. */
    static ServiceRegistry* registry();

    /** The event bus of the running application, else of the ServiceLocator; null when there is none. */
    static EventBus* bus();

    /** Null when the key is unknown or holds another class. */
    template <class Service>
    static Service* service (const std::string& key)
    {
        auto* services = registry();
        return services != nullptr ? dynamic_cast<Service*> (services->get (key)) : nullptr;
    }

protected:
    virtual ServiceRegistry* getRegistry() noexcept = 0;
    virtual EventBus* getEventBus() noexcept = 0;
};

} // namespace kv5
