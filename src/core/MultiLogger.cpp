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
    const auto workingFolder = juce::File::getCurrentWorkingDirectory();
    const auto parent = insidePluginHost || ! workingFolder.hasWriteAccess() ? DataPaths::getUserDataDirectory() : workingFolder;
    const auto folder = parent.getChildFile ("logs");

    folder.createDirectory();
    return folder.getChildFile ("kv5_console.log");
}

} // namespace kv5
