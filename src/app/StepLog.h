#pragma once

#include "core/Juce.h"

namespace kv5
{

/** Logs before and after one step of a long construction, so that the log shows where a start got stuck. */
template <class Work>
void loggedStep (const juce::String& tag, const juce::String& step, Work&& work)
{
    juce::Logger::writeToLog (tag + " " + step + "...");
    work();
    juce::Logger::writeToLog (tag + " " + step + " done");
}

/** For the catch block of a constructor: logs the exception in flight. */
inline void logConstructorException (const juce::String& tag)
{
    try
    {
        throw;
    }
    catch (const std::exception& e)
    {
        juce::Logger::writeToLog ("???? " + tag + " EXCEPTION in constructor: " + juce::String::fromUTF8 (e.what()));
    }
    catch (...)
    {
        juce::Logger::writeToLog ("???? " + tag + " UNKNOWN EXCEPTION in constructor");
    }
}

} // namespace kv5
