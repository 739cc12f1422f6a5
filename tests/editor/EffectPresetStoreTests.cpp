#include "core/Text.h"
#include "editor/PresetManager.h"
#include "support/RecordedTrace.h"
#include "support/TemporaryFolder.h"

namespace
{
using Store = kv4juce::PresetManager;

kv4juce::EffectChainPreset presetNamed (const juce::String& name, const juce::String& id = Store::generatePresetId())
{
    return { { id, name, "", "user", "Me", juce::Time (1700000000123), juce::Time (1700000001000), 2 },
             { { "delay", "Delay", { { "mix", 0.3f }, { "feedback", 0.95f } }, true, false }, { "eq", "3-Band EQ", {}, false, true } } };
}

juce::String listNames (Store&& store)
{
    juce::String names;

    for (const auto& preset : store.getAllPresets())
        names += preset.name;

    return names;
}

struct EffectPresetStoreTests : juce::UnitTest
{
    EffectPresetStoreTests() : UnitTest ("EffectPresetStore", "editor") {}

    void runTest() override
    {
        const RecordedTrace silenced;
        const TemporaryFolder parent;
        const auto folder = parent.getChildFile ("presets"), index = folder.getChildFile ("presets_metadata.json");
        const auto path = folder.getFullPathName();
        Store store (path), storeOfOtherEditor (path);

        beginTest ("a preset comes back whole after a restart, until it is deleted");
        const auto preset = presetNamed (kv5::utf8 ("Größe 🥁"));
        const auto id = preset.metadata.presetId;
        expect (id.length() == 16 && store.savePreset (preset));

        const auto loaded = Store (path).loadPreset (id);
        expect (loaded->metadata.name == preset.metadata.name && loaded->metadata.createdAt == preset.metadata.createdAt);
        expect (loaded->effects.size() == 2 && loaded->effects[0].parameters == preset.effects[0].parameters);
        expect (loaded->effects[1].bypassed && ! loaded->effects[1].enabled && loaded->effects[1].effectName == "3-Band EQ");
        expect (Store (path).getPresetMetadata (id)->effectCount == 2 && store.getPresetsByCategory ("user").size() == 1);

        expect (store.deletePreset (id) && ! store.deletePreset (id));
        expect (store.loadPreset (id) == nullptr && ! Store (path).presetExists (id));

        beginTest ("two editors keep each other's presets, listed by name");
        expect (store.savePreset (presetNamed ("b")) && storeOfOtherEditor.savePreset (presetNamed ("A")) && store.savePreset (presetNamed ("a")));
        expectEquals (listNames (Store (path)), juce::String ("Aab"));
        expectEquals ((int) storeOfOtherEditor.getAllPresets().size(), 3);

        beginTest ("a damaged index is rebuilt from the presets");
        index.replaceWithText ("[1");
        expect (Store (path).savePreset (presetNamed ("c")));
        expectEquals (listNames (Store (path)), juce::String ("Aabc"));

        beginTest ("odd files load as far as they go");
        store.getPresetFile ("number").replaceWithText ("7");
        store.getPresetFile ("odd").replaceWithText (R"({"effects": [{"effectType": "eq"}, "text"]})");
        expect (store.loadPreset ("number")->effects.empty());
        const auto odd = store.loadPreset ("odd")->effects;
        expect (odd.size() == 2 && ! odd[0].enabled && odd[1].enabled);

        beginTest ("an id can't lead out of the folder");
        const auto outside = parent.getChildFile ("outside.json");
        outside.replaceWithText ("{}");

        for (const auto& badId : juce::StringArray { "", "../../outside", "x/../../../outside", outside.withFileExtension ("").getFullPathName() })
            expect (! store.savePreset (presetNamed ("x", badId)) && store.loadPreset (badId) == nullptr && ! store.deletePreset (badId), badId);

        expectEquals (outside.loadFileAsString(), juce::String ("{}"));

        beginTest ("a preset that the index doesn't take is not reported as saved");
        index.deleteFile();
        index.getChildFile ("in the way").create();
        expect (! store.savePreset (presetNamed ("d")));
    }
};

EffectPresetStoreTests effectPresetStoreTests;
} // namespace
