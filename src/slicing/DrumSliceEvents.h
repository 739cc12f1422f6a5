#pragma once

#include "core/Juce.h"
#include "core/TaggedLog.h"

namespace kv5
{

inline constexpr TaggedLog logDrumSlice { "[DrumSlice] " };

/** Sends the slicer's visualisation events to its callback, and builds none when there is no callback. */
class DrumSliceEvents
{
public:
    struct Property
    {
        const char* name;
        juce::var value;
    };

    explicit DrumSliceEvents (const std::function<void (const juce::var&)>& callback) : receiver (callback) {}

    bool areWanted() const noexcept { return receiver != nullptr; }

    void send (const char* type, std::initializer_list<Property> properties) const
    {
        if (! areWanted())
            return;

        const juce::DynamicObject::Ptr event (new juce::DynamicObject());
        event->setProperty ("type", type);
        for (const auto& property : properties)
            event->setProperty (property.name, property.value);

        receiver (event.get());
    }

    /** Gives the viewer time to show the event just sent. */
    void pause (int milliseconds) const
    {
        if (areWanted() && milliseconds > 0)
            juce::Thread::sleep (milliseconds);
    }

private:
    const std::function<void (const juce::var&)>& receiver;
};

} // namespace kv5
