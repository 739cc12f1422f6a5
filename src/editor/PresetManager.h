#pragma once

#include "editor/EffectChainPreset.h"

namespace kv4juce
{

/** Keeps effect chains as presets: a file for each, and an index from which they are listed.

    Every editor has a store of its own on the same folder, so the index is read again before it is listed or changed.
    Message thread only.
*/
class PresetManager
{
public:
    /** An empty path stands for "effect_presets" beside the program. */
    explicit PresetManager (const juce::String& folderPath = {});

    /** True when both the preset's file and the index were written. */
    bool savePreset (const EffectChainPreset& preset);

    /** Null without such a file; an empty preset when the file is not understood. */
    std::unique_ptr<EffectChainPreset> loadPreset (const juce::String& presetId) const;

    bool deletePreset (const juce::String& presetId);

    /** Sorted by name, capitals first. */
    std::vector<PresetMetadata> getAllPresets();

    /** In the order of their ids. */
    std::vector<PresetMetadata> getPresetsByCategory (const juce::String& category) const;

    std::unique_ptr<PresetMetadata> getPresetMetadata (const juce::String& presetId) const;
    bool presetExists (const juce::String& presetId) const;
    juce::File getPresetFile (const juce::String& presetId) const;

    /** Sixteen random hexadecimal digits. */
    static juce::String generatePresetId();

    void ensureDirectories();
    void loadMetadataCache();
    bool saveMetadataCache();
    bool updateMetadataCache (const PresetMetadata& metadata);

private:
    bool isUsableId (const juce::String& presetId) const;
    void addIndexToCache();

    const juce::File presetsFolder, userFolder, indexFile;
    std::map<juce::String, PresetMetadata> cache;
};

} // namespace kv4juce
