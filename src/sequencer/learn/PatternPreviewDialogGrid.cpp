#include "sequencer/learn/PatternPreviewDialog.h"

#include "ui/TextQuestion.h"
#include "sequencer/learn/LearnLook.h"
#include "sequencer/RatchetEditorPopup.h"

namespace kv5
{

namespace
{
struct SubcategoryRange
{
    float lowHz, highHz;
    const char* letter;
};

SubcategoryRange rangeOf (DrumCategory category)
{
    constexpr SubcategoryRange kickToCymbal[] = { { 20, 250, "KB" }, { 250, 800, "SN" }, { 3000, 16000, "HH" }, { 100, 500, "TM" }, { 2000, 16000, "CY" } };
    return (size_t) category < std::size (kickToCymbal) ? kickToCymbal[(size_t) category] : SubcategoryRange { 500, 3000, "PC" };
}
} // namespace

//==============================================================================
void PatternPreviewDialog::toggleCell (int row, int step)
{
    grid_.toggleCell (row, step);
    content_.repaint();
}

void PatternPreviewDialog::onStepSelected (int step)
{
    content_.selectedStep_ = step;

    if (grid_.hasStep (step))
        logLine ("=== onStepSelected(" + juce::String (step + 1) + ") ===");

    updateStepAnalysisPanel();

    if (content_.selectedStep_ < 0 || ! onAudioPlay_ || sound_.isEmpty())
        return;

    const auto start = (float) step * grid_.getStepSeconds(), end = start + grid_.getStepSeconds();
    logLine ("Playing step " + juce::String (step + 1) + " audio: " + juce::String (start * 1000.0f) + "ms - " + juce::String (end * 1000.0f) + "ms");
    onAudioPlay_ (start, end);
}

void PatternPreviewDialog::onRowLabelClicked (int row)
{
    if (grid_.toggleLabel (row, content_.selectedStep_))
        saveClassificationForStep (content_.selectedStep_, row);

    content_.repaint();
}

void PatternPreviewDialog::onClearAllClicked()
{
    logLine ("Clear All clicked");
    grid_.clearSteps();
    content_.repaint();
}

//==============================================================================
void PatternPreviewDialog::onAddCategoryClicked()
{
    logLine ("Opening Add Category dialog");

    AddCategoryDialog::showDialogAsync (this, [self = SafePointer<PatternPreviewDialog> (this)] (const AddCategoryDialog::Result& choice)
                                        {
                                            if (self != nullptr)
                                                self->addChosenCategory (choice);
                                        });
}

void PatternPreviewDialog::addChosenCategory (const AddCategoryDialog::Result& choice)
{
    if (! choice.accepted)
        return logLine ("Add Category dialog cancelled");

    logLine ("Adding category from dialog: " + choice.name);

    if (choice.isSubcategory && ! choice.customCategoryId.isNull())
        grid_.addCustomRow (choice.category, choice.name, choice.subcategoryName, true).customCategoryId = choice.customCategoryId.toString();
    else
        addNewCategoryRow (choice.category, choice.name, choice.isSubcategory ? choice.subcategoryName : juce::String(), choice.isSubcategory);

    grid_.rows.back().colour = ! choice.isSubcategory && choice.name.containsIgnoreCase ("DISCARD") ? LearnLook::discarded : choice.color;
    showNewRow();
}

void PatternPreviewDialog::addNewCategoryRow (DrumCategory category, const juce::String& name, const juce::String& subcategoryName, bool isSubcategory)
{
    auto& row = grid_.addCustomRow (category, name, subcategoryName, isSubcategory);

    if (isSubcategory && subcategoryName.isNotEmpty())
    {
        const auto range = rangeOf (category);
        const auto id = CustomCategoryManager::getInstance().addCategory (name, range.lowHz, range.highHz, row.colour, 100, range.letter, DrumCategory::Perc);
        row.customCategoryId = id.toString();
        logLine ("Added sub-category: " + name + " - saved to CustomCategoryManager with ID: " + row.customCategoryId);
    }
    else
    {
        logLine ("Added standard category row: " + name + " (session-only, not persisted)");
    }

    showNewRow();
}

void PatternPreviewDialog::showNewRow()
{
    rowsChanged();
    viewport_.setViewPosition (viewport_.getViewPositionX(), content_.getHeight());
}

void PatternPreviewDialog::showSubcategoryNamingDialog (DrumCategory category, const juce::String& parentName)
{
    askForText ({ juce::MessageBoxIconType::QuestionIcon, "New " + parentName + " Sub-category", "Enter a name for this sub-category:", "Name:", {}, "Create" },
                [self = SafePointer<PatternPreviewDialog> (this), category, parentName] (const juce::String& typed)
                {
                    if (const auto name = typed.trim(); self != nullptr && name.isNotEmpty())
                        self->addNewCategoryRow (category, parentName + " - " + name, name, true);
                });
}

void PatternPreviewDialog::removeRow (int rowIndex)
{
    if (! grid_.hasRow (rowIndex))
        return;

    const auto row = grid_.rows[(size_t) rowIndex];

    if (! row.isCustom)
        return logLine ("Cannot remove default row: " + row.name);

    if (const juce::Uuid id (row.customCategoryId); ! id.isNull() && CustomCategoryManager::getInstance().removeCategory (id))
        logLine ("Removed category from CustomCategoryManager: " + row.customCategoryId);

    grid_.rows.erase (grid_.rows.begin() + rowIndex);
    logLine ("Removed row: " + row.name);
    rowsChanged();
}

void PatternPreviewDialog::showRatchetEditorForCell (int row, int step, juce::Point<int> screenPosition)
{
    logLine ("showRatchetEditorForCell row=" + juce::String (row) + " step=" + juce::String (step));

    if (! grid_.hasRow (row) || ! grid_.hasStep (step))
        return;

    auto& steps = grid_.rows[(size_t) row].steps;

    if (! grid_.hasCell (row, step))
        return logLine ("ERROR: step " + juce::String (step) + " out of pattern bounds (size=" + juce::String (steps.size()) + ")");

    if (steps[(size_t) step] == 0)
        steps[(size_t) step] = LoopTranscription::labelledVelocity;

    content_.repaint();

    const auto onApply = [self = SafePointer<PatternPreviewDialog> (this), row, step] (const StepData& edited)
    {
        if (self == nullptr)
            return;

        logLine ("Ratchet applied: count=" + juce::String ((int) edited.rollCount) + " style=" + juce::String ((int) edited.rollStyle));

        if (self->grid_.hasCell (row, step))
            self->grid_.rows[(size_t) row].steps[(size_t) step] = (std::uint8_t) juce::jlimit (0, 127, (int) (edited.velocity * 127.0f));

        self->content_.repaint();
    };

    StepData plainHit;
    plainHit.active = true;
    plainHit.velocity = 1.0f;
    RatchetEditorPopup::show (this, plainHit, screenPosition, onApply, {}, {});
}

} // namespace kv5
