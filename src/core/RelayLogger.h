#pragma once

#include "core/Juce.h"

#include <shared_mutex>

namespace kv5
{

/** The only logger the framework ever sees. Passes each line on to the present target.

    The framework takes no lock when it logs, so a worker that still talks while a logger is replaced or destroyed
    would write into freed memory. This one outlives them all, and setTarget() waits for the lines in flight.
    Without a target, lines go to the debug output.
*/
class RelayLogger final : public juce::Logger
{
public:
    /** The process-wide relay, never destroyed. The first call makes it the framework's current logger. */
    static RelayLogger& shared();

    using Target = std::function<void (const juce::String&)>;

    /** Once this returns, the previous target gets no more lines and may be destroyed. Null for none.
        A target is called on any thread, on several at once, and must not log anything itself. */
    void setTarget (Target newTarget);

    void logMessage (const juce::String& message) override;

private:
    std::mutex turnstile; // closed while the target changes, so that threads which log without pause can't hold it up
    std::shared_mutex inUse;
    Target target;
};

} // namespace kv5
