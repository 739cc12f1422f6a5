#include "classification/dialogs/AddCategoryDialog.h"
#include "support/Widgets.h"

using namespace kv5;

struct AddCategoryDialogTests : juce::UnitTest
{
    AddCategoryDialogTests() : UnitTest ("AddCategoryDialog", "classification") {}

    using Key = juce::KeyPress;

    struct Dialog : AddCategoryDialog
    {
        explicit Dialog (Tab tab)
        {
            onComplete = [this] (bool) { ++numEnds; };
            switchTab (tab);
        }

        void click (int x, int y)
        {
            mouseMove (mouseEventAt (*this, { x, y }));
            createComponentSnapshot (getLocalBounds());
            mouseDown (mouseEventAt (*this, { x, y }));
        }

        void press (std::initializer_list<int> keyCodes)
        {
            for (const auto keyCode : keyCodes)
                keyPressed (Key (keyCode));
        }

        void type (const juce::String& text) { findWidgets<juce::TextEditor> (*this).at (0)->setText (text); }

        int numEnds = 0;
    };

    static CustomCategoryManager& store() { return CustomCategoryManager::getInstance(); }

    static juce::Uuid addStored (const juce::String& name, float minHz, float maxHz)
    {
        return store().addCategory (name, minHz, maxHz, juce::Colours::red, 50, "A", DrumCategory::Other);
    }

    static void emptyStore()
    {
        store().getConfigFile().deleteFile();
        store().load();
    }

    void runTest() override
    {
        for (const auto test : { &AddCategoryDialogTests::testQuickAdd, &AddCategoryDialogTests::testCustom,
                                 &AddCategoryDialogTests::testGroups, &AddCategoryDialogTests::testSavedList })
        {
            emptyStore();
            (this->*test)();
        }

        emptyStore();
    }

    void testQuickAdd()
    {
        beginTest ("the first choice ends the dialog, and is the only one");
        Dialog clicked (Dialog::Tab::QuickAdd);
        clicked.click (250, 300);
        clicked.click (420, 170);
        clicked.click (50, 130);
        clicked.onCloseClicked();

        const auto& result = clicked.getResult();
        expectEquals (clicked.numEnds, 1);
        expectEquals (result.name, juce::String ("DISCARD"));
        expect (result.accepted && result.category == DrumCategory::Discard && ! result.isSubcategory && result.color == juce::Colour (0xff444444));

        Dialog closed (Dialog::Tab::QuickAdd);
        findButton (closed, "Close").onClick();
        expect (closed.numEnds == 1 && ! closed.getResult().accepted);

        beginTest ("the keys choose a chip");
        Dialog keyed (Dialog::Tab::QuickAdd);
        keyed.press ({ Key::returnKey, Key::rightKey, Key::upKey, Key::rightKey, Key::downKey, Key::downKey, Key::returnKey });
        expectEquals (keyed.getResult().name, juce::String ("CLOSED HAT"));

        beginTest ("a recent chip takes its category from its range");

        for (const auto& [minHz, maxHz, category] : { std::tuple { 20.0f, 300.0f, DrumCategory::Kick }, { 200.0f, 600.0f, DrumCategory::Snare },
                                                      { 500.0f, 2000.0f, DrumCategory::Perc }, { 3500.0f, 8000.0f, DrumCategory::HiHat } })
        {
            const auto id = addStored ("Recent", minHz, maxHz);
            Dialog dialog (Dialog::Tab::QuickAdd);
            dialog.setRecentlyUsed ({ "Gone", "RECENT" });
            dialog.click (50, 260);
            dialog.click (180, 260);
            expect (dialog.getResult().category == category && dialog.getResult().customCategoryId == id, juce::String (maxHz));
            store().removeCategory (id);
        }
    }

