#include "pages/browser/StoredClassifications.h"
#include "core/AppSettings.h"

namespace kv5
{

namespace
{
juce::String escape (const juce::String& path)
{
    return path.replace ("%", "%25").replace ("|", "%7C");
}

juce::String unescape (const juce::String& text)
{
    return text.replace ("%7C", "|").replace ("%25", "%");
}

juce::String argbText (juce::Colour colour)
{
    return colour.toString().paddedLeft ('0', 8);
}

/** Cuts what follows the last colon off the entry, with the colon. Empty when there is none. */
juce::String takeLastField (juce::String& entry)
{
    const auto colon = entry.lastIndexOfChar (':');
    return colon < 0 ? juce::String() : std::exchange (entry, entry.substring (0, colon)).substring (colon + 1);
}

std::optional<juce::Colour> takeColour (juce::String& entry)
{
    const auto field = takeLastField (entry);

    if (field.length() != 8 || ! field.containsOnly ("0123456789abcdefABCDEF"))
        return {};

    return juce::Colour::fromString (field);
}

std::optional<DrumCategory> takeCategory (juce::String& entry)
{
    const auto field = takeLastField (entry);
    const auto number = field.getIntValue();

    if (field != juce::String (number) || ! juce::isPositiveAndNotGreaterThan (number, (int) DrumCategory::Discard))
        return {};

    return (DrumCategory) number;
}
} // namespace

StoredClassifications StoredClassifications::load()
{
    juce::StringArray sampleEntries, folderEntries;

    withAppSettings ([&] (juce::PropertiesFile& settings)
                     {
                         sampleEntries.addTokens (settings.getValue (samplesKey), "|", {});
                         folderEntries.addTokens (settings.getValue (foldersKey), "|", {});
                     });

    StoredClassifications stored;

    for (auto& entry : sampleEntries)
        if (const auto colour = takeColour (entry))
            if (const auto category = takeCategory (entry); category && juce::File::isAbsolutePath (entry))
                stored.samples.push_back ({ unescape (entry), *category, *colour });

    for (auto& entry : folderEntries)
        if (const auto colour = takeColour (entry); colour && juce::File::isAbsolutePath (entry))
            stored.folderColours[unescape (entry)] = *colour;

    return stored;
}

bool StoredClassifications::save() const
{
    juce::StringArray sampleEntries, folderEntries;

    for (const auto& sample : samples)
        sampleEntries.add (escape (sample.path) + ":" + juce::String ((int) sample.category) + ":" + argbText (sample.colour));

    for (const auto& [path, colour] : folderColours)
        folderEntries.add (escape (path) + ":" + argbText (colour));

    return withAppSettings ([&] (juce::PropertiesFile& settings)
                            {
                                settings.setValue (samplesKey, sampleEntries.joinIntoString ("|"));
                                settings.setValue (foldersKey, folderEntries.joinIntoString ("|"));
                            });
}

} // namespace kv5
