#pragma once

#include "core/Juce.h"

namespace kv5
{

/** Carries notices between parts that don't hold each other.

    publish() calls the handlers of exactly that topic, in the order of their subscription, on the publisher's
    thread and outside the lock. A handler that touches the user interface posts its work to the message thread.
    A handler can still be running on another thread just after unsubscribe() returns, so what it captures must
    be guarded by a token.
*/
class EventBus
{
public:
    using Handler = std::function<void (const juce::var&)>;
    using HandlerId = juce::uint64;

    HandlerId subscribe (const std::string& topic, Handler handler);
    void unsubscribe (const std::string& topic, HandlerId id);

    /** An exception thrown by a handler ends the delivery and reaches the publisher. */
    void publish (const std::string& topic, const juce::var& payload);

private:
    struct Subscription
    {
        HandlerId id;
        Handler handler;
    };

    std::mutex mutex;
    std::atomic<HandlerId> nextId { 1 };
    std::unordered_map<std::string, std::vector<Subscription>> handlers;
};

/** The payload of a structured notice: an object with these properties. */
juce::var makePayload (std::initializer_list<juce::NamedValueSet::NamedValue> properties);

} // namespace kv5
