#pragma once

#include "core/Juce.h"

namespace kv5
{

/** What came of running a command-line tool. */
struct ToolRun
{
    enum class Outcome
    {
        finished,
        notStarted,
        timedOut
    };

    Outcome outcome = Outcome::notStarted;
    juce::String output; ///< Standard output and error together; empty unless it finished.
};

/** Runs a tool, named by its path or found on the PATH, and waits for it. Arguments reach it as they are. A tool that
    neither writes nor ends for `silenceLimitMs` is killed with all that it started, and so is one whose caller should
    stop; both count as timed out. Not for the message thread.

    In place of juce::ChildProcess, whose reading knows no time limit and which closes its pipe twice: the second
    time it may hit a file that another thread has just opened.
*/
ToolRun runTool (const juce::String& tool, const juce::StringArray& arguments, int silenceLimitMs, const std::function<bool()>& shouldStop = {});

} // namespace kv5
