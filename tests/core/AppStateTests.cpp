#include "core/AppState.h"
#include "support/HostedProcessor.h"
#include "support/MessageLoop.h"

namespace kv5
{

namespace
{
/** A page whose whole state is one number. */
struct Counter
{
    Counter (AppState& state, int startValue)
        : value (startValue),
          binding (state, { "counter", 3, [this] (juce::ValueTree& tree) { tree.setProperty ("value", value, nullptr); },
                            [this] (const juce::ValueTree& tree) { value = tree["value"]; } })
    {
    }

    int value;
    ScopedStateBinding binding;
};

std::string save (AppState& state)
{
    juce::MemoryBlock block (100);
    state.serialize (block);
    return { block.begin(), block.end() };
}

void load (AppState& state, const std::string& bytes)
{
    state.deserialize (bytes.data(), (int) bytes.size());
}

std::string withHeader (const juce::ValueTree& tree)
{
    juce::MemoryOutputStream stream;
    tree.writeToStream (stream);
    return std::string ("KVAS\x01\x00", 6).append (static_cast<const char*> (stream.getData()), stream.getDataSize());
}

std::string blobWithValue (int value)
{
    return withHeader ({ "KV5AppState", { { "version", 1 } }, { { "counter", { { "version", 3 }, { "value", value } } } } });
}
} // namespace

struct AppStateTests : juce::UnitTest
{
    AppStateTests() : UnitTest ("AppState", "core") {}

    void runTest() override
    {
        HostedProcessor host;

        beginTest ("saves and restores the bindings past one that throws, and tells the host only of what is new to it");
        {
            AppState state (host);
            const ScopedStateBinding broken (state, { "counter", 3, [] (auto&) { throw std::runtime_error ("no"); }, [] (auto&) { throw std::runtime_error ("no"); } });
            Counter counter (state, 7);
            expect (save (state) == blobWithValue (7));
            expect (std::exchange (host.numChanges, 0) > 0);

            load (state, blobWithValue (9));
            expectEquals (counter.value, 9);
            expectEquals (host.numChanges, 0);

            state.getOrCreateChild ("counter").setProperty ("value", 10, nullptr);
            expectEquals (host.numChanges, 1);
            state.restoreAllBindings();
            expectEquals (counter.value, 10);
        }

        beginTest ("keeps its tree when it can't use the data");
        {
            const auto whole = blobWithValue (9);
            const std::pair<std::string, bool> cases[] = { { "", false }, { "KVAS\x01", false }, { whole.substr (0, 6), true }, { whole.substr (0, 34), true },
                                                           { whole.substr (0, whole.size() - 3), true }, { withHeader (juce::ValueTree ("Other")), true },
                                                           { "garbage", true }, { " [1]", true } };

            for (const auto& [bytes, restoresBindings] : cases)
            {
                AppState state (host);
                state.getOrCreateChild ("counter").setProperty ("value", 5, nullptr);
                const Counter early (state, 0);
                load (state, bytes);
                expectEquals (early.value, restoresBindings ? 5 : 0);

                const Counter late (state, 0);
                deliverPostedMessages();
                expectEquals (late.value, 5);
            }
        }

        beginTest ("restores a late binding unless it, the state or the stored child is gone by then");
        {
            auto state = std::make_unique<AppState> (host);
            load (*state, blobWithValue (1));
            int numRestores = 0;
            const StateBinding counting { "counter", 1, nullptr, [&numRestores] (auto&) { ++numRestores; } };

            state->unregisterBinding (state->registerBinding (counting));
            deliverPostedMessages();

            {
                const Counter counter (*state, 0);
                load (*state, blobWithValue (2));
                deliverPostedMessages();
                expectEquals (counter.value, 2);
            }

            state->registerBinding (counting);
            state = nullptr;
            deliverPostedMessages();
            expectEquals (numRestores, 0);
        }

        beginTest ("imports the JSON of earlier versions");
        {
            AppState state (host);

            for (int round = 0; round < 2; ++round)
                load (state, R"({ "ui": { "page": 3 }, "smode": { "on": true, "stemFiles": ["/a.wav", "/b.wav"] }, "midi": [{ "note": 48 }, 5] })");

            const juce::ValueTree stems { "stems", {}, { { "stem", { { "file", "/a.wav" } } }, { "stem", { { "file", "/b.wav" } } } } };
            expect (state.getOrCreateChild ("ui").isEquivalentTo ({ "ui", { { "page", 3 } } }));
            expect (state.getOrCreateChild ("smode").isEquivalentTo ({ "smode", { { "on", true } }, { stems } }));
            expect (state.getOrCreateChild ("midi").isEquivalentTo ({ "midi", {}, { { "slot", { { "note", 48 } } } } }));
        }
    }
};

static AppStateTests appStateTests;

} // namespace kv5
