#pragma once

#include "core/Juce.h"

namespace kv5
{

class DebugConsole;

/** Writes every line to the console log file and shows it in the window's console. */
class MultiLogger final : public juce::Logger
{
public:
    /** Appends to the file, which may already hold the lines of the start-up. The console must outlive the logger. */
    MultiLogger (DebugConsole& console, const juce::File& logFile);

    void logMessage (const juce::String& message) override;

    /** The console log of a run: in the "logs" folder of the working folder, or of the user data folder when the
        working folder can't be written to or belongs to a plug-in host. Creates the file. */
    static juce::File consoleLogFile (bool insidePluginHost);

    /** Empties the program's console log and returns a logger for the time before there is a console. */
    static std::unique_ptr<juce::FileLogger> beginConsoleLog (const juce::String& banner);

private:
    DebugConsole& console;
    juce::FileLogger fileLogger;
};

} // namespace kv5
