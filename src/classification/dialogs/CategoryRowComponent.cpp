#include "classification/dialogs/CategoryRowComponent.h"
#include "classification/CustomCategoryManager.h"
#include "ui/FocusOutline.h"

namespace kv5
{

namespace
{
constexpr juce::uint32 builtInRowColour = 0xff1e1e1e, customRowColour = 0xff252525;
constexpr juce::uint32 fixedFieldColour = 0xff2a2a2a, fieldColour = 0xff3a3a3a, warningColour = 0xff8b0000;

constexpr float fontHeight = 13.0f;
constexpr int maxCodeLength = 2, maxFrequencyLength = 6;

/** The framework's own restriction would drop small letters, where this one takes them as capitals. */
struct CodeFilter : juce::TextEditor::InputFilter
{
    juce::String filterNewText (juce::TextEditor& editor, const juce::String& input) override
    {
        const auto numKept = editor.getTotalNumChars() - editor.getHighlightedRegion().getLength();
        return input.toUpperCase().retainCharacters ("ABCDEFGHIJKLMNOPQRSTUVWXYZ").substring (0, maxCodeLength - numKept);
    }
};

/** Six significant digits without trailing zeros. */
juce::String frequencyText (float hz)
{
    return juce::String (hz, 0);
}
} // namespace

CategoryRowComponent::CategoryRowComponent (const juce::String& name, float minFreq, float maxFreq, const juce::Colour& color,
                                            bool isBuiltIn, const juce::Uuid& id, const juce::String& letter)
    : id_ (id), builtIn_ (isBuiltIn)
{
    addField (nameLabel_, nameEditor_, name, ! builtIn_);
    addField (codeLabel_, codeEditor_, CustomCategory::shortenLetter (letter), ! builtIn_);
    addField (minLabel_, minEditor_, frequencyText (minFreq), true);
    addField (maxLabel_, maxEditor_, frequencyText (maxFreq), true);

    codeEditor_.setInputFilter (new CodeFilter(), true);
    codeEditor_.setJustification (juce::Justification::centred);
    codeEditor_.setSelectAllWhenFocused (true);
    codeEditor_.onTextChange = [this]
    {
        markLetterIfTaken();
        notifyChanged();
    };

    for (auto* editor : { &minEditor_, &maxEditor_ })
    {
        editor->setInputRestrictions (maxFrequencyLength, "0123456789.");
        editor->setSelectAllWhenFocused (true);
    }

    for (auto* button : { &colorButton_, &deleteButton_ })
    {
        button->addListener (this);
        outlineKeyboardFocus (*button);
        addAndMakeVisible (button);
    }

    colorButton_.setTitle ("Colour");
    deleteButton_.setColour (juce::TextButton::buttonColourId, juce::Colour (warningColour));
    setColor (color);

    for (auto* customOnly : std::initializer_list<juce::Component*> { &codeLabel_, &codeEditor_, &deleteButton_ })
        customOnly->setVisible (! builtIn_);
}

void CategoryRowComponent::addField (juce::Label& label, juce::TextEditor& editor, const juce::String& text, bool isEditable)
{
    label.setColour (juce::Label::textColourId, juce::Colours::white);
    label.setFont (fontHeight);
    label.setBorderSize ({});
    addAndMakeVisible (label);

    editor.setColour (juce::TextEditor::backgroundColourId, juce::Colour (isEditable ? fieldColour : fixedFieldColour));
    editor.setColour (juce::TextEditor::textColourId, juce::Colours::white);
    editor.setFont (fontHeight);
    editor.setIndents (2, 0);
    editor.setJustification (juce::Justification::centredLeft);
    editor.setTitle (label.getText());
    editor.setText (text, false);
    editor.setCaretPosition (0);
    editor.setReadOnly (! isEditable);
    editor.setWantsKeyboardFocus (isEditable);
    editor.setEscapeAndReturnKeysConsumed (false);
    editor.onTextChange = [this] { notifyChanged(); };
    addAndMakeVisible (editor);
}

juce::String CategoryRowComponent::getLetter() const
{
    return CustomCategory::letterOrPlaceholder (codeEditor_.getText());
}

void CategoryRowComponent::setMinFreq (float hz)
{
    minEditor_.setText (frequencyText (hz), false);
    notifyChanged();
}

void CategoryRowComponent::setMaxFreq (float hz)
{
    maxEditor_.setText (frequencyText (hz), false);
    notifyChanged();
}

void CategoryRowComponent::setColor (const juce::Colour& color)
{
    color_ = color;
    colorButton_.setColour (juce::TextButton::buttonColourId, color);
    repaint();
    notifyChanged();
}

void CategoryRowComponent::setLetter (const juce::String& letter)
{
    codeEditor_.setText (CustomCategory::shortenLetter (letter), false);
}

void CategoryRowComponent::markLetterIfTaken()
{
    if (codeEditor_.isEmpty() || ! letterValidator)
        return;

    const auto isFree = letterValidator (codeEditor_.getText(), this);
    codeEditor_.setColour (juce::TextEditor::backgroundColourId, juce::Colour (isFree ? fieldColour : warningColour));
    codeEditor_.repaint();
}

void CategoryRowComponent::notifyChanged()
{
    if (onChanged)
        onChanged();
}

void CategoryRowComponent::buttonClicked (juce::Button* button)
{
    // A copy, since the call may destroy the row.
    if (const auto callback = button == &deleteButton_ ? onDeleteClicked : onColorClicked)
        callback (this);
}

void CategoryRowComponent::scrollIntoView()
{
    if (auto* viewport = findParentComponentOfClass<juce::Viewport>())
        viewport->setViewPosition (0, std::min (getY(), std::max (viewport->getViewPositionY(), getBottom() - viewport->getHeight())));
}

void CategoryRowComponent::focusOfChildComponentChanged (FocusChangeType cause)
{
    if (cause == focusChangedByTabKey && hasKeyboardFocus (true))
        scrollIntoView();
}

void CategoryRowComponent::paint (juce::Graphics& g)
{
    const auto area = getLocalBounds().reduced (2);

    g.setColour (juce::Colour (builtIn_ ? builtInRowColour : customRowColour));
    g.fillRoundedRectangle (area.toFloat(), 4.0f);

    g.setColour (color_);
    g.fillRect (area.withWidth (4));
}

void CategoryRowComponent::resized()
{
    auto area = getLocalBounds().reduced (8, 4).withTrimmedLeft (8);

    const auto placeField = [&area] (juce::Label& label, int labelWidth, juce::TextEditor& editor, int editorWidth)
    {
        label.setBounds (area.removeFromLeft (labelWidth));
        editor.setBounds (area.removeFromLeft (editorWidth).reduced (2));
        area.removeFromLeft (5);
    };

    // The names of sub-categories begin with their base, and tell each other apart only at the end.
    placeField (nameLabel_, 40, nameEditor_, builtIn_ ? 80 : 140);

    if (! builtIn_)
        placeField (codeLabel_, 40, codeEditor_, 35);

    placeField (minLabel_, 45, minEditor_, 55);
    placeField (maxLabel_, 45, maxEditor_, 55);
    colorButton_.setBounds (area.removeFromLeft (30).reduced (2));

    if (! builtIn_)
        deleteButton_.setBounds (area.removeFromRight (25).reduced (2));
}

} // namespace kv5
