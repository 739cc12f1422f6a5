#include "processing/ProcessingPresetManager.h"

#include "core/DataPaths.h"
#include "core/Json.h"
#include "core/SafeFiles.h"
#include "core/TaggedLog.h"
#include "processing/ProcessingParamGroups.h"

namespace kv5
{

static constexpr TaggedLog logLine { "[PresetManager] " };

static std::array<const ProcessingParamGroup*, 4> storedGroups()
{
    return { &gateParams, &expanderParams, &compressorParams, &limiterParams };
}

//==============================================================================
juce::var ProcessingPreset::toJson() const
{
    juce::Logger::writeToLog ("[ProcessingPreset] toJson: name='" + name + "'");

    auto* const json = new juce::DynamicObject();
    const juce::var owner (json);
    json->setProperty ("id", id);
    json->setProperty ("name", name);
    json->setProperty ("description", description);
    json->setProperty ("isFactory", isFactory);
    json->setProperty ("createdAt", createdAt.toISO8601 (true));
    json->setProperty ("modifiedAt", modifiedAt.toISO8601 (true));

    for (const auto* group : storedGroups())
    {
        auto* const values = new juce::DynamicObject();
        json->setProperty (group->name, values);
        values->setProperty ("enabled", params.*group->enabled);

        for (const auto& value : group->values)
            values->setProperty (value.name, params.*value.field);
    }

    return owner;
}

ProcessingPreset ProcessingPreset::fromJson (const juce::var& json)
{
    ProcessingPreset preset;
    preset.id = json.getProperty ("id", preset.id);
    preset.name = json["name"].toString();
    preset.description = json["description"].toString();
    preset.isFactory = json["isFactory"];
    juce::Logger::writeToLog ("[ProcessingPreset] fromJson: name='" + preset.name + "'");

    for (auto [key, time] : { std::pair ("createdAt", &preset.createdAt), std::pair ("modifiedAt", &preset.modifiedAt) })
        if (const auto text = json[key].toString(); text.isNotEmpty())
            *time = juce::Time::fromISO8601 (text);

    for (const auto* group : storedGroups())
    {
        const auto values = json[group->name];
        preset.params.*group->enabled = values["enabled"];

        for (const auto& value : group->values)
            if (const float number = values.getProperty (value.name, preset.params.*value.field); std::isfinite (number))
                preset.params.*value.field = number;
    }

    return preset;
}

static bool holdsPreset (const juce::var& json)
{
    return json.getDynamicObject() != nullptr;
}

static std::optional<ProcessingPreset> readPreset (const juce::File& file)
{
    const auto json = parseJson (file);
    return holdsPreset (json) ? std::optional (ProcessingPreset::fromJson (json)) : std::nullopt;
}

//==============================================================================
ProcessingPresetManager::ProcessingPresetManager()
{
    logLine ("=== Constructor START ===");
    initializeFactoryPresets();
    logLine ("=== Constructor END ===");
}

void ProcessingPresetManager::initializeFactoryPresets()
{
    struct Row
    {
        const char* name;
        const char* description;
        bool gateOn;
        float threshold, attack, release, hold;
        bool compressionOn;
        float amount;
        bool limiterOn;
        float ceiling, limiterRelease;
    };

    static constexpr Row rows[] {
        { "Default", "All effects bypassed - pass-through", false, -40.0f, 10.0f, 50.0f, 10.0f, false, 50.0f, false, -0.1f, 10.0f },
        { "Clean Drums", "Light gating and compression for clean drum samples", true, -40.0f, 1.0f, 50.0f, 10.0f, true, 30.0f, true, -0.3f, 10.0f },
        { "Punchy Kicks", "Heavy NY compression for punchy, impactful kicks", true, -36.0f, 0.5f, 30.0f, 5.0f, true, 80.0f, true, -0.1f, 5.0f },
        { "Transparent", "Gentle limiting only - minimal coloration", false, -40.0f, 10.0f, 50.0f, 10.0f, false, 50.0f, true, -0.3f, 20.0f },
        { "Heavy Compression", "Maximum NY compression for squashed, aggressive sound", false, -40.0f, 10.0f, 50.0f, 10.0f, true, 100.0f, true, -0.1f, 5.0f },
        { "Gate Only", "Aggressive gating to remove bleed and noise", true, -24.0f, 0.5f, 100.0f, 20.0f, false, 50.0f, false, -0.1f, 10.0f },
    };

    logLine ("initializeFactoryPresets");
    factoryPresets.clear();

    for (const auto& row : rows)
    {
        ProcessingParams params;
        params.gateEnabled = row.gateOn;
        params.gateThreshold = row.threshold;
        params.gateAttack = row.attack;
        params.gateRelease = row.release;
        params.gateHold = row.hold;
        params.compressorEnabled = row.compressionOn;
        params.compressionAmount = row.amount;
        params.limiterEnabled = row.limiterOn;
        params.limiterCeiling = row.ceiling;
        params.limiterRelease = row.limiterRelease;

        factoryPresets.push_back (createFactoryPreset (row.name, row.description, params));
        logLine ("  Created preset: " + juce::String (row.name));
    }

    logLine ("  Initialized " + juce::String (factoryPresets.size()) + " factory presets");
}

ProcessingPreset ProcessingPresetManager::createFactoryPreset (const juce::String& name, const juce::String& description,
                                                               const ProcessingParams& params)
{
    ProcessingPreset preset;
    preset.name = name;
    preset.description = description;
    preset.isFactory = true;
    preset.params = params;
    return preset;
}

ProcessingPreset ProcessingPresetManager::getDefaultPreset()
{
    return createFactoryPreset ("Default", "All effects bypassed", {});
}

const ProcessingPreset* ProcessingPresetManager::findFactoryPreset (const juce::String& name) const
{
    const auto found = std::find_if (factoryPresets.begin(), factoryPresets.end(), [&] (const auto& preset) { return preset.name == name; });
    return found != factoryPresets.end() ? &*found : nullptr;
}

//==============================================================================
juce::File ProcessingPresetManager::getUserPresetsDirectory() const
{
    return DataPaths::getUserDataDirectory().getChildFile ("processing_presets");
}

juce::File ProcessingPresetManager::getUserPresetFile (const juce::String& name) const
{
    return childNamed (getUserPresetsDirectory(), cleanFileName (name) + ".json");
}

std::vector<ProcessingPreset> ProcessingPresetManager::loadUserPresetsFromDisk() const
{
    logLine ("loadUserPresetsFromDisk");
    const auto folder = getUserPresetsDirectory();

    if (! folder.isDirectory())
    {
        logLine ("  Presets directory doesn't exist yet");
        return {};
    }

    auto files = folder.findChildFiles (juce::File::findFiles, false, "*.json"); // also hidden ones, such as the preset ".dark"
    files.sort();
    logLine ("  Found " + juce::String (files.size()) + " preset files");

    std::vector<ProcessingPreset> presets;

    for (const auto& file : files)
    {
        logLine ("  Loading: " + file.getFileName());

        if (auto preset = readPreset (file))
        {
            preset->isFactory = false;
            logLine ("    Loaded preset: " + preset->name);
            presets.push_back (std::move (*preset));
        }
        else
        {
            logLine ("WARNING: Invalid JSON in file: " + file.getFileName());
        }
    }

    return presets;
}

//==============================================================================
std::vector<ProcessingPreset> ProcessingPresetManager::getFactoryPresets() const
{
    logLine ("getFactoryPresets: returning " + juce::String (factoryPresets.size()) + " presets");
    return factoryPresets;
}

std::vector<ProcessingPreset> ProcessingPresetManager::getUserPresets() const
{
    logLine ("getUserPresets");
    return loadUserPresetsFromDisk();
}

std::vector<ProcessingPreset> ProcessingPresetManager::getAllPresets() const
{
    logLine ("=== getAllPresets START ===");
    auto presets = factoryPresets;
    logLine ("  Added " + juce::String (factoryPresets.size()) + " factory presets");

    const auto userPresets = loadUserPresetsFromDisk();
    presets.insert (presets.end(), userPresets.begin(), userPresets.end());
    logLine ("  Added " + juce::String (userPresets.size()) + " user presets");

    logLine ("=== getAllPresets END === total: " + juce::String (presets.size()));
    return presets;
}

juce::StringArray ProcessingPresetManager::getPresetNames() const
{
    logLine ("getPresetNames");
    juce::StringArray names;

    for (const auto& preset : getAllPresets())
        names.add (preset.name);

    return names;
}

bool ProcessingPresetManager::presetExists (const juce::String& name) const
{
    return findFactoryPreset (name) != nullptr || getUserPresetFile (name).existsAsFile();
}

ProcessingPreset ProcessingPresetManager::loadPreset (const juce::String& name) const
{
    logLine ("=== loadPreset START === name='" + name + "'");
    const juce::ScopeGuard logEnd { []
                                    { logLine ("=== loadPreset END ==="); } };

    logLine ("  Searching factory presets...");

    if (const auto* factoryPreset = findFactoryPreset (name))
    {
        logLine ("  Found factory preset: " + name);
        return *factoryPreset;
    }

    logLine ("  Searching user presets...");

    if (const auto file = getUserPresetFile (name); file.existsAsFile())
    {
        logLine ("  Found user preset file: " + file.getFullPathName());

        if (auto preset = readPreset (file))
        {
            logLine ("  Loaded user preset: " + preset->name);
            return *preset;
        }

        logLine ("ERROR: Failed to parse preset JSON");
    }

    logLine ("  Preset not found, returning default");
    return getDefaultPreset();
}

//==============================================================================
bool ProcessingPresetManager::saveUserPreset (const ProcessingPreset& preset)
{
    logLine ("=== saveUserPreset START === name='" + preset.name + "'");

    if (preset.name.isEmpty())
    {
        logLine ("ERROR: Cannot save preset with empty name");
        return false;
    }

    if (findFactoryPreset (preset.name) != nullptr)
    {
        logLine ("ERROR: Cannot overwrite factory preset: " + preset.name);
        return false;
    }

    if (const auto folder = getUserPresetsDirectory(); ! folder.isDirectory())
    {
        logLine ("  Creating presets directory: " + folder.getFullPathName());

        if (const auto created = folder.createDirectory(); created.failed())
        {
            logLine ("ERROR: Failed to create directory: " + created.getErrorMessage());
            return false;
        }
    }

    auto copy = preset;
    copy.isFactory = false;
    copy.modifiedAt = juce::Time::getCurrentTime();

    const auto file = getUserPresetFile (preset.name);
    logLine ("  Saving to file: " + file.getFullPathName());

    // A file that can't be read isn't listed either, so the user doesn't know that this name is taken.
    const auto isSafeToReplace = holdsPreset (parseJson (file)) || keepUnreadableCopy (file);
    const auto isSaved = isSafeToReplace && saveTextSafely (file, juce::JSON::toString (copy.toJson(), true));
    logLine (isSaved ? "  SUCCESS: Preset saved" : "ERROR: Failed to write file");
    logLine ("=== saveUserPreset END ===");
    return isSaved;
}

bool ProcessingPresetManager::deleteUserPreset (const juce::String& name)
{
    logLine ("=== deleteUserPreset START === name='" + name + "'");

    if (findFactoryPreset (name) != nullptr)
    {
        logLine ("ERROR: Cannot delete factory preset: " + name);
        return false;
    }

    const auto file = getUserPresetFile (name);
    const auto exists = file.existsAsFile();
    const auto isDeleted = exists && file.deleteFile();

    logLine (isDeleted ? "  SUCCESS: Preset deleted" : exists ? "ERROR: Failed to delete file"
                                                              : "WARNING: Preset file not found");
    logLine ("=== deleteUserPreset END ===");
    return isDeleted;
}

} // namespace kv5
