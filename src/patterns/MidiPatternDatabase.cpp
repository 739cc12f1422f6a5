#include "patterns/MidiPatternDatabase.h"

#include "core/DataPaths.h"
#include "core/TaggedLog.h"
#include "patterns/DrumInstruments.h"
#include "patterns/PatternJson.h"
#include "patterns/PatternLibrary.h"
#include "patterns/RandomChoice.h"
#include "patterns/ShippedFiles.h"

#include <fstream>
#include <nlohmann/json.hpp>

namespace kv5
{

namespace
{
using Json = nlohmann::json;

constexpr TaggedLog logLine { "MidiPatternDatabase: " };

constexpr int numFoldersUpToProject = 5;
constexpr float maxIgnoredVariation = 0.01f;

/** Null when the value is no object or lacks the member. */
const Json& member (const Json& object, const char* key)
{
    static const Json none;
    const auto found = object.find (key);
    return found != object.end() ? *found : none;
}

juce::String textOr (const Json& value, const juce::String& fallback)
{
    return value.is_string() ? juce::String::fromUTF8 (value.get_ref<const std::string&>().c_str()) : fallback;
}

double numberOr (const Json& value, double fallback)
{
    return value.is_number() ? value.get<double>() : fallback;
}

DrumCategory categoryFromString (const juce::String& text)
{
    return text.equalsIgnoreCase ("percussion") ? DrumCategory::Perc : categoryFromWord (text.toLowerCase());
}

DrumCategory categoryOfNote (int note)
{
    const auto& indexByNote = DrumMapping::getNoteIndexMap();
    const auto found = indexByNote.find (note);
    return found != indexByNote.end() ? DrumMapping::getInstrumentLibrary()[found->second].category : DrumCategory::Other;
}

DrumTrack parseTrack (const Json& json)
{
    DrumTrack track;
    track.midiNote = clampToInt (numberOr (member (json, "midiNote"), track.midiNote));
    track.name = textOr (member (json, "name"), track.name);

    const auto& category = member (json, "category");
    track.category = category.is_string() ? categoryFromString (textOr (category, {})) : categoryOfNote (track.midiNote);

    if (const auto& steps = member (json, "steps"); steps.is_array())
        for (size_t step = 0; step < std::min (steps.size(), track.steps.size()); ++step)
            track.steps[step] = clampToInt (numberOr (steps[step], 0.0)) != 0 ? 1 : 0;

    return track;
}

FlexiblePatternSet parsePattern (const Json& json)
{
    FlexiblePatternSet set;
    set.name = textOr (member (json, "name"), {});
    set.genre = textOr (member (json, "genre"), {});
    set.sourceFile = textOr (member (json, "sourceFile"), {});
    set.tempoBpm = numberOr (member (json, "tempoBpm"), set.tempoBpm);

    if (const auto parts = juce::StringArray::fromTokens (textOr (member (json, "timeSignature"), {}), "/", {}); parts.size() == 2)
    {
        set.timeSigNumerator = parts[0].getIntValue();
        set.timeSigDenominator = parts[1].getIntValue();
    }

    if (const auto& tracks = member (json, "tracks"); tracks.is_array())
        for (const auto& element : tracks)
            if (auto track = parseTrack (element); countHits (track.steps) > 0)
                set.tracks.push_back (std::move (track));

    return set;
}

/** The first name that contains the request or is contained in it; -1 when none is. */
int indexOfSimilar (const juce::StringArray& names, const juce::String& request)
{
    for (int index = 0; index < names.size(); ++index)
        if (const auto& name = names[index]; name.isNotEmpty() && (name.containsIgnoreCase (request) || request.containsIgnoreCase (name)))
            return index;

    return -1;
}

std::vector<juce::File> listCandidateFiles()
{
    const auto executableFolder = DataPaths::getExecutableFile().getParentDirectory();
    std::vector<juce::File> candidates;
    const auto addFileIn = [&] (const juce::File& folder) { candidates.push_back (folder.getChildFile (ShippedFiles::midiPatterns)); };

    for (const auto& folder : { executableFolder, juce::File::getCurrentWorkingDirectory() })
    {
        addFileIn (folder.getChildFile ("data"));
        addFileIn (folder);
    }

    auto folder = executableFolder;

    for (int level = 0; level < numFoldersUpToProject; ++level, folder = folder.getParentDirectory())
    {
        if (folder.getChildFile ("CMakeLists.txt").existsAsFile())
        {
            addFileIn (folder.getChildFile ("data"));
            break;
        }
    }

    addFileIn (executableFolder.getSiblingFile ("Resources/data"));
    return candidates;
}
} // namespace

MidiPatternDatabase& MidiPatternDatabase::getInstance()
{
    static MidiPatternDatabase instance;
    return instance;
}

MidiPatternDatabase::MidiPatternDatabase()
{
    logLine ("Initializing...");
    const auto file = findDatabaseFile();

    if (! file.existsAsFile())
    {
        logLine ("No database file found, using built-in patterns");
        return;
    }

    isLoaded = loadFromFile (file);

    if (isLoaded)
        logLine ("Loaded " + juce::String (totalPatterns) + " patterns from " + juce::String (genreNames.size()) + " genres");
}

bool MidiPatternDatabase::reload()
{
    const auto file = findDatabaseFile();

    if (! file.existsAsFile())
        return false;

    isLoaded = loadFromFile (file);
    return isLoaded;
}

juce::File MidiPatternDatabase::findDatabaseFile()
{
    for (const auto& candidate : listCandidateFiles())
    {
        if (candidate.existsAsFile())
        {
            logLine ("Found database at: " + candidate.getFullPathName());
            return candidate;
        }
    }

    logLine ("Database not found in any search location");
    return {};
}

bool MidiPatternDatabase::loadFromFile (const juce::File& file)
{
    const auto fail = [] (const juce::String& text) { logLine (text); return false; };
    std::ifstream stream (file.getFullPathName().toStdString(), std::ios::binary);
    Json root;

    if (! stream)
        return fail ("Failed to open file");

    try
    {
        root = Json::parse (stream);
    }
    catch (const std::exception& error)
    {
        // The text quotes the bytes that were read last, which need not be UTF-8.
        return fail ("JSON parse error: " + juce::String::createStringFromData (error.what(), (int) std::strlen (error.what())));
    }

    const auto& patterns = member (root, "patterns");

    if (! patterns.is_array())
        return fail ("Invalid JSON structure - missing 'patterns' array");

    patternsByGenre.clear();
    genreNames.clear();
    totalPatterns = 0;

    for (const auto& element : patterns)
        store (parsePattern (element));

    genreNames.sort (true);
    logLine ("Successfully loaded " + juce::String (totalPatterns) + " patterns across " + juce::String (genreNames.size()) + " genres");

    for (const auto& genre : genreNames)
        juce::Logger::writeToLog ("  - " + genre + ": " + juce::String (getPatternCountForGenre (genre)) + " patterns");

    return true;
}

void MidiPatternDatabase::store (FlexiblePatternSet pattern)
{
    if (pattern.tracks.empty())
        return;

    auto& list = patternsByGenre[pattern.genre.toLowerCase()];

    if (list.empty())
        genreNames.add (pattern.genre);

    list.push_back (std::move (pattern));
    ++totalPatterns;
}

//==============================================================================
const std::vector<FlexiblePatternSet>& MidiPatternDatabase::patternsOf (const juce::String& genre) const
{
    static const std::vector<FlexiblePatternSet> none;
    const auto found = patternsByGenre.find (genre.toLowerCase());
    return found != patternsByGenre.end() ? found->second : none;
}

juce::StringArray MidiPatternDatabase::getCombinedGenres() const
{
    return isLoaded && ! genreNames.isEmpty() ? genreNames : PatternLibrary::getGenreNames();
}

FlexiblePatternSet MidiPatternDatabase::getPattern (const juce::String& genre, int index) const
{
    return juce::isPositiveAndBelow (index, getPatternCountForGenre (genre)) ? patternsOf (genre)[(size_t) index] : FlexiblePatternSet();
}

FlexiblePatternSet MidiPatternDatabase::getRandomPattern (const juce::String& genre)
{
    return pickAtRandom (patternsOf (genre), rng);
}

juce::String MidiPatternDatabase::findStoredGenre (const juce::String& request) const
{
    if (! isLoaded)
        return {};

    const auto exact = genreNames.indexOf (request, true);
    return genreNames[exact >= 0 ? exact : indexOfSimilar (genreNames, request)];
}

FlexiblePatternSet MidiPatternDatabase::generatePattern (const juce::String& genre, float variation, double tempoBpm)
{
    const auto storedGenre = findStoredGenre (genre);

    if (storedGenre.isEmpty())
    {
        logLine ("Using built-in patterns for genre: " + genre);
        const auto index = std::max (indexOfSimilar (PatternLibrary::getGenreNames(), genre), 0);
        return PatternLibrary::generateFlexiblePattern (index, variation, tempoBpm > 0.0 ? tempoBpm : 120.0);
    }

    auto set = getRandomPattern (storedGenre);

    if (tempoBpm > 0.0)
        set.tempoBpm = tempoBpm;

    if (variation > maxIgnoredVariation)
        PatternLibrary::applyFlexibleVariation (set, variation);

    logLine ("Generated pattern from database: " + set.name + " (genre: " + set.genre + ", tempo: " + juce::String (set.tempoBpm, 1) + " BPM)");
    return set;
}

} // namespace kv5
