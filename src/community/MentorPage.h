#pragma once

#include "core/EventBus.h"
#include "core/NamedPage.h"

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
