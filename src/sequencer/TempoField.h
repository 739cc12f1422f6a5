#pragma once

#include "core/Juce.h"

namespace kv5
{

/** The text field of the step sequencer's tempo. A typed number counts when it is complete: on Return, on Space or when
    the field is left.
*/
class TempoField : public juce::TextEditor
{
public:
    TempoField();

    /** Replaces what is being typed. Without a number of decimals, as many as it needs. */
    void showTempo (double bpm, int numDecimals = 0);

    /** With 0 for a text that is no number. The owner answers with showTempo(). */
    std::function<void (double bpm)> onTempoTyped;
    std::function<void()> onSpaceKey;

    bool keyPressed (const juce::KeyPress&) override;
    void insertTextAtCaret (const juce::String&) override;
    void focusLost (FocusChangeType) override;

private:
    void finishTyping();

    juce::String shownTempo_;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (TempoField)
};

} // namespace kv5
