#include "processing/ProcessingPresetManager.h"

using namespace kv5;

struct ProcessingPresetManagerTests : juce::UnitTest
{
    ProcessingPresetManagerTests() : UnitTest ("ProcessingPresetManager", "processing") {}

    static ProcessingPreset named (const juce::String& name)
    {
        ProcessingPreset preset;
        preset.name = name;
        return preset;
    }

    void runTest() override
    {
        ProcessingPresetManager manager;
        const auto folder = manager.getUserPresetsDirectory();
        folder.deleteRecursively();

        beginTest ("ships six presets, whose names are taken");
        expectEquals (manager.getPresetNames().joinIntoString (","),
                      juce::String ("Default,Clean Drums,Punchy Kicks,Transparent,Heavy Compression,Gate Only"));
        expectEquals (manager.loadPreset ("Punchy Kicks").params.compressionAmount, 80.0f);
        expect (! manager.saveUserPreset (named ("Default")) && ! manager.saveUserPreset (named ("")) && ! manager.deleteUserPreset ("Gate Only"));
        expect (! folder.exists());

        beginTest ("a saved preset comes back the same, but for the transient shaper");
        auto tight = ProcessingPresetManager::createFactoryPreset ("Kick/Snare: Tight", {}, {});
        tight.params.gateEnabled = tight.params.transientEnabled = true;
        tight.params.limiterCeiling = -0.3f;
        tight.params.compressorDryWet = 0.7f;
        expect (manager.saveUserPreset (tight));
        expect (folder.getChildFile ("Kick_Snare_ Tight.json").existsAsFile());

        const auto loaded = manager.loadPreset (tight.name);
        expectEquals (loaded.name, tight.name);
        expectEquals (loaded.id, tight.id);
        expect (loaded.createdAt == tight.createdAt && loaded.modifiedAt >= tight.modifiedAt);
        expectEquals (loaded.params.limiterCeiling, -0.3f);
        expectEquals (loaded.params.compressorDryWet, 0.7f);
        expect (loaded.params.gateEnabled && ! loaded.params.transientEnabled && ! loaded.isFactory);

        beginTest ("whatever its name, a preset stays in the folder, is listed and can be deleted");
        for (const juce::String name : { "~lofi", ".dark", "..", "default" })
        {
            expect (manager.saveUserPreset (named (name)) && manager.presetExists (name), name);
            expect (manager.getUserPresetFile (name).isAChildOf (folder) && manager.getPresetNames().contains (name), name);
            expect (manager.deleteUserPreset (name) && ! manager.deleteUserPreset (name), name);
        }

        beginTest ("reads what a file edited by hand holds and skips what it can't understand");
        manager.getUserPresetFile ("Edited").replaceWithText (
            R"({ "name": "Edited", "isFactory": true, "gate": { "enabled": true }, "limiter": [], "expander": { "ratio": "nan" } })");
        manager.getUserPresetFile ("Broken").replaceWithText ("[1, 2]");

        const auto edited = manager.loadPreset ("Edited");
        expect (edited.params.gateEnabled && edited.isFactory);
        expectEquals (edited.params.gateThreshold, -40.0f);
        expectEquals (edited.params.gateAttack, 10.0f);
        expectEquals (edited.params.gateRelease, 50.0f);
        expectEquals (edited.params.gateHold, 10.0f);
        expectEquals (edited.params.expanderRatio, 2.0f);

        const auto userPresets = manager.getUserPresets();
        expectEquals ((int) userPresets.size(), 2);
        expect (userPresets[0].name == "Edited" && ! userPresets[0].isFactory);
        expectEquals (manager.loadPreset ("Broken").description, juce::String ("All effects bypassed"));

        beginTest ("saving over a file that can't be read keeps a copy of it");
        expect (manager.saveUserPreset (named ("Broken")));
        const auto copies = folder.findChildFiles (juce::File::findFiles, false, "Broken.unreadable-*");
        expect (copies.size() == 1 && copies[0].loadFileAsString() == "[1, 2]");

        folder.deleteRecursively();
    }
};

static ProcessingPresetManagerTests processingPresetManagerTests;
