#include "pages/smode/TimelinePlayer.h"

namespace kv5::smode
{
namespace
{
    constexpr double markerIntervalMs = 30.0;
}

void TimelinePlayer::play (Timeline newTimeline)
{
    stop();

    if (newTimeline.empty())
        return;

    timeline = std::move (newTimeline);
    position = 0;
    entryStartMs = nowMs();
    onEntry (timeline.front());
    timerCallback();
}

void TimelinePlayer::stop()
{
    stopTimer();
    timeline.clear();
}

void TimelinePlayer::timerCallback()
{
    const auto now = nowMs();

    if (now >= entryStartMs + entryMs())
    {
        // Entries that have passed altogether while the thread was held up are left out.
        do
        {
            entryStartMs += entryMs();
            position = (position + 1) % timeline.size();
        } while (now >= entryStartMs + entryMs());

        onEntry (timeline[position]);
    }

    onProgress (timeline[position], (now - entryStartMs) / entryMs());
    startTimer ((int) std::clamp (entryStartMs + entryMs() - now, 1.0, markerIntervalMs));
}

} // namespace kv5::smode
