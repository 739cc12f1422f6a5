#include "pages/browser/files/ListingWorker.h"
#include "core/ErrorText.h"
#include "core/TaggedLog.h"

namespace kv5
{

static constexpr TaggedLog logLine { "[SampleBrowserPage] " };

void ListingWorker::list (int loadId, Scan scan, std::function<void (juce::Array<juce::File>)> onListed)
{
    try
    {
        // A stale scan ends early, so that the newest doesn't wait for it.
        worker_.add ([this, loadId, scan, onListed] (const Worker::Job& job)
                     {
                         const auto shouldStop = [&] { return job.shouldStop() || ! isNewest (loadId); };
                         auto files = shouldStop() ? juce::Array<juce::File>() : scan (shouldStop);
                         job.post ([this, loadId, onListed, listed = std::move (files)] { deliver (loadId, listed, onListed); });
                     });
    }
    catch (const std::system_error& error)
    {
        logLine ("ERROR: Could not start the listing - " + describeError (error));
        deliver (loadId, {}, onListed);
    }
}

void ListingWorker::deliver (int loadId, juce::Array<juce::File> files, const std::function<void (juce::Array<juce::File>)>& onListed) const
{
    if (isNewest (loadId))
        onListed (std::move (files));
    else
        logLine ("STALE CALLBACK IGNORED (loadId " + juce::String (loadId) + " != " + juce::String (loadId_.load()) + ")");
}

} // namespace kv5
