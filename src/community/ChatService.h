#pragma once

#include "app/core/EventBus.h"
#include "app/core/ServiceRegistry.h"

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
