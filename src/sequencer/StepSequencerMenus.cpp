#include "sequencer/StepSequencerComponent.h"

#include "core/SafeFiles.h"
#include "classification/dialogs/CategoryEditorDialog.h"
#include "patterns/PatternLibrary.h"
#include "sequencer/RatchetEditorPopup.h"
#include "ui/DialogWindows.h"

namespace kv5
{
namespace
{
    enum RowItem
    {
        removeRowItem = 1,
        moveUpItem,
        moveDownItem,
        firstRoleItem = 10
    };

    enum SampleItem
    {
        editItem = 1,
        removeSampleItem = 3,
        chooseSampleItem,
        firstCategoryItem = 101,
        manageCategoriesItem = 199,
        firstCustomCategoryItem
    };

    constexpr PatternRole roles[] = { PatternRole::Kick, PatternRole::Snare, PatternRole::HiHat, PatternRole::Perc };

    constexpr std::pair<DrumCategory, const char*> offeredCategories[] = { { DrumCategory::Kick, "Kick" },
                                                                           { DrumCategory::Snare, "Snare" },
                                                                           { DrumCategory::HiHat, "HiHat" },
                                                                           { DrumCategory::Perc, "Percussion" } };

    std::vector<CustomCategory> getEnabledCustomCategories()
    {
        auto categories = CustomCategoryManager::getInstance().getSnapshot();
        categories.erase (std::remove_if (categories.begin(), categories.end(), [] (const auto& category) { return ! category.enabled; }), categories.end());
        return categories;
    }

