#pragma once

#include "core/NamedPage.h"

namespace kv5
{

/** Shows the community's web site inside the program. */
class CommunityPage : public NamedPage
{
public:
    CommunityPage() : NamedPage ("Community Hub") {}

    std::function<void()> onBack;
};

} // namespace kv5
