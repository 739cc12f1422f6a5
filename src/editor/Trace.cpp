#include "editor/Trace.h"

#include <iostream>
#include <utility>

namespace kv4juce
{
namespace
{
std::mutex traceMutex;
TraceSink traceSink;
} // namespace

TraceSink exchangeTraceSink (TraceSink sink)
{
    const std::lock_guard lock (traceMutex);
    return std::exchange (traceSink, std::move (sink));
}

void writeTraceLine (const std::string& line)
{
    const std::lock_guard lock (traceMutex);

    if (traceSink)
        traceSink (line);
    else
        std::cout << line << std::endl;
}

} // namespace kv4juce