    juce::PopupMenu makeClassifyMenu()
    {
        juce::PopupMenu menu;
        int id = firstCategoryItem;

        for (const auto& [category, name] : offeredCategories)
            menu.addItem (id++, juce::String (name) + " (" + name[0] + ")");

        menu.addSeparator();
        id = firstCustomCategoryItem;

        for (const auto& category : getEnabledCustomCategories())
            menu.addItem (id++, category.name);

        menu.addSeparator();
        menu.addItem (manageCategoriesItem, "Manage Categories...");
        return menu;
    }
} // namespace

void StepSequencerComponent::showMessage (juce::MessageBoxIconType icon, const juce::String& title, const juce::String& text)
{
    juce::AlertWindow::showMessageBoxAsync (icon, title, text, "OK");
}

void StepSequencerComponent::showMenu (juce::PopupMenu menu, const juce::PopupMenu::Options& options, std::function<void (int)> onChosen)
{
    menu.showMenuAsync (options, [editor = SafePointer (this), answer = std::move (onChosen)] (int id)
                        {
                            if (editor != nullptr)
                                answer (id);
                        });
}

//==============================================================================
void StepSequencerComponent::showRowMenu (int row)
{
    juce::PopupMenu roleMenu, menu;

    for (const auto role : roles)
        roleMenu.addItem (firstRoleItem + (int) role, PatternLibrary::getRoleName (role), true, PatternLibrary::roleToCategory (role) == getRowCategory (row));

    menu.addSubMenu ("Generate as", roleMenu);
    menu.addSeparator();
    menu.addItem (removeRowItem, "Remove Row");
    menu.addSeparator();
    menu.addItem (moveUpItem, "Move Up", row > 0);
    menu.addItem (moveDownItem, "Move Down", row + 1 < getNumRows());

    showMenu (std::move (menu), {}, [this, row] (int id) { handleRowMenuResult (row, id); });
}

void StepSequencerComponent::handleRowMenuResult (int row, int itemId)
{
    if (itemId == removeRowItem)
        removeRow (row);
    else if (itemId == moveUpItem)
        swapRows (row, row - 1);
    else if (itemId == moveDownItem)
        swapRows (row, row + 1);
    else if (juce::isPositiveAndBelow (itemId - firstRoleItem, (int) std::size (roles)))
        setRowPatternRole (row, roles[itemId - firstRoleItem]);
}

//==============================================================================
void StepSequencerComponent::showRowContextMenu (int row, juce::Point<int> screenPosition)
{
    logLine ("showRowContextMenu: row=" + juce::String (row));

    if (! grid_.hasRow (row))
        return;

    const auto hasFile = grid_[row].file.existsAsFile();
    juce::PopupMenu menu;

    if (hasFile)
    {
        menu.addItem (editItem, "Edit in Wave Editor");
        menu.addSeparator();
        menu.addSubMenu ("Classify as...", makeClassifyMenu());
        menu.addSeparator();
        menu.addItem (removeSampleItem, "Remove Sample");
    }

    menu.addItem (chooseSampleItem, hasFile ? "Replace Sample..." : "Assign Sample...");

    logLine ("=== CONTEXT MENU SHOWING === row=" + juce::String (row));
    showMenu (std::move (menu), juce::PopupMenu::Options().withTargetScreenArea ({ screenPosition.x, screenPosition.y, 1, 1 }),
              [this, row, hasFile] (int id) { handleSampleMenuResult (row, id, hasFile); });
}

void StepSequencerComponent::handleSampleMenuResult (int row, int itemId, bool hadFile)
{
    logLine ("=== MENU CALLBACK === result=" + juce::String (itemId));

    if (itemId == chooseSampleItem)
        return chooseSample (row);

    if (itemId == manageCategoriesItem)
        return manageCategories();

    if (! hadFile || ! grid_.hasRow (row))
        return;

    if (itemId == editItem)
        juce::NullCheckedInvocation::invoke (onEditInWaveEditor, getFileForRow (row));
    else if (itemId == removeSampleItem)
        removeSample (row);
    else if (itemId >= firstCustomCategoryItem)
        applyCustomCategory (row, itemId - firstCustomCategoryItem);
    else if (const auto index = itemId - firstCategoryItem; juce::isPositiveAndBelow (index, (int) std::size (offeredCategories)))
        swapSampleForCategory (row, offeredCategories[index].first, offeredCategories[index].second);
}

void StepSequencerComponent::manageCategories()
{
    logLine ("=== MANAGE CATEGORIES CLICKED ===");

    juce::MessageManager::callAsync ([]
                                     {
                                         logLine ("Deferred callback - showing dialog");
                                         CategoryEditorDialog::showDialog (nullptr, CustomCategoryManager::getInstance());
                                         logLine ("Dialog returned");
                                     });
}

void StepSequencerComponent::chooseSample (int row)
{
    sampleChooser_ = makeFileChooser ("Select Audio File", juce::File::getSpecialLocation (juce::File::userHomeDirectory),
                                      inEitherCase ("*.wav;*.aif;*.aiff"));
    openFileChooser (*sampleChooser_, juce::FileBrowserComponent::openMode | juce::FileBrowserComponent::canSelectFiles,
                     [editor = SafePointer (this), row] (const juce::FileChooser& chooser)
                     {
                         if (editor != nullptr)
                             editor->assignChosenSample (row, asListed (chooser.getResult()));
                     });
}

void StepSequencerComponent::assignChosenSample (int row, const juce::File& file)
{
    if (! grid_.hasRow (row) || ! file.existsAsFile())
        return;

    registerLaneSampleWithMidiMap (file);
    setRowSample (row, file);
    pushPattern();
}

void StepSequencerComponent::removeSample (int row)
{
    grid_[row].file = juce::File();
    grid_[row].sampleIndex = -1;
    samples_.forgetUnused (grid_);
    repaint();
    pushPattern();
}

void StepSequencerComponent::swapSampleForCategory (int row, DrumCategory category, const juce::String& categoryName)
{
    logLine ("Classify as " + categoryName + " for row " + juce::String (row));

    if (! onRequestSampleForCategory)
        return logLine ("onRequestSampleForCategory not set");

    const auto file = onRequestSampleForCategory (category);

    if (! file.existsAsFile())
        return logLine ("No sample available for category: " + categoryName);

    logLine ("Swapping to " + categoryName + " sample: " + file.getFileName());
    grid_[row].setCategory (category);
    assignChosenSample (row, file);
}

void StepSequencerComponent::applyCustomCategory (int index, int indexAmongEnabled)
{
    const auto categories = getEnabledCustomCategories();

    if (indexAmongEnabled >= (int) categories.size())
        return;

    const auto& category = categories[(size_t) indexAmongEnabled];
    logLine ("Classify as custom category: " + category.name + " (" + juce::String (category.minFrequency) + "-" + juce::String (category.maxFrequency) + " Hz)");

    auto& row = grid_[index];
    row.colour = category.color;

    if (row.name.lastIndexOf (" (") > 0)
        row.name = row.name.upToLastOccurrenceOf (" (", false, false);

    repaint();
}

//==============================================================================
void StepSequencerComponent::showRatchetEditor (int row, int step, juce::Point<int> screenPosition)
{
    logLine ("showRatchetEditor row=" + juce::String (row) + " step=" + juce::String (step));

    if (! grid_.hasCell (row, step))
        return logLine (grid_.hasRow (row) ? "ERROR: step out of bounds" : "ERROR: row out of bounds");

    if (! getCell (row, step))
        setCell (row, step, true);

    const auto apply = [editor = SafePointer (this), row, step] (const StepData& data)
    {
        if (editor != nullptr)
            editor->applyRollToCell (row, step, data);
    };

    const auto preview = [editor = SafePointer (this), file = getFileForRow (row)] (const StepData& data)
    {
        if (editor == nullptr || ! editor->onPreviewRoll || ! file.existsAsFile())
            return;

        logLine ("Live preview roll: " + juce::String ((int) data.rollCount) + " hits, style=" + juce::String ((int) data.rollStyle));
        editor->onPreviewRoll (file, data);
    };

    RatchetEditorPopup::show (this, getStepData (row, step), screenPosition, apply, {}, preview);
}

} // namespace kv5
