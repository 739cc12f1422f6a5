#pragma once

#include "core/Juce.h"

/** Runs the message loop until the condition holds; false when the time is over before. */
inline bool pumpMessagesUntil (const std::function<bool()>& condition, int timeoutMs = 10000)
{
    const auto end = juce::Time::getMillisecondCounter() + (juce::uint32) timeoutMs;

    while (! condition())
    {
        if (juce::Time::getMillisecondCounter() > end)
            return false;

        juce::MessageManager::getInstance()->runDispatchLoopUntil (2);
    }

    return true;
}

/** Delivers what was posted before the call; false when that takes too long. */
inline bool deliverPostedMessages()
{
    const auto isReached = std::make_shared<bool> (false);
    juce::MessageManager::callAsync ([isReached] { *isReached = true; });
    return pumpMessagesUntil ([isReached] { return *isReached; });
}
