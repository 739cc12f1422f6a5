#pragma once

#include "core/ServiceRegistry.h"

namespace kv5
{

/** The user's account for the online community features, which other services find as "account". */
class AccountSession final : public IService
{
public:
    void initialise() override;
    void shutdown() override;
};

} // namespace kv5
