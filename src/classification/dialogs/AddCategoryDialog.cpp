#include "classification/dialogs/AddCategoryDialog.h"
#include "ui/DialogWindows.h"
#include "ui/FocusOutline.h"
#include "ui/TrackpadSwipe.h"

namespace kv5
{

namespace
{
constexpr const char* tabNames[] = { "QUICK ADD", "CUSTOM", "SAVED" };
constexpr int headerHeight = 40, tabRowHeight = 36, margin = 15, buttonStripHeight = 45;

/** Ends its dialog as Cancel does when it is closed. */
class AddCategoryWindow : public juce::DialogWindow
{
public:
    explicit AddCategoryWindow (juce::Colour background) : DialogWindow ("Add Category", background, true, false)
    {
        setUsingNativeTitleBar (false);
        setContentNonOwned (&dialog, true);
        setWantsKeyboardFocus (false); // it goes to the dialog
    }

    ~AddCategoryWindow() override { clearContentComponent(); }

    void closeButtonPressed() override { dialog.onCloseClicked(); }

    bool escapeKeyPressed() override
    {
        closeButtonPressed();
        return true;
    }

    AddCategoryDialog dialog;
};
} // namespace

void AddCategoryDialog::showDialogAsync (juce::Component* parent, std::function<void (Result)> callback)
{
    // Deletes itself some time after it has left its modal state.
    auto* window = new AddCategoryWindow (juce::Colour (Palette::background));

    window->dialog.onComplete = [window, onResult = std::move (callback)] (bool)
    {
        const auto chosen = window->dialog.getResult();
        window->exitModalState (0);

        if (onResult)
            onResult (chosen);
    };

    window->centreAroundComponent (parent, window->getWidth(), window->getHeight());
    putOnDesktop (*window);
    window->enterModalState (true, nullptr, true);
}

AddCategoryDialog::AddCategoryDialog()
{
    logLine ("=== CONSTRUCTOR START ===");

    for (size_t i = 0; i < tabButtons.size(); ++i)
    {
        tabButtons[i].setButtonText (tabNames[i]);
        tabButtons[i].setColour (juce::TextButton::textColourOffId, juce::Colour (Palette::text));
        addButtonThatCalls (tabButtons[i], Palette::header, [this, i] { switchTab ((Tab) i); });
    }

    setUpCustomTab();
    addButtonThatCalls (addButton, Palette::addButton, [this] { onAddCustomCategory(); });
    addButtonThatCalls (cancelButton, Palette::closeButton, [this] { onCloseClicked(); });
    addButtonThatCalls (closeButton, Palette::closeButton, [this] { onCloseClicked(); });

    savedScrollBar.addListener (this);
    addChildComponent (savedScrollBar);

    setWantsKeyboardFocus (true);
    setSize (500, 450);
    rebuildSavedTree();
    switchTab (Tab::QuickAdd);

    logLine ("=== CONSTRUCTOR END ===");
}

void AddCategoryDialog::addButtonThatCalls (juce::TextButton& button, juce::uint32 colour, std::function<void()> action)
{
    button.setColour (juce::TextButton::buttonColourId, juce::Colour (colour));
    button.onClick = std::move (action);
    outlineKeyboardFocus (button);
    addAndMakeVisible (button);
}

void AddCategoryDialog::switchTab (Tab tab)
{
    currentTab = tab;

    for (size_t i = 0; i < tabButtons.size(); ++i)
        tabButtons[i].setColour (juce::TextButton::buttonColourId, juce::Colour ((Tab) i == tab ? Palette::activeTab : Palette::header));

    for (auto* control : std::initializer_list<juce::Component*> { &nameEditor, &saveToLibraryToggle, &addButton, &cancelButton })
        control->setVisible (tab == Tab::Custom);

    closeButton.setVisible (tab != Tab::Custom);
    savedScrollBar.setVisible (tab == Tab::Saved);
    focusCurrentTab();
    repaint();
}

juce::Colour AddCategoryDialog::getColorForCategory (DrumCategory category) const
{
    return DrumMapping::getCategoryColour (category);
}

//==============================================================================
void AddCategoryDialog::onCloseClicked()
{
    auto cancelled = result;
    cancelled.accepted = false;
    finish (cancelled);
}

AddCategoryDialog::Result AddCategoryDialog::resultFor (const CustomCategory& stored, DrumCategory category)
{
    return { true, category, stored.name, stored.name, true, stored.color, stored.id };
}

void AddCategoryDialog::finish (const Result& outcome)
{
    // The second click of a double click arrives before the window is gone.
    if (std::exchange (hasFinished, true))
        return;

    result = outcome;

    if (const auto complete = std::exchange (onComplete, nullptr))
        complete (result.accepted);
}

//==============================================================================
juce::Rectangle<int> AddCategoryDialog::getTabContentArea() const
{
    return getLocalBounds().withTrimmedTop (headerHeight + tabRowHeight).reduced (margin).withTrimmedBottom (buttonStripHeight + 5);
}

void AddCategoryDialog::resized()
{
    auto area = getLocalBounds().withTrimmedTop (headerHeight);
    auto tabRow = area.removeFromTop (tabRowHeight);

    for (auto& button : tabButtons)
        button.setBounds ((&button == &tabButtons.back() ? tabRow : tabRow.removeFromLeft (getWidth() / (int) tabButtons.size())).reduced (2));

    auto buttonStrip = area.reduced (margin).removeFromBottom (buttonStripHeight);
    closeButton.setBounds (buttonStrip.withSizeKeepingCentre (100, 35));
    cancelButton.setBounds (buttonStrip.removeFromRight (120));
    addButton.setBounds (buttonStrip.withTrimmedRight (10).removeFromRight (140));

    layOutQuickAddTab();
    layOutCustomTab();
    layOutSavedTab();
}

void AddCategoryDialog::paint (juce::Graphics& g)
{
    const auto header = getLocalBounds().withHeight (headerHeight);

    g.fillAll (juce::Colour (Palette::background));
    g.setColour (juce::Colour (Palette::header));
    g.fillRect (header);
    drawCaption (g, "ADD CATEGORY", header, { 16.0f, juce::Font::bold }, Palette::text, juce::Justification::centred);

    g.setColour (juce::Colour (Palette::accent));
    g.drawRect (getLocalBounds(), 2);

    switch (currentTab)
    {
        case Tab::QuickAdd: paintQuickAddTab (g, getTabContentArea()); break;
        case Tab::Custom: paintCustomTab (g, getTabContentArea()); break;
        case Tab::Saved: paintSavedTab (g, getTabContentArea()); break;
    }
}

void AddCategoryDialog::drawCaption (juce::Graphics& g, const juce::String& text, juce::Rectangle<int> area, const juce::Font& font,
                                     juce::uint32 argb, juce::Justification justification)
{
    g.setColour (juce::Colour (argb));
    g.setFont (font);
    g.drawText (text, area, justification);
}

//==============================================================================
int AddCategoryDialog::indexOfAreaAt (const std::vector<juce::Rectangle<int>>& areas, juce::Point<int> position)
{
    const auto found = std::find_if (areas.begin(), areas.end(), [position] (const auto& area) { return area.contains (position); });
    return found != areas.end() ? (int) (found - areas.begin()) : none;
}

void AddCategoryDialog::setHighlight (int& highlight, int index)
{
    if (std::exchange (highlight, index) != index)
        repaint();
}

void AddCategoryDialog::hoverAt (juce::Point<int> position)
{
    if (currentTab == Tab::QuickAdd)
        setHighlight (hoveredChip, indexOfAreaAt (chipAreas, position));
    else if (currentTab == Tab::Saved)
        hoverOnSavedTab (position);
}

void AddCategoryDialog::mouseMove (const juce::MouseEvent& event)
{
    hoverAt (event.getPosition());
}

void AddCategoryDialog::mouseExit (const juce::MouseEvent&)
{
    hoverAt ({ -1, -1 });
}

void AddCategoryDialog::mouseDown (const juce::MouseEvent& event)
{
    const auto position = event.getPosition();

    switch (currentTab)
    {
        case Tab::QuickAdd: chooseChip (indexOfAreaAt (chipAreas, position)); break;
        case Tab::Custom: mouseDownOnCustomTab (position); break;
        case Tab::Saved: mouseDownOnSavedTab (position); break;
    }
}

void AddCategoryDialog::mouseWheelMove (const juce::MouseEvent& event, const juce::MouseWheelDetails& wheel)
{
    if (! savedScrollBar.isVisible())
        return;

    // The bar would move by a whole row for each of the dozens of turns that a Mac's trackpad sends for one swipe.
    if (wheel.isSmooth)
        savedScrollBar.setCurrentRangeStart (savedScrollBar.getCurrentRangeStart() - pixelsOfSwipe (wheel));
    else
        savedScrollBar.mouseWheelMove (event, wheel);
}

juce::Point<int> AddCategoryDialog::directionOf (const juce::KeyPress& key)
{
    return { (key == juce::KeyPress::rightKey ? 1 : 0) - (key == juce::KeyPress::leftKey ? 1 : 0),
             (key == juce::KeyPress::downKey ? 1 : 0) - (key == juce::KeyPress::upKey ? 1 : 0) };
}

void AddCategoryDialog::focusCurrentTab()
{
    if (isShowing())
        (currentTab == Tab::Custom ? static_cast<juce::Component&> (nameEditor) : *this).grabKeyboardFocus();
}

void AddCategoryDialog::returnToFront()
{
    getTopLevelComponent()->toFront (true);
    focusCurrentTab();
}

bool AddCategoryDialog::keyPressed (const juce::KeyPress& key)
{
    // Or the Return that follows would press the button which had the focus.
    if (! directionOf (key).isOrigin())
        focusCurrentTab();

    switch (currentTab)
    {
        case Tab::QuickAdd: return keyPressedOnQuickAddTab (key);
        case Tab::Custom: return keyPressedOnCustomTab (key);
        case Tab::Saved: return keyPressedOnSavedTab (key);
    }

    return false;
}

} // namespace kv5
