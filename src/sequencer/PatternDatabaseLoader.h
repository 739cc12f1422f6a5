#pragma once

#include "core/Worker.h"

namespace kv5
{

/** Reads the shipped patterns in the background when the step sequencer first needs them. Message thread only. */
class PatternDatabaseLoader
{
public:
    /** False until a load has found the patterns. */
    bool isLoaded() const noexcept { return rhythmicDbLoaded_; }

    /** Calls back on the message thread, also when nothing could be loaded. A request during a load is dropped. */
    void load (bool showsWindow, std::function<void()> onComplete);

private:
    void finishLoading (const std::function<void()>& onComplete);

    bool rhythmicDbLoaded_ = false, rhythmicDbLoading_ = false;
    double unknownProgress_ = -1.0;
    std::unique_ptr<juce::AlertWindow> loadingWindow_;
    Worker databaseLoader_ { "Pattern database" };
};

} // namespace kv5
