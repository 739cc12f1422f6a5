#include "core/AppAccess.h"
#include "core/TaggedLog.h"
#include "classification/dialogs/CategoryEditorDialog.h"
#include "classification/CustomCategoryManager.h"
#include "pages/browser/tiles/SampleTile.h"
#include "pages/browser/tiles/TileCategories.h"
#include "pages/browser/SampleBrowserPage.h"

namespace kv5
{

static constexpr TaggedLog logLine { "[Tile] " };

namespace
{
    enum MenuId
    {
        editId = 200,
        resetToAutoId = 300,
        firstCategoryId = 301,
        firstCustomId = 350,
        manageCategoriesId = 399,
        learnPatternId = 400,
        learnAndApplyId = 401,
        selectPageId = 600,
        selectAllId = 601,
        deselectPageId = 602,
        deselectAllId = 603,
        moveId = 700,
        undoTrimId = 800,
        assignKeyId = 900,
        unlockKeyId = 901,
        cancelLearnId = 902
    };
} // namespace

/** The enabled ones, as many as there are ids for. */
static std::vector<CustomCategory> offeredCustomCategories()
{
    std::vector<CustomCategory> offered;

    for (const auto& category : CustomCategoryManager::getInstance().getCategories())
        if (category.enabled && firstCustomId + (int) offered.size() < manageCategoriesId)
            offered.push_back (category);

    return offered;
}

static juce::PopupMenu createClassifyMenu()
{
    juce::PopupMenu menu;
    int id = firstCategoryId;

    for (const auto& entry : tileCategories)
        menu.addItem (id++, juce::String (entry.menuName) + " (" + entry.letter + ")");

    menu.addSeparator();
    id = firstCustomId;

    for (const auto& custom : offeredCustomCategories())
        menu.addItem (id++, custom.name + " (" + custom.letter + ")");

    menu.addSeparator();
    menu.addItem (resetToAutoId, "Reset to Auto");
    menu.addSeparator();
    menu.addItem (manageCategoriesId, "Manage Categories...");
    return menu;
}

static juce::PopupMenu createSelectionMenu()
{
    juce::PopupMenu menu;
    menu.addItem (selectPageId, "Select All on Page");
    menu.addItem (selectAllId, "Select All (Entire List)");
    menu.addSeparator();
    menu.addItem (deselectPageId, "Deselect All on Page");
    menu.addItem (deselectAllId, "Deselect All");
    return menu;
}

static juce::String describeChoice (DrumCategory category)
{
    return category == DrumCategory::Other ? "AUTO" : DrumMapping::getCategoryName (category);
}

//==============================================================================
void SampleTile::showMenuOf (juce::Component& component, juce::PopupMenu menu, std::function<void (int)> onChosen)
{
    if (auto* page = component.findParentComponentOfClass<SampleBrowserPage>())
        page->showMenu (std::move (menu), {}, std::move (onChosen));
    else
        menu.showMenuAsync ({}, std::move (onChosen));
}

void SampleTile::showTileMenu()
{
    auto* page = findPage();
    const auto numSamples = page != nullptr && page->pages_.selectedIndices_.count (index_) > 0 ? (int) page->pages_.selectedIndices_.size() : 1;

    showMenuOf (*this, createMenu (numSamples), [opener = SafePointer<SampleTile> (this), page, file = file_, numSamples] (int id)
                {
                    // The end of an analysis builds the grid anew, also under an open menu. A page that is gone gets no answer.
                    auto* tile = opener != nullptr || page == nullptr ? opener.getComponent() : page->findTileForIndex (page->indexOfFile (file));

                    if (tile != nullptr)
                        tile->handleMenuChoice (id, numSamples);
                });
}

juce::PopupMenu SampleTile::createMenu (int numSamples) const
{
    const auto isMultiple = numSamples > 1;
    const auto several = isMultiple ? juce::String (numSamples) + " Samples " : juce::String();
    juce::PopupMenu menu;

    if (isMultiple)
    {
        menu.addSectionHeader (juce::String (numSamples) + " samples selected");
        menu.addSeparator();
    }

    menu.addItem (editId, "Edit Sample");
    menu.addItem (learnPatternId, "Learn Pattern from Audio");
    menu.addItem (learnAndApplyId, "Learn & Apply to Sequencer");
    menu.addSubMenu ("Classify " + several + "as...", createClassifyMenu());
    menu.addSeparator();
    menu.addSubMenu ("Selection", createSelectionMenu());
    menu.addSeparator();
    menu.addItem (moveId, "Move " + several + "to Folder...");

    const auto* page = findPage();

    if (page == nullptr)
        return menu;

    if (page->hasTrimBackup (index_))
    {
        menu.addSeparator();
        menu.addItem (undoTrimId, "Undo Trim");
    }

    menu.addSeparator();

    if (const auto note = getLockedNote(); note >= 0)
        menu.addItem (unlockKeyId, "Unlock MIDI Key (" + nameOfNote (note) + ")");
    else if (page->pads_.isLearning())
        menu.addItem (cancelLearnId, "Cancel MIDI Learn");
    else
        menu.addItem (assignKeyId, "Assign to MIDI Key...");

    return menu;
}

//==============================================================================
void SampleTile::handleMenuChoice (int id, int numSamples)
{
    using Page = SampleBrowserPage;

    if (juce::isPositiveAndBelow (id - firstCategoryId, std::size (tileCategories)))
    {
        const auto category = tileCategories[id - firstCategoryId].category;
        return classifyAs (category, DrumMapping::getCategoryColour (category), numSamples);
    }

    if (id >= firstCustomId && id < manageCategoriesId)
        return classifyAsCustom (id - firstCustomId, numSamples);

    switch (id)
    {
        case editId:          return publishSample ("wave_editor.open", "Edit Sample");
        case learnPatternId:  return publishSample ("sample_browser.learn_pattern_from_audio", "Learn Pattern from Audio");
        case learnAndApplyId: return publishSample ("sample_browser.learn_and_apply_to_sequencer", "Learn & Apply to Sequencer");
        case resetToAutoId:   return classifyAs (DrumCategory::Other, juce::Colours::grey, numSamples);
        case selectPageId:    return askPage (&Page::selectAllOnPage);
        case selectAllId:     return askPage (&Page::selectAllSamples);
        case deselectPageId:  return askPage (&Page::deselectAllOnPage);
        case deselectAllId:   return askPage (&Page::deselectAll);
        case moveId:          return numSamples > 1 ? askPage (&Page::moveSelectedSamplesToFolder) : askPage (&Page::moveSampleToFolder, index_);
        case undoTrimId:      return askPage (&Page::undoTrim, index_);
        case assignKeyId:     return askPage (&Page::beginMidiLearn, file_);
        case unlockKeyId:     return askPage (&Page::unlockMidiKey, file_);
        case cancelLearnId:   return askPage (&Page::cancelMidiLearn);

        case manageCategoriesId:
            juce::MessageManager::callAsync ([] { CategoryEditorDialog::showDialog (nullptr, CustomCategoryManager::getInstance()); });
            return;

        default: return;
    }
}

void SampleTile::publishSample (const std::string& topic, const juce::String& request) const
{
    if (auto* bus = AppAccess::bus())
    {
        logLine (request + ": " + file_.getFileName());
        bus->publish (topic, makePayload ({ { "file", file_.getFullPathName() }, { "index", index_ } }));
    }
}

void SampleTile::classifyAs (DrumCategory category, juce::Colour colour, int numSamples)
{
    if (numSamples > 1)
    {
        logLine ("Batch classification: " + juce::String (numSamples) + " samples -> " + describeChoice (category));
        askPage (&SampleBrowserPage::classifySelectedSamples, category, colour);
        return;
    }

    if (onClassifyOverride_ == nullptr)
        return;

    // What the background analysis has found, since analysing the file here would hold the window up.
    if (auto* page = findPage(); page == nullptr)
    {
        logLine ("WARNING: Parent page not found, using fallback color");
    }
    else if (const auto* found = page->markings_.findAnalysis (file_.getFullPathName()); found != nullptr && category != DrumCategory::Other)
    {
        colour = found->colour;
        logLine ("Single classification with frequency analysis: " + file_.getFileName() + " -> " + describeChoice (category)
                 + " freq=" + juce::String (found->frequency, 1) + "Hz");
    }

    logLine ("Single classification: " + file_.getFileName() + " -> " + describeChoice (category));
    overrideClassification (category, colour);
}

void SampleTile::classifyAsCustom (int position, int numSamples)
{
    const auto offered = offeredCustomCategories();

    if (position >= (int) offered.size())
    {
        logLine ("ERROR: Custom category not found for index " + juce::String (position));
        return;
    }

    const auto& category = offered[(size_t) position];

    if (numSamples > 1)
    {
        logLine ("Batch classify as custom: " + category.name);
        askPage (&SampleBrowserPage::classifySelectedAsCustom, category);
        return;
    }

    logLine ("Single classify as custom: " + category.name + " color=" + category.color.toDisplayString (true));

    if (onClassifyOverride_ == nullptr)
        logLine ("WARNING: onClassifyOverride_ not set!");

    overrideClassification (DrumCategory::Custom, category.color);
}

void SampleTile::overrideClassification (DrumCategory category, juce::Colour colour)
{
    const auto isReset = category == DrumCategory::Other;
    isManual_ = ! isReset;
    manualCategory_ = isReset ? DrumCategory::Unknown : category;
    waveformColour_ = colour;
    repaint();

    callSafely (onClassifyOverride_, index_, category, isReset);
}

} // namespace kv5
