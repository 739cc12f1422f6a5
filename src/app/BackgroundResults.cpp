#include "app/BackgroundResults.h"

namespace kv5
{

void BackgroundResults::add (Result result)
{
    if (userHasNothingToLose())
        result.show();
    else
        waiting.push_back (std::move (result));
}

void BackgroundResults::userCameHome (const std::function<bool()>& isStillThere)
{
    // A failure leaves room for the next, which else would wait behind the start page.
    while (! waiting.empty() && isStillThere() && userHasNothingToLose())
    {
        const auto next = std::move (waiting.front());
        waiting.pop_front();
        next.show();
    }
}

bool BackgroundResults::isWaiting (Kind kind) const
{
    return std::any_of (waiting.begin(), waiting.end(), [kind] (const Result& result) { return result.kind == kind; });
}

} // namespace kv5
