#include "sequencer/TempoField.h"

#include "ui/NumberFilter.h"

namespace kv5
{

TempoField::TempoField()
{
    // Small enough for a tempo with three decimals.
    setFont (juce::Font (11.0f));
    setIndents (1, 0);
    setJustification (juce::Justification::centred);
    setInputFilter (new NumberFilter (6), true);
    setSelectAllWhenFocused (true);
}

void TempoField::showTempo (double bpm, int numDecimals)
{
    shownTempo_ = juce::String (bpm, numDecimals);
    setText (shownTempo_, false);
}

bool TempoField::keyPressed (const juce::KeyPress& key)
{
    if (key == juce::KeyPress::returnKey)
        finishTyping();

    return TextEditor::keyPressed (key);
}

void TempoField::insertTextAtCaret (const juce::String& text)
{
    // On macOS typed characters arrive here without passing keyPressed().
    if (text != " ")
        return TextEditor::insertTextAtCaret (text);

    finishTyping();
    juce::NullCheckedInvocation::invoke (onSpaceKey);
}

void TempoField::focusLost (FocusChangeType cause)
{
    // onFocusLost would come after the click that took the focus, too late for a drag-out that it starts.
    finishTyping();
    TextEditor::focusLost (cause);
}

void TempoField::finishTyping()
{
    if (getText() != shownTempo_)
        juce::NullCheckedInvocation::invoke (onTempoTyped, getText().getDoubleValue());

    if (hasKeyboardFocus (false))
        selectAll();
}

} // namespace kv5
