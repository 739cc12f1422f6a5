#pragma once

#include "core/NamedPage.h"

namespace kv5
{

/** Runs any variation engine on a file of the user's choice. */
class EngineLabPage : public NamedPage
{
public:
    EngineLabPage() : NamedPage ("Engine Lab") {}
};

} // namespace kv5
