#include "core/ServiceRegistry.h"

namespace kv5
{

namespace
{

constexpr std::array visitingOrder {
    "account",
    "midi_mapping",
    "chat",
    "beatAnalysis",
    "fullSong.separation",
    "update_checker",
    "mentor",
    "audio",
    "variation",
    "smode",
    "processing.coordinator",
    "variation.generator",
};

/** Keys that are not in the table come last, in the order of their registration. */
size_t visitingRank (const std::string& key)
{
    return (size_t) std::distance (visitingOrder.begin(), std::find (visitingOrder.begin(), visitingOrder.end(), key));
}

} // namespace

ServiceRegistry::~ServiceRegistry()
{
    for (auto& entry : entries)
        entry.service.reset();
}

void ServiceRegistry::registerService (const std::string& key, std::unique_ptr<IService> service)
{
    for (auto& entry : entries)
    {
        if (entry.key == key)
        {
            entry.service = std::move (service);
            return;
        }
    }

    const auto position = std::upper_bound (entries.begin(), entries.end(), visitingRank (key),
                                            [] (size_t rank, const Entry& entry) { return rank < visitingRank (entry.key); });
    entries.insert (position, { key, std::move (service) });
}

IService* ServiceRegistry::get (const std::string& key) const
{
    for (const auto& entry : entries)
        if (entry.key == key)
            return entry.service.get();

    return nullptr;
}

void ServiceRegistry::initialiseAll()
{
    for (auto& entry : entries)
        if (entry.service != nullptr)
            entry.service->initialise();
}

void ServiceRegistry::shutdownAll()
{
    for (auto& entry : entries)
        if (entry.service != nullptr)
            entry.service->shutdown();
}

} // namespace kv5
