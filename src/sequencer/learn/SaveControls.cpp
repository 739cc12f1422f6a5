#include "sequencer/learn/SaveControls.h"

#include "sequencer/learn/LearnLook.h"

namespace kv5
{

void SaveControls::addToDialog()
{
    for (auto* label : { &nameLabel_, &genreLabel_, &customGenreLabel_ })
    {
        LearnLook::dress (*label, 13.0f, LearnLook::text.withAlpha (label == &customGenreLabel_ ? 0.7f : 1.0f));
        dialog_.addAndMakeVisible (label);
    }

    for (auto* editor : { &nameEditor_, &customGenreEditor_ })
    {
        LearnLook::dress (*editor);
        dialog_.addAndMakeVisible (editor);
    }

    nameEditor_.setText (sourceName_, false);
    customGenreEditor_.setTextToShowWhenEmpty ("(optional)", LearnLook::text.withAlpha (0.4f));

    LearnLook::dress (genreCombo_);
    genreCombo_.setEditableText (true);
    genreCombo_.setTextWhenNothingSelected ("(optional)");
    dialog_.addAndMakeVisible (genreCombo_);

    saveButton_.setColour (juce::TextButton::buttonColourId, juce::Colour (0xff285848));
    saveButton_.onClick = [this] { onSave(); };
    cancelButton_.setColour (juce::TextButton::buttonColourId, juce::Colour (0xff484848));
    cancelButton_.onClick = [this] { onCancel(); };

    for (auto* button : { &saveButton_, &cancelButton_ })
    {
        // Taking the focus from a half-typed tempo would empty the rows in the moment of saving.
        button->setMouseClickGrabsKeyboardFocus (false);
        dialog_.addAndMakeVisible (button);
    }
}

void SaveControls::setGenres (const juce::StringArray& genres)
{
    auto named = genres;
    named.removeEmptyStrings(); // a box takes no item without a text

    genreCombo_.clear();
    genreCombo_.addItemList (named, 1);
    genreCombo_.setSelectedItemIndex (0);
}

juce::String SaveControls::getTypedName() const
{
    const auto typed = nameEditor_.getText().trim();
    return typed.isNotEmpty() ? typed : sourceName_;
}

juce::String SaveControls::getGenre() const
{
    const auto typed = customGenreEditor_.getText().trim();
    return (typed.isNotEmpty() ? typed : genreCombo_.getText()).toLowerCase();
}

void SaveControls::addSaveToggle (const RowInfo& row, bool isOn)
{
    auto& toggle = *(saveToggles_[row.category] = std::make_unique<juce::ToggleButton> ("Save " + row.name));
    toggle.setToggleState (isOn, juce::dontSendNotification);
    toggle.setColour (juce::ToggleButton::textColourId, row.getTextColour());
    toggle.setColour (juce::ToggleButton::tickColourId, row.getTextColour());
    toggle.onClick = [this, &toggle, category = row.category] { onRowSwitched (category, toggle.getToggleState()); };
    dialog_.addAndMakeVisible (toggle);
}

void SaveControls::layOut (juce::Rectangle<int> area)
{
    auto bottomLine = area.withTop (area.getBottom() - 36);

    const auto takeLine = [&area]
    {
        const auto line = area.removeFromTop (28);
        area.removeFromTop (5);
        return line;
    };

    LearnLook::layOutLine (takeLine(), { { nameLabel_, 100 }, { nameEditor_, 250 } });
    LearnLook::layOutLine (takeLine(), { { genreLabel_, 100 }, { genreCombo_, 150, 15 }, { customGenreLabel_, 60 }, { customGenreEditor_, 150 } });

    cancelButton_.setBounds (bottomLine.removeFromRight (100));
    bottomLine.removeFromRight (15);
    saveButton_.setBounds (bottomLine.removeFromRight (130));

    layOutSaveToggles (takeLine(), bottomLine.withHeight (28));
}

/** Those that don't fit their line go on beside the Save button, and all get narrower if that isn't enough. */
void SaveControls::layOutSaveToggles (juce::Rectangle<int> firstLine, juce::Rectangle<int> secondLine)
{
    constexpr int gap = 5;
    auto stride = 100 + gap;

    while (stride > 2 * gap && firstLine.getWidth() / stride + secondLine.getWidth() / stride < (int) saveToggles_.size())
        --stride;

    for (auto& [category, toggle] : saveToggles_)
        toggle->setBounds ((firstLine.getWidth() >= stride ? firstLine : secondLine).removeFromLeft (stride).withTrimmedRight (gap));
}

} // namespace kv5
