#pragma once

#include "core/Worker.h"
#include "pages/browser/files/FileTransfer.h"

#include <future>

namespace kv5
{

/** Moves and copies samples on the worker it was given, one transfer after another. What came of each is recorded even
    when the owner goes meanwhile, and shown afterwards unless it does. Message thread only.
*/
class TransferQueue
{
public:
    using Handler = std::function<void (const TransferReport&)>;

    explicit TransferQueue (Worker& worker) : fileWorker_ (worker) {}

    void transferInBackground (std::function<TransferReport()> transfer, Handler record, Handler show);

    /** For the owner's destructor: waits for the transfers under way, so that no file is parted from its markings. */
    void finishPendingTransfers();

private:
    struct Pending
    {
        std::future<TransferReport> report;
        Handler record;
    };

    TransferReport recordOldestTransfer();

    Worker& fileWorker_;
    std::deque<Pending> pendingTransfers_; ///< In the order of the worker's jobs.
};

} // namespace kv5
