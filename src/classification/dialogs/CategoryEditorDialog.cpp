#include "classification/dialogs/CategoryEditorDialog.h"
#include "ui/DialogWindows.h"
#include "ui/FocusOutline.h"
#include "ui/SaveWarning.h"

namespace kv5
{

namespace
{
constexpr juce::uint32 backgroundColour = 0xff1a1a1a, accentColour = 0xff00ffff, comboColour = 0xff3a3a3a;
constexpr juce::uint32 confirmColour = 0xff1976d2, deleteColour = 0xff8b0000, addColour = 0xff2e7d32, cancelColour = 0xff424242;
constexpr juce::uint32 newRowColours[] = { 0xffff69b4, 0xff9370db, 0xff20b2aa, 0xffff7f50, 0xff87ceeb };

/** Kick, snare, hi-hat and percussion have these on the tiles. */
constexpr const char* reservedLetters[] = { "K", "S", "H", "P" };

constexpr int rowHeight = 40, rowPitch = 42, customHeaderHeight = 20;

/** Gives every colour that is chosen to the row at once. */
class RowColourSelector : public juce::ColourSelector,
                          private juce::ChangeListener
{
public:
    explicit RowColourSelector (CategoryRowComponent& rowToColour)
        : ColourSelector (showColourAtTop | showSliders | showColourspace), row (&rowToColour)
    {
        setCurrentColour (row->getColor(), juce::dontSendNotification);
        setSize (300, 400);
        addChangeListener (this);
    }

private:
    void changeListenerCallback (juce::ChangeBroadcaster*) override
    {
        if (row != nullptr)
            row->setColor (getCurrentColour());
    }

    SafePointer<CategoryRowComponent> row;
};

void styleLabel (juce::Label& label, const juce::Font& font, juce::Colour colour)
{
    label.setFont (font);
    label.setColour (juce::Label::textColourId, colour);
}
} // namespace

bool CategoryEditorDialog::showDialog (juce::Component*, CustomCategoryManager& manager)
{
    juce::DialogWindow::LaunchOptions options;
    options.content.setOwned (new CategoryEditorDialog (manager));
    options.dialogTitle = "Category Editor";
    options.dialogBackgroundColour = juce::Colour (backgroundColour);
    options.escapeKeyTriggersCloseButton = true;
    options.useNativeTitleBar = false;
    options.resizable = false;

    // A window that takes the focus itself never hands it on, not even for the tab key.
    auto* window = createDialogWindow (options);
    window->setWantsKeyboardFocus (false);
    window->enterModalState (true, nullptr, true);
    return true;
}

CategoryEditorDialog::CategoryEditorDialog (CustomCategoryManager& manager) : onSaveFailed (warnOfFailedSave), manager_ (manager)
{
    setSize (600, 550);
    setWantsKeyboardFocus (true); // or the presets have it, where a stray arrow key discards the edits

    styleLabel (titleLabel_, { 18.0f, juce::Font::bold }, juce::Colours::white);
    styleLabel (presetLabel_, presetLabel_.getFont(), juce::Colours::white);
    styleLabel (builtInHeader_, { 14.0f, juce::Font::bold }, juce::Colour (accentColour));
    styleLabel (customHeader_, { 14.0f, juce::Font::bold }, juce::Colour (accentColour));
    titleLabel_.setJustificationType (juce::Justification::centred);
    presetLabel_.setBorderSize ({});

    presetCombo_.setColour (juce::ComboBox::backgroundColourId, juce::Colour (comboColour));
    presetCombo_.setColour (juce::ComboBox::textColourId, juce::Colours::white);
    presetCombo_.addListener (this);

    rowContainer_.addAndMakeVisible (customHeader_);
    viewport_.setViewedComponent (&rowContainer_, false);
    viewport_.setScrollBarsShown (true, false);
    viewport_.setWantsKeyboardFocus (false);

    for (auto* child : std::initializer_list<juce::Component*> { &titleLabel_, &presetLabel_, &presetCombo_, &builtInHeader_, &viewport_ })
        addAndMakeVisible (child);

    for (const auto& [button, colour] : { std::pair { &savePresetButton_, confirmColour }, { &deletePresetButton_, deleteColour },
                                          { &addButton_, addColour }, { &okButton_, confirmColour }, { &cancelButton_, cancelColour } })
    {
        button->setColour (juce::TextButton::buttonColourId, juce::Colour (colour));
        button->addListener (this);
        outlineKeyboardFocus (*button);
        addAndMakeVisible (button);
    }

    loadPresetsFromFile();
    matchPresetsToStore();
    populatePresetCombo();
    loadPreset (currentPresetName_);
}

CategoryEditorDialog::~CategoryEditorDialog()
{
    logLine ("=== CLOSING DIALOG ===");
}

void CategoryEditorDialog::paint (juce::Graphics& g)
{
    g.fillAll (juce::Colour (backgroundColour));
    g.setColour (juce::Colour (accentColour).withAlpha (0.3f));
    g.drawRect (getLocalBounds(), 2);
    drawFrequencySpectrum (g, spectrumArea_);
}

void CategoryEditorDialog::resized()
{
    auto area = getLocalBounds().reduced (10);
    titleLabel_.setBounds (area.removeFromTop (30));
    area.removeFromTop (5);

    auto presetRow = area.removeFromTop (30);
    presetLabel_.setBounds (presetRow.removeFromLeft (50));
    presetCombo_.setBounds (presetRow.removeFromLeft (200).reduced (2));
    presetRow.removeFromLeft (10);
    savePresetButton_.setBounds (presetRow.removeFromLeft (60).reduced (2));
    presetRow.removeFromLeft (5);
    deletePresetButton_.setBounds (presetRow.removeFromLeft (60).reduced (2));

    area.removeFromTop (10);
    builtInHeader_.setBounds (area.removeFromTop (20));

    spectrumArea_ = area.removeFromBottom (80);
    spectrumBarsArea_ = barsAreaIn (spectrumArea_);
    area.removeFromBottom (5);

    auto buttonRow = area.removeFromBottom (40);
    cancelButton_.setBounds (buttonRow.removeFromRight (100).reduced (2));
    buttonRow.removeFromRight (10);
    okButton_.setBounds (buttonRow.removeFromRight (100).reduced (2));
    addButton_.setBounds (buttonRow.removeFromLeft (120).reduced (2));

    viewport_.setBounds (area.withTrimmedBottom (10));
    layOutRows();
}

void CategoryEditorDialog::layOutRows()
{
    const auto numRows = (int) (builtInRows_.size() + customRows_.size());
    rowContainer_.setSize (std::max (0, viewport_.getWidth() - 20), rowPitch * numRows + customHeaderHeight + 10);

    auto area = rowContainer_.getLocalBounds();

    for (const auto& row : builtInRows_)
        row->setBounds (area.removeFromTop (rowPitch).withHeight (rowHeight));

    customHeader_.setBounds (area.removeFromTop (customHeaderHeight));

    for (const auto& row : customRows_)
        row->setBounds (area.removeFromTop (rowPitch).withHeight (rowHeight));

    repaint();
}

void CategoryEditorDialog::buttonClicked (juce::Button* button)
{
    if (button == &addButton_)
    {
        addNewCategory();
    }
    else if (button == &savePresetButton_)
    {
        askForPresetName();
    }
    else if (button == &deletePresetButton_)
    {
        askToDeletePreset();
    }
    else if (button == &okButton_)
    {
        applyChanges();

        // The presets live only as long as the window, so it stays for another try.
        if (savePresetsToFile())
            closeWindow (1);
    }
    else if (button == &cancelButton_)
    {
        closeWindow (0);
    }
}

void CategoryEditorDialog::closeWindow (int modalResult)
{
    if (auto* window = findParentComponentOfClass<juce::DialogWindow>())
        window->exitModalState (modalResult);
}

//==============================================================================
void CategoryEditorDialog::rebuildRowList()
{
    showRows (CategoryPreset::getBuiltInBands(), manager_.getCategories());
}

void CategoryEditorDialog::showRows (const std::vector<CategoryPreset::CategoryData>& bands, const std::vector<CustomCategory>& categories)
{
    builtInRows_.clear();
    customRows_.clear();

    for (const auto& band : bands)
        addRow (builtInRows_, std::make_unique<CategoryRowComponent> (band.name, band.minFreq, band.maxFreq, band.color, true));

    for (const auto& category : categories)
        addCustomRow (category);

    layOutRows();
}

CategoryRowComponent& CategoryEditorDialog::addRow (Rows& rows, std::unique_ptr<CategoryRowComponent> row)
{
    row->onColorClicked = [this] (auto* clicked) { showColorPicker (clicked); };
    row->onChanged = [this] { repaint (spectrumArea_); };
    rowContainer_.addAndMakeVisible (*row);
    return *rows.emplace_back (std::move (row));
}

void CategoryEditorDialog::addCustomRow (const CustomCategory& category)
{
    auto& row = addRow (customRows_, std::make_unique<CategoryRowComponent> (category.name, category.minFrequency, category.maxFrequency, category.color, false,
                                                                             category.id.isNull() ? juce::Uuid() : category.id, category.letter));
    row.onDeleteClicked = [this] (auto* clicked) { deleteCategory (clicked); };
    row.letterValidator = [this] (const auto& letter, auto* edited) { return isLetterAvailable (letter, edited); };
}

void CategoryEditorDialog::addNewCategory()
{
    logLine ("Adding new category");

    const juce::Colour colour (newRowColours[customRows_.size() % std::size (newRowColours)]);
    std::vector<CustomCategory> others;

    for (const auto& row : customRows_)
        others.push_back (categoryFor (*row));

    // A preset brings its categories back, and whatever has their colours is theirs.
    for (const auto& [name, preset] : presets_)
        for (const auto& entry : preset.customCategories)
            others.push_back ({ entry.name, entry.minFreq, entry.maxFreq, entry.color });

    addCustomRow ({ "New Category", 1000.0f, 2000.0f, manager_.findFreeColour (colour, others), findFreeLetter() });
    layOutRows();
    customRows_.back()->scrollIntoView();
}

void CategoryEditorDialog::deleteCategory (CategoryRowComponent* row)
{
    logLine ("Deleting category");

    const auto found = std::find_if (customRows_.begin(), customRows_.end(), [row] (const auto& owned) { return owned.get() == row; });

    if (found == customRows_.end())
        return;

    if (row->hasKeyboardFocus (true))
        addButton_.grabKeyboardFocus();

    customRows_.erase (found);
    layOutRows();
}

void CategoryEditorDialog::showColorPicker (CategoryRowComponent* row)
{
    juce::CallOutBox::launchAsynchronously (std::make_unique<RowColourSelector> (*row), row->getScreenBounds(), nullptr);
}

bool CategoryEditorDialog::isLetterAvailable (const juce::String& letter, CategoryRowComponent* rowToLeaveOut) const
{
    const auto code = letter.toUpperCase();

    return code.isNotEmpty()
        && ! juce::StringArray (reservedLetters, (int) std::size (reservedLetters)).contains (code)
        && std::none_of (customRows_.begin(), customRows_.end(),
                         [&] (const auto& row) { return row.get() != rowToLeaveOut && row->getLetter() == code; });
}

juce::String CategoryEditorDialog::findFreeLetter() const
{
    for (juce::juce_wchar character = 'A'; character <= 'Z'; ++character)
        if (const auto letter = juce::String::charToString (character); isLetterAvailable (letter, nullptr))
            return letter;

    return "??";
}

//==============================================================================
CustomCategory CategoryEditorDialog::categoryFor (const CategoryRowComponent& row) const
{
    // What a row doesn't show stays as it is stored, or as a preset has kept it. The training data refers to the id.
    const auto* stored = manager_.getCategory (row.getId());
    const auto* kept = findInPresets (row.getId());
    auto category = stored != nullptr ? *stored : kept != nullptr ? kept->category : CustomCategory();

    category.id = row.getId();
    category.name = row.getName();
    category.minFrequency = row.getMinFreq();
    category.maxFrequency = row.getMaxFreq();
    category.color = row.getColor();
    category.letter = row.getLetter();
    return category;
}

void CategoryEditorDialog::applyChanges()
{
    logLine ("=== APPLYING CHANGES ===");
    logLine ("Current preset: " + currentPresetName_);
    logLine ("Custom rows count: " + juce::String (customRows_.size()));

    if (currentPresetName_ != CategoryPreset::defaultName)
    {
        saveCurrentAsPreset (currentPresetName_);
        logLine ("Saved to preset: " + currentPresetName_);
    }

    std::vector<CustomCategory> categories;

    for (const auto& row : customRows_)
    {
        categories.push_back (categoryFor (*row));
        logLine ("Added category: " + row->getName() + " with letter: " + row->getLetter());
    }

    manager_.replaceAll (std::move (categories));
    logLine ("Applied " + juce::String (customRows_.size()) + " custom categories to manager");
}

} // namespace kv5
