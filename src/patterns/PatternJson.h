#pragma once

#include "patterns/StepPattern.h"

namespace kv5
{

/** The word that pattern files have for a category, "hihat". The categories after Other have none and get the fallback's. */
const char* categoryToWord (DrumCategory category, DrumCategory fallback) noexcept;

/** The category of such a word, in lower case; Other for any other text. */
DrumCategory categoryFromWord (const juce::String& word);

/** Truncates, and brings numbers that no int holds into its range. */
int clampToInt (double number) noexcept;

/** The low bytes of an array's numbers; none for any other value. */
std::vector<std::uint8_t> bytesFromJson (const juce::var& array);
juce::var bytesToJson (const std::vector<std::uint8_t>& bytes);

} // namespace kv5
