#pragma once

#include "core/Worker.h"
#include "separation/FullSongService.h"

namespace kv5
{

/** Extracts the drums of one song at a time in the background.

    Message thread only, the callbacks too. The destructor waits for the piece of the song that the model is at.
*/
class SeparationRunner
{
public:
    struct Request
    {
        juce::File song;
        juce::String folderPrefix;
        bool keepsLogFile = false; ///< Appends the course of the run to "kv5_separation.log".
        std::function<void (int percent, const juce::String& message)> onProgress;

        /** Comes once, whatever happens, and may start the next song. */
        std::function<void (const FullSongService::Result&)> onDone;
    };

    explicit SeparationRunner (EventBus& eventBus) : bus (eventBus) {}

    bool isRunning() const noexcept { return running; }

    /** Not while it is running. */
    void start (Request request);

private:
    FullSongService::Result separate (const Request& request, const Worker::Job& job);

    EventBus& bus;
    bool running = false;
    Worker worker { "SongSeparation" };

    JUCE_DECLARE_NON_COPYABLE (SeparationRunner)
};

} // namespace kv5
