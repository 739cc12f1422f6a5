#pragma once

#include "core/Juce.h"

namespace kv5
{

/** The computer keys that hold notes, and when they are let go.

    X11 reports each repeat of a held key as a release and a press, and the framework sees through that only when both
    arrive together. So a key counts as released once it has stayed up for a moment. Message thread only.
*/
class HeldKeys : private juce::Timer
{
public:
    HeldKeys (std::function<bool (int keyCode)> isKeyDown, std::function<void (int keyCode)> onReleased);

    /** False for the repeats of a key that is held. */
    bool press (int keyCode);

    /** For every change of the keyboard's state. True when one of the held keys has gone up. */
    bool update();

    /** At once, for an owner that will hear no more of the keyboard. */
    void releaseAll();

private:
    void timerCallback() override;

    const std::function<bool (int)> isDown;
    const std::function<void (int)> release;
    std::map<int, std::optional<double>> upSinceMsByKey;

    JUCE_DECLARE_NON_COPYABLE (HeldKeys)
};

} // namespace kv5
