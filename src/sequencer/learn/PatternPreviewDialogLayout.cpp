#include "sequencer/learn/PatternPreviewDialog.h"

namespace kv5
{

namespace
{
constexpr int margin = 15, lineHeight = 28;
constexpr juce::uint32 viewOffColour = 0xff405060, viewOnColour = 0xff4488aa;

/** Of everything below the grid, which scrolls before it would push that out of the window. */
constexpr int controlsHeight = 361;

struct Slot
{
    juce::Component& component;
    int width, gapAfter = 0;
};

/** Returns what is left of the line. */
juce::Rectangle<int> layOutLine (juce::Rectangle<int> line, std::initializer_list<Slot> slots)
{
    for (const auto& slot : slots)
    {
        slot.component.setBounds (line.removeFromLeft (slot.width));
        line.removeFromLeft (slot.gapAfter);
    }

    return line;
}
} // namespace

void PatternPreviewDialog::addControls()
{
    addLabels();
    addEditors();
    addButtons();
    addBoxes();
    showNearestSteps();

    // No horizontal bar, but wheel and trackpad reach the steps beyond the window.
    viewport_.setViewedComponent (&content_, false);
    viewport_.setScrollBarsShown (true, false, false, true);
    viewport_.setScrollBarThickness (12);
    viewport_.setExplicitFocusOrder (1); // else the tempo field may get the keyboard at the start, and would swallow Escape
    addAndMakeVisible (viewport_);
}

void PatternPreviewDialog::addLabels()
{
    const auto add = [this] (std::initializer_list<juce::Label*> labels, const juce::Font& font, juce::Colour colour)
    {
        for (auto* label : labels)
        {
            label->setFont (font);
            label->setColour (juce::Label::textColourId, colour);
            label->setBorderSize ({});
            addAndMakeVisible (label);
        }
    };

    const auto dimmed = Palette::text.withAlpha (0.7f);
    add ({ &bpmLabel_, &gridInfoLabel_ }, 14.0f, dimmed);
    add ({ &stepsLabel_, &gridTypeLabel_, &subdivisionLabel_, &nameLabel_, &genreLabel_ }, 13.0f, Palette::text);
    add ({ &customGenreLabel_ }, 13.0f, dimmed);
    add ({ &swingLabel_, &stepTitleLabel_, &stepTimeLabel_, &stepPredictionLabel_, &stepFeaturesLabel_ }, 12.0f, dimmed);
    add ({ &swingValueLabel_ }, { 12.0f, juce::Font::bold }, Palette::accent);
}

void PatternPreviewDialog::addEditors()
{
    for (auto* editor : { &bpmEditor_, &nameEditor_, &customGenreEditor_ })
    {
        editor->setFont (editor == &bpmEditor_ ? 14.0f : 13.0f);
        editor->setJustification (editor == &bpmEditor_ ? juce::Justification::centred : juce::Justification::centredLeft);
        editor->setIndents (4, 0);
        editor->setColour (juce::TextEditor::backgroundColourId, Palette::cellOff);
        editor->setColour (juce::TextEditor::textColourId, Palette::text);
        editor->setColour (juce::TextEditor::outlineColourId, Palette::outline);
        addAndMakeVisible (editor);
    }

    bpmEditor_.setInputRestrictions (6, "0123456789.");
    bpmEditor_.setColour (juce::TextEditor::focusedOutlineColourId, Palette::accent);
    bpmEditor_.onReturnKey = bpmEditor_.onFocusLost = [this] { onBpmEntered(); };

    nameEditor_.setText (sourceName_, false);
    customGenreEditor_.setTextToShowWhenEmpty ("(optional)", Palette::text.withAlpha (0.4f));
}

void PatternPreviewDialog::addButtons()
{
    const auto add = [this] (juce::TextButton& button, juce::uint32 argb, std::function<void()> onClick)
    {
        button.setColour (juce::TextButton::buttonColourId, juce::Colour (argb));
        button.onClick = std::move (onClick);
        addAndMakeVisible (button);
    };

    add (waveformViewButton_, viewOffColour, [this] { setViewMode (ViewMode::Waveform); });
    add (spectralViewButton_, viewOffColour, [this] { setViewMode (ViewMode::Spectral); });
    add (playButton_, 0xff2a4858, [this] { onPreviewClicked(); });
    add (clearAllButton_, 0xff583030, [this] { onClearAllClicked(); });
    add (spectralSeparateButton_, 0xff408060, [this] { openBandSplitter(); });
    add (saveButton_, 0xff285848, [this] { onSaveClicked(); });
    add (cancelButton_, 0xff484848, [this] { onCancelClicked(); });
    add (addCategoryButton_, 0xff404858, [this] { onAddCategoryClicked(); });
    add (applyToSimilarButton_, 0xff404858, [this] { applyClassificationToSimilarSteps(); });

    showViewMode();

    // Taking the focus from a half-typed tempo would empty the rows in the moment of saving.
    saveButton_.setMouseClickGrabsKeyboardFocus (false);
    cancelButton_.setMouseClickGrabsKeyboardFocus (false);
}

void PatternPreviewDialog::showViewMode()
{
    for (const auto& [button, mode] : { std::pair { &waveformViewButton_, ViewMode::Waveform }, { &spectralViewButton_, ViewMode::Spectral } })
    {
        button->setToggleState (mode == viewMode_, juce::dontSendNotification);

        // The program's look takes the first colour in either state.
        for (const auto colourId : { juce::TextButton::buttonColourId, juce::TextButton::buttonOnColourId })
            button->setColour (colourId, juce::Colour (mode == viewMode_ ? viewOnColour : viewOffColour));
    }
}

void PatternPreviewDialog::addBoxes()
{
    const auto add = [this] (juce::ComboBox& box, std::initializer_list<std::pair<const char*, int>> items, int selectedId, std::function<void()> onChange)
    {
        for (const auto& [text, id] : items)
            box.addItem (text, id);

        box.setSelectedId (selectedId, juce::dontSendNotification);
        box.setColour (juce::ComboBox::backgroundColourId, Palette::cellOff);
        box.setColour (juce::ComboBox::textColourId, Palette::text);
        box.setColour (juce::ComboBox::outlineColourId, Palette::outline);
        box.onChange = std::move (onChange);
        addAndMakeVisible (box);
    };

    add (stepsCombo_, { { "16", 16 }, { "32", 32 }, { "64", 64 } }, 16, [this] { onStepsChanged(); });
    add (gridTypeCombo_, { { "Binary", 1 }, { "Triplet", 2 } }, 1, [this] { onGridTypeChanged(); });
    add (subdivisionCombo_, { { "1/4", 4 }, { "1/8", 8 }, { "1/16", 16 }, { "1/32", 32 }, { "1/4T", 3 }, { "1/8T", 6 }, { "1/12", 12 }, { "1/16T", 24 } },
         subdivision_, [this] { onSubdivisionChanged(); });
    add (genreCombo_, {}, 0, {});

    genreCombo_.setEditableText (true);
    genreCombo_.setTextWhenNothingSelected ("(optional)");
}

//==============================================================================
void PatternPreviewDialog::rebuildSaveToggles (bool showsFlags)
{
    saveToggles_.clear();

    for (const auto& row : grid_.rows)
        addSaveToggle (row, row.saveEnabled || ! showsFlags);
}

void PatternPreviewDialog::addSaveToggle (const RowInfo& row, bool isOn)
{
    auto& toggle = *(saveToggles_[row.category] = std::make_unique<juce::ToggleButton> ("Save " + row.name));
    toggle.setToggleState (isOn, juce::dontSendNotification);
    toggle.setColour (juce::ToggleButton::textColourId, row.getTextColour());
    toggle.setColour (juce::ToggleButton::tickColourId, row.getTextColour());
    toggle.onClick = [this, &toggle, category = row.category] { grid_.switchSaving (category, toggle.getToggleState()); };
    addAndMakeVisible (toggle);
}

void PatternPreviewDialog::rowsChanged()
{
    resized();
    repaint();
}

//==============================================================================
void PatternPreviewDialog::resized()
{
    auto area = getLocalBounds().reduced (margin);
    auto bottomLine = area.withTop (area.getBottom() - 36);

    const auto takeLine = [&area] (int gapBefore, int height)
    {
        area.removeFromTop (gapBefore);
        return area.removeFromTop (height);
    };

    const auto restOfTop = layOutLine (takeLine (0, lineHeight), { { bpmLabel_, 35 }, { bpmEditor_, 60, 5 }, { gridInfoLabel_, 150 } });
    layOutLine (restOfTop.withSizeKeepingCentre (175, lineHeight), { { waveformViewButton_, 85, 5 }, { spectralViewButton_, 85 } });

    const auto geometry = getGeometry();
    content_.setSize (geometry.getStepsWidth() + 95, geometry.getStride() * geometry.numRows + 145);
    viewport_.setBounds (takeLine (5, std::min (content_.getHeight(), std::max (area.getHeight() - 5 - controlsHeight, 0))));

    layOutLine (takeLine (5, 32), { { playButton_, 70, 8 }, { spectralSeparateButton_, 100, 8 }, { clearAllButton_, 80, 15 }, { addCategoryButton_, 130 } });
    layOutLine (takeLine (8, lineHeight), { { stepsLabel_, 45 }, { stepsCombo_, 60, 15 }, { gridTypeLabel_, 35 }, { gridTypeCombo_, 85, 15 },
                                            { subdivisionLabel_, 50 }, { subdivisionCombo_, 85, 20 }, { swingLabel_, 42 }, { swingValueLabel_, 40 } });

    stepAnalysisArea_ = takeLine (10, 130);
    applyToSimilarButton_.setBounds (getStepPanelArea().reduced (10, 6).removeFromBottom (22).removeFromRight (120));

    layOutLine (takeLine (10, lineHeight), { { nameLabel_, 100 }, { nameEditor_, 250 } });
    layOutLine (takeLine (5, lineHeight), { { genreLabel_, 100 }, { genreCombo_, 150, 15 }, { customGenreLabel_, 60 }, { customGenreEditor_, 150 } });

    cancelButton_.setBounds (bottomLine.removeFromRight (100));
    bottomLine.removeFromRight (15);
    saveButton_.setBounds (bottomLine.removeFromRight (130));

    layOutSaveToggles (takeLine (5, lineHeight), bottomLine.withHeight (lineHeight));
}

/** Those that don't fit their line go on beside the Save button, and all get narrower if that isn't enough. */
void PatternPreviewDialog::layOutSaveToggles (juce::Rectangle<int> firstLine, juce::Rectangle<int> secondLine)
{
    constexpr int gap = 5;
    auto stride = 100 + gap;

    while (stride > 2 * gap && firstLine.getWidth() / stride + secondLine.getWidth() / stride < (int) saveToggles_.size())
        --stride;

    for (auto& [category, toggle] : saveToggles_)
        toggle->setBounds ((firstLine.getWidth() >= stride ? firstLine : secondLine).removeFromLeft (stride).withTrimmedRight (gap));
}

juce::Rectangle<int> PatternPreviewDialog::getStepPanelArea() const
{
    return stepAnalysisArea_.withSizeKeepingCentre (std::min (500, stepAnalysisArea_.getWidth()), std::min (120, stepAnalysisArea_.getHeight()));
}

int PatternPreviewDialog::getStepAtPosition (juce::Point<int> position, juce::Rectangle<int> area) const noexcept
{
    if (grid_.gridSize <= 0 || ! area.contains (position))
        return -1;

    return (int) ((juce::int64) grid_.gridSize * (position.x - area.getX()) / area.getWidth());
}

int PatternPreviewDialog::getHitMarkerAtPosition (juce::Point<int> position, juce::Rectangle<int> area) const noexcept
{
    if (sound_.isEmpty() || std::abs (position.y - (area.getBottom() - 8)) > 14)
        return -1;

    for (const auto& marker : grid_.hitMarkers)
        if (std::abs (position.x - getMarkerX (marker.timeSeconds, area)) < 9)
            return marker.index;

    return -1;
}

} // namespace kv5
