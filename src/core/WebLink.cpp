#include "core/WebLink.h"

namespace kv5
{

juce::String safeWebAddress (const juce::String& address)
{
    const auto trimmed = address.trim();

    if (! trimmed.startsWithIgnoreCase ("http://") && ! trimmed.startsWithIgnoreCase ("https://"))
        return {};

    const juce::String harmless ("-._~:/?#[]@&+,;=%");
    juce::String safe;

    for (auto* byte = trimmed.toRawUTF8(); *byte != 0; ++byte)
    {
        const auto character = (juce::uint8) *byte;

        if (character < 128 && (juce::CharacterFunctions::isLetterOrDigit ((char) character) || harmless.containsChar (character)))
            safe << juce::String::charToString (character);
        else
            safe << "%" << juce::String::toHexString ((int) character).paddedLeft ('0', 2).toUpperCase();
    }

    return safe;
}

bool openWebLink (const juce::String& address)
{
    const auto safe = safeWebAddress (address);
    return safe.isNotEmpty() && juce::Process::openDocument (safe, {});
}

} // namespace kv5
