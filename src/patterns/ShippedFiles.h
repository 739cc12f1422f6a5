#pragma once

#include "core/Juce.h"

namespace kv5
{

namespace ShippedFiles
{
    inline constexpr auto patternsWithRolls = "patterns_with_rolls.json";
    inline constexpr auto legacyPatterns = "patterns_rhythmic.json"; ///< Read when the first is missing.
    inline constexpr auto latinPatterns = "latin_patterns.json";
    inline constexpr auto midiPatterns = "midi_patterns.json";
} // namespace ShippedFiles

/** The file of that name in the first "data" folder that has it: beside the executable, in the working folder, up to
    four levels above the executable, in the user data folder, in the bundle's resources. File() when none has.
*/
juce::File findShippedFile (const juce::String& name);
juce::File findShippedFile (const juce::String& name, const juce::File& executableFolder);

} // namespace kv5
