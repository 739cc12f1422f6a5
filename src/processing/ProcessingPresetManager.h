#pragma once

#include "processing/ProcessingParams.h"

namespace kv5
{

/** Settings of the pre-slice dynamics chain under a name. Files leave out the transient shaper. */
struct ProcessingPreset
{
    juce::String id = juce::Uuid().toString();
    juce::String name, description;
    bool isFactory = false;
    juce::Time createdAt = juce::Time::getCurrentTime();
    juce::Time modifiedAt = createdAt;
    ProcessingParams params;

    juce::var toJson() const;

    /** What the object lacks keeps its default. */
    static ProcessingPreset fromJson (const juce::var& json);
};

/** The presets that ship with the program, and the user's own as one file each, read anew on every call.

    Names are compared with their case. For the message thread.
*/
class ProcessingPresetManager
{
public:
    ProcessingPresetManager();

    /** Builds the list of factory presets anew, with new ids. The constructor has done so. */
    void initializeFactoryPresets();
    static ProcessingPreset createFactoryPreset (const juce::String& name, const juce::String& description, const ProcessingParams& params);

    /** Everything off. */
    static ProcessingPreset getDefaultPreset();

    std::vector<ProcessingPreset> getFactoryPresets() const;
    std::vector<ProcessingPreset> getUserPresets() const;
    std::vector<ProcessingPreset> loadUserPresetsFromDisk() const;

    /** Factory presets first. Names may occur twice. */
    std::vector<ProcessingPreset> getAllPresets() const;
    juce::StringArray getPresetNames() const;

    /** The default preset when there is none of that name or its file can't be read. */
    ProcessingPreset loadPreset (const juce::String& name) const;
    bool presetExists (const juce::String& name) const;

    /** Replaces a user preset of the same name. False for an empty name, the name of a factory preset or a failed write. */
    bool saveUserPreset (const ProcessingPreset& preset);
    bool deleteUserPreset (const juce::String& name);

    juce::File getUserPresetsDirectory() const;

    /** Names that differ only in characters that file names can't have share a file. */
    juce::File getUserPresetFile (const juce::String& name) const;

private:
    const ProcessingPreset* findFactoryPreset (const juce::String& name) const;

    std::vector<ProcessingPreset> factoryPresets;
};

} // namespace kv5
