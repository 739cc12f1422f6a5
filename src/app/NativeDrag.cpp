#include "core/Juce.h"
#include "app/NativeDrag.h"

#if ! JUCE_MAC

namespace kv5
{

void registerNativeDragTypes (void* nativeView)
{
    if (nativeView == nullptr)
        juce::Logger::writeToLog ("[KV5-DnD] ERROR: nativeViewHandle is null");
}

} // namespace kv5

#endif
