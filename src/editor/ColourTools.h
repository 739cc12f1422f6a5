#pragma once

#include "core/Juce.h"

namespace kv5
{

/** A component of the page, where it lies and what to call it. */
struct OverlayRecord
{
    juce::Component::SafePointer<juce::Component> component;
    juce::Rectangle<int> area; ///< In the page's coordinates.
    juce::String label;
};

/** Lets a developer outline the components of a page, try colours on them and export the result.

    A member of the page, which need do nothing else: the tools follow its clicks and its size themselves. A popup click
    opens their menu, in developer mode only.
*/
class ColourTools : private juce::MouseListener, private juce::ComponentListener
{
public:
    explicit ColourTools (juce::Component& pageToInspect);
    ~ColourTools() override;

    void toggleOverlay (bool shouldShow);
    void rebuildOverlayMap();
    void openColourPanel();
    void showColourPickerFor (juce::Component* target, int colourId, juce::Colour current);
    void exportUiColours();

    /** Parents before their children. Empty while the overlay is off. */
    const std::vector<OverlayRecord>& getOverlayMap() const noexcept { return overlayMap; }

    void mouseDown (const juce::MouseEvent&) override;

    /** The ways to the user, which tests replace. */
    std::function<void (const juce::PopupMenu&, std::function<void (int itemId)>)> showMenu;
    std::function<void (juce::MessageBoxIconType, const juce::String& title, const juce::String& text)> showMessage;

private:
    class OverlayComp;

    void componentMovedOrResized (juce::Component&, bool wasMoved, bool wasResized) override;
    void showToolsMenu();
    void offerColoursAt (juce::Point<int> positionOnPage);
    std::vector<OverlayRecord> listComponents() const;

    juce::Component& page;
    std::vector<OverlayRecord> overlayMap;
    std::unique_ptr<juce::Component> overlay;
    std::vector<juce::Component::SafePointer<juce::DialogWindow>> panelWindows;

    JUCE_DECLARE_WEAK_REFERENCEABLE (ColourTools)
    JUCE_DECLARE_NON_COPYABLE (ColourTools)
};

} // namespace kv5
