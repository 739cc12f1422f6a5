#include "core/MultiLogger.h"
#include "core/DataPaths.h"
#include "core/DebugConsole.h"

namespace kv5
{

static constexpr juce::int64 keepWholeFile = -1;

MultiLogger::MultiLogger (DebugConsole& consoleToUse, const juce::File& logFile)
    : console (consoleToUse),
      fileLogger (logFile, {}, keepWholeFile) // creates the parent folder too
{
}

void MultiLogger::logMessage (const juce::String& message)
{
    fileLogger.logMessage (message);
    console.appendLine (message);
}

juce::File MultiLogger::consoleLogFile (bool insidePluginHost)
{
    constexpr auto path = "logs/kv5_console.log";

    if (! insidePluginHost)
        if (const auto file = juce::File::getCurrentWorkingDirectory().getChildFile (path); file.create() && file.hasWriteAccess())
            return file;

    const auto fallback = DataPaths::getUserDataDirectory().getChildFile (path);
    fallback.create();
    return fallback;
}

std::unique_ptr<juce::FileLogger> MultiLogger::beginConsoleLog (const juce::String& banner)
{
    constexpr juce::int64 keepNothing = 0;
    return std::make_unique<juce::FileLogger> (consoleLogFile (false), banner, keepNothing);
}

} // namespace kv5
