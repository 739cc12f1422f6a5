#include "classification/dialogs/AddCategoryDialog.h"
#include "ui/FocusOutline.h"

namespace kv5
{

namespace
{
/** What a saved sub-category takes from its base. */
struct Base
{
    DrumCategory category;
    float minFrequency, maxFrequency; // Hz
    const char* code;

    juce::String getLabel() const { return DrumMapping::getCategoryLabel (category); }
    juce::Colour getSubcategoryColour() const { return DrumMapping::getCategoryColour (category).brighter (0.2f); }
};

constexpr Base bases[] = {
    { DrumCategory::Kick, 20, 250, "KB" },
    { DrumCategory::Snare, 250, 800, "SN" },
    { DrumCategory::HiHat, 3000, 16000, "HH" },
    { DrumCategory::Tom, 100, 500, "TM" },
    { DrumCategory::Cymbal, 2000, 16000, "CY" },
    { DrumCategory::Perc, 500, 3000, "PC" },
    { DrumCategory::Ride, 3000, 12000, "RD" },
    { DrumCategory::Clap, 1000, 4000, "CL" },
    { DrumCategory::Discard, 20, 20000, "XX" },
};

constexpr int numBases = (int) std::size (bases), numColumns = 6, chipHeight = 28;

/** Ahead of the categories that are made in the category editor. */
constexpr int subcategoryPriority = 50;

struct Layout
{
    explicit Layout (juce::Rectangle<int> area)
    {
        // The heading reaches into the margin, which leaves room for the caption of the name.
        area.setTop (area.getY() - 8);

        heading = area.removeFromTop (30);
        baseCaption = area.removeFromTop (20);
        baseGrid = area.removeFromTop (2 * chipHeight);
        nameCaption = area.removeFromTop (17);
        name = area.removeFromTop (35);
        area.removeFromTop (15);
        toggle = area.removeFromTop (30).removeFromLeft (200);
        area.removeFromTop (15);
        previewCaption = area.removeFromTop (20);
        preview = area.removeFromTop (30);
    }

