#pragma once

#include "core/Juce.h"

namespace kv5
{

/** Lets the audio thread log: it hands over plain numbers, the message thread makes lines of them and writes these.

    post() never locks or allocates, and only one thread may call it. When the ring is full, lines are dropped.

    @code
    realtimeLog.post ([] (const RealtimeLog::Numbers& n) { return "Voice " + juce::String ((int) n[0]) + " started"; },
                      { (double) voiceIndex });
    @endcode
*/
class RealtimeLog : private juce::Timer
{
public:
    using Numbers = std::array<double, 6>;
    using Formatter = juce::String (*) (const Numbers&);

    RealtimeLog();
    ~RealtimeLog() override;

    void post (Formatter formatter, const Numbers& numbers) noexcept;

    /** Writes what has arrived so far. Message thread only; runs by itself several times a second. */
    void flush();

private:
    struct Line
    {
        Formatter formatter;
        Numbers numbers;
    };

    void timerCallback() override { flush(); }

    static constexpr int capacity = 512;
    juce::AbstractFifo fifo { capacity };
    std::array<Line, capacity> lines {};

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (RealtimeLog)
};

} // namespace kv5
