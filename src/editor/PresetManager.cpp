#include "editor/PresetManager.h"

#include "core/DataPaths.h"
#include "core/Json.h"
#include "core/SafeFiles.h"
#include "editor/Trace.h"

namespace kv4juce
{

namespace
{
void report (const juce::String& line)
{
    trace ("[PresetManager] " + line);
}

bool saveOnOneLine (const juce::File& file, const juce::var& json)
{
    return kv5::saveTextSafely (file, juce::JSON::toString (json, true));
}
} // namespace

PresetManager::PresetManager (const juce::String& folderPath)
    : presetsFolder (folderPath.isEmpty() ? kv5::DataPaths::getExecutableFile().getSiblingFile ("effect_presets") : juce::File (folderPath)),
      userFolder (presetsFolder.getChildFile ("user")),
      indexFile (presetsFolder.getChildFile ("presets_metadata.json"))
{
    ensureDirectories();
    loadMetadataCache();
    report ("Initialized with directory: " + presetsFolder.getFullPathName());
}

void PresetManager::ensureDirectories()
{
    if (! presetsFolder.exists() && presetsFolder.createDirectory())
        report ("Created presets directory: " + presetsFolder.getFullPathName());

    userFolder.createDirectory();
    presetsFolder.getChildFile ("factory").createDirectory();
}

void PresetManager::loadMetadataCache()
{
    cache.clear();
    addIndexToCache();

    report (indexFile.existsAsFile() ? "Loaded " + juce::String (cache.size()) + " presets from metadata cache"
                                     : "No metadata file found, starting with empty cache");
}

void PresetManager::addIndexToCache()
{
    if (! indexFile.existsAsFile())
        return;

    if (const auto index = kv5::parseJson (indexFile); kv5::isJsonObject (index))
    {
        for (const auto& entry : index.getDynamicObject()->getProperties())
            cache.try_emplace (entry.name.toString(), PresetMetadata::fromVar (entry.value));

        return;
    }

    // The index is damaged, but every preset carries its own entry.
    for (const auto& file : kv5::listFiles (userFolder, { "json" }, false))
        if (const auto metadata = PresetMetadata::fromVar (kv5::parseJson (file)["metadata"]); metadata.presetId.isNotEmpty())
            cache.try_emplace (metadata.presetId, metadata);
}

bool PresetManager::saveMetadataCache()
{
    const auto index = kv5::jsonObject ({});

    for (const auto& [presetId, metadata] : cache)
        index.getDynamicObject()->setProperty (presetId, metadata.toVar());

    const auto isSaved = saveOnOneLine (indexFile, index);

    report (isSaved ? "Saved metadata cache with " + juce::String (cache.size()) + " presets"
                    : "ERROR: Failed to save metadata cache: " + indexFile.getFullPathName());
    return isSaved;
}

bool PresetManager::updateMetadataCache (const PresetMetadata& metadata)
{
    if (metadata.presetId.isEmpty())
        return false;

    addIndexToCache();
    cache[metadata.presetId] = metadata;
    return saveMetadataCache();
}

juce::File PresetManager::getPresetFile (const juce::String& presetId) const
{
    return userFolder.getChildFile (presetId + ".json");
}

bool PresetManager::isUsableId (const juce::String& presetId) const
{
    // Ids come from the index, and one that reads as a path must not lead out of the folder.
    return presetId.isNotEmpty() && getPresetFile (presetId).getParentDirectory() == userFolder;
}

bool PresetManager::savePreset (const EffectChainPreset& preset)
{
    const auto& metadata = preset.metadata;
    const auto file = getPresetFile (metadata.presetId);

    if (! isUsableId (metadata.presetId) || ! saveOnOneLine (file, preset.toVar()))
    {
        report ("ERROR: Failed to save preset file: " + file.getFullPathName());
        return false;
    }

    if (! updateMetadataCache (metadata))
        return false;

    report ("Saved preset: " + metadata.name + " (" + metadata.presetId + ")");
    return true;
}

std::unique_ptr<EffectChainPreset> PresetManager::loadPreset (const juce::String& presetId) const
{
    if (! isUsableId (presetId) || ! getPresetFile (presetId).existsAsFile())
    {
        report ("ERROR: Preset file not found: " + presetId);
        return nullptr;
    }

    try
    {
        auto preset = std::make_unique<EffectChainPreset> (EffectChainPreset::fromVar (kv5::parseJson (getPresetFile (presetId))));
        report ("Loaded preset: " + preset->metadata.name + " with " + juce::String (preset->effects.size()) + " effects");
        return preset;
    }
    catch (const std::exception& error)
    {
        report ("ERROR: Exception loading preset: " + juce::String::fromUTF8 (error.what()));
        return nullptr;
    }
}

bool PresetManager::deletePreset (const juce::String& presetId)
{
    const auto file = getPresetFile (presetId);

    if (! isUsableId (presetId) || ! file.existsAsFile() || ! file.deleteFile())
        return false;

    addIndexToCache();
    cache.erase (presetId);
    saveMetadataCache();
    report ("Deleted preset: " + presetId);
    return true;
}

std::vector<PresetMetadata> PresetManager::getAllPresets()
{
    addIndexToCache();
    std::vector<PresetMetadata> presets;

    for (const auto& entry : cache)
        presets.push_back (entry.second);

    std::stable_sort (presets.begin(), presets.end(), [] (const auto& a, const auto& b) { return a.name < b.name; });
    return presets;
}

std::vector<PresetMetadata> PresetManager::getPresetsByCategory (const juce::String& category) const
{
    std::vector<PresetMetadata> presets;

    for (const auto& entry : cache)
        if (entry.second.category == category)
            presets.push_back (entry.second);

    return presets;
}

std::unique_ptr<PresetMetadata> PresetManager::getPresetMetadata (const juce::String& presetId) const
{
    const auto found = cache.find (presetId);
    return found != cache.end() ? std::make_unique<PresetMetadata> (found->second) : nullptr;
}

bool PresetManager::presetExists (const juce::String& presetId) const
{
    return cache.count (presetId) != 0;
}

juce::String PresetManager::generatePresetId()
{
    return juce::Uuid().toString().substring (0, 16);
}

} // namespace kv4juce
