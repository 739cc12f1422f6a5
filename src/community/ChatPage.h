#pragma once

#include "core/NamedPage.h"

namespace kv5
{

/** The community chat. */
class ChatPage : public NamedPage
{
public:
    ChatPage() : NamedPage ("Community Chat") {}

    std::function<void()> onBack;

    void connectToChat() {}
    void disconnectFromChat() {}
};

} // namespace kv5
