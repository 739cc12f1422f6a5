#include "community/AccountSession.h"

namespace kv5
{

void AccountSession::initialise()
{
    juce::Logger::writeToLog ("[AccountSession] === initialise ===");
}

void AccountSession::shutdown()
{
    juce::Logger::writeToLog ("[AccountSession] === shutdown ===");
}

} // namespace kv5
