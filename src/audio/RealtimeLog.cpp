#include "audio/RealtimeLog.h"

namespace kv5
{

static constexpr int flushIntervalMs = 100;

RealtimeLog::RealtimeLog()
{
    startTimer (flushIntervalMs);
}

RealtimeLog::~RealtimeLog()
{
    stopTimer();
    flush();
}

void RealtimeLog::post (Formatter formatter, const Numbers& numbers) noexcept
{
    fifo.write (1).forEach ([&] (int index) { lines[(size_t) index] = { formatter, numbers }; });
}

void RealtimeLog::flush()
{
    fifo.read (fifo.getNumReady()).forEach ([this] (int index)
                                            {
                                                const auto& line = lines[(size_t) index];
                                                juce::Logger::writeToLog (line.formatter (line.numbers));
                                            });
}

} // namespace kv5
