#include "sequencer/library/PatternLibraryDialog.h"

namespace kv5
{

namespace
{
constexpr int renameItem = 1, deleteItem = 2;
} // namespace

void PatternLibraryDialog::showPatternContextMenu (int index, juce::Point<int> screenPosition)
{
    logLine ("=== showPatternContextMenu ===");
    logLine ("  Pattern index: " + juce::String (index));

    const auto& set = currentPatternSets_[(size_t) index];

    if (! set.isUserPattern)
    {
        logLine ("  Not a user pattern, no context menu");
        return;
    }

    logLine ("  User pattern: " + juce::String (set.name));

    juce::PopupMenu menu;
    menu.addItem (renameItem, "Rename...");
    menu.addSeparator();
    menu.addItem (deleteItem, "Delete");

    showMenu (std::move (menu), screenPosition, [dialog = SafePointer (this), index] (int itemId)
              {
                  if (dialog != nullptr && itemId == renameItem)
                      dialog->renameUserPattern (index);
                  else if (dialog != nullptr && itemId == deleteItem)
                      dialog->deleteUserPattern (index);
              });
}

std::vector<UserPattern> PatternLibraryDialog::findStoredRows (int index, const juce::String& verb, const juce::String& progressive) const
{
    const auto* set = findSet (index);

    if (set == nullptr)
        return {};

    if (! set->isUserPattern)
    {
        logLine ("  Not a user pattern, cannot " + verb);
        return {};
    }

    logLine ("  " + progressive + ": " + juce::String (set->name));
    auto rows = PatternLibraryContents::findMembers (*set, learned_);

    if (rows.empty())
        logLine ("  Could not find pattern ID in database");

    return rows;
}

//==============================================================================
void PatternLibraryDialog::deleteUserPattern (int index)
{
    logLine ("=== deleteUserPattern ===");
    const auto rows = findStoredRows (index, "delete", "Deleting");

    if (rows.empty())
        return;

    confirmDelete ("Are you sure you want to permanently delete the pattern \"" + juce::String (findSet (index)->name)
                       + "\"?\n\nThis action cannot be undone.",
                   [dialog = SafePointer (this), rows] (bool confirmed)
                   {
                       if (! confirmed)
                           logLine ("Delete cancelled");
                       else if (dialog != nullptr)
                           dialog->deleteRows (rows);
                   });
}

void PatternLibraryDialog::deleteRows (const std::vector<UserPattern>& rows)
{
    logLine ("Confirmed delete, removing pattern");
    const auto numDeleted = (int) std::count_if (rows.begin(), rows.end(), [this] (const UserPattern& row) { return learned_.deletePattern (row.id); });
    logLine (numDeleted == (int) rows.size() ? "  Pattern deleted from database" : "  Failed to delete pattern");

    if (numDeleted < (int) rows.size())
        warnOfUnsavedChange ("Pattern Not Deleted");

    if (numDeleted == 0)
        return;

    // Genres that differ only in letter case count the same rows.
    for (auto& genre : genres_)
    {
        if (genre.name.equalsIgnoreCase (rows.front().genre))
        {
            genre.patternCount = std::max (0, genre.patternCount - numDeleted);
            genre.userPatternCount = std::max (0, genre.userPatternCount - numDeleted);
        }
    }

    genreList_.repaint();
    reloadGenre();
}

void PatternLibraryDialog::renameUserPattern (int index)
{
    logLine ("=== renameUserPattern ===");
    const auto rows = findStoredRows (index, "rename", "Renaming");

    if (rows.empty())
        return;

    askForName ({ juce::MessageBoxIconType::QuestionIcon, "Rename Pattern", "Enter a new name for the pattern:", "New name:",
                  findSet (index)->name, "Rename" },
                [dialog = SafePointer (this), rows] (const juce::String& entered)
                {
                    if (dialog != nullptr && entered.trim().isNotEmpty())
                        dialog->renameRows (rows, entered.trim());
                });
}

void PatternLibraryDialog::renameRows (const std::vector<UserPattern>& rows, const juce::String& wantedName)
{
    if (wantedName == PatternLibraryContents::getGroupName (rows.front().name))
        return;

    const auto newName = PatternLibraryContents::findFreeSetName (wantedName, rows.front().genre, learned_);
    logLine ("Renaming to: " + newName);
    size_t numRenamed = 0;

    for (const auto& row : rows)
    {
        const auto suffix = row.name.substring (PatternLibraryContents::getGroupName (row.name).length());

        if (learned_.renamePattern (row.id, newName + suffix))
            ++numRenamed;
    }

    logLine (numRenamed == rows.size() ? "  Pattern renamed successfully" : "  Failed to rename pattern");

    if (numRenamed < rows.size())
        warnOfUnsavedChange ("Pattern Not Renamed");

    if (numRenamed > 0)
        reloadGenre();
}

void PatternLibraryDialog::warnOfUnsavedChange (const juce::String& title)
{
    showWarning (title, "Could not write " + learned_.getDatabaseFile().getFullPathName());
}

//==============================================================================
void PatternLibraryDialog::showMenu (juce::PopupMenu menu, juce::Point<int> screenPosition, std::function<void (int)> onChosen)
{
    menu.showMenuAsync (juce::PopupMenu::Options().withTargetScreenArea ({ screenPosition.x, screenPosition.y, 1, 1 }), std::move (onChosen));
}

void PatternLibraryDialog::confirmDelete (const juce::String& message, std::function<void (bool)> onAnswer)
{
    juce::AlertWindow::showOkCancelBox (juce::MessageBoxIconType::WarningIcon, "Delete Pattern", message, "Delete", "Cancel", this,
                                        juce::ModalCallbackFunction::create ([answer = std::move (onAnswer)] (int button) { answer (button == 1); }));
}

void PatternLibraryDialog::askForName (const TextQuestion& question, std::function<void (const juce::String&)> onEntered)
{
    askForText (question, std::move (onEntered));
}

void PatternLibraryDialog::showWarning (const juce::String& title, const juce::String& text)
{
    juce::AlertWindow::showMessageBoxAsync (juce::MessageBoxIconType::WarningIcon, title, text, {}, this);
}

} // namespace kv5
