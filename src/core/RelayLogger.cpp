#include "core/RelayLogger.h"

namespace kv5
{

RelayLogger& RelayLogger::shared()
{
    static auto* relay = []
    {
        auto* created = new RelayLogger();
        setCurrentLogger (created);
        return created;
    }();

    return *relay;
}

void RelayLogger::setTarget (Target newTarget)
{
    const std::lock_guard closed (turnstile);
    const std::unique_lock lock (inUse);
    target = std::move (newTarget);
}

void RelayLogger::logMessage (const juce::String& message)
{
    {
        const std::lock_guard pass (turnstile);
    }

    const std::shared_lock lock (inUse);

    if (target != nullptr)
        target (message);
    else
        outputDebugString (message);
}

} // namespace kv5
