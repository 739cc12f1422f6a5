#pragma once

#include "core/Juce.h"

namespace kv5
{

/** Lets work posted to the message thread find out that its owner is gone.

    A member of the owner. Closures hold a token and do nothing once it has expired. Unlike a WeakReference
    its tokens may be taken on any thread.
*/
class Liveness
{
public:
    /** True while the owner lives. Meaningful on the thread that destroys the owner, normally the message thread. */
    class Token
    {
    public:
        explicit operator bool() const noexcept { return alive->load(); }

    private:
        friend class Liveness;
        explicit Token (std::shared_ptr<const std::atomic<bool>> flag) noexcept : alive (std::move (flag)) {}
        std::shared_ptr<const std::atomic<bool>> alive;
    };

    Liveness() = default;
    ~Liveness() { expire(); }

    Token token() const noexcept { return Token (alive); }

    /** For destructors that still have work to do after which no posted closure may run. */
    void expire() noexcept { alive->store (false); }

private:
    const std::shared_ptr<std::atomic<bool>> alive = std::make_shared<std::atomic<bool>> (true);

    JUCE_DECLARE_NON_COPYABLE (Liveness)
};

/** Posts a function to the message thread, where it runs unless the owner of the Liveness is gone by then. */
template <class Function>
void callAsyncWhileAlive (const Liveness& owner, Function&& function)
{
    juce::MessageManager::callAsync ([token = owner.token(), work = std::forward<Function> (function)]() mutable
                                     {
                                         if (token)
                                             work();
                                     });
}

} // namespace kv5