    juce::Rectangle<int> heading, baseCaption, baseGrid, nameCaption, name, toggle, previewCaption, preview;
};
} // namespace

void AddCategoryDialog::setUpCustomTab()
{
    nameEditor.setFont (14.0f);
    nameEditor.setJustification (juce::Justification::centredLeft);
    nameEditor.setIndents (8, 0);
    nameEditor.setColour (juce::TextEditor::backgroundColourId, juce::Colour (Palette::field));
    nameEditor.setColour (juce::TextEditor::outlineColourId, juce::Colour (Palette::fieldOutline));
    nameEditor.setColour (juce::TextEditor::focusedOutlineColourId, juce::Colour (Palette::accent));
    nameEditor.setColour (juce::TextEditor::textColourId, juce::Colour (Palette::text));
    nameEditor.setTextToShowWhenEmpty ("Enter sub-category name...", juce::Colour (Palette::dimText));
    nameEditor.setEscapeAndReturnKeysConsumed (false);
    nameEditor.onTextChange = [this] { repaint(); };
    addChildComponent (nameEditor);

    saveToLibraryToggle.setColour (juce::ToggleButton::textColourId, juce::Colour (Palette::text));
    saveToLibraryToggle.setColour (juce::ToggleButton::tickColourId, juce::Colour (Palette::accent));
    saveToLibraryToggle.setToggleState (true, juce::dontSendNotification);
    outlineKeyboardFocus (saveToLibraryToggle);
    addChildComponent (saveToLibraryToggle);
}

void AddCategoryDialog::layOutCustomTab()
{
    const Layout layout (getTabContentArea());
    nameEditor.setBounds (layout.name);
    saveToLibraryToggle.setBounds (layout.toggle);

    baseChipAreas.clear();

    for (int i = 0; i < numBases; ++i)
        baseChipAreas.push_back (layout.baseGrid.translated (i % numColumns * 70, i / numColumns * chipHeight).withSize (68, chipHeight));
}

void AddCategoryDialog::paintCustomTab (juce::Graphics& g, juce::Rectangle<int> content)
{
    const Layout layout (content);

    drawCaption (g, "CREATE SUB-CATEGORY", layout.heading, { 14.0f, juce::Font::bold }, Palette::text);
    drawCaption (g, "Base:", layout.baseCaption, 12.0f, Palette::dimText);
    drawCaption (g, "Name:", layout.nameCaption, 12.0f, Palette::dimText);
    drawCaption (g, "Preview:", layout.previewCaption, 12.0f, Palette::dimText);

    for (int i = 0; i < numBases; ++i)
        paintBaseChip (g, i);

    const auto preview = layout.preview.withWidth (std::min (200, layout.preview.getWidth()));
    g.setColour (bases[selectedBaseIndex].getSubcategoryColour());
    g.fillRoundedRectangle (preview.toFloat(), 6.0f);
    drawCaption (g, getPreviewText(), preview.reduced (4, 0), { 13.0f, juce::Font::bold }, 0xff000000, juce::Justification::centred);
}

void AddCategoryDialog::paintBaseChip (juce::Graphics& g, int index) const
{
    const auto area = baseChipAreas[(size_t) index];
    const auto circle = area.withTrimmedLeft (3).withWidth (12).withSizeKeepingCentre (12, 12).toFloat();
    const auto colour = getColorForCategory (bases[index].category);
    const auto isSelected = index == selectedBaseIndex;
    const auto isTooDarkToRead = colour.getBrightness() < 0.5f;

    g.setColour (juce::Colour (Palette::dimText));
    g.drawEllipse (circle, 1.5f);

    if (isSelected)
    {
        g.setColour (colour);
        g.fillEllipse (circle.reduced (3.0f));
    }

    drawCaption (g, bases[index].getLabel(), area.withTrimmedLeft (18), { 10.0f, isSelected ? juce::Font::bold : juce::Font::plain },
                 isSelected && ! isTooDarkToRead ? colour.getARGB() : Palette::text);
}

void AddCategoryDialog::mouseDownOnCustomTab (juce::Point<int> position)
{
    onBaseCategorySelected (indexOfAreaAt (baseChipAreas, position));
    focusCurrentTab();
}

bool AddCategoryDialog::keyPressedOnCustomTab (const juce::KeyPress& key)
{
    if (key == juce::KeyPress::returnKey)
    {
        onAddCustomCategory();
        return true;
    }

    const auto direction = directionOf (key);
    onBaseCategorySelected ((selectedBaseIndex + direction.x + direction.y + numBases) % numBases);
    return ! direction.isOrigin();
}

bool AddCategoryDialog::NameEditor::keyPressed (const juce::KeyPress& key)
{
    return directionOf (key).y == 0 && TextEditor::keyPressed (key);
}

void AddCategoryDialog::onBaseCategorySelected (int index)
{
    if (juce::isPositiveAndBelow (index, numBases))
        setHighlight (selectedBaseIndex, index);
}

juce::String AddCategoryDialog::getTypedName() const
{
    return nameEditor.getText().trim().toUpperCase();
}

juce::String AddCategoryDialog::getPreviewText() const
{
    const auto typed = getTypedName();
    return bases[selectedBaseIndex].getLabel() + " - " + (typed.isNotEmpty() ? typed : "???");
}

void AddCategoryDialog::onAddCustomCategory()
{
    if (hasFinished)
        return;

    if (getTypedName().isEmpty())
    {
        juce::AlertWindow::showMessageBoxAsync (juce::MessageBoxIconType::WarningIcon, "Name Required", "Please enter a name for the sub-category.", {}, nullptr,
                                                juce::ModalCallbackFunction::create ([dialog = SafePointer<AddCategoryDialog> (this)] (int)
                                                                                     {
                                                                                         if (dialog != nullptr)
                                                                                             dialog->returnToFront();
                                                                                     }));
        return;
    }

    const auto& base = bases[selectedBaseIndex];
    Result made { true, base.category, getPreviewText(), getTypedName(), true, base.getSubcategoryColour(), result.customCategoryId };

    if (saveToLibraryToggle.getToggleState())
        made.customCategoryId = CustomCategoryManager::getInstance().addCategory (made.name, base.minFrequency, base.maxFrequency, made.color,
                                                                                  subcategoryPriority, base.code, base.category);

    logLine ("Created custom sub-category: " + made.name);
    finish (made);
}

} // namespace kv5
