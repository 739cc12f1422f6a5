#include "classification/dialogs/CategoryEditorDialog.h"
#include "core/DataPaths.h"
#include "core/EventBus.h"
#include "ui/TextQuestion.h"

namespace kv5
{

namespace
{
constexpr auto defaultName = CategoryPreset::defaultName;

juce::String describe (const juce::String& name, const juce::String& letter)
{
    return name + " (letter=" + letter + ")";
}

const CategoryPreset::CategoryData* find (const CategoryPreset& preset, const juce::Uuid& id)
{
    for (const auto& entry : preset.customCategories)
        if (entry.category.id == id)
            return &entry;

    return nullptr;
}

CategoryPreset::CategoryData entryFor (const CustomCategory& category)
{
    return { category.name, category.minFrequency, category.maxFrequency, category.color, category.letter, category };
}

/** As the preset shows them: other presets may give the same categories other names, ranges, colours and letters. */
std::vector<CustomCategory> categoriesOf (const CategoryPreset& preset)
{
    std::vector<CustomCategory> categories;

    for (const auto& entry : preset.customCategories)
    {
        const auto& [name, minFreq, maxFreq, colour, letter, category] = entry;
        categories.push_back ({ name, minFreq, maxFreq, colour, letter, category.priority, category.enabled, category.baseCategory, category.id });
    }

    return categories;
}
} // namespace

juce::File CategoryEditorDialog::getPresetsFile() const
{
    return DataPaths::getUserDataDirectory().getChildFile ("category_presets.json");
}

void CategoryEditorDialog::loadPresetsFromFile()
{
    const auto file = getPresetsFile();
    logLine ("Loading presets from: " + file.getFullPathName());

    if (file.existsAsFile())
        logLine ("File content length: " + juce::String (file.loadFileAsString().length()));

    presets_.clear();
    currentPresetName_ = defaultName;

    using Outcome = JsonStoreFile::Outcome;
    const auto outcome = presetsFile_.load ([this] (const juce::var& root) { return readPresets (root); });

    if (outcome != Outcome::loaded && outcome != Outcome::rejected)
    {
        logLine (outcome == Outcome::missing ? "No presets file found, creating defaults" : "Failed to parse presets file");
        createDefaultPreset();
        return;
    }

    createDefaultPreset();

    if (presets_.count (currentPresetName_) == 0)
    {
        logLine ("Current preset '" + currentPresetName_ + "' not found, falling back to Default");
        currentPresetName_ = defaultName;
    }

    logLine ("Loaded " + juce::String (presets_.size()) + " presets total");
}

bool CategoryEditorDialog::readPresets (const juce::var& root)
{
    currentPresetName_ = root.getProperty ("activePreset", defaultName).toString();
    logLine ("Active preset from file: " + currentPresetName_);

    const auto* elements = root["presets"].getArray();

    if (elements == nullptr)
        return false;

    logLine ("Found " + juce::String (elements->size()) + " presets in file");

    for (const auto& element : *elements)
    {
        const auto preset = CategoryPreset::fromVar (element);

        if (preset.name == defaultName)
        {
            logLine ("Skipping Default from file (using hardcoded)");
            continue;
        }

        if (element["custom"].isArray())
            logLine ("Preset '" + preset.name + "' has " + juce::String (preset.customCategories.size()) + " custom categories");

        for (const auto& entry : preset.customCategories)
            logLine ("  - Custom category: " + describe (entry.name, entry.letter));

        if (preset.name.isNotEmpty())
        {
            presets_[preset.name] = preset;
            logLine ("Loaded preset: " + preset.name);
        }
    }

    return true;
}

bool CategoryEditorDialog::savePresetsToFile()
{
    logLine ("=== SAVING PRESETS ===");

    if (currentPresetName_ != defaultName)
    {
        saveCurrentAsPreset (currentPresetName_);
        logLine ("Updated preset: " + currentPresetName_);
    }
    else
    {
        logLine ("Not modifying Default preset (hardcoded)");
    }

    juce::Array<juce::var> elements;

    for (const auto& [name, preset] : presets_)
    {
        logLine ("Saving preset: " + name + " (builtIn=" + juce::String (preset.builtInCategories.size())
                 + ", custom=" + juce::String (preset.customCategories.size()) + ")");

        for (const auto& entry : preset.customCategories)
            logLine ("  Custom category: " + describe (entry.name, entry.letter));

        elements.add (preset.toVar());
    }

    const auto path = getPresetsFile().getFullPathName();
    const auto json = juce::JSON::toString (makePayload ({ { "activePreset", currentPresetName_ }, { "presets", elements } }), true);
    const auto wasSaved = presetsFile_.saveText (json);

    logLine ("Saved presets to " + path + " (success=" + (wasSaved ? "true" : "false") + ", size=" + juce::String (json.length()) + ")");

    if (! wasSaved && onSaveFailed)
        onSaveFailed (getPresetsFile());

    return wasSaved;
}

//==============================================================================
void CategoryEditorDialog::createDefaultPreset()
{
    presets_[defaultName] = CategoryPreset::makeDefault();
    logLine ("Created hardcoded Default preset");
}

void CategoryEditorDialog::loadPreset (const juce::String& name)
{
    const auto found = presets_.find (name);

    if (found == presets_.end())
    {
        logLine ("Preset not found: " + name);
        return;
    }

    currentPresetName_ = name;
    logLine ("Loading preset: " + name);

    const auto& preset = found->second;
    const auto& stored = manager_.getCategories();

    if (name == defaultName)
    {
        logLine ("Loading " + juce::String (stored.size()) + " custom categories from manager for Default preset");

        for (const auto& category : stored)
            logLine ("  - Loaded from manager: " + describe (category.name, category.letter));
    }

    showRows (preset.builtInCategories.empty() ? CategoryPreset::getBuiltInBands() : preset.builtInCategories,
              name == defaultName ? stored : categoriesOf (preset));

    showCurrentPresetName();
}

void CategoryEditorDialog::matchPresetsToStore()
{
    const auto& stored = manager_.getCategories();

    // Other dialogs add categories too, which no preset has. OK would delete them, or the choice of another preset.
    if (currentPresetName_ != defaultName)
    {
        auto& active = presets_[currentPresetName_].customCategories;

        for (const auto& category : stored)
        {
            if (findInPresets (category.id) != nullptr)
                continue;

            // One that was deleted there and made anew takes its old place.
            const auto entry = std::find_if (active.begin(), active.end(), [&] (const auto& other)
                                             { return other.name == category.name && manager_.getCategory (other.category.id) == nullptr; });

            if (entry != active.end())
                entry->category = category;
            else
                active.push_back (entryFor (category));
        }
    }

    // The presets of earlier versions know a category by its name only.
    for (auto& [name, preset] : presets_)
        for (auto& entry : preset.customCategories)
            for (const auto& category : stored)
                if (entry.category.id.isNull() && entry.name == category.name && find (preset, category.id) == nullptr)
                    entry.category = category;
}

const CategoryPreset::CategoryData* CategoryEditorDialog::findInPresets (const juce::Uuid& id) const
{
    for (const auto& [name, preset] : presets_)
        if (const auto* entry = find (preset, id))
            return entry;

    return nullptr;
}

CategoryPreset CategoryEditorDialog::getCurrentAsPreset() const
{
    CategoryPreset preset { currentPresetName_, {}, {} };

    for (const auto& row : builtInRows_)
        preset.builtInCategories.push_back ({ row->getName(), row->getMinFreq(), row->getMaxFreq(), row->getColor() });

    for (const auto& row : customRows_)
        preset.customCategories.push_back (entryFor (categoryFor (*row)));

    return preset;
}

void CategoryEditorDialog::saveCurrentAsPreset (const juce::String& name)
{
    currentPresetName_ = name;
    presets_[name] = getCurrentAsPreset();

    logLine ("Saved current state as preset: " + name);
}

void CategoryEditorDialog::deletePreset (const juce::String& name)
{
    if (name == defaultName)
        return;

    presets_.erase (name);
    logLine ("Deleted preset: " + name);
}

//==============================================================================
void CategoryEditorDialog::populatePresetCombo()
{
    // A notification would load the preset again, over rows that are not applied yet.
    presetCombo_.clear (juce::dontSendNotification);

    for (const auto& entry : presets_)
        presetCombo_.addItem (entry.first, presetCombo_.getNumItems() + 1);

    showCurrentPresetName();
}

void CategoryEditorDialog::showCurrentPresetName()
{
    presetCombo_.setText (currentPresetName_, juce::dontSendNotification);
    deletePresetButton_.setEnabled (currentPresetName_ != defaultName);
    deletePresetButton_.setAlpha (deletePresetButton_.isEnabled() ? 1.0f : 0.4f);
}

void CategoryEditorDialog::comboBoxChanged (juce::ComboBox* box)
{
    if (box == &presetCombo_ && presets_.count (box->getText()) != 0)
        loadPreset (box->getText());
}

void CategoryEditorDialog::askForPresetName()
{
    askForText ({ juce::MessageBoxIconType::QuestionIcon, "Save Preset", "Enter a name for this preset:", "Preset Name:", currentPresetName_, "Save" },
                [dialog = SafePointer<CategoryEditorDialog> (this)] (const juce::String& typedName)
                {
                    if (dialog != nullptr)
                        dialog->onPresetNameEntered (typedName);
                });
}

void CategoryEditorDialog::onPresetNameEntered (const juce::String& typedName)
{
    if (typedName.trim().isEmpty())
        return;

    saveCurrentAsPreset (typedName.trim());
    populatePresetCombo();
    savePresetsToFile();
}

void CategoryEditorDialog::askToDeletePreset()
{
    if (currentPresetName_ == defaultName)
        return;

    juce::AlertWindow::showAsync (juce::MessageBoxOptions()
                                      .withIconType (juce::MessageBoxIconType::WarningIcon)
                                      .withTitle ("Delete Preset")
                                      .withMessage ("Are you sure you want to delete the preset \"" + currentPresetName_ + "\"?")
                                      .withButton ("Delete")
                                      .withButton ("Cancel"),
                                  [dialog = SafePointer<CategoryEditorDialog> (this), name = currentPresetName_] (int button)
                                  {
                                      if (button == 1 && dialog != nullptr)
                                          dialog->onPresetDeletionConfirmed (name);
                                  });
}

void CategoryEditorDialog::onPresetDeletionConfirmed (const juce::String& name)
{
    deletePreset (name);
    currentPresetName_ = defaultName;
    populatePresetCombo();
    savePresetsToFile();
    loadPreset (defaultName);
}

} // namespace kv5
