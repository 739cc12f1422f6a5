#include "patterns/extraction/ClassifierTrace.h"
#include "core/DataPaths.h"

#include <fstream>

namespace kv5::classifierTrace
{

namespace
{
    /** Not the framework's stream, whose every flush waits for the disk. One that failed to open ignores what it is given. */
    std::ofstream openTraceFile()
    {
        const auto path = DataPaths::getExecutableFile().getSiblingFile ("classifier_debug.log").getFullPathName().toStdString();
        std::ofstream stream (path);
        stream << "=== CLASSIFIER DEBUG LOG ===\nLog file: " << path << "\n\n";
        return stream;
    }
} // namespace

void debugLog (const juce::String& message)
{
    static std::mutex mutex;
    static auto stream = openTraceFile();

    {
        const std::lock_guard lock (mutex);
        stream << message.toRawUTF8() << std::endl;
    }

    juce::Logger::writeToLog (message);
}

juce::String listSteps (const std::vector<int>& steps)
{
    juce::String text;

    for (const auto step : steps)
        text << (step + 1) << " ";

    return text;
}

juce::String percent (float fraction, int numDecimals)
{
    return (numDecimals > 0 ? juce::String (fraction * 100.0f, numDecimals) : juce::String (std::lround (fraction * 100.0f))) + "%";
}

} // namespace kv5::classifierTrace
