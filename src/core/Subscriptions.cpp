#include "core/Subscriptions.h"

namespace kv5
{

void Subscriptions::add (EventBus& bus, const std::string& topic, EventBus::Handler handler)
{
    auto liveness = std::make_unique<Liveness>();

    const auto deliver = [token = liveness->token(), handle = std::move (handler)] (const juce::var& payload)
    {
        if (token)
            handle (payload);
    };

    const auto id = bus.subscribe (topic, [deliver] (const juce::var& payload)
                                   {
                                       if (juce::MessageManager::existsAndIsCurrentThread())
                                           deliver (payload);
                                       else
                                           juce::MessageManager::callAsync ([deliver, payload] { deliver (payload); });
                                   });

    entries.push_back ({ &bus, topic, id, std::move (liveness) });
}

void Subscriptions::clear()
{
    for (const auto& entry : entries)
        entry.bus->unsubscribe (entry.topic, entry.id);

    entries.clear();
}

} // namespace kv5
