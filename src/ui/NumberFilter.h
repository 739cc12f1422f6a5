#pragma once

#include "core/Juce.h"

namespace kv5
{

/** For a field that takes a tempo. In half of the world its decimal point is a comma, which must not just vanish. */
struct NumberFilter : juce::TextEditor::LengthAndCharacterRestriction
{
    explicit NumberFilter (int maxLength) : LengthAndCharacterRestriction (maxLength, "0123456789.") {}

    juce::String filterNewText (juce::TextEditor& field, const juce::String& typed) override
    {
        return LengthAndCharacterRestriction::filterNewText (field, typed.replaceCharacter (',', '.'));
    }
};

} // namespace kv5
