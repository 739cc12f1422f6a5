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
        working folder can't be written to or belongs to a plug-in host. Creates the folder. */
    static juce::File consoleLogFile (bool insidePluginHost);

private:
    DebugConsole& console;
    juce::FileLogger fileLogger;
};

} // namespace kv5
