#pragma once

#include "core/Juce.h"
#include "model/SModeSegmentModel.h"

namespace kv5
{

/** Reads the segment model while the message thread edits it.

    A note waits for an edit to end and then keeps edits out while it starts its voices.
    The audio callback never waits: it reads between the edits, and also along with a note.
*/
class SModeModelReader
{
public:
    /** When this returns, nobody reads the previous model any more. Message thread, without holding that model's lock. */
    void setModel (SModeSegmentModel* newModel)
    {
        model = newModel;

        while (numReaders > 0)
            juce::Thread::yield();
    }

    /** For the message thread, which needs no lock to read. */
    const SModeSegmentModel* getModel() const noexcept { return model; }

    /** For notes. Calls read (model) unless there is no model. */
    template <typename Read>
    void read (Read&& read)
    {
        const Registration registration (numReaders);

        if (const SModeSegmentModel* current = model)
        {
            const juce::ScopedLock noEdits (current->lock);
            const juce::SpinLock::ScopedUnlockType callbackMayEnter (callbackGate);
            read (*current);
        }
    }

    /** For the audio callback. Calls read (model) unless there is no model or an edit is under way. */
    template <typename Read>
    void tryRead (Read&& read) noexcept
    {
        const Registration registration (numReaders);
        const SModeSegmentModel* current = model;

        if (current == nullptr)
            return;

        if (const juce::ScopedTryLock noEdits (current->lock); noEdits.isLocked())
            read (*current);
        else if (const juce::SpinLock::ScopedTryLockType alongWithNote (callbackGate); alongWithNote.isLocked())
            read (*current);
    }

private:
    /** Registers before the pointer is read, so that setModel() can't miss a reader of the old one. */
    struct Registration
    {
        explicit Registration (std::atomic<int>& counter) noexcept : numReaders (counter) { ++numReaders; }
        ~Registration() { --numReaders; }

        std::atomic<int>& numReaders;
    };

    std::atomic<SModeSegmentModel*> model { nullptr };
    std::atomic<int> numReaders { 0 };

    juce::SpinLock callbackGate; // held all the time but while a note holds the model's lock
    const juce::SpinLock::ScopedLockType gateIsClosed { callbackGate };
};

} // namespace kv5
