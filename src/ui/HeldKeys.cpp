#include "ui/HeldKeys.h"

namespace kv5
{

static constexpr double shortestReleaseMs = 20.0; // no finger is back that soon
static constexpr int checkIntervalMs = 5;

HeldKeys::HeldKeys (std::function<bool (int)> isKeyDown, std::function<void (int)> onReleased)
    : isDown (std::move (isKeyDown)), release (std::move (onReleased))
{
}

bool HeldKeys::press (int keyCode)
{
    return upSinceMsByKey.insert_or_assign (keyCode, std::nullopt).second;
}

bool HeldKeys::update()
{
    auto hasGoneUp = false;

    for (auto& [keyCode, upSinceMs] : upSinceMsByKey)
    {
        if (! upSinceMs && ! isDown (keyCode))
        {
            upSinceMs = juce::Time::getMillisecondCounterHiRes();
            hasGoneUp = true;
        }
    }

    if (hasGoneUp)
        startTimer (checkIntervalMs);

    return hasGoneUp;
}

void HeldKeys::releaseAll()
{
    for (const auto& key : std::exchange (upSinceMsByKey, {}))
        release (key.first);
}

void HeldKeys::timerCallback()
{
    const auto nowMs = juce::Time::getMillisecondCounterHiRes();
    const auto keys = upSinceMsByKey;
    auto isWaiting = false;

    for (const auto& [keyCode, upSinceMs] : keys)
    {
        if (! upSinceMs)
            continue;

        if (nowMs - *upSinceMs < shortestReleaseMs)
        {
            isWaiting = true;
        }
        else
        {
            upSinceMsByKey.erase (keyCode);
            release (keyCode);
        }
    }

    if (! isWaiting)
        stopTimer();
}

} // namespace kv5
