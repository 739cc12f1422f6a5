#include "community/ChatService.h"

namespace kv5
{

static void log (const juce::String& message)
{
    juce::Logger::writeToLog ("[ChatService]" + message);
}

void ChatService::initialise()
{
    log (" === INITIALISE START ===");
    log (" === INITIALISE END ===");
}

void ChatService::shutdown()
{
    log (" === SHUTDOWN START ===");
    log (" === SHUTDOWN END ===");
}

} // namespace kv5
