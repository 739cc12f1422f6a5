#pragma once

#include "app/core/EventBus.h"
#include "app/core/NamedPage.h"

namespace kv5
{

class MentorService;

/** The tutorials. */
class MentorPage : public NamedPage
{
public:
    MentorPage (MentorService&, EventBus&) : NamedPage ("Tutorials") {}
};

} // namespace kv5
