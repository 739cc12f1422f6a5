#pragma once

#include "core/Liveness.h"

namespace kv5
{

/** How one page writes its state into a child of the application state's tree, and reads it back. */
struct StateBinding
{
    juce::Identifier id; ///< The type of the child.
    int version = 1;     ///< Stands in the child as "version".
    std::function<void (juce::ValueTree&)> snapshot;
    std::function<void (const juce::ValueTree&)> restore;
};

//==============================================================================
/** The state of the pages in one tree that a plug-in host saves with its project. The standalone program has none.

    Bindings come and go on the message thread. There is no lock: the host must not save or restore meanwhile.
*/
class AppState
{
public:
    inline static const juce::Identifier kRootId { "KV5AppState" };

    /** The processor tells the host of every change of the tree. */
    explicit AppState (juce::AudioProcessor& hostedProcessor);
    ~AppState();

    /** Returns a token. A binding that comes after the host's restore is given its child a moment later. */
    int registerBinding (StateBinding binding);
    void unregisterBinding (int token);

    juce::ValueTree getOrCreateChild (const juce::Identifier& id);
    void markDirty();
    void stampRootVersion();

    /** What one binding throws is logged, and the others still get their turn. */
    void snapshotAllBindings();
    void restoreAllBindings();

    /** "KVAS", a 16-bit format version and the tree, after a snapshot of all bindings. */
    void serialize (juce::MemoryBlock& block);

    /** Takes what serialize() wrote, or the JSON of earlier versions. Anything else leaves the tree as it is. */
    void deserialize (const void* data, int size);
    void importLegacyJson (const juce::String& text);

private:
    struct Entry : StateBinding
    {
        int token = 0;
    };

    struct RootListener : juce::ValueTree::Listener
    {
        explicit RootListener (AppState& owner) : state (owner) {}

        void valueTreePropertyChanged (juce::ValueTree&, const juce::Identifier&) override { state.markDirty(); }
        void valueTreeChildAdded (juce::ValueTree&, juce::ValueTree&) override { state.markDirty(); }
        void valueTreeChildRemoved (juce::ValueTree&, juce::ValueTree&, int) override { state.markDirty(); }
        void valueTreeChildOrderChanged (juce::ValueTree&, int, int) override { state.markDirty(); }

        AppState& state;
    };

    std::vector<Entry>::iterator findEntry (int token);

    /** The visit may add and remove bindings. */
    void forEachBinding (const std::function<void (const Entry&)>& visit);

    void restoreLate (int token, const juce::ValueTree& child);
    void loadTree (const void* data, size_t size);
    void restoreLoadedBindings();

    juce::AudioProcessor& processor;
    juce::ValueTree root { kRootId };
    std::vector<Entry> bindings;
    int nextToken = 1;
    bool restored = false; ///< From the first restore or snapshot on.
    RootListener rootListener { *this };
    Liveness alive;

    JUCE_DECLARE_NON_COPYABLE (AppState)
};

//==============================================================================
/** Keeps a binding registered for as long as it lives. The state must outlive it. */
class ScopedStateBinding
{
public:
    ScopedStateBinding (AppState& appState, StateBinding binding) : state (appState), token (state.registerBinding (std::move (binding))) {}
    ~ScopedStateBinding() { state.unregisterBinding (token); }

private:
    AppState& state;
    const int token;

    JUCE_DECLARE_NON_COPYABLE (ScopedStateBinding)
};

/** Registers the binding with the ServiceLocator's state. Null where there is none, as in the standalone program. */
std::unique_ptr<ScopedStateBinding> bindToAppState (StateBinding binding);

} // namespace kv5
