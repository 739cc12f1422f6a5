#pragma once

#include "core/Juce.h"

namespace kv5
{

/** A long-lived part of the program, owned by the ServiceRegistry. */
class IService
{
public:
    virtual ~IService() = default;

    virtual void initialise() = 0;
    virtual void shutdown() = 0;
};

/** Owns the services and finds them by key.

    Filled on the message thread during start-up, read-only afterwards, so get() needs no lock.
    Services are initialised, shut down and destroyed in one fixed order, whatever the order of their
    registration; what one needs of another is wired before initialiseAll().
*/
class ServiceRegistry
{
public:
    ServiceRegistry() = default;
    ~ServiceRegistry();

    /** A service already held under this key is deleted without a call to its shutdown(). */
    void registerService (const std::string& key, std::unique_ptr<IService> service);

    /** Null when nothing is registered under the key. */
    IService* get (const std::string& key) const;

    void initialiseAll();
    void shutdownAll();

private:
    struct Entry
    {
        std::string key;
        std::unique_ptr<IService> service;
    };

    std::vector<Entry> entries; // in visiting order

    JUCE_DECLARE_NON_COPYABLE (ServiceRegistry)
};

} // namespace kv5
