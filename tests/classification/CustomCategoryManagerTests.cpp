#include "classification/CustomCategoryManager.h"
#include "support/FullDisk.h"

using namespace kv5;

struct CustomCategoryManagerTests : juce::UnitTest
{
    CustomCategoryManagerTests() : UnitTest ("CustomCategoryManager", "classification") {}

    static juce::Uuid add (CustomCategoryManager& manager, const juce::String& name, juce::uint32 argb, int priority = 50)
    {
        return manager.addCategory (name, 20.0f, 250.0f, juce::Colour (argb), priority, "abc", DrumCategory::Kick);
    }

    static juce::String coloursOf (const CustomCategoryManager& manager)
    {
        juce::StringArray colours;

        for (const auto& category : manager.getSnapshot())
            colours.add (category.color.toString());

        return colours.joinIntoString (" ");
    }

    void runTest() override
    {
        for (const auto test : { &CustomCategoryManagerTests::testLoading, &CustomCategoryManagerTests::testChanges,
                                 &CustomCategoryManagerTests::testColours, &CustomCategoryManagerTests::testFailures })
        {
            (this->*test)();
            CustomCategoryManager().getConfigFile().deleteFile();
        }
    }

    void testLoading()
    {
        CustomCategoryManager manager;
        const auto file = manager.getConfigFile();

        beginTest ("reads the saved categories by priority and mends odd values");
        file.replaceWithText (R"({ "version": 1, "categories": [
            7,
            { "name": "Ride bell", "minFrequency": 3000, "maxFrequency": 9000.5, "color": "ffff69b4",
              "letter": "rbx", "priority": 50, "enabled": true, "baseCategory": 9 } ] })");
        manager.load();

        const auto& categories = manager.getCategories();
        expectEquals ((int) categories.size(), 2);
        expectEquals (categories[0].name, juce::String ("Ride bell"));
        expectEquals (categories[0].maxFrequency, 9000.5f);
        expectEquals (categories[0].letter, juce::String ("RB"));
        expect (categories[0].color == juce::Colour (0xffff69b4) && categories[0].enabled);
        expect (categories[0].baseCategory == DrumCategory::Ride);
        expectEquals (categories[1].letter, juce::String ("?"));

        beginTest ("keeps its list when the file can't be understood, and empties it when there is none");
        file.replaceWithText ("{ broken");
        manager.load();
        expectEquals ((int) categories.size(), 2);

        file.deleteFile();
        manager.load();
        expect (categories.empty());
    }

    void testChanges()
    {
        beginTest ("every change is saved before the listener hears of it");
        CustomCategoryManager manager;
        juce::String savedCounts;
        manager.onCategoriesChanged = [&] { savedCounts << (int) CustomCategoryManager().getCategories().size() << (int) manager.getSnapshot().size() << " "; };

        const auto later = add (manager, "Later", 0xff111111);
        const auto first = add (manager, "First", 0xff222222, 10);
        expect (manager.removeCategory (add (manager, "Gone", 0xff333333)));
        expect (! manager.removeCategory (juce::Uuid()) && ! manager.updateCategory (juce::Uuid(), {}));
        expectEquals (savedCounts, juce::String ("11 22 33 22 "));

        const CustomCategoryManager restarted;
        expectEquals (juce::JSON::toString (restarted.getCategoryByName ("FIRST")->toVar(), true),
                      R"({"id": ")" + first.toString() + R"(", "name": "First", "minFrequency": 20.0, "maxFrequency": 250.0, )"
                          + R"("color": "ff222222", "letter": "AB", "priority": 10, "enabled": true, "baseCategory": 0})");

        beginTest ("a frequency goes to the enabled category of the lowest priority, else to a built-in band");
        expect (manager.classifyFrequency (250.0f)->id == first);

        auto disabled = *manager.getCategory (first);
        disabled.enabled = false;
        expect (manager.updateCategory (first, disabled));
        expect (manager.classifyFrequency (20.0f)->id == later);

        const std::pair<float, juce::uint32> colours[] = { { 100.0f, 0xff111111 }, { 5.0f, 0xff00ffff },    { NAN, 0xff00ffff },    { 251.0f, 0xffff6b6b },
                                                           { 800.0f, 0xff95e1a3 }, { 3000.0f, 0xffffe66d }, { 30000.0f, 0xffffe66d } };
        for (const auto& [hz, argb] : colours)
            expect (manager.getColorForFrequency (hz) == juce::Colour (argb), juce::String (hz));
    }

    void testColours()
    {
        beginTest ("a colour that is taken is replaced by the next free one");
        CustomCategoryManager manager;
        add (manager, "A", 0xff111111);
        add (manager, "B", 0xff111111);
        const auto id = add (manager, "C", 0x80111111);
        expectEquals (coloursOf (manager), juce::String ("ff111111 ffff69b4 80111111"));

        manager.updateCategory (id, manager.getCategories()[0]);
        expectEquals (coloursOf (manager), juce::String ("ff111111 ffff69b4 ff9370db"));
        expect (manager.getCategories()[2].id == id);

        beginTest ("of two stored categories with one colour the first keeps it, and the samples");
        const auto file = manager.getConfigFile();
        file.replaceWithText (file.loadFileAsString().replace ("ff9370db", "ff111111"));
        manager.load();
        manager.onColoursChanged = [this] (const auto&) { expect (false); };
        manager.replaceAll (manager.getSnapshot());
        manager.onColoursChanged = nullptr;
        expectEquals (coloursOf (manager), juce::String ("ff111111 ffff69b4 ff9370db"));

        beginTest ("replacing all is one change, in which no category loses its colour to a replacement");
        auto list = manager.getSnapshot();
        list.insert (list.begin(), list[0]);
        int numChanges = 0;
        manager.onCategoriesChanged = [&] { ++numChanges; };
        manager.replaceAll (list);
        expectEquals (coloursOf (CustomCategoryManager()), juce::String ("ff111111 ff20b2aa ffff69b4 ff9370db"));
        expectEquals (numChanges, 1);

        beginTest ("each of many categories has a colour of its own");
        manager.replaceAll (std::vector<CustomCategory> (1000));
        std::set<juce::uint32> colours;

        for (const auto& category : manager.getCategories())
            colours.insert (category.color.getARGB());

        expectEquals ((int) colours.size(), 1000);

        beginTest ("a new category doesn't get the samples of a deleted one, which have kept its colour");
        manager.replaceAll ({});
        manager.findSampleColours = [] { return std::set<juce::uint32> { 0xff111111, 0xffff69b4 }; };
        add (manager, "A", 0xff111111);
        expectEquals (coloursOf (manager), juce::String ("ff9370db"));
    }

    void testFailures()
    {
        beginTest ("a file that can't be understood is kept aside before it is replaced");
        CustomCategoryManager manager;
        const auto file = manager.getConfigFile();
        file.replaceWithText (R"({ "categories": {} })");
        manager.load();
        add (manager, "A", 0xff111111);

        const auto copies = file.getParentDirectory().findChildFiles (juce::File::findFiles, false, "custom_categories.unreadable-*");
        expectEquals (copies.size(), 1);
        expectEquals (copies[0].loadFileAsString(), juce::String (R"({ "categories": {} })"));
        copies[0].deleteFile();

        beginTest ("a full disk leaves the file whole, and the next save makes up for it");
        {
            const FullDisk fullDisk (64);
            add (manager, "B", 0xff222222);
        }
        expectEquals (coloursOf (CustomCategoryManager()), juce::String ("ff111111"));
        manager.save();
        expectEquals (coloursOf (CustomCategoryManager()), juce::String ("ff111111 ff222222"));
    }
};

static CustomCategoryManagerTests customCategoryManagerTests;
