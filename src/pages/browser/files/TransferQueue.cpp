#include "pages/browser/files/TransferQueue.h"
#include "core/ErrorText.h"
#include "core/TaggedLog.h"

namespace kv5
{

static constexpr TaggedLog logLine { "[SampleBrowserPage] " };

void TransferQueue::transferInBackground (std::function<TransferReport()> transfer, Handler record, Handler show)
{
    const auto task = std::make_shared<std::packaged_task<TransferReport()>> (std::move (transfer));
    auto report = task->get_future();

    fileWorker_.add ([this, task, show] (const Worker::Job& job)
                     {
                         (*task)();
                         job.post ([this, show] { show (recordOldestTransfer()); });
                     });

    pendingTransfers_.push_back ({ std::move (report), std::move (record) });
}

TransferReport TransferQueue::recordOldestTransfer()
{
    auto oldest = std::move (pendingTransfers_.front());
    pendingTransfers_.pop_front();
    TransferReport report;

    try
    {
        report = oldest.report.get();
    }
    catch (const std::exception& error)
    {
        logLine ("ERROR: Transfer stopped - " + describeError (error));
        report.numFailed = 1;
    }

    oldest.record (report);
    return report;
}

void TransferQueue::finishPendingTransfers()
{
    while (! pendingTransfers_.empty())
        recordOldestTransfer();
}

} // namespace kv5
