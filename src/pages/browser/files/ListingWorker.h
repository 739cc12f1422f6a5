#pragma once

#include "core/Worker.h"

namespace kv5
{

/** Lists folders in the background. Only the newest load is answered: what an earlier one finds is dropped.
    Message thread only. Its owner declares it last, because the answers use the owner.
*/
class ListingWorker
{
public:
    using Scan = std::function<juce::Array<juce::File> (const std::function<bool()>& shouldStop)>;

    /** Makes the listings that are on their way stale and returns the id of the next one. */
    int beginLoad() { return ++loadId_; }
    bool isNewest (int loadId) const noexcept { return loadId == loadId_; }

    /** Scans on the worker and hands the files over unless another load has begun by then. */
    void list (int loadId, Scan scan, std::function<void (juce::Array<juce::File>)> onListed);

    /** For what has to be done before a listing shows its files. */
    void runBeforeNextList (Worker::Work work) { worker_.add (std::move (work)); }

    bool isBusy() const { return worker_.isBusy(); }

private:
    void deliver (int loadId, juce::Array<juce::File> files, const std::function<void (juce::Array<juce::File>)>& onListed) const;

    std::atomic<int> loadId_ { 0 };
    Worker worker_ { "SampleListing" };
};

} // namespace kv5
