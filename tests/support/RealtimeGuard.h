#pragma once

/** Counts what an audio callback must not do: allocate or free memory, and wait for a lock. Trying a lock is fine.

    Counts for the thread that creates it, as long as it lives:
    @code
    const RealtimeGuard guard;
    source.getNextAudioBlock (info);
    expectEquals (guard.numViolations(), 0);
    @endcode

    Sees std::mutex and juce::CriticalSection. Outside Linux and in builds with sanitizers, which watch the same
    functions, it counts nothing; isCounting says so.
*/
class RealtimeGuard
{
public:
    static const bool isCounting;

    RealtimeGuard() noexcept;
    ~RealtimeGuard() noexcept;

    int numAllocations() const noexcept { return allocations; }
    int numLocks() const noexcept { return locks; }
    int numViolations() const noexcept { return allocations + locks; }

    RealtimeGuard (const RealtimeGuard&) = delete;
    RealtimeGuard& operator= (const RealtimeGuard&) = delete;

private:
    friend struct RealtimeGuardHooks;

    RealtimeGuard* const outer;
    int allocations = 0; // of memory, and its release
    int locks = 0;
};
