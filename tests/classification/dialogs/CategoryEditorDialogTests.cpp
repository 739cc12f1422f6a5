#include "classification/dialogs/CategoryEditorDialog.h"
#include "core/DataPaths.h"
#include "support/FullDisk.h"
#include "support/MessageLoop.h"
#include "support/Widgets.h"

using namespace kv5;

struct CategoryEditorDialogTests : juce::UnitTest
{
    CategoryEditorDialogTests() : UnitTest ("CategoryEditorDialog", "classification") {}

    void runTest() override
    {
        for (const auto test : { &CategoryEditorDialogTests::testDragging, &CategoryEditorDialogTests::testRows,
                                 &CategoryEditorDialogTests::testPresets, &CategoryEditorDialogTests::testPresetFiles,
                                 &CategoryEditorDialogTests::testNothingIsLost })
        {
            CustomCategoryManager manager;
            manager.addCategory ("KICK - 808 SUB", 20.0f, 62.5f, juce::Colours::red, 50, "KB", DrumCategory::Kick);
            manager.addCategory ("SNARE - RIM", 250.0f, 800.0f, juce::Colours::blue, 60, "SN", DrumCategory::Snare);

            (this->*test) (manager);

            manager.getConfigFile().deleteFile();
            presetsFile().deleteFile();
        }
    }

    static juce::File presetsFile() { return DataPaths::getUserDataDirectory().getChildFile ("category_presets.json"); }
    static CategoryRowComponent& row (CategoryEditorDialog& dialog, size_t index) { return *findWidgets<CategoryRowComponent> (dialog).at (index); }
    static juce::ComboBox& combo (CategoryEditorDialog& dialog) { return *findWidgets<juce::ComboBox> (dialog).at (0); }
    static juce::String savedCategories() { return CustomCategoryManager().getConfigFile().loadFileAsString(); }

    static juce::String fieldsOf (CategoryRowComponent& row)
    {
        juce::StringArray texts;

        for (auto* editor : findWidgets<juce::TextEditor> (row))
            if (editor->isVisible())
                texts.add (editor->getText());

        return texts.joinIntoString ("|");
    }

    static juce::String presetNames (CategoryEditorDialog& dialog)
    {
        juce::StringArray names;

        for (int i = 0; i < combo (dialog).getNumItems(); ++i)
            names.add (combo (dialog).getItemText (i) + (i == combo (dialog).getSelectedItemIndex() ? "*" : ""));

        return names.joinIntoString (" ");
    }

    static void click (juce::Component& parent, const juce::String& text)
    {
        findButton (parent, text).triggerClick();
        deliverPostedMessages();
    }

    void testDragging (CustomCategoryManager& manager)
    {
        beginTest ("a dragged edge changes its own row only, and stops at the axis' ends and before the other edge");

        const struct { int fromX, y, toX; size_t row; const char* fields; } drags[] = {
            { 223, 480, 205, 0, "Kick|20|200" },
            { 223, 480, 205, 1, "Snare|250|800" },
            { 223, 480, -50, 0, "Kick|20|30" },
            { 15, 480, 400, 0, "Kick|240|250" },
            { 223, 480, 900, 0, "Kick|20|20000" },
            { 232, 480, 205, 0, "Kick|20|250" },
            { 223, 520, 205, 5, "SNARE - RIM|SN|200|800" },
            { 223, 520, 205, 0, "Kick|20|250" },
        };

        for (const auto& drag : drags)
        {
            CategoryEditorDialog dialog (manager);
            dialog.mouseDown (mouseEventAt (dialog, { drag.fromX, drag.y }));
            dialog.mouseDrag (mouseEventAt (dialog, { drag.toX, drag.y }));
            dialog.createComponentSnapshot (dialog.getLocalBounds());
            dialog.mouseUp (mouseEventAt (dialog, { drag.toX, drag.y }));
            dialog.mouseDrag (mouseEventAt (dialog, { 300, drag.y }));

            expectEquals (fieldsOf (row (dialog, drag.row)), juce::String (drag.fields));
            expectWithinAbsoluteError (dialog.freqToX (200.0f), 205.0f, 0.001f);
        }
    }

