#pragma once

#include "core/Juce.h"

#include <deque>

namespace kv5
{

/** Decides when the user gets to see what has ended in the background: at once where they have nothing to lose by it,
    else on their next way home, one result each time. Message thread only.
*/
class BackgroundResults
{
public:
    enum Kind
    {
        slicesOfBatch,
        stems, ///< Of S-Mode.
        anyOther
    };

    struct Result
    {
        std::function<void()> show; ///< Turns to the result's page. A failure may leave the user where they are.
        Kind kind = anyOther;
    };

    explicit BackgroundResults (std::function<bool()> hasNothingToLose) : userHasNothingToLose (std::move (hasNothingToLose)) {}

    void add (Result result);

    /** The function tells whether the user is still on the page they came to. A result may lead to another where they have
        nothing to lose either, such as the one on which stems are opened anew.
    */
    void userCameHome (const std::function<bool()>& isStillThere);

    bool isWaiting (Kind kind) const;

private:
    const std::function<bool()> userHasNothingToLose;
    std::deque<Result> waiting; ///< In the order of their ends.

    JUCE_DECLARE_NON_COPYABLE (BackgroundResults)
};

} // namespace kv5
