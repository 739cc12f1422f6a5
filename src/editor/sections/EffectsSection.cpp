#include "editor/sections/EffectsSection.h"
#include "editor/EffectTypes.h"
#include "editor/PresetManager.h"
#include "editor/Trace.h"

namespace kv4juce
{

namespace
{
constexpr const char* addMenuGroups[] = { "Dynamic Modules", "Tone Modules", "Creative Modules", "Modulation", "Special Effects" };

constexpr int bypassItem = 1, removeItem = 2;
constexpr int margin = 12, actionsWidth = 186, rowInset = 10;
constexpr int buttonHeight = 34, buttonGap = 8, minActionSlot = 56, minEntryWidth = 76, entryPadding = 20, scrollBarThickness = 8;
constexpr float bypassedAlpha = 0.6f;
const juce::Colour offColour { 0xff3a3a3a }, onColour { 0xc800ffff };

void applyButtonColours (juce::TextButton& button)
{
    button.setColour (juce::TextButton::buttonColourId, offColour);
    button.setColour (juce::TextButton::buttonOnColourId, onColour);
    button.setColour (juce::TextButton::textColourOffId, juce::Colours::whitesmoke);
    button.setColour (juce::TextButton::textColourOnId, juce::Colours::black);
}

/** Tells a click for the menu from one that selects. */
class EntryButton : public juce::TextButton
{
public:
    using TextButton::TextButton;

    std::function<void()> onMenuClick;

    /** The program's look fills every button with its off colour, on which the black text could not be read. */
    void buttonStateChanged() override { setColour (buttonColourId, getToggleState() ? onColour : offColour); }

    void mouseDown (const juce::MouseEvent& event) override
    {
        if (! event.mods.isPopupMenu())
            TextButton::mouseDown (event);
    }

    void mouseDrag (const juce::MouseEvent& event) override
    {
        if (! event.mods.isPopupMenu())
            TextButton::mouseDrag (event);
    }

