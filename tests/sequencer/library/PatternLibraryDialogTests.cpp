#include "sequencer/library/PatternLibraryDialog.h"
#include "sequencer/library/PatternPreviewEngine.h"
#include "sequencer/library/PatternSetItem.h"
#include "support/FullDisk.h"
#include "support/TemporaryFolder.h"
#include "support/Widgets.h"

namespace kv5
{
namespace
{

/** Notes its menus and questions instead of showing them. */
struct OpenLibraryDialog : PatternLibraryDialog
{
    using PatternLibraryDialog::PatternLibraryDialog;

    PatternSetItem& item (size_t index) { return *findWidgets<PatternSetItem> (*this).at (index); }
    void press (size_t index, int modifiers = juce::ModifierKeys::leftButtonModifier) { item (index).mouseDown (mouseEventAt (item (index), {}, modifiers)); }

    void showMenu (juce::PopupMenu, juce::Point<int>, std::function<void (int)> onChosen) override { answerMenu = std::move (onChosen); }
    void confirmDelete (const juce::String&, std::function<void (bool)> onAnswer) override { answerDelete = std::move (onAnswer); }
    void askForName (const TextQuestion&, std::function<void (const juce::String&)> onEntered) override { answerName = std::move (onEntered); }
    void showWarning (const juce::String& title, const juce::String& text) override { warnings.add (title + ": " + text); }

    juce::StringArray warnings;
    std::function<void (int)> answerMenu;
    std::function<void (bool)> answerDelete;
    std::function<void (const juce::String&)> answerName;
};

/** The user knows "Zouk"; "house" has two shipped sets, "salsa" 150 and "void" none. */
struct Stores
{
    Stores()
    {
        juce::StringArray salsaRows;

        for (int group = 100; group < 250; ++group)
            salsaRows.add (row ("S" + juce::String (group), 0));

        const auto file = folder.getChildFile ("shipped.json");
        file.replaceWithText (R"({ "version": "2.0", "genres": { "void": {}, "house": {)"
                              + drum ("kick", { row ("Deep_Kick", 16), row ("Deep_kick", 12), row ("Acid_Kick", 24), row ("Lone_Kick", 16) }) + ","
                              + drum ("snare", { row ("Deep_Sn", 32), row ("Acid_Snare", 32) }) + R"(}, "salsa": {)"
                              + drum ("kick", salsaRows) + "," + drum ("perc", salsaRows) + "}}}");
        shipped.loadFromFile (file);

        learn ("Funk_Kick", DrumCategory::Kick, "x...............");
        learn ("Funk_Kick", DrumCategory::Kick, "x..x....x.......");
        learn ("Funk_snare", DrumCategory::Snare, "....x.......x...");
        learn ("Funk_Rim", DrumCategory::Snare, "..x...x...x...x.", "Rim");
        learn ("Funk_Hat", DrumCategory::HiHat, "x.x.x.x.x.x.x.x.");
    }

    static juce::String row (const juce::String& name, int grid)
    {
        return R"({ "steps": [1,0,0,0], "rollData": [{ "rollCount": 2 }], "name": ")" + name + R"(", "gridType": )" + juce::String (grid) + "}";
    }

    static juce::String drum (const juce::String& name, const juce::StringArray& rows)
    {
        return name.quoted() + R"(: { "patterns": [)" + rows.joinIntoString (",") + "]}";
    }

    void learn (const char* name, DrumCategory category, const char* steps, const juce::String& subcategory = {})
    {
        learned.learnPattern (name, category, rowFromText (steps), "Zouk", subcategory, subcategory.isNotEmpty());
    }

    juce::String getNamesOnDisk() const
    {
        const UserPatternDatabase reloaded (learned.getDatabaseFile());
        juce::StringArray names;

        for (const auto& pattern : reloaded.getAllPatterns())
            names.add (pattern.name);

        return names.joinIntoString (" ");
    }

    const TemporaryFolder folder;
    UserPatternDatabase learned { folder.getChildFile ("learned.json") };
    RhythmicPatternDatabase shipped;
};

juce::String describeGenres (const PatternLibraryDialog& dialog)
{
    juce::String text;

    for (const auto& genre : dialog.getGenres())
        text << genre.name << ":" << genre.patternCount << "/" << genre.userPatternCount << " ";

    return text.trim();
}

struct PatternLibraryDialogTests : juce::UnitTest
{
    PatternLibraryDialogTests() : UnitTest ("PatternLibraryDialog", "sequencer") {}