    void testCustom()
    {
        beginTest ("a new sub-category is stored once, with the range and code of its base");
        Dialog saving (Dialog::Tab::Custom);
        expectEquals (saving.getPreviewText(), juce::String ("KICK - ???"));
        saving.click (250, 150);
        saving.type ("  snappy ");
        saving.onAddCustomCategory();
        saving.onAddCustomCategory();

        const auto& result = saving.getResult();
        const auto stored = store().getCategories().at (0);
        expect (saving.numEnds == 1 && store().getCategories().size() == 1);
        expectEquals (result.name + "|" + result.subcategoryName + "|" + stored.name + "|" + stored.letter, juce::String ("TOM - SNAPPY|SNAPPY|TOM - SNAPPY|TM"));
        expect (result.isSubcategory && result.customCategoryId == stored.id && result.color == juce::Colour (0xffffff00).brighter (0.2f));
        expect (stored.priority == 50 && stored.baseCategory == DrumCategory::Tom);
        expectEquals (stored.maxFrequency, 500.0f);

        beginTest ("one that isn't saved still has an id");
        Dialog passing (Dialog::Tab::Custom);
        findButton (passing, "Save to library").setToggleState (false, juce::dontSendNotification);
        passing.type ("noise");
        passing.press ({ Key::upKey, Key::returnKey });
        expectEquals (passing.getResult().name, juce::String ("DISCARD - NOISE"));
        expect (store().getCategories().size() == 1 && ! passing.getResult().customCategoryId.isNull());
    }

    void testGroups()
    {
        beginTest ("saved categories are grouped by name and by range");

        const struct { const char* name; float minHz, maxHz; bool enabled; const char* groups; } cases[] = {
            { "Air", 2500, 10000, true, "HIHAT CYMBAL RIDE" },
            { "Low", 60, 280, true, "KICK" },
            { "Low", 60, 280, false, "" },
            { "Body", 200, 300, true, "KICK SNARE TOM" },
            { "Wood", 800, 4000, true, "PERC CLAP" },
            { "snare top", 5000, 8000, true, "SNARE HIHAT CYMBAL RIDE" },
            { "All", 20, 20000, true, "" },
            { "DISCARD - HUM", 20, 20000, true, "DISCARD" },
        };

        for (const auto& c : cases)
        {
            store().replaceAll ({ { c.name, c.minHz, c.maxHz, {}, "A", 50, c.enabled } });
            const Dialog dialog (Dialog::Tab::Saved);
            juce::StringArray groups;

            for (const auto& parent : dialog.getSavedParents())
                groups.add (parent.name);

            expectEquals (groups.joinIntoString (" "), juce::String (c.groups));
        }
    }

    void testSavedList()
    {
        std::vector<juce::Uuid> ids;

        for (int i = 0; i < 12; ++i)
            ids.push_back (addStored ("KICK - " + juce::String (i), 20.0f, 250.0f));

        beginTest ("only the triangle opens a group, and the add mark takes its row");
        Dialog clicked (Dialog::Tab::Saved);
        clicked.click (100, 140);
        clicked.click (430, 168);
        expectEquals (clicked.numEnds, 0);
        clicked.click (27, 140);
        clicked.click (430, 196);

        const auto& result = clicked.getResult();
        expect (result.customCategoryId == ids[1] && result.isSubcategory && result.category == DrumCategory::Kick);
        expectEquals (result.subcategoryName, juce::String ("KICK - 1"));

        beginTest ("a long list scrolls with the keys, and its hidden rows take no clicks");
        Dialog scrolled (Dialog::Tab::Saved);
        scrolled.press ({ Key::downKey, Key::rightKey });
        scrolled.click (430, 395);
        expectEquals (scrolled.numEnds, 0);

        for (int i = 0; i < 20; ++i)
            scrolled.press ({ Key::downKey });

        scrolled.click (430, 375);
        expect (scrolled.getResult().customCategoryId == ids.back());

        beginTest ("a trackpad scrolls by its pixels");
        Dialog swiped (Dialog::Tab::Saved);
        swiped.click (27, 140);

        for (int pixel = 0; pixel < 28; ++pixel) // the height of a row
            swiped.mouseWheelMove (mouseEventAt (swiped, {}), { 0.0f, -1.0f / 512.0f, false, true, false });

        swiped.click (430, 196);
        expect (swiped.getResult().customCategoryId == ids[2]);

        beginTest ("a deletion leaves the dialog open with the list that remains");
        Dialog deleting (Dialog::Tab::Saved);
        deleting.onSavedParentClicked (0);
        deleting.onSavedSubcategoryDeletionConfirmed (CustomCategory (*store().getCategory (ids[0])));
        expect (store().getCategory (ids[0]) == nullptr && ! deleting.getSavedParents()[0].expanded && deleting.numEnds == 0);
        deleting.press ({ Key::downKey, Key::returnKey, Key::downKey, Key::returnKey });
        expect (deleting.getResult().customCategoryId == ids[1]);
    }
};

static AddCategoryDialogTests addCategoryDialogTests;
