#include "pages/browser/markings/StoredClassifications.h"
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

bool isHexNumber (const juce::String& text)
{
    return text.isNotEmpty() && text.length() <= 8 && text.containsOnly ("0123456789abcdefABCDEF");
}

/** Other builds join the fields of an entry by bars too, so a bare number belongs to the path before it. */
juce::StringArray splitEntries (const juce::String& stored)
{
    juce::StringArray entries;

    for (const auto& piece : juce::StringArray::fromTokens (stored, "|", {}))
    {
        if (isHexNumber (piece) && ! entries.isEmpty())
            entries.getReference (entries.size() - 1) << ":" << piece;
        else
            entries.add (piece);
    }

    return entries;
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
    return isHexNumber (field) ? std::optional (juce::Colour::fromString (field)) : std::nullopt;
}

std::optional<DrumCategory> takeCategory (juce::String& entry)
{
    const auto field = takeLastField (entry);
    const auto number = field.getIntValue();

    if (field != juce::String (number) || ! DrumMapping::isCategory (number))
        return {};

    return (DrumCategory) number;
}

StoredClassifications readFrom (const juce::PropertiesFile& settings)
{
    StoredClassifications stored;

    for (auto& entry : splitEntries (settings.getValue (StoredClassifications::samplesKey)))
        if (const auto colour = takeColour (entry))
            if (const auto category = takeCategory (entry); category && juce::File::isAbsolutePath (entry))
                stored.samples.insert_or_assign (stored.samples.end(), unescape (entry), StoredClassifications::Sample { *category, *colour });

    for (auto& entry : splitEntries (settings.getValue (StoredClassifications::foldersKey)))
        if (const auto colour = takeColour (entry); colour && juce::File::isAbsolutePath (entry))
            stored.folderColours[unescape (entry)] = *colour;

    return stored;
}

void writeTo (juce::PropertiesFile& settings, const StoredClassifications& stored)
{
    juce::StringArray sampleEntries, folderEntries;

    for (const auto& [path, sample] : stored.samples)
        sampleEntries.add (escape (path) + ":" + juce::String ((int) sample.category) + ":" + argbText (sample.colour));

    for (const auto& [path, colour] : stored.folderColours)
        folderEntries.add (escape (path) + ":" + argbText (colour));

    settings.setValue (StoredClassifications::samplesKey, sampleEntries.joinIntoString ("|"));
    settings.setValue (StoredClassifications::foldersKey, folderEntries.joinIntoString ("|"));
}

template <class Value>
using ByPath = std::map<juce::String, Value>;

template <class Value>
using ChangesByPath = std::vector<std::pair<juce::String, std::optional<Value>>>;

/** One walk through both, which are in the same order: this runs for every sample that is classified. */
template <class Value>
ChangesByPath<Value> findChanges (const ByPath<Value>& before, const ByPath<Value>& after)
{
    ChangesByPath<Value> changes;
    auto old = before.begin();

    for (const auto& [path, value] : after)
    {
        for (; old != before.end() && old->first < path; ++old)
            changes.emplace_back (old->first, std::nullopt);

        const auto isKnown = old != before.end() && old->first == path;

        if (! (isKnown && old->second == value))
            changes.emplace_back (path, value);

        if (isKnown)
            ++old;
    }

    for (; old != before.end(); ++old)
        changes.emplace_back (old->first, std::nullopt);

    return changes;
}

template <class Value>
void applyChanges (const ChangesByPath<Value>& changes, ByPath<Value>& entries)
{
    for (const auto& [path, value] : changes)
    {
        if (value)
            entries.insert_or_assign (path, *value);
        else
            entries.erase (path);
    }
}

bool isBuiltInColour (juce::Colour colour)
{
    return std::any_of (std::begin (DrumMapping::userFacingCategories), std::end (DrumMapping::userFacingCategories),
                        [colour] (auto category) { return DrumMapping::getCategoryColour (category) == colour; });
}
} // namespace

StoredClassifications StoredClassifications::load()
{
    StoredClassifications stored;
    withAppSettings ([&] (juce::PropertiesFile& settings) { stored = readFrom (settings); });
    return stored;
}

std::set<juce::uint32> StoredClassifications::findUserColours()
{
    std::set<juce::uint32> colours;

    for (const auto& [path, sample] : load().samples)
        if (sample.category == DrumCategory::Custom)
            colours.insert (sample.colour.getARGB());

    return colours;
}

bool StoredClassifications::save (const Changes& changes)
{
    if (changes.samples.empty() && changes.folderColours.empty())
        return true;

    return withAppSettings ([&] (juce::PropertiesFile& settings)
                            {
                                auto stored = readFrom (settings);
                                applyChanges (changes.samples, stored.samples);
                                applyChanges (changes.folderColours, stored.folderColours);
                                writeTo (settings, stored);
                            });
}

StoredClassifications::Changes StoredClassifications::findChangesTo (const StoredClassifications& later) const
{
    return { findChanges (samples, later.samples), findChanges (folderColours, later.folderColours) };
}

StoredClassifications::Changes StoredClassifications::findRecolouring (const std::map<juce::uint32, juce::Colour>& newColours) const
{
    Changes changes;

    for (const auto& [path, sample] : samples)
        if (const auto found = newColours.find (sample.colour.getARGB()); found != newColours.end() && sample.category == DrumCategory::Custom)
            changes.samples.emplace_back (path, Sample { sample.category, found->second });

    const auto holdsSampleOf = [&] (const juce::String& folder, juce::Colour newColour)
    {
        return std::any_of (changes.samples.begin(), changes.samples.end(), [&] (const auto& change)
                            { return change.second->colour == newColour && change.first.startsWith (juce::File::addTrailingSeparator (folder)); });
    };

    // A mark is only a colour. Where a built-in category has the same, the samples below tell whose it is.
    for (const auto& [path, colour] : folderColours)
        if (const auto found = newColours.find (colour.getARGB()); found != newColours.end())
            if (! isBuiltInColour (colour) || holdsSampleOf (path, found->second))
                changes.folderColours.emplace_back (path, found->second);

    return changes;
}

} // namespace kv5
