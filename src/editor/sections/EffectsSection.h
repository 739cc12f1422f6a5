#pragma once

#include "editor/sections/BaseSection.h"

namespace kv4juce
{

class PresetManager;

/** The strip with one button for each effect of the chain, and LOAD, SAVE and ADD beside them.

    It keeps only the list; its owner hears of every change and carries it to the sound and the session.
*/
class EffectsSection : public BaseSection
{
public:
    struct EffectEntry
    {
        juce::String id, type, name;
        bool bypassed = false;
        std::unique_ptr<juce::TextButton> button;
    };

    EffectsSection();

    std::function<void (const juce::String& id, const juce::String& type)> onEffectSelected;
    std::function<void (const juce::String& id)> onEffectRemoved;
    std::function<void (const juce::String& id, const juce::String& type, bool bypassed)> onBypassChanged;
    std::function<void (const juce::String& id, const juce::String& type)> onEffectAdded;

    /** Parameters travel as an object of numbers by parameter id. */
    std::function<juce::var (const juce::String& id)> getEffectParameters;
    std::function<void (const juce::String& id, const juce::String& type, const juce::var& parameters)> setEffectParameters;
    std::function<PresetManager*()> getPresetManager;

    /** How SAVE and LOAD went, in words for the user. */
    std::function<void (const juce::String&)> onNotice;

    /** Shows a menu at the target, or at the mouse without one, and later hands over the id of the chosen item. */
    std::function<void (juce::PopupMenu menu, juce::Component* target, std::function<void (int)> useChoice)> showMenu;

    const std::vector<EffectEntry>& getEntries() const noexcept { return entries; }

    /** True inside the callbacks that report a preset's entries. */
    bool isApplyingPreset() const noexcept { return applyingPreset; }

    /** Appends an entry and reports it as selected, then as added. An empty id is replaced by a new one. */
    void addEffect (const juce::String& type, const juce::String& name, const juce::String& id);

    /** The same for a stored entry. The bypass is shown, but not reported. */
    void addEffectFromState (const juce::String& type, const juce::String& name, const juce::String& id, bool bypassed);

    /** Reports nothing. */
    void clearAllEffects();

    /** A new entry has scrolled to the end. */
    void scrollToStart() { viewport.setViewPosition (0, 0); }

    void showAddMenu();
    void showEffectContextMenu (const juce::String& id);
    void savePreset();
    void loadPreset();

    void paint (juce::Graphics&) override;
    void resized() override;

private:
    EffectEntry* findEntryById (const juce::String& id);
    static void showBypass (EffectEntry& entry, bool bypassed);
    void selectEffect (juce::String id);
    void removeEffect (juce::String id);
    void toggleBypass (const juce::String& id);

    void ask (juce::PopupMenu menu, juce::Component* target, std::function<void (int)> useChoice);
    PresetManager* findPresetManager() const;
    void applyPreset (const juce::String& presetId, const juce::String& name);

    void layOutActions (juce::Rectangle<int> area);
    void layOutEntries (juce::Rectangle<int> area);

    juce::Component effectsContainer;
    juce::Viewport viewport;
    juce::TextButton loadButton { "LOAD", "Load effect chain preset" };
    juce::TextButton saveButton { "SAVE", "Save current effect chain as preset" };
    juce::TextButton addButton { "ADD", "Add new effect" };
    std::vector<EffectEntry> entries;
    bool applyingPreset = false;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (EffectsSection)
};

} // namespace kv4juce