    void runTest() override
    {
        testContents();
        testChoosing();
        testUserSets();
    }

    void testContents()
    {
        beginTest ("rows become sets by their names: the user's last row of a drum counts, and the first shipped one");
        Stores stores;
        OpenLibraryDialog dialog (stores.learned, stores.shipped);
        const auto& sets = dialog.getPatternSets();

        expectEquals (describeGenres (dialog), juce::String ("Zouk:5/5 house:6/0 salsa:300/0 void:0/0"));
        expect (sets.size() == 2 && sets[0].name == "Funk" && sets[1].name == "Funk_Hat" && sets[0].isUserPattern);
        expect (sets[0].basePatterns.size() == 2 && sets[0].basePatterns.at (DrumCategory::Kick).steps == rowFromText ("x..x....x......."));
        expect (sets[0].subcategoryPatterns.at ("Rim").baseCategory == DrumCategory::Snare);

        dialog.selectGenre (1);
        expect (sets.size() == 2 && sets[0].name == "Acid" && sets[0].gridSize == 24 && sets[1].gridSize == 32);
        expect (sets[1].basePatterns.at (DrumCategory::Kick).name == "Deep_Kick" && sets[1].basePatterns.at (DrumCategory::Kick).rollData.empty());
        expectEquals (dialog.item (1).getLabel(), juce::String ("Pattern 2"));

        dialog.selectGenre (2);
        expect (sets.size() == 100 && sets.back().name == "S199" && sets.back().gridSize == 16);

        beginTest ("the patterns that ship with the program are found, and every genre has sets");
        RhythmicPatternDatabase unloaded;
        OpenLibraryDialog fresh (stores.learned, unloaded);
        expect (describeGenres (fresh).contains ("salsa") && describeGenres (fresh).contains ("house"));

        for (const auto& genre : fresh.getGenres())
            expect (! PatternLibraryContents::assembleSets (genre.name, stores.learned, unloaded).empty(), genre.name);
    }

    void testChoosing()
    {
        Stores stores;
        OpenLibraryDialog dialog (stores.learned, stores.shipped);
        const auto& sets = dialog.getPatternSets();
        const auto numVaried = [&]
        {
            return (int) std::count_if (sets.begin(), sets.end(), [] (const PatternSet& set)
                                        { return set.basePatterns.at (DrumCategory::Perc).steps != rowFromText ("x..."); });
        };

        beginTest ("a click plays a set and a double-click chooses it as it is shown, varied");
        dialog.startWith ("SALSA", {}, 1.0f);
        expectGreaterThan (numVaried(), 10);
        dialog.press (2);
        expect (dialog.getPreviewEngine().isPlaying() && dialog.item (2).isSelected() && ! dialog.item (0).isSelected());
        dialog.item (2).mouseDoubleClick (mouseEventAt (dialog.item (2), {}));

        const auto chosen = dialog.takeChosenSet();
        expect (chosen != nullptr && chosen->name == "S102"
                && chosen->basePatterns.at (DrumCategory::Perc).steps == sets[2].basePatterns.at (DrumCategory::Perc).steps);

        beginTest ("the variation slider keeps the selection, and at 0 gives the stored sets back");
        auto& variation = *findWidgets<juce::Slider> (dialog).back();
        variation.setValue (0.0, juce::sendNotificationSync);
        expect (numVaried() == 0 && dialog.item (2).isSelected() && ! dialog.getPreviewEngine().isPlaying());

        beginTest ("the search leaves matching sets at the top, and Random picks among them");
        dialog.filterPatterns ("s15");
        expectEquals (dialog.getSelectedPatternIndex(), 50);
        dialog.filterPatterns ("s157");
        findButton (dialog, "Random").onClick();
        expect (dialog.getSelectedPatternIndex() == 57 && dialog.item (57).getY() == 0 && ! dialog.item (0).isVisible());
        dialog.filterPatterns ({});
        expectEquals (dialog.item (57).getY(), 5700);

        beginTest ("a search that finds nothing leaves nothing to use, until it is cleared");
        dialog.filterPatterns ("no such set");
        findButton (dialog, "Use Selected").onClick();
        expect (dialog.takeChosenSet() == nullptr);
        dialog.filterPatterns ({});
        expect (dialog.getSelectedPatternIndex() == 0 && dialog.item (0).isSelected() && ! dialog.item (57).isSelected());

        beginTest ("another genre starts at its first set, and one without sets offers nothing");
        variation.setValue (0.5, juce::sendNotificationSync);
        dialog.selectGenre (1);
        expect (dialog.getSelectedPatternIndex() == 0 && dialog.item (0).isSelected());
        dialog.selectGenre (3);

        for (const auto* text : { "Random", "Play", "Use Selected" })
            findButton (dialog, text).onClick();

        expect (findWidgets<PatternSetItem> (dialog).empty() && dialog.takeChosenSet() == nullptr && ! dialog.getPreviewEngine().isPlaying());
    }

