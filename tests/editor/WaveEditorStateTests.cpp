#include "core/Json.h"
#include "editor/WaveEditorState.h"
#include "support/FullDisk.h"
#include "support/MessageLoop.h"
#include "support/TemporaryFolder.h"

namespace
{
using kv4juce::WaveEditorState;

struct WaveEditorStateTests : juce::UnitTest
{
    WaveEditorStateTests() : UnitTest ("WaveEditorState", "editor") {}

    void runTest() override
    {
        testRoundTrip();
        testOddFiles();
        testTrail();
        testAutosave();
        testFailures();
    }

    void testRoundTrip()
    {
        beginTest ("a session comes back with its positions, order, bypass and parameters");
        const TemporaryFolder folder;
        const auto file = folder.getChildFile ("new/session.json");
        WaveEditorState saved, loaded;
        saved.setFadePositions (0.1, 0.8);
        saved.setTrimPositions (0.25, 0.75);

        for (const auto* type : { "compressor", "delay", "eq", "reverb" })
            saved.upsertEffect (type, type, "Name");

        saved.removeEffect ("delay");
        saved.setEffectBypassed ("compressor", true);
        saved.setEffectParam ("compressor", "threshold", -18.3f);
        saved.setEffectParam ("compressor", "ratio", 8.0f);
        saved.upsertEffect ("compressor", "compressor", "Renamed");

        expect (saved.saveToFile (file) && loaded.loadFromFile (file));
        expect (loaded.getFadePositions() == std::pair (0.1, 0.8) && loaded.getTrimPositions() == std::pair (0.25, 0.75));

        const auto effects = loaded.listEffects();
        expectEquals ((int) effects.size(), 3);
        expectEquals (effects[0].name + " " + effects[1].name + " " + effects[2].type, juce::String ("compressor eq reverb"));
        expect (effects[0].bypassed && ! effects[1].bypassed && effects[0].id != effects[1].id);
        expect (effects[0].params == kv4juce::ParameterValues { { "ratio", 8.0f }, { "threshold", -18.3f } });

        beginTest ("the file keeps its keys and line ends");
        const auto root = kv5::parseJson (file);
        expectEquals (juce::JSON::toString (root["effects"][1], true), juce::String (R"({"type": "eq", "enabled": true, "bypass": false, "parameters": {}})"));
        expect (root["version"] == juce::var (1) && root["current_breadcrumb_state"] == root["breadcrumb_states"][0]["state_id"]);
        expect (file.loadFileAsString().startsWith ("{\r\n"));
    }

    void testOddFiles()
    {
        beginTest ("what a file lacks or gets wrong stays as it was");

        const struct { const char* text; bool loads; double fadeIn; size_t numEffects; } cases[] {
            { "[1]", false, 0.5, 1 },
            { "null", false, 0.5, 1 },
            { R"({"fade": [0.2, 0.8)", false, 0.5, 1 },
            { R"({"fade": [0.2], "effects": 3})", true, 0.5, 1 },
            { R"({"fade": [0.2, 0.8, 0.5], "effects": []})", true, 0.2, 0 },
            { R"({"effects": ["eq", {"type": "eq", "parameters": [1]}, 4, [], {}]})", true, 0.5, 2 }
        };

        for (const auto& [text, loads, fadeIn, numEffects] : cases)
        {
            const juce::TemporaryFile file;
            file.getFile().replaceWithText (text);
            WaveEditorState state;
            state.setFadePositions (0.5, 1.0);
            state.upsertEffect ("a", "delay", "Delay");

            expect (state.loadFromFile (file.getFile()) == loads && state.getFadePositions().first == fadeIn
                        && state.listEffects().size() == numEffects, text);
        }
    }

    void testTrail()
    {
        beginTest ("the trail keeps ten states, each of which can be returned to");
        WaveEditorState state;

        for (int i = 1; i <= 11; ++i)
            state.addBreadcrumbState (juce::String (i), i / 100.0, 1.0, 0.0, 0.5);

        const auto trail = state.listBreadcrumbStates();
        expect (trail.size() == 10 && trail.front().description == "2" && trail.back().id == state.getCurrentBreadcrumbStateId());

        state.setBreadcrumbCurrent (trail[3].id);
        state.setBreadcrumbCurrent ("unknown");
        expect (state.getFadePositions().first == 0.05 && state.getTrimPositions().second == 0.5);

        state.clearBreadcrumbTrail();
        expect (state.listBreadcrumbStates().size() == 1 && state.listBreadcrumbStates()[0].description == "Original");
    }

    void testAutosave()
    {
        beginTest ("changes reach the file that was loaded by themselves");
        const TemporaryFolder folder;
        const auto first = folder.getChildFile ("first.json"), second = folder.getChildFile ("second.json");
        const auto fadeInOf = [] (const juce::File& file) { return (double) kv5::jsonElements (kv5::parseJson (file)["fade"])[0]; };
        first.replaceWithText ("{}");
        WaveEditorState state;
        state.loadFromFile (first);
        state.setFadePositions (0.25, 1.0);
        expect (pumpMessagesUntil ([&] { return fadeInOf (first) == 0.25; }));

        beginTest ("one sample's edits never reach another's file");
        state.setFadePositions (0.5, 1.0);
        state.beginSession (second);
        expect (! state.loadFromFile (second));
        state.setFadePositions (0.75, 1.0);
        state.flushAutosave();
        expect (fadeInOf (first) == 0.5 && fadeInOf (second) == 0.75);
    }

    void testFailures()
    {
        beginTest ("a damaged session is copied aside before it is replaced");
        const TemporaryFolder folder;
        const auto file = folder.getChildFile ("session.json");
        file.replaceWithText ("{ damaged");
        WaveEditorState state;
        expect (! state.loadFromFile (file) && state.saveToFile (file));
        expectEquals (folder.get().findChildFiles (juce::File::findFiles, false, "*unreadable*")[0].loadFileAsString(), juce::String ("{ damaged"));

        beginTest ("a full disk leaves the old session");
        const auto before = file.loadFileAsString();
        state.setFadePositions (0.5, 0.5);
        expect (! (FullDisk (20), state.saveToFile (file)));
        expectEquals (file.loadFileAsString(), before);
    }
};

WaveEditorStateTests waveEditorStateTests;
} // namespace
