#include "editor/effects/EffectProcessor.h"

#include "editor/Trace.h"

namespace kv4juce
{

void EffectProcessor::setEnabled (bool shouldBeEnabled)
{
    if (shouldBeEnabled != enabled)
        trace ("EffectProcessor: ", getEffectName(), " enabled changed to ", shouldBeEnabled ? "ON" : "OFF");

    enabled = shouldBeEnabled;
}

} // namespace kv4juce
