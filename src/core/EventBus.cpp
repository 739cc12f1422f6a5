#include "core/EventBus.h"
#include "core/Json.h"

namespace kv5
{

EventBus::HandlerId EventBus::subscribe (const std::string& topic, Handler handler)
{
    const std::lock_guard lock (mutex);
    const auto id = nextId.fetch_add (1);
    handlers[topic].push_back ({ id, std::move (handler) });
    return id;
}

void EventBus::unsubscribe (const std::string& topic, HandlerId id)
{
    Handler removed; // destroyed after the lock: its captures may call back into the bus

    const std::lock_guard lock (mutex);
    const auto found = handlers.find (topic);

    if (found == handlers.end())
        return;

    auto& subscriptions = found->second;
    const auto match = std::find_if (subscriptions.begin(), subscriptions.end(), [id] (const auto& s) { return s.id == id; });

    if (match != subscriptions.end())
    {
        removed = std::move (match->handler);
        subscriptions.erase (match);
    }
}

void EventBus::publish (const std::string& topic, const juce::var& payload)
{
    std::vector<Handler> toCall;

    {
        const std::lock_guard lock (mutex);
        const auto found = handlers.find (topic);

        if (found == handlers.end() || found->second.empty())
            return;

        toCall.reserve (found->second.size());

        for (const auto& subscription : found->second)
            toCall.push_back (subscription.handler);
    }

    for (const auto& handler : toCall)
        handler (payload);
}

juce::var makePayload (std::initializer_list<juce::NamedValueSet::NamedValue> properties)
{
    return jsonObject (properties);
}

} // namespace kv5
