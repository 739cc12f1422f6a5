#pragma once

#include "classification/CustomCategoryManager.h"
#include "core/TaggedLog.h"

namespace kv5
{

/** Asks for one drum category: a standard one, a new sub-category, or one that was saved before. Any choice ends it.

    The chips and the saved list are painted, not components. The arrow keys move among them, Return takes
    what is highlighted, and Delete removes a saved sub-category.
*/
class AddCategoryDialog : public juce::Component,
                          private juce::ScrollBar::Listener
{
public:
    struct Result
    {
        bool accepted = false;
        DrumCategory category = DrumCategory::Perc;
        juce::String name;            ///< "CRASH", "KICK - 808 SUB"
        juce::String subcategoryName; ///< Empty for a standard category.
        bool isSubcategory = false;
        juce::Colour color;
        juce::Uuid customCategoryId;  ///< Of the stored category; random, not null, when the choice isn't stored.
    };

    enum class Tab
    {
        QuickAdd,
        Custom,
        Saved
    };

    struct StandardCategoryDef
    {
        DrumCategory category;
        const char* name;
        const char* label;
        juce::uint32 color; ///< ARGB
    };

    struct SavedParentCategory
    {
        DrumCategory category;
        juce::String name;
        juce::Colour color;
        bool expanded = false;
        std::vector<CustomCategory> subcategories;
    };

    struct SavedRowArea
    {
        juce::Rectangle<int> bounds, expanderArea, labelArea, addArea, deleteArea; // empty where the row has none
        int parentIndex = 0;
        int subIndex = -1; ///< -1 for the row of the group itself.

        bool isParent() const noexcept { return subIndex < 0; }
    };

    /** Opens a modal window over the parent and returns at once. The callback is called once, however it is closed. */
    static void showDialogAsync (juce::Component* parent, std::function<void (Result)> callback);

    AddCategoryDialog();

    /** Called at most once, with whether something was chosen. */
    std::function<void (bool)> onComplete;
    const Result& getResult() const noexcept { return result; }

    void switchTab (Tab);
    void onCloseClicked();
    juce::Colour getColorForCategory (DrumCategory) const;

    void paint (juce::Graphics&) override;
    void resized() override;
    void mouseMove (const juce::MouseEvent&) override;
    void mouseExit (const juce::MouseEvent&) override;
    void mouseDown (const juce::MouseEvent&) override;
    void mouseWheelMove (const juce::MouseEvent&, const juce::MouseWheelDetails&) override;
    bool keyPressed (const juce::KeyPress&) override;

    //==============================================================================
    // AddCategoryQuickAddTab.cpp

    /** Names of stored categories; the first six are offered. */
    void setRecentlyUsed (const std::vector<juce::String>& names);
    void onStandardChipClicked (int index);
    void onRecentChipClicked (int index);

    //==============================================================================
    // AddCategoryCustomTab.cpp

    void onBaseCategorySelected (int index);
    juce::String getPreviewText() const;
    void onAddCustomCategory();

    //==============================================================================
    // AddCategorySavedTab.cpp

    /** Reads the store and collapses all groups. */
    void rebuildSavedTree();
    const std::vector<SavedParentCategory>& getSavedParents() const noexcept { return savedParents; }

    void onSavedParentClicked (int parentIndex);
    void onSavedSubcategoryAddClicked (int parentIndex, int subIndex);

    /** Asks first. */
    void onSavedSubcategoryDeleteClicked (int parentIndex, int subIndex);
    void onSavedSubcategoryDeletionConfirmed (const CustomCategory& subcategory);

private:
    struct Palette
    {
        static constexpr juce::uint32 background = 0xff1a1a2e, header = 0xff252540, activeTab = 0xff3a3a6a, accent = 0xff00ffff,
                                      text = 0xffe0e0e0, dimText = 0xff808090, chip = 0xff2a2a4a, hoveredChip = 0xff3a3a5a,
                                      sectionHeading = 0xff606080, field = 0xff252535, fieldOutline = 0xff3a3a4a,
                                      addButton = 0xff285848, closeButton = 0xff484848;
    };

    /** Leaves the up and down keys to the dialog, which chooses the base with them. */
    struct NameEditor : juce::TextEditor
    {
        bool keyPressed (const juce::KeyPress&) override;
    };

    static constexpr TaggedLog logLine { "[AddCategoryDialog] " };
    static constexpr int none = -1;

    static void drawCaption (juce::Graphics&, const juce::String& text, juce::Rectangle<int> area, const juce::Font&, juce::uint32 argb,
                             juce::Justification = juce::Justification::centredLeft);
    static int indexOfAreaAt (const std::vector<juce::Rectangle<int>>& areas, juce::Point<int> position);
    static juce::Point<int> directionOf (const juce::KeyPress&);
    static Result resultFor (const CustomCategory& stored, DrumCategory category);

    void addButtonThatCalls (juce::TextButton&, juce::uint32 colour, std::function<void()> action);
    juce::Rectangle<int> getTabContentArea() const;
    void hoverAt (juce::Point<int> position);
    void setHighlight (int& highlight, int index);
    void focusCurrentTab();

    /** After one of its boxes: on Linux the framework has put the window behind the others by then. */
    void returnToFront();
    void finish (const Result& outcome);

    void layOutQuickAddTab();
    void paintQuickAddTab (juce::Graphics&, juce::Rectangle<int> content);
    void paintChip (juce::Graphics&, int index, const juce::String& label, juce::Colour dotColour) const;
    void chooseChip (int index);
    bool keyPressedOnQuickAddTab (const juce::KeyPress&);

    void setUpCustomTab();
    void layOutCustomTab();
    void paintCustomTab (juce::Graphics&, juce::Rectangle<int> content);
    void paintBaseChip (juce::Graphics&, int index) const;
    void mouseDownOnCustomTab (juce::Point<int> position);
    bool keyPressedOnCustomTab (const juce::KeyPress&);
    juce::String getTypedName() const;

    void layOutSavedTab();
    void paintSavedTab (juce::Graphics&, juce::Rectangle<int> content);
    void paintSavedParentRow (juce::Graphics&, const SavedRowArea&) const;
    void paintSavedSubcategoryRow (juce::Graphics&, int rowIndex) const;
    void hoverOnSavedTab (juce::Point<int> position);
    void mouseDownOnSavedTab (juce::Point<int> position);
    bool keyPressedOnSavedTab (const juce::KeyPress&);
    void moveKeyboardToSavedRow (int rowIndex);
    juce::Rectangle<int> getSavedListArea() const;
    juce::Point<int> getSavedListOffset() const;
    int findSavedRow (juce::Rectangle<int> SavedRowArea::*part, juce::Point<int> position) const;
    const CustomCategory* findSavedSubcategory (int parentIndex, int subIndex) const;
    void scrollBarMoved (juce::ScrollBar*, double newRangeStart) override;

    Tab currentTab = Tab::QuickAdd;
    std::array<juce::TextButton, 3> tabButtons;

    std::vector<juce::String> recentlyUsed;
    std::vector<juce::Rectangle<int>> chipAreas; // the standard chips, then the recent ones
    int hoveredChip = none;

    int selectedBaseIndex = 0;
    std::vector<juce::Rectangle<int>> baseChipAreas;
    NameEditor nameEditor;
    juce::ToggleButton saveToLibraryToggle { "Save to library" };
    juce::TextButton addButton { "+ Add Category" }, cancelButton { "Cancel" };

    std::vector<SavedParentCategory> savedParents;
    std::vector<SavedRowArea> savedRowAreas;
    int hoveredRow = none, hoveredAddMark = none, hoveredDeleteMark = none, keyboardRow = none; // in savedRowAreas
    juce::ScrollBar savedScrollBar { true };

    juce::TextButton closeButton { "Close" };
    Result result;
    bool hasFinished = false;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (AddCategoryDialog)
};

} // namespace kv5
