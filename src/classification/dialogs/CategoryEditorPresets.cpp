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

CategoryPreset::CategoryData entryFor (const CategoryRowComponent& row)
{
    return { row.getName(), row.getMinFreq(), row.getMaxFreq(), row.getColor(), row.getLetter(), row.getId() };
}

template <class Categories>
bool holds (const Categories& categories, const juce::Uuid& id)
{
    return std::any_of (categories.begin(), categories.end(), [&id] (const auto& category) { return category.id == id; });
}

/** An entry stands for the stored category of its id, else for one of its name, so that applying it again doesn't cut
    that category off from its base and its training data. Where there is none, the category comes back under its own id.
*/
std::vector<CustomCategory> categoriesOf (const CategoryPreset& preset, const std::vector<CustomCategory>& stored)
{
    std::vector<CustomCategory> categories;

    for (const auto& entry : preset.customCategories)
    {
        CustomCategory category { entry.name, entry.minFreq, entry.maxFreq, entry.color, entry.letter };
        category.id = entry.id;

        const auto isFreeNamesake = [&] (const auto& other)
        { return other.name == entry.name && ! holds (preset.customCategories, other.id) && ! holds (categories, other.id); };

        if (! holds (stored, entry.id))
            if (const auto namesake = std::find_if (stored.begin(), stored.end(), isFreeNamesake); namesake != stored.end())
                category.id = namesake->id;

        if (category.id.isNull() || holds (categories, category.id))
            category.id = juce::Uuid();

        categories.push_back (category);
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
              name == defaultName ? stored : categoriesOf (preset, stored));

    showCurrentPresetName();
}

/** Other dialogs add categories too, and no preset knows them. OK would delete them, or the choice of another preset. */
void CategoryEditorDialog::completeActivePreset()
{
    if (currentPresetName_ == defaultName)
        return;

    auto& active = presets_[currentPresetName_];
    active = getCurrentAsPreset(); // the rows have ids, also those out of a file of an earlier version

    for (const auto& stored : manager_.getCategories())
        if (std::none_of (presets_.begin(), presets_.end(), [&] (const auto& preset) { return holds (preset.second.customCategories, stored.id); }))
            addCustomRow (stored);

    active = getCurrentAsPreset();
    layOutRows();
}

CategoryPreset CategoryEditorDialog::getCurrentAsPreset() const
{
    CategoryPreset preset { currentPresetName_, {}, {} };

    for (const auto& row : builtInRows_)
        preset.builtInCategories.push_back (entryFor (*row));

    for (const auto& row : customRows_)
        preset.customCategories.push_back (entryFor (*row));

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
