#include "core/OnnxRuntime.h"

#include "core/Juce.h"

#include <cstdlib>

#if JUCE_LINUX
#include <sys/resource.h>
#endif

namespace kv5
{

// With its first environment the runtime would write a device id and an event store into the user's home and call
// its maker; only this variable keeps it from that. Set at load time, while no other thread can be reading variables.
[[maybe_unused]] static const bool isTelemetryOff = setenv ("ORT_DISABLE_TELEMETRY", "1", 1) == 0;

Ort::Env createOnnxEnvironment (const char* logName)
{
    Ort::Env environment (ORT_LOGGING_LEVEL_WARNING, logName);
    environment.DisableTelemetryEvents();
    return environment;
}

Ort::SessionOptions createModelOptions()
{
    Ort::SessionOptions options;
    options.DisableMemPattern(); // would take up to twice the memory for the same speed
    options.AddConfigEntry ("session.intra_op.allow_spinning", "0"); // waiting threads sleep
    return options;
}

void giveWayToOthers()
{
#if JUCE_LINUX
    setpriority (PRIO_PROCESS, 0, 10);
#endif
}

} // namespace kv5
