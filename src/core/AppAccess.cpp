#include "core/AppAccess.h"

namespace kv5
{

static AppAccess* runningApp()
{
    return dynamic_cast<AppAccess*> (juce::JUCEApplicationBase::getInstance());
}

bool AppAccess::isStandalone()
{
    return runningApp() != nullptr;
}

ServiceRegistry* AppAccess::registry()
{
    if (auto* app = runningApp())
        return app->getRegistry();

    return ServiceLocator::registry_;
}

EventBus* AppAccess::bus()
{
    if (auto* app = runningApp())
        return app->getEventBus();

    return ServiceLocator::bus_;
}

} // namespace kv5