    void testRows (CustomCategoryManager& manager)
    {
        const auto before = savedCategories();
        const auto kickId = manager.getCategories()[0].id;
        CategoryEditorDialog dialog (manager);

        beginTest ("OK without an edit changes nothing");
        click (dialog, "OK");
        expectEquals (savedCategories(), before);

        beginTest ("a code is typed in capitals and marked when it is taken");
        auto& code = *findWidgets<juce::TextEditor> (row (dialog, 4))[1];

        for (const auto& [typed, shown, isTaken] : { std::tuple { "k", "K", true }, { "k1sx", "KS", false }, { "sn", "SN", true }, { "kb", "KB", false } })
        {
            code.selectAll();
            code.insertTextAtCaret (typed);
            deliverPostedMessages();
            expectEquals (code.getText(), juce::String (shown));
            expect (code.findColour (juce::TextEditor::backgroundColourId) == juce::Colour (isTaken ? 0xff8b0000 : 0xff3a3a3a), typed);
        }

        beginTest ("edits reach the store with OK only, and keep what a row doesn't show");
        row (dialog, 4).setMaxFreq (90.0f);
        click (row (dialog, 5), "X");
        click (dialog, "+ Add Category");
        click (dialog, "Cancel");
        expectEquals (savedCategories(), before);

        click (dialog, "OK");
        const auto saved = CustomCategoryManager().getSnapshot();
        expectEquals ((int) saved.size(), 2);
        expect (saved[0].id == kickId && saved[0].priority == 50 && saved[0].baseCategory == DrumCategory::Kick);
        expectEquals (saved[0].maxFrequency, 90.0f);
        expect (! saved[1].id.isNull() && saved[1].priority == 100 && saved[1].enabled && saved[1].baseCategory == DrumCategory::Perc);
        expectEquals (fieldsOf (row (dialog, 5)), juce::String ("New Category|A|1000|2000"));

        beginTest ("a new category doesn't get the samples of a deleted one, which have kept its colour");
        const auto colour = row (dialog, 5).getColor().getARGB();
        manager.findSampleColours = [colour] { return std::set { colour }; };
        click (row (dialog, 5), "X");
        click (dialog, "+ Add Category");
        click (dialog, "OK");
        expect (manager.getCategories()[1].color.getARGB() != colour);

        beginTest ("new rows take the free letters until there are none");
        juce::String letters;

        for (size_t i = 6; i < 28; ++i)
        {
            dialog.addNewCategory();
            letters << row (dialog, i).getLetter();
        }

        expectEquals (letters, juce::String ("BCDEFGIJLMNOQRTUVWXYZ??"));
    }

    void testPresets (CustomCategoryManager& manager)
    {
        const auto before = savedCategories();

        {
            beginTest ("saving under the name of the default keeps the rows that are not applied yet");
            CategoryEditorDialog dialog (manager);
            expect (! findButton (dialog, "Delete").isEnabled());
            dialog.addNewCategory();
            dialog.onPresetNameEntered ("Default");
            deliverPostedMessages();
            expectEquals (row (dialog, 6).getName(), juce::String ("New Category"));

            beginTest ("a new category doesn't get the samples of another preset's, which come back with it");
            dialog.onPresetNameEntered (" lo-fi ");
            const auto colour = row (dialog, 6).getColor();
            dialog.deleteCategory (&row (dialog, 6));
            dialog.addNewCategory();
            expect (row (dialog, 6).getColor() != colour);

            dialog.deleteCategory (&row (dialog, 6));
            row (dialog, 2).setMinFreq (900.0f);
            dialog.onPresetNameEntered ("Trap");
            dialog.onPresetNameEntered ("  ");
        }

        beginTest ("the next editor starts with the active preset, whose rows are still the stored categories");
        CategoryEditorDialog dialog (manager);
        expectEquals (presetNames (dialog), juce::String ("Default Trap* lo-fi"));
        expectEquals (fieldsOf (row (dialog, 2)), juce::String ("Perc|900|3000"));
        click (dialog, "OK");
        expectEquals (savedCategories(), before);

        beginTest ("another preset replaces the categories; they come back with theirs as the same ones, also one that was added elsewhere");
        const auto choosePreset = [&] (int index)
        {
            CategoryEditorDialog editor (manager);
            combo (editor).setSelectedItemIndex (index, juce::sendNotificationSync);
            click (editor, "OK");
            return manager.getSnapshot();
        };

        const auto newId = choosePreset (2).at (2).id;
        manager.addCategory ("TOM - LOW", 100.0f, 500.0f, juce::Colours::green, 100, "TM", DrumCategory::Tom);
        const auto tom = manager.getCategoryByName ("TOM - LOW")->toVar();
        expectEquals ((int) choosePreset (1).size(), 2);

        const auto lofi = choosePreset (2);
        expectEquals ((int) lofi.size(), 4);
        expect (lofi[2].id == newId);
        expectEquals (juce::JSON::toString (lofi.back().toVar()), juce::JSON::toString (tom));

        beginTest ("they do so, too, when the other preset has others of their names");
        {
            CategoryEditorDialog editor (manager);
            editor.deleteCategory (&row (editor, 4));
            findWidgets<juce::TextEditor> (row (editor, 4))[0]->setText ("KICK - 808 SUB");
            editor.deleteCategory (&row (editor, 5));
            editor.addNewCategory();
            editor.onPresetNameEntered ("Trap");
            click (editor, "OK");
        }
        choosePreset (2);
        expect (manager.getCategoryByName ("SNARE - RIM")->id == lofi[1].id && manager.getCategoryByName ("New Category")->id == newId);

        beginTest ("a deleted preset is gone from the file");
        dialog.onPresetDeletionConfirmed ("lo-fi");
        CategoryEditorDialog next (manager);
        expectEquals (presetNames (dialog) + ", " + presetNames (next), juce::String ("Default* Trap, Default* Trap"));
    }

