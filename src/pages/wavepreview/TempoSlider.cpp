#include "pages/wavepreview/TempoSlider.h"

namespace kv5
{

// The box is made anew for every look and colour.
void TempoSlider::childrenChanged()
{
    auto* box = dynamic_cast<juce::Label*> (getChildComponent (0));

    if (box == nullptr)
        return;

    box->onEditorShow = [this, box]
    {
        auto* editor = box->getCurrentTextEditor();
        editor->onTextChange = [this, editor] { typedText = editor->getText(); };
    };

    // By now the box holds what was typed, unless Escape has dropped it.
    box->onEditorHide = [this, box]
    {
        if (std::exchange (typedText, {}) == box->getText() && getTextFromValue (getValueFromText (box->getText())) == getTextFromValue (getValue()))
            onValueRetyped();
    };
}

} // namespace kv5
