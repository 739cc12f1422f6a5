#include "editor/ColourTools.h"

#include "core/DebugFlags.h"
#include "core/Json.h"
#include "core/SafeFiles.h"
#include "editor/ColourOptions.h"
#include "editor/ColourPickers.h"
#include "ui/DialogWindows.h"

namespace kv5
{

namespace
{
enum MenuItem
{
    overlayItem = 1001,
    exportItem,
    panelItem,
    firstColourItem = 2000
};

juce::String typeNameOf (const juce::Component& component)
{
    return typeid (component).name();
}

juce::var describe (const juce::Component& component, juce::Rectangle<int> area)
{
    auto record = jsonObject ({ { "class", typeNameOf (component) },
                                { "name", component.getName() },
                                { "x", area.getX() },
                                { "y", area.getY() },
                                { "w", area.getWidth() },
                                { "h", area.getHeight() } });

    addExplicitColours (*record.getDynamicObject(), component);
    return record;
}
} // namespace

/** Outlines the components, and keeps clicks from them. */
class ColourTools::OverlayComp : public juce::Component
{
public:
    explicit OverlayComp (const std::vector<OverlayRecord>& recordsToShow) : records (recordsToShow) {}

    void paint (juce::Graphics& g) override
    {
        g.setColour (juce::Colours::cyan.withAlpha (0.8f));
        g.setFont (11.0f);

        for (const auto& record : records)
        {
            if (record.component == nullptr)
                continue;

            g.drawRect (record.area);
            g.drawFittedText (record.label, record.area.reduced (2), juce::Justification::topLeft, 1);
        }
    }

private:
    const std::vector<OverlayRecord>& records;
};

ColourTools::ColourTools (juce::Component& pageToInspect) : page (pageToInspect)
{
    showMenu = [this] (juce::PopupMenu menu, std::function<void (int)> onChosen)
    { menu.showMenuAsync (juce::PopupMenu::Options().withTargetComponent (page).withMousePosition(), std::move (onChosen)); };

    showMessage = [] (juce::MessageBoxIconType icon, const juce::String& title, const juce::String& text)
    { juce::AlertWindow::showMessageBoxAsync (icon, title, text); };

    page.addMouseListener (this, true);
    page.addComponentListener (this);
}

ColourTools::~ColourTools()
{
    page.removeComponentListener (this);
    page.removeMouseListener (this);

    for (auto& window : panelWindows)
        window.deleteAndZero();
}

void ColourTools::mouseDown (const juce::MouseEvent& event)
{
    if (! DebugFlags::enabled())
        return;

    if (event.mods.isPopupMenu())
        showToolsMenu();
    else if (overlay != nullptr && event.eventComponent == overlay.get()) // not for clicks in the picker
        offerColoursAt (event.getPosition());
}

void ColourTools::componentMovedOrResized (juce::Component&, bool, bool)
{
    rebuildOverlayMap();
}

void ColourTools::showToolsMenu()
{
    const auto isOverlayShown = overlay != nullptr;

    juce::PopupMenu menu;
    menu.addItem (overlayItem, isOverlayShown ? "Disable Paint UI Elements" : "Paint UI Elements");
    menu.addItem (panelItem, "Open Colour Panel");
    menu.addItem (exportItem, "Export UI Colours (JSON)");

    showMenu (menu, [tools = juce::WeakReference (this), isOverlayShown] (int item)
              {
                  if (tools == nullptr)
                      return;

                  if (item == overlayItem)
                      tools->toggleOverlay (! isOverlayShown);
                  else if (item == panelItem)
                      tools->openColourPanel();
                  else if (item == exportItem)
                      tools->exportUiColours();
              });
}

void ColourTools::toggleOverlay (bool shouldShow)
{
    if (! shouldShow)
    {
        overlay.reset();
        overlayMap.clear();
    }
    else if (overlay == nullptr)
    {
        overlay = std::make_unique<OverlayComp> (overlayMap);
        page.addAndMakeVisible (*overlay);
        rebuildOverlayMap();
    }
}

void ColourTools::rebuildOverlayMap()
{
    if (overlay == nullptr)
        return;

    overlayMap = listComponents();
    overlay->setBounds (page.getLocalBounds());
    overlay->repaint();
}

std::vector<OverlayRecord> ColourTools::listComponents() const
{
    std::vector<OverlayRecord> records;

    const std::function<void (const juce::Component&)> addChildren = [&] (const juce::Component& parent)
    {
        for (auto* child : parent.getChildren())
        {
            if (child == overlay.get())
                continue;

            records.push_back ({ child, page.getLocalArea (child, child->getLocalBounds()),
                                 child->getName().isNotEmpty() ? child->getName() : typeNameOf (*child) });
            addChildren (*child);
        }
    };

    addChildren (page);
    return records;
}

void ColourTools::offerColoursAt (juce::Point<int> positionOnPage)
{
    const auto hit = std::find_if (overlayMap.rbegin(), overlayMap.rend(), [&] (const OverlayRecord& record)
                                   { return record.component != nullptr && record.area.contains (positionOnPage); });

    if (hit == overlayMap.rend())
        return;

    const auto options = getApplicableColourOptions (*hit->component);
    juce::PopupMenu menu;

    for (const auto& option : options)
        menu.addItem (firstColourItem + menu.getNumItems(), option.label);

    if (options.empty())
        return;

    showMenu (menu, [tools = juce::WeakReference (this), target = hit->component, options] (int item)
              {
                  if (tools == nullptr || target == nullptr || ! juce::isPositiveAndBelow (item - firstColourItem, options.size()))
                      return;

                  const auto colourId = options[(size_t) (item - firstColourItem)].colourId;
                  tools->showColourPickerFor (target, colourId, getCurrentColour (*target, colourId));
              });
}

void ColourTools::showColourPickerFor (juce::Component* target, int colourId, juce::Colour current)
{
    if (target == nullptr)
        return;

    const auto setOverlayCatchesClicks = [shown = juce::Component::SafePointer (overlay.get())] (bool catches)
    {
        if (auto* component = shown.getComponent())
            component->setInterceptsMouseClicks (catches, catches);
    };

    setOverlayCatchesClicks (false);
    auto host = std::make_unique<ColourPickHost> (target, colourId, current, [=] { setOverlayCatchesClicks (true); });
    juce::CallOutBox::launchAsynchronously (std::move (host), page.getLocalArea (target, target->getLocalBounds()), &page);
}

void ColourTools::openColourPanel()
{
    toggleOverlay (true);

    juce::DialogWindow::LaunchOptions options;
    options.content.setOwned (new ColourPanelComp (overlayMap));
    options.dialogTitle = "Wave Editor Colours";
    options.componentToCentreAround = &page;
    options.useBottomRightCornerResizer = true;
    panelWindows.emplace_back (createDialogWindow (options))->enterModalState (true, nullptr, true);
}

void ColourTools::exportUiColours()
{
    juce::Array<juce::var> components { describe (page, page.getLocalBounds()) };

    for (const auto& record : listComponents())
        components.add (describe (*record.component, record.area));

    const auto root = jsonObject ({ { "page", "WaveEditor" },
                                    { "timestamp", juce::Time::getCurrentTime().toISO8601 (true) },
                                    { "components", components } });
    const auto file = juce::File::getSpecialLocation (juce::File::userDesktopDirectory).getChildFile ("wave_editor_ui_colours.json");

    if (saveTextSafely (file, juce::JSON::toString (root, true)))
        showMessage (juce::MessageBoxIconType::InfoIcon, "Exported UI Colours", "Saved to: " + file.getFullPathName());
    else
        showMessage (juce::MessageBoxIconType::WarningIcon, "Export Failed", "Could not save: " + file.getFullPathName());
}

} // namespace kv5