    void testNothingIsLost (CustomCategoryManager& manager)
    {
        beginTest ("OK keeps a category that was added elsewhere since the active preset was saved, also after a look at another");
        {
            CategoryEditorDialog editor (manager);
            editor.addNewCategory(); // saved, but not applied
            editor.onPresetNameEntered ("Trap");
        }

        manager.addCategory ("TOM - LOW", 100.0f, 500.0f, juce::Colours::green, 50, "TM", DrumCategory::Tom);
        const auto before = manager.getCategoryByName ("TOM - LOW")->toVar();

        CategoryEditorDialog dialog (manager);
        expectEquals (row (dialog, 7).getName(), juce::String ("TOM - LOW"));
        combo (dialog).setSelectedItemIndex (0, juce::sendNotificationSync);
        combo (dialog).setSelectedItemIndex (1, juce::sendNotificationSync);
        click (dialog, "OK");
        expectEquals ((int) manager.getCategories().size(), 4);
        expectEquals (juce::JSON::toString (manager.getCategories()[1].toVar()), juce::JSON::toString (before));

        beginTest ("a row that was taken out of the active preset and saved stays out after a look at another, and when another has it");
        {
            CategoryEditorDialog editor (manager);
            editor.onPresetNameEntered ("Full");
            editor.deleteCategory (&row (editor, 7));
            editor.onPresetNameEntered ("Trap");
            combo (editor).setSelectedItemIndex (0, juce::sendNotificationSync);
            combo (editor).setSelectedItemIndex (2, juce::sendNotificationSync);
            CategoryEditorDialog next (manager);
            expect (findWidgets<CategoryRowComponent> (editor).size() == 7 && findWidgets<CategoryRowComponent> (next).size() == 7);
        }

        beginTest ("files that can't be written are reported, and only those");
        juce::StringArray reported;
        manager.onSaveFailed = dialog.onSaveFailed = [&] (const juce::File& file) { reported.add (file.getFileName()); };
        {
            const FullDisk fullDisk (64);
            click (dialog, "OK");
        }
        click (dialog, "OK");
        expectEquals (reported.joinIntoString (" "), juce::String ("custom_categories.json category_presets.json"));
    }

    void testPresetFiles (CustomCategoryManager& manager)
    {
        {
            beginTest ("odd entries of the file are mended or dropped");
            presetsFile().replaceWithText (R"({ "activePreset": "Gone", "presets": [ { "name": "A" }, { "custom": [] }, 7,
                { "name": "Default", "builtIn": [ { "name": "Only" } ] },
                { "name": "A", "custom": [ { "name": "Bell", "minFreq": "62.5", "letter": "abc" }, { "letter": "" } ] } ] })");

            CategoryEditorDialog dialog (manager);
            expectEquals (presetNames (dialog), juce::String ("A Default*"));
            expectEquals (row (dialog, 2).getName(), juce::String ("Perc"));

            dialog.loadPreset ("A");
            expectEquals (row (dialog, 2).getName(), juce::String ("Tom"));
            expectEquals (fieldsOf (row (dialog, 4)) + " " + fieldsOf (row (dialog, 5)), juce::String ("Bell|AB|62.5|20000 |?|0|20000"));
            expect (row (dialog, 4).getColor() == juce::Colour (0xff888888));
        }

        {
            beginTest ("presets of an earlier version know their categories by name; the active one gets the others");
            presetsFile().replaceWithText (R"({ "activePreset": "A", "presets": [
                { "name": "A", "custom": [ { "name": "SNARE - RIM" } ] }, { "name": "B", "custom": [ { "name": "KICK - 808 SUB" } ] } ] })");

            const auto before = manager.getSnapshot();
            CategoryEditorDialog dialog (manager);
            click (dialog, "OK");
            expect (manager.getCategories().size() == 2 && manager.getCategories()[1].id == before[1].id);

            combo (dialog).setSelectedItemIndex (1, juce::sendNotificationSync);
            click (dialog, "OK");
            const auto& kick = manager.getCategories().front();
            expect (manager.getCategories().size() == 1 && kick.id == before[0].id && kick.baseCategory == DrumCategory::Kick);
        }

        beginTest ("a file that can't be understood is kept aside before it is replaced");

        for (const juce::String content : { "{ \"presets\": [", "[1]" })
        {
            presetsFile().replaceWithText (content);
            CategoryEditorDialog (manager).savePresetsToFile();

            const auto copies = presetsFile().getParentDirectory().findChildFiles (juce::File::findFiles, false, "category_presets.unreadable-*");
            expectEquals (copies[0].loadFileAsString(), content);
            expectEquals (juce::JSON::parse (presetsFile())["presets"][0]["name"].toString(), juce::String ("Default"));
            copies[0].deleteFile();
        }
    }
};

static CategoryEditorDialogTests categoryEditorDialogTests;
