#pragma once

#include "classification/dialogs/CategoryPreset.h"
#include "classification/dialogs/CategoryRowComponent.h"
#include "classification/CustomCategoryManager.h"
#include "core/TaggedLog.h"

namespace kv5
{

/** Edits the frequency ranges of the built-in bands and the user's categories, as rows and as bars with edges to drag.

    Nothing reaches the manager before OK, and the built-in rows never do: they live in presets only.
*/
class CategoryEditorDialog : public juce::Component,
                             public juce::Button::Listener,
                             public juce::ComboBox::Listener
{
public:
    /** Opens a modal window in the middle of the screen and returns true at once. */
    static bool showDialog (juce::Component* parent, CustomCategoryManager& manager);

    explicit CategoryEditorDialog (CustomCategoryManager& manager);
    ~CategoryEditorDialog() override;

    /** Called when the presets could not be written; shows a warning unless it is replaced. */
    std::function<void (const juce::File&)> onSaveFailed;

    //==============================================================================
    // The rows: CategoryEditorDialog.cpp

    void addNewCategory();
    void deleteCategory (CategoryRowComponent* row);
    void showColorPicker (CategoryRowComponent* row);
    bool isLetterAvailable (const juce::String& letter, CategoryRowComponent* rowToLeaveOut) const;

    /** Shows the manager's bands and categories. */
    void rebuildRowList();

    /** Makes the custom rows the manager's categories. */
    void applyChanges();

    void paint (juce::Graphics&) override;
    void resized() override;
    void buttonClicked (juce::Button*) override;

    //==============================================================================
    // The bars under the rows: CategoryEditorCoverage.cpp

    static constexpr int noEdge = -1, firstBuiltInEdge = 1000;

    void drawFrequencySpectrum (juce::Graphics&, juce::Rectangle<int> area);
    float freqToX (float hz) const;
    float xToFreq (float x) const;

    /** The index of the custom row with an edge there, firstBuiltInEdge + the index of a built-in row, or noEdge. */
    int findCategoryBorderAt (float x, float y, bool& isMin) const;

    void mouseMove (const juce::MouseEvent&) override;
    void mouseExit (const juce::MouseEvent&) override;
    void mouseDown (const juce::MouseEvent&) override;
    void mouseDrag (const juce::MouseEvent&) override;
    void mouseUp (const juce::MouseEvent&) override;

    //==============================================================================
    // Presets: CategoryEditorPresets.cpp

    juce::File getPresetsFile() const;
    void loadPresetsFromFile();
    bool savePresetsToFile();
    void createDefaultPreset();
    void populatePresetCombo();

    /** Replaces all rows. */
    void loadPreset (const juce::String& name);
    CategoryPreset getCurrentAsPreset() const;

    /** These two change the presets in memory only. */
    void saveCurrentAsPreset (const juce::String& name);
    void deletePreset (const juce::String& name);

    /** What follows when the user has answered the question of "Save" or "Delete". */
    void onPresetNameEntered (const juce::String& typedName);
    void onPresetDeletionConfirmed (const juce::String& name);

    void comboBoxChanged (juce::ComboBox*) override;

private:
    using Rows = std::vector<std::unique_ptr<CategoryRowComponent>>;
    struct Lane;

    static constexpr TaggedLog logLine { "[CategoryEditorDialog] " };

    void showRows (const std::vector<CategoryPreset::CategoryData>& bands, const std::vector<CustomCategory>& categories);
    CategoryRowComponent& addRow (Rows& rows, std::unique_ptr<CategoryRowComponent> row);
    void addCustomRow (const CustomCategory& category);
    void layOutRows();
    juce::String findFreeLetter() const;
    CustomCategory categoryFor (const CategoryRowComponent& row) const;
    void closeWindow (int modalResult);

    static juce::Rectangle<float> barsAreaIn (juce::Rectangle<int> area);
    std::array<Lane, 2> lanesIn (juce::Rectangle<float> barsArea) const;
    void setHoveredEdge (int edge, bool isMin);

    bool readPresets (const juce::var& root);
    void matchPresetsToStore();
    const CategoryPreset::CategoryData* findInPresets (const juce::Uuid& id) const;
    void showCurrentPresetName();
    void askForPresetName();
    void askToDeletePreset();

    CustomCategoryManager& manager_;

    juce::Label titleLabel_ { {}, "Drum Category Editor" }, builtInHeader_ { {}, "Built-in Categories (editable)" },
        customHeader_ { {}, "Custom Categories" }, presetLabel_ { {}, "Preset:" };
    juce::ComboBox presetCombo_;
    juce::TextButton savePresetButton_ { "Save" }, deletePresetButton_ { "Delete" };
    juce::Component rowContainer_;
    juce::Viewport viewport_;
    Rows builtInRows_, customRows_;
    juce::TextButton addButton_ { "+ Add Category" }, okButton_ { "OK" }, cancelButton_ { "Cancel" };

    juce::Rectangle<int> spectrumArea_;
    juce::Rectangle<float> spectrumBarsArea_;
    int dragIndex_ = noEdge, hoverIndex_ = noEdge;
    bool dragIsMin_ = false, hoverIsMin_ = false;

    std::map<juce::String, CategoryPreset> presets_;
    juce::String currentPresetName_;
    JsonStoreFile presetsFile_ { getPresetsFile() };

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (CategoryEditorDialog)
};

} // namespace kv5
