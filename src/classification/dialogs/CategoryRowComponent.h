#pragma once

#include "core/Juce.h"

namespace kv5
{

/** One line of the category editor: name, code, frequency range and colour. Its text fields hold the values.

    A built-in row has no code, a fixed name, and can't be deleted.
*/
class CategoryRowComponent : public juce::Component,
                             public juce::Button::Listener
{
public:
    CategoryRowComponent (const juce::String& name, float minFreq, float maxFreq, const juce::Colour& color, bool isBuiltIn,
                          const juce::Uuid& id = juce::Uuid::null(), const juce::String& letter = "?");

    juce::String getName() const { return nameEditor_.getText(); }

    /** In Hz; 0 for a text that is no number. */
    float getMinFreq() const { return minEditor_.getText().getFloatValue(); }
    float getMaxFreq() const { return maxEditor_.getText().getFloatValue(); }

    juce::Colour getColor() const { return color_; }

    /** "?" while the field is empty. */
    juce::String getLetter() const;

    /** Of the category that the row stands for, which need not be stored; null for a built-in row. */
    const juce::Uuid& getId() const noexcept { return id_; }

    void setMinFreq (float hz);
    void setMaxFreq (float hz);
    void setColor (const juce::Colour& color);
    void setLetter (const juce::String& letter);

    void scrollIntoView();

    /** May destroy the row. */
    std::function<void (CategoryRowComponent*)> onDeleteClicked;
    std::function<void (CategoryRowComponent*)> onColorClicked;
    std::function<void()> onChanged;

    /** Whether the code is free for this row. One that isn't is marked, not refused. */
    std::function<bool (const juce::String&, CategoryRowComponent*)> letterValidator;

    void paint (juce::Graphics&) override;
    void resized() override;
    void buttonClicked (juce::Button*) override;
    void focusOfChildComponentChanged (FocusChangeType) override;

private:
    void addField (juce::Label&, juce::TextEditor&, const juce::String& text, bool isEditable);
    void markLetterIfTaken();
    void notifyChanged();

    const juce::Uuid id_;
    const bool builtIn_;
    juce::Label nameLabel_ { {}, "Name:" }, codeLabel_ { {}, "Code:" }, minLabel_ { {}, "Min Hz:" }, maxLabel_ { {}, "Max Hz:" };
    juce::TextEditor nameEditor_, codeEditor_, minEditor_, maxEditor_;
    juce::TextButton colorButton_, deleteButton_ { "X" };
    juce::Colour color_;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (CategoryRowComponent)
};

} // namespace kv5
