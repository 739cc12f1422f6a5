#include "pages/browser/SampleBrowserPage.h"
#include "core/SafeFiles.h"
#include "core/TaggedLog.h"
#include "classification/dialogs/CategoryEditorDialog.h"

namespace kv5
{

namespace
{
constexpr TaggedLog logLine { "[SampleBrowserPage] " };

enum MenuId
{
    addFolderId = 1,
    removeFolderId = 2,
    refreshId = 3,
    createFolderId = 4,
    segmentId = 5,
    resetToAutoId = 100,
    firstUserCategoryId = 150,
    manageCategoriesId = 199
};

constexpr struct
{
    int id;
    const char* text;
    DrumCategory category;
} standardCategories[] = {
    { 101, "Kick (K)", DrumCategory::Kick },
    { 102, "Snare (S)", DrumCategory::Snare },
    { 103, "HiHat (H)", DrumCategory::HiHat },
    { 104, "Percussion (P)", DrumCategory::Perc },
};

/** The enabled ones, as many as there are ids for. */
std::vector<CustomCategory> getOfferedUserCategories()
{
    std::vector<CustomCategory> offered;

    for (const auto& category : CustomCategoryManager::getInstance().getCategories())
        if (category.enabled && (int) offered.size() < manageCategoriesId - firstUserCategoryId)
            offered.push_back (category);

    return offered;
}

juce::PopupMenu createClassifyMenu (const std::vector<CustomCategory>& userCategories)
{
    juce::PopupMenu menu;

    for (const auto& row : standardCategories)
        menu.addItem (row.id, row.text);

    menu.addSeparator();
    int id = firstUserCategoryId;

    for (const auto& category : userCategories)
        menu.addItem (id++, category.name + " (" + category.letter + ")");

    menu.addSeparator();
    menu.addItem (resetToAutoId, "Reset All to Auto");
    menu.addSeparator();
    menu.addItem (manageCategoriesId, "Manage Categories...");
    return menu;
}
} // namespace

void SampleBrowserPage::showLibraryContextMenu (const juce::MouseEvent& event, const juce::File& folder)
{
    const auto userCategories = getOfferedUserCategories();

    juce::PopupMenu menu;
    menu.addItem (addFolderId, "Add Folder...");
    menu.addItem (createFolderId, "Create New Folder...");
    menu.addItem (refreshId, "Refresh");
    menu.addSeparator();

    const auto exists = folder.isDirectory();

    // A folder of a share is listed whether it is there or not, and would otherwise stay for ever.
    if (exists || std::find (libraryFolders_.begin(), libraryFolders_.end(), folder) != libraryFolders_.end())
        menu.addItem (removeFolderId, "Remove \"" + folder.getFileName() + "\"");

    if (exists)
    {
        menu.addItem (segmentId, "Segment by Category");
        menu.addSubMenu ("Classify Folder Contents as...", createClassifyMenu (userCategories));
    }

    // The tree moves its events into the item's coordinates, which spoils their own screen position.
    const auto pointer = event.source.getScreenPosition().roundToInt();

    showMenu (std::move (menu), juce::PopupMenu::Options().withTargetScreenArea ({ pointer.x, pointer.y, 1, 1 }),
              [this, folder, userCategories] (int id) { handleFolderMenuChoice (id, folder, userCategories); });
}

void SampleBrowserPage::handleFolderMenuChoice (int id, const juce::File& folder, const std::vector<CustomCategory>& userCategories)
{
    switch (id)
    {
        case addFolderId:    return addLibraryFolder();
        case createFolderId: return askForNewFolder (folder);
        case removeFolderId: return removeLibraryFolder (folder);
        case segmentId:      return segmentFolderByCategory (folder);
        case resetToAutoId:  return classifyFolderSamples (folder, DrumCategory::Other, juce::Colours::transparentBlack);

        case refreshId:
            folderListings_.forgetAll(); // a folder's time tells nothing of files that were added further down
            return setupFolderTreeView();

        case manageCategoriesId:
            return callAsyncWhileAlive (alive_, [] { CategoryEditorDialog::showDialog (nullptr, CustomCategoryManager::getInstance()); });

        default:
            break;
    }

    for (const auto& row : standardCategories)
        if (row.id == id)
            classifyFolderSamples (folder, row.category, DrumMapping::getCategoryColour (row.category));

    if (const auto position = id - firstUserCategoryId; juce::isPositiveAndBelow (position, userCategories.size()))
        classifyFolderAsCustom (folder, userCategories[(size_t) position]);
}

void SampleBrowserPage::askForNewFolder (const juce::File& parent)
{
    askForName ({ juce::MessageBoxIconType::NoIcon, "Create New Folder", "Enter a name for the new folder:", "Folder name:", "New Folder", "Create" },
                [this, parent] (const juce::String& typedName)
                {
                    if (typedName.trim().isNotEmpty())
                        createFolder (parent, cleanFileName (typedName.trim()));
                });
}

void SampleBrowserPage::createFolder (const juce::File& parent, const juce::String& name)
{
    const auto folder = childNamed (parent, name);

    // The framework would make a missing parent too, in the place where an absent volume belongs.
    const auto isPossible = parent.isDirectory() && name != "." && name != "..";

    if (isPossible && folder.exists())
    {
        logLine ("Folder already exists: " + folder.getFullPathName());
        showMessage (juce::MessageBoxIconType::WarningIcon, "Folder Exists", "A folder with that name already exists.");
    }
    else if (isPossible && folder.createDirectory())
    {
        logLine ("Created folder: " + folder.getFullPathName());
        setupFolderTreeView();
    }
    else
    {
        showMessage (juce::MessageBoxIconType::WarningIcon, "Error", "Could not create the folder. Check permissions.");
    }
}

} // namespace kv5