    void testUserSets()
    {
        Stores stores;
        auto dialog = std::make_unique<OpenLibraryDialog> (stores.learned, stores.shipped);

        beginTest ("only the user's sets have a menu");
        dialog->selectGenre (1);
        dialog->press (0, juce::ModifierKeys::rightButtonModifier);
        expect (dialog->answerMenu == nullptr);
        dialog->selectGenre (0);
        dialog->press (0);
        dialog->press (0, juce::ModifierKeys::leftButtonModifier | juce::ModifierKeys::ctrlModifier);
        expect (dialog->answerMenu != nullptr && ! dialog->getPreviewEngine().isPlaying());

        beginTest ("renaming reaches every row of the set, and each keeps its instrument");
        dialog->answerMenu (1);
        dialog->answerName ("   ");
        expect (stores.getNamesOnDisk().startsWith ("Funk_Kick"));
        dialog->answerName (" Soul ");
        expectEquals (stores.getNamesOnDisk(), juce::String ("Soul_Kick Soul_Kick Soul_snare Soul_Rim Funk_Hat"));
        expectEquals (dialog->item (1).getLabel(), juce::String ("Soul"));

        beginTest ("another set's name gets a number, and the set's own changes nothing");
        for (const auto* wanted : { "Funk_Hat", "Funk_Hat 2" })
        {
            dialog->renameUserPattern (1);
            dialog->answerName (wanted);
            expect (dialog->getPatternSets().size() == 2 && dialog->item (1).getLabel() == "Funk_Hat 2");
        }

        beginTest ("a change that can't be saved is told, with the file");
        {
            const FullDisk fullDisk (10);
            dialog->renameUserPattern (1);
            dialog->answerName ("Lost");
            dialog->deleteUserPattern (1);
            dialog->answerDelete (true);
        }

        const auto reason = ": Could not write " + stores.learned.getDatabaseFile().getFullPathName();
        expect (dialog->warnings == juce::StringArray { "Pattern Not Renamed" + reason, "Pattern Not Deleted" + reason });

        beginTest ("deleting takes the rows of that set alone, once it is confirmed");
        dialog->press (1, juce::ModifierKeys::rightButtonModifier);
        dialog->answerMenu (2);
        dialog->answerDelete (false);
        expectEquals (stores.learned.getPatternCount(), 5);
        dialog->answerDelete (true);
        expectEquals (stores.getNamesOnDisk(), juce::String ("Funk_Hat"));
        expect (describeGenres (*dialog).startsWith ("Zouk:1/1") && dialog->getPatternSets().size() == 1);

        beginTest ("answers that come after the dialog has gone do nothing");
        dialog->deleteUserPattern (0);
        dialog->renameUserPattern (0);
        const auto [answerMenu, answerDelete, answerName] = std::tuple (dialog->answerMenu, dialog->answerDelete, dialog->answerName);
        dialog.reset();
        answerMenu (2);
        answerDelete (true);
        answerName ("Late");
        expectEquals (stores.getNamesOnDisk(), juce::String ("Funk_Hat"));
    }
};

PatternLibraryDialogTests patternLibraryDialogTests;

} // namespace
} // namespace kv5