    void mouseUp (const juce::MouseEvent& event) override
    {
        if (! event.mods.isPopupMenu())
            return TextButton::mouseUp (event);

        setState (buttonNormal);
        onMenuClick();
    }
};
} // namespace

EffectsSection::EffectsSection()
{
    trace ("[EffectsSection] ctor: begin");

    showMenu = [] (juce::PopupMenu menu, juce::Component* target, std::function<void (int)> useChoice)
    {
        menu.showMenuAsync (juce::PopupMenu::Options().withTargetComponent (target), std::move (useChoice));
    };

    viewport.setViewedComponent (&effectsContainer, false);
    viewport.setScrollBarsShown (false, true);
    viewport.setScrollBarThickness (scrollBarThickness);
    addAndMakeVisible (viewport);
    trace ("[EffectsSection] viewport created successfully");

    loadButton.onClick = [this] { loadPreset(); };
    saveButton.onClick = [this] { savePreset(); };
    addButton.onClick = [this] { showAddMenu(); };

    for (auto* button : { &loadButton, &saveButton, &addButton })
    {
        applyButtonColours (*button);
        addAndMakeVisible (button);
    }

    trace ("[EffectsSection] ctor: end");
}

//==============================================================================
void EffectsSection::addEffect (const juce::String& type, const juce::String& name, const juce::String& givenId)
{
    const auto id = givenId.isNotEmpty() ? givenId : juce::Uuid().toString();

    auto button = std::make_unique<EntryButton> (name);
    applyButtonColours (*button);
    button->setClickingTogglesState (true);
    button->setToggleState (true, juce::dontSendNotification);
    button->onClick = [this, id] { selectEffect (id); };
    button->onMenuClick = [this, id] { showEffectContextMenu (id); };
    effectsContainer.addAndMakeVisible (*button);

    entries.push_back ({ id, type, name, false, std::move (button) });
    resized();
    viewport.setViewPositionProportionately (1.0, 0.0);

    juce::NullCheckedInvocation::invoke (onEffectSelected, id, type);
    juce::NullCheckedInvocation::invoke (onEffectAdded, id, type);
}

void EffectsSection::addEffectFromState (const juce::String& type, const juce::String& name, const juce::String& id, bool bypassed)
{
    addEffect (type, name, id);
    showBypass (entries.back(), bypassed);
}

void EffectsSection::clearAllEffects()
{
    trace ("[EffectsSection] Clearing all " + juce::String (entries.size()) + " effects from UI");
    entries.clear();
    resized();
}

EffectsSection::EffectEntry* EffectsSection::findEntryById (const juce::String& id)
{
    const auto found = std::find_if (entries.begin(), entries.end(), [&] (const auto& entry) { return entry.id == id; });
    return found != entries.end() ? &*found : nullptr;
}

void EffectsSection::showBypass (EffectEntry& entry, bool bypassed)
{
    entry.bypassed = bypassed;
    entry.button->setToggleState (! bypassed, juce::dontSendNotification);
    entry.button->setAlpha (bypassed ? bypassedAlpha : 1.0f);
}

void EffectsSection::selectEffect (juce::String id)
{
    for (auto& entry : entries)
        entry.button->setToggleState (entry.id == id, juce::dontSendNotification);

    if (const auto* entry = findEntryById (id))
        juce::NullCheckedInvocation::invoke (onEffectSelected, id, entry->type);
}

void EffectsSection::removeEffect (juce::String id)
{
    if (const auto* entry = findEntryById (id))
    {
        entries.erase (entries.begin() + (entry - entries.data()));
        juce::NullCheckedInvocation::invoke (onEffectRemoved, id);
        resized();
    }
}

void EffectsSection::toggleBypass (const juce::String& id)
{
    if (auto* entry = findEntryById (id))
    {
        showBypass (*entry, ! entry->bypassed);
        juce::NullCheckedInvocation::invoke (onBypassChanged, id, entry->type, entry->bypassed);
    }
}

//==============================================================================
/** The strip may be gone when the answer comes: every sample with a session gets a new one. */
void EffectsSection::ask (juce::PopupMenu menu, juce::Component* target, std::function<void (int)> useChoice)
{
    showMenu (std::move (menu), target, [strip = SafePointer<EffectsSection> (this), useChoice] (int choice)
              {
                  if (strip != nullptr)
                      useChoice (choice);
              });
}

void EffectsSection::showAddMenu()
{
    std::array<juce::PopupMenu, std::size (addMenuGroups)> groups;
    juce::PopupMenu menu;

    for (const auto& effect : effectTypes())
        groups[(size_t) (effect.menuId / 100 - 1)].addItem (effect.menuId, effect.menuName);

    for (size_t index = 0; index < groups.size(); ++index)
        menu.addSubMenu (addMenuGroups[index], groups[index]);

    ask (menu, nullptr, [this] (int choice)
         {
             for (const auto& effect : effectTypes())
                 if (effect.menuId == choice)
                     addEffect (effect.type, effect.menuName, {});
         });
}

void EffectsSection::showEffectContextMenu (const juce::String& id)
{
    const auto* entry = findEntryById (id);

    if (entry == nullptr)
        return;

    juce::PopupMenu menu;
    menu.addItem (bypassItem, entry->bypassed ? "Un-bypass" : "Bypass");
    menu.addSeparator();
    menu.addItem (removeItem, "Remove");

    ask (menu, entry->button.get(), [this, id] (int choice)
         {
             if (choice == bypassItem)
                 toggleBypass (id);
             else if (choice == removeItem)
                 removeEffect (id);
         });
}

//==============================================================================
PresetManager* EffectsSection::findPresetManager() const
{
    auto* manager = getPresetManager != nullptr ? getPresetManager() : nullptr;

    if (manager == nullptr)
        trace (getPresetManager == nullptr ? "[EffectsSection] ERROR: No preset manager available" : "[EffectsSection] ERROR: Preset manager is null");

    return manager;
}

void EffectsSection::savePreset()
{
    auto* manager = findPresetManager();

    if (manager == nullptr)
        return;

    const auto now = juce::Time::getCurrentTime();
    const auto name = "Effect Chain " + now.formatted ("%Y%m%d_%H%M%S");
    const auto count = (int) entries.size();

    EffectChainPreset preset;
    preset.metadata = { manager->generatePresetId(), name, "Saved effect chain with " + juce::String (count) + " effects", "user", "Korvane", now, now, count };

    for (const auto& entry : entries)
        preset.effects.push_back ({ entry.type, entry.name, parameterValuesFromVar (getEffectParameters != nullptr ? getEffectParameters (entry.id) : juce::var()), true, entry.bypassed });

    const auto isSaved = manager->savePreset (preset);
    trace (isSaved ? "[EffectsSection] Preset saved successfully: " + name : "[EffectsSection] ERROR: Failed to save preset");
    juce::NullCheckedInvocation::invoke (onNotice, isSaved ? "Saved the preset " + name
                                                           : "Could not save the preset " + manager->getPresetFile (preset.metadata.presetId).getFullPathName());
}

void EffectsSection::loadPreset()
{
    auto* manager = findPresetManager();

    if (manager == nullptr)
        return;

    const auto presets = manager->getAllPresets();

    if (presets.empty())
    {
        trace ("[EffectsSection] No presets available to load");
        juce::NullCheckedInvocation::invoke (onNotice, "No preset has been saved yet");
        return;
    }

    juce::PopupMenu menu;

    for (const auto& preset : presets)
        menu.addItem (menu.getNumItems() + 1, preset.name + " (" + juce::String (preset.effectCount) + " effects)");

    ask (menu, &loadButton, [this, presets] (int choice)
         {
             if (juce::isPositiveAndBelow (choice - 1, presets.size()))
                 applyPreset (presets[(size_t) choice - 1].presetId, presets[(size_t) choice - 1].name);
         });
}

void EffectsSection::applyPreset (const juce::String& presetId, const juce::String& name)
{
    auto* manager = findPresetManager();
    const auto preset = manager != nullptr ? manager->loadPreset (presetId) : nullptr;

    // A damaged file reads as a preset without id and effects, which must not wipe the chain.
    if (preset == nullptr || (preset->metadata.presetId.isEmpty() && preset->effects.empty()))
    {
        trace ("[EffectsSection] ERROR: Failed to load preset");
        juce::NullCheckedInvocation::invoke (onNotice, "Could not load the preset " + name);
        return;
    }

    const juce::ScopedValueSetter<bool> applying (applyingPreset, true);

    while (! entries.empty())
        removeEffect (entries.front().id);

    for (const auto& effect : preset->effects)
    {
        addEffectFromState (effect.effectType, effect.effectName, {}, effect.bypassed);
        const auto id = entries.back().id;

        if (effect.bypassed)
            juce::NullCheckedInvocation::invoke (onBypassChanged, id, effect.effectType, true);

        if (! effect.parameters.empty())
            juce::NullCheckedInvocation::invoke (setEffectParameters, id, effect.effectType, parameterValuesToVar (effect.parameters));
    }

    trace ("[EffectsSection] Loaded preset: " + preset->metadata.name + " with " + juce::String (preset->effects.size()) + " effects");
    juce::NullCheckedInvocation::invoke (onNotice, "Loaded the preset " + name);
}

//==============================================================================
void EffectsSection::paint (juce::Graphics& g)
{
    paintGlass (g, { juce::Colour (0xf02b2b2b), juce::Colour (0xdc1c1c1c), 0.5, 0.82f, juce::Colour (0x4600ffff), 1.3f, 12.0f });
}

void EffectsSection::resized()
{
    if (getLocalBounds().isEmpty())
        return;

    auto row = getLocalBounds().reduced (margin, 0).withY (getHeight() / 2 - buttonHeight / 2).withHeight (buttonHeight);
    layOutActions (row.removeFromRight (actionsWidth).reduced (margin / 2, 0));
    layOutEntries (row.reduced (rowInset, 0));
}

void EffectsSection::layOutActions (juce::Rectangle<int> area)
{
    int slotsLeft = 3;

    for (auto* button : { &loadButton, &saveButton, &addButton })
    {
        const auto slot = area.removeFromLeft ((area.getWidth() + slotsLeft - 1) / slotsLeft);
        button->setBounds (slot.withSizeKeepingCentre (std::max (slot.getWidth(), minActionSlot) - buttonGap, buttonHeight));
        --slotsLeft;
    }
}

void EffectsSection::layOutEntries (juce::Rectangle<int> area)
{
    int left = 0;

    for (auto& entry : entries)
    {
        const auto width = std::max (minEntryWidth, entry.button->getBestWidthForHeight (buttonHeight) + entryPadding);
        entry.button->setBounds (left, 0, width, buttonHeight);
        left += width + buttonGap;
    }

    // The scroll bar of a chain that is longer than the strip appears under the buttons.
    viewport.setBounds (area.withHeight (buttonHeight + scrollBarThickness));
    effectsContainer.setSize (std::max (left - buttonGap, area.getWidth()), buttonHeight);
}

} // namespace kv4juce
