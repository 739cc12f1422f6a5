#include "classification/CustomCategoryManager.h"

using namespace kv5;

struct CustomCategoryManagerTests : juce::UnitTest
{
    CustomCategoryManagerTests() : UnitTest ("CustomCategoryManager", "classification") {}

    void runTest() override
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
        expect (categories[0].baseCategory == DrumCategory::Perc);
        expectEquals (categories[1].letter, juce::String ("?"));

        beginTest ("keeps its list when the file can't be understood, and empties it when there is none");
        file.replaceWithText ("{ broken");
        manager.load();
        expectEquals ((int) categories.size(), 2);

        file.deleteFile();
        manager.load();
        expect (categories.empty());
    }
};

static CustomCategoryManagerTests customCategoryManagerTests;
