#include "pages/browser/sound/HostTempoToggle.h"
#include "core/AppAccess.h"

namespace kv5
{

HostTempoToggle::HostTempoToggle() : ToggleButton ("DAW")
{
    setTooltip ("Sync sequencer tempo to DAW host BPM (VST3 only)");
    setColour (tickColourId, juce::Colours::orange);
    onClick = [this] { followHost(); };
}

void HostTempoToggle::followHost()
{
    subscription_.clear();
    auto* bus = AppAccess::bus();

    if (bus == nullptr || ! getToggleState())
        return;

    subscription_.add (*bus, "host.tempo", [this] (const juce::var& payload)
                       {
                           if (const double bpm = payload; bpm > 0.0)
                               onTempo (bpm);
                       });
    bus->publish ("host.tempo.request", {});
}

} // namespace kv5
