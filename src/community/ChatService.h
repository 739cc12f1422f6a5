#pragma once

#include "core/EventBus.h"
#include "core/ServiceRegistry.h"

namespace kv5
{

/** The client of the community chat. */
class ChatService final : public IService
{
public:
    explicit ChatService (EventBus&) {}

    void initialise() override;
    void shutdown() override;
};

} // namespace kv5
