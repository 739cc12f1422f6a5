#pragma once

#include "core/Juce.h"
#include "model/SModeSegmentModel.h"

namespace kv5
{

/** Plays all audible stems of a segment model together, from one position.

    Controlled by the message thread. The position counts frames of the stems.
*/
class SModeTransport
{
public:
    /** A position that is negative or no number is the beginning. */
    void start (double startPosition);
    void stop();
    void reset();

    bool isRunning() const noexcept { return running; }
    bool isSounding() const noexcept { return running || fadesOut; }
    double getPosition() const noexcept { return position; }

    /** True once after each time that the transport stopped by itself. */
    bool takeEndReached() noexcept { return endReached.exchange (false); }

    /** Adds the stems to the first two channels. At the end of the longest one it begins again if it loops, else it stops.
        A block in which it was stopped fades out with all that it holds. Audio thread only. */
    void render (const SModeSegmentModel& model, const juce::AudioSourceChannelInfo& info, double deviceRate, bool loops) noexcept;

private:
    juce::SpinLock lock; // only tried by the callback
    std::atomic<bool> running { false }, fadesOut { false };
    std::atomic<double> position { 0.0 };
    std::atomic<bool> endReached { false };
};

} // namespace kv5
