#include "core/DebugFlags.h"
#include "core/Json.h"
#include "editor/ColourPickers.h"
#include "support/FullDisk.h"
#include "support/Widgets.h"

namespace
{
struct InspectedPage : juce::Component
{
    InspectedPage()
    {
        setSize (800, 600);
        group.setBounds (100, 100, 200, 200);
        label->setBounds (10, 10, 50, 20);
        label->setColour (5, juce::Colours::red);
        addAndMakeVisible (group);
        group.addAndMakeVisible (*label);

        tools.showMessage = [this] (auto, const auto&, const juce::String& text) { message = text; };
        tools.showMenu = [this] (const juce::PopupMenu& menu, std::function<void (int)> onChosen)
        {
            for (juce::PopupMenu::MenuItemIterator item (menu); item.next();)
                items.add (item.getItem().text);

            choose = onChosen;
        };
    }

    /** The first item of the menu that a click on the topmost child opens. */
    juce::String click (int modifiers)
    {
        items.clear();
        tools.mouseDown (mouseEventAt (*getChildren().getLast(), { 115, 115 }, modifiers));
        return items[0];
    }

    juce::Component group;
    std::unique_ptr<juce::Label> label = std::make_unique<juce::Label> ("Title");
    kv5::ColourTools tools { *this };
    juce::StringArray items;
    juce::String message;
    std::function<void (int)> choose;
};

struct ColourToolsTests : juce::UnitTest
{
    ColourToolsTests() : UnitTest ("ColourTools", "editor") {}

    void runTest() override
    {
        constexpr auto left = juce::ModifierKeys::leftButtonModifier, right = juce::ModifierKeys::rightButtonModifier;
        auto page = std::make_unique<InspectedPage>();

        beginTest ("only a developer gets the menu, which switches the overlay");
        expect (page->click (right).isEmpty());
        kv5::DebugFlags::enabled() = true;
        expect (page->click (left).isEmpty());
        expectEquals (page->click (right), juce::String ("Paint UI Elements"));
        page->choose (1001);
        expectEquals (page->click (right), juce::String ("Disable Paint UI Elements"));

        beginTest ("the map follows the page's layout");
        page->group.setTopLeftPosition (95, 100);
        page->setSize (810, 600);
        const auto map = page->tools.getOverlayMap();
        expect (map.size() == 2 && map[1].label == "Title" && map[1].area == juce::Rectangle (105, 110, 50, 20));

        beginTest ("a click offers the colours of the deepest component");
        page->click (left);
        expectEquals (page->items.joinIntoString ("|"), juce::String ("Detected: ColourId 5|Label: Text|Label: Background|Label: Outline"));

        beginTest ("a row of the panel colours its component");
        kv5::ColourPanelComp panel (map);
        auto& selector = *findWidgets<juce::ColourSelector> (panel).at (1);
        selector.setCurrentColour (juce::Colour (0x80ff0000));
        selector.dispatchPendingMessages();
        expect (page->label->findColour (juce::Label::textColourId) == juce::Colour (0x80ff0000));

        testExport (*page);

        beginTest ("menus and selectors outlive their components harmlessly");
        const auto chooseColour = page->choose;
        page->label.reset();
        chooseColour (2001);
        selector.setCurrentColour (juce::Colours::blue);
        selector.dispatchPendingMessages();
        expect (page->click (left).isEmpty());

        page->click (right);
        const auto chooseTool = page->choose;
        page.reset();
        chooseTool (1003);
        kv5::DebugFlags::enabled() = false;
    }

    void testExport (InspectedPage& page)
    {
        beginTest ("the export lists the page and its components, or says that it failed");
        const auto file = juce::File::getSpecialLocation (juce::File::userDesktopDirectory).getChildFile ("wave_editor_ui_colours.json");
        page.tools.exportUiColours();
        const auto components = kv5::parseJson (file)["components"];
        expect (components.size() == 3 && (int) components[0]["w"] == 810);
        expectEquals (components[2]["Label::textColourId"].toString(), juce::String ("80FF0000"));
        expect (! components[2].hasProperty ("Label::outlineColourId"));
        expectEquals (page.message, "Saved to: " + file.getFullPathName());

        FullDisk (20), page.tools.exportUiColours();
        expectEquals (page.message, "Could not save: " + file.getFullPathName());
        file.deleteFile();
    }
};

ColourToolsTests colourToolsTests;
} // namespace
