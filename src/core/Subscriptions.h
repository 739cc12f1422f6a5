#pragma once

#include "core/EventBus.h"
#include "core/Liveness.h"

namespace kv5
{

/** The topics that an object of the message thread listens to, for as long as it lives. The bus must outlive it. */
class Subscriptions
{
public:
    Subscriptions() = default;
    ~Subscriptions() { clear(); }

    /** The handler runs on the message thread: at once for a notice published there, else posted. */
    void add (EventBus& bus, const std::string& topic, EventBus::Handler handler);

    /** Also drops the notices that are on their way. */
    void clear();

private:
    struct Entry
    {
        EventBus* bus;
        std::string topic;
        EventBus::HandlerId id;
        std::unique_ptr<Liveness> liveness;
    };

    std::vector<Entry> entries;

    JUCE_DECLARE_NON_COPYABLE (Subscriptions)
};

} // namespace kv5
