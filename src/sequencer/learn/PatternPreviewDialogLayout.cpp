#include "sequencer/learn/PatternPreviewDialog.h"

#include "sequencer/learn/LearnLook.h"
#include "ui/NumberFilter.h"

namespace kv5
{

namespace
{
constexpr int margin = 15, lineHeight = 28;

/** Of everything below the grid, which scrolls before it would push that out of the window. */
constexpr int controlsHeight = 361;
} // namespace

void PatternPreviewDialog::addControls()
{
    addLabels();
    addBpmEditor();
    addButtons();
    addBoxes();
    saveControls_.addToDialog();
    showNearestSteps();
    connectParts();

    // No horizontal bar, but wheel and trackpad reach the steps beyond the window.
    viewport_.setViewedComponent (&content_, false);
    viewport_.setScrollBarsShown (true, false, false, true);
    viewport_.setScrollBarThickness (12);
    viewport_.setExplicitFocusOrder (1); // else the tempo field may get the keyboard at the start, and would swallow Escape

    addAndMakeVisible (viewport_);
    addAndMakeVisible (stepPanel_);
}

void PatternPreviewDialog::addLabels()
{
    const auto add = [this] (std::initializer_list<juce::Label*> labels, const juce::Font& font, juce::Colour colour)
    {
        for (auto* label : labels)
        {
            LearnLook::dress (*label, font, colour);
            addAndMakeVisible (label);
        }
    };

    const auto dimmed = LearnLook::text.withAlpha (0.7f);
    add ({ &bpmLabel_, &gridInfoLabel_ }, 14.0f, dimmed);
    add ({ &stepsLabel_, &gridTypeLabel_, &subdivisionLabel_ }, 13.0f, LearnLook::text);
    add ({ &swingLabel_ }, 12.0f, dimmed);
    add ({ &swingValueLabel_ }, { 12.0f, juce::Font::bold }, LearnLook::accent);
}

void PatternPreviewDialog::addBpmEditor()
{
    LearnLook::dress (bpmEditor_, 14.0f, juce::Justification::centred);
    bpmEditor_.setInputFilter (new NumberFilter (6), true);
    bpmEditor_.setColour (juce::TextEditor::focusedOutlineColourId, LearnLook::accent);
    bpmEditor_.onReturnKey = bpmEditor_.onFocusLost = [this] { onBpmEntered(); };
    addAndMakeVisible (bpmEditor_);
}

void PatternPreviewDialog::addButtons()
{
    const auto add = [this] (juce::TextButton& button, juce::uint32 argb, std::function<void()> onClick)
    {
        button.setColour (juce::TextButton::buttonColourId, juce::Colour (argb));
        button.onClick = std::move (onClick);
        addAndMakeVisible (button);
    };

    add (waveformViewButton_, 0, [this] { setViewMode (ViewMode::Waveform); });
    add (spectralViewButton_, 0, [this] { setViewMode (ViewMode::Spectral); });
    add (playButton_, 0xff2a4858, [this] { onPreviewClicked(); });
    add (clearAllButton_, 0xff583030, [this] { onClearAllClicked(); });
    add (spectralSeparateButton_, 0xff408060, [this] { openBandSplitter(); });
    add (addCategoryButton_, 0xff404858, [this] { onAddCategoryClicked(); });
    setViewMode (ViewMode::Waveform);
}

void PatternPreviewDialog::addBoxes()
{
    const auto add = [this] (juce::ComboBox& box, std::initializer_list<std::pair<const char*, int>> items, int selectedId, std::function<void()> onChange)
    {
        for (const auto& [text, id] : items)
            box.addItem (text, id);

        box.setSelectedId (selectedId, juce::dontSendNotification);
        box.onChange = std::move (onChange);
        LearnLook::dress (box);
        addAndMakeVisible (box);
    };

    add (stepsCombo_, { { "16", 16 }, { "32", 32 }, { "64", 64 } }, 16, [this] { onStepsChanged(); });
    add (gridTypeCombo_, { { "Binary", 1 }, { "Triplet", 2 } }, 1, [this] { onGridTypeChanged(); });
    add (subdivisionCombo_, { { "1/4", 4 }, { "1/8", 8 }, { "1/16", 16 }, { "1/32", 32 }, { "1/4T", 3 }, { "1/8T", 6 }, { "1/12", 12 }, { "1/16T", 24 } },
         content_.subdivision_, [this] { onSubdivisionChanged(); });
}

void PatternPreviewDialog::connectParts()
{
    content_.onStepPressed = [this] (int step)
    {
        logLine ("Step " + juce::String (step + 1) + " selected via waveform click (scrollable)");
        onStepSelected (step);
    };

    content_.onRowLabelPressed = [this] (int row)
    {
        if (content_.selectedStep_ < 0)
            return;

        logLine ("Row label " + grid_.rows[(size_t) row].name + " clicked with step " + juce::String (content_.selectedStep_ + 1) + " selected (scrollable)");
        onRowLabelClicked (row);
    };

    content_.onCellPressed = [this] (LearnGridGeometry::Cell cell, bool isPopupClick)
    {
        if (cell.step != content_.selectedStep_)
            onStepSelected (cell.step);

        if (! isPopupClick)
            toggleCell (cell.row, cell.step);
    };

    stepPanel_.onApplyToSimilar = [this] { applyClassificationToSimilarSteps(); };
    saveControls_.onSave = [this] { onSaveClicked(); };
    saveControls_.onCancel = [this] { onCancelClicked(); };
    saveControls_.onRowSwitched = [this] (DrumCategory category, bool shouldSave) { grid_.switchSaving (category, shouldSave); };
}

void PatternPreviewDialog::rebuildSaveToggles (bool showsFlags)
{
    saveControls_.removeToggles();

    for (const auto& row : grid_.rows)
        saveControls_.addSaveToggle (row, row.saveEnabled || ! showsFlags);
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

    const auto takeLine = [&area] (int gapBefore, int height)
    {
        area.removeFromTop (gapBefore);
        return area.removeFromTop (height);
    };

    const auto restOfTop = LearnLook::layOutLine (takeLine (0, lineHeight), { { bpmLabel_, 35 }, { bpmEditor_, 60, 5 }, { gridInfoLabel_, 150 } });
    LearnLook::layOutLine (restOfTop.withSizeKeepingCentre (175, lineHeight), { { waveformViewButton_, 85, 5 }, { spectralViewButton_, 85 } });

    content_.fitSize();
    viewport_.setBounds (takeLine (5, std::min (content_.getHeight(), std::max (area.getHeight() - 5 - controlsHeight, 0))));

    LearnLook::layOutLine (takeLine (5, 32), { { playButton_, 70, 8 }, { spectralSeparateButton_, 100, 8 }, { clearAllButton_, 80, 15 }, { addCategoryButton_, 130 } });
    LearnLook::layOutLine (takeLine (8, lineHeight), { { stepsLabel_, 45 }, { stepsCombo_, 60, 15 }, { gridTypeLabel_, 35 }, { gridTypeCombo_, 85, 15 },
                                                       { subdivisionLabel_, 50 }, { subdivisionCombo_, 85, 20 }, { swingLabel_, 42 }, { swingValueLabel_, 40 } });

    const auto stepArea = takeLine (10, 130);
    stepPanel_.setBounds (stepArea.withSizeKeepingCentre (std::min (500, stepArea.getWidth()), std::min (120, stepArea.getHeight())).expanded (1));
    saveControls_.layOut (area.withTrimmedTop (10));
}

void PatternPreviewDialog::paint (juce::Graphics& g)
{
    g.fillAll (LearnLook::background);
    g.setColour (LearnLook::outline);
    g.drawRect (getLocalBounds(), 2);
}

} // namespace kv5
