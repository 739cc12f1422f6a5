#include "patterns/RhythmicPatternDatabase.h"

#include "core/Json.h"
#include "core/TaggedLog.h"
#include "patterns/PatternJson.h"
#include "patterns/RandomChoice.h"

namespace kv5
{

namespace
{
constexpr TaggedLog logLine { "[RhythmicPatternDatabase] " };

constexpr DrumCategory categoriesInFiles[] = { DrumCategory::Kick, DrumCategory::Snare, DrumCategory::HiHat,
                                               DrumCategory::Perc, DrumCategory::Tom,   DrumCategory::Cymbal };

using TypedPatterns = std::vector<std::pair<RhythmicType, RhythmicPattern>>;

/** Void, with the reason in the log, unless the file holds a JSON object. */
juce::var readRoot (const juce::File& file, const char* textWhenMissing)
{
    const auto fail = [] (const char* text) { logLine (text); return juce::var(); };
    logLine ("  Path: " + file.getFullPathName());

    if (! file.existsAsFile())
        return fail (textWhenMissing);

    const auto text = file.loadFileAsString();

    if (text.isEmpty())
        return fail ("ERROR: Empty file");

    logLine ("  File size: " + juce::String (text.length()) + " bytes");
    const auto root = parseJson (text);

    if (root.isVoid())
        return fail ("ERROR: Failed to parse JSON");

    return isJsonObject (root) ? root : fail ("ERROR: Root is not an object");
}

RhythmicType typeFromDensity (const StepRow& steps)
{
    const auto density = (float) countHits (steps) / (float) std::max (steps.size(), (size_t) 1);

    return density < 0.15f ? RhythmicType::Sparse
         : density < 0.3f  ? RhythmicType::Foundation
         : density < 0.5f  ? RhythmicType::Syncopated
                           : RhythmicType::Dense;
}

/** What both formats have. */
RhythmicPattern readPlainPattern (const juce::var& json)
{
    RhythmicPattern pattern;
    pattern.steps = bytesFromJson (json["steps"]);
    pattern.gridType = clampToInt (json["gridType"]);
    pattern.stepsPerBar = pattern.gridType;
    pattern.confidence = json["confidence"];
    return pattern;
}

/** One list, whose patterns get their types from their densities. */
TypedPatterns readCategoryWithRolls (const juce::DynamicObject& category)
{
    TypedPatterns patterns;

    for (const auto& json : jsonElements (category.getProperty ("patterns")))
    {
        auto pattern = readPlainPattern (json);
        pattern.name = json["name"].toString().toStdString();
        pattern.velocities = bytesFromJson (json["velocities"]);

        for (const auto& step : jsonElements (json["rollData"]))
            pattern.rollData.push_back (parseStepData (step));

        const auto type = typeFromDensity (pattern.steps);
        patterns.emplace_back (type, std::move (pattern));
    }

    return patterns;
}

/** One list under the name of each type. */
TypedPatterns readLegacyCategory (juce::DynamicObject& category)
{
    TypedPatterns patterns;

    for (const auto& list : category.getProperties())
        for (const auto& json : jsonElements (list.value))
            patterns.emplace_back (stringToRhythmicType (list.name.toString().toStdString()), readPlainPattern (json));

    return patterns;
}
} // namespace

StepData parseStepData (const juce::var& value)
{
    StepData step;

    if (isJsonObject (value))
    {
        const auto byte = [&value] (const char* key) { return (juce::uint8) clampToInt (value[key]); };

        step.rollCount = byte ("rollCount");
        step.rollStyle = (RollStyle) byte ("rollStyle");
        step.velocityShape = (VelocityShape) byte ("velocityShape");
        step.rollIntensity = value["rollIntensity"];
    }

    return step;
}

//==============================================================================
std::optional<RhythmicPatternDatabase::Contents> RhythmicPatternDatabase::Contents::fromJson (const juce::var& root)
{
    const auto version = root["version"].toString();
    const auto hasRolls = version == "2.0";
    logLine ("  Format version: " + version + (hasRolls ? " (with roll data)" : " (legacy)"));

    auto* const genreObjects = root["genres"].getDynamicObject();

    if (genreObjects == nullptr)
    {
        logLine ("ERROR: No genres object");
        return {};
    }

    Contents read;

    for (const auto& genre : genreObjects->getProperties())
    {
        read.genres.push_back (genre.name.toString().toStdString());

        for (const auto category : categoriesInFiles)
            if (auto* const object = genre.value[categoryToString (category).c_str()].getDynamicObject())
                for (auto& [type, pattern] : hasRolls ? readCategoryWithRolls (*object) : readLegacyCategory (*object))
                    read.add (makeKey (read.genres.back(), category, type), std::move (pattern));
    }

    return read;
}

void RhythmicPatternDatabase::Contents::add (const std::string& key, RhythmicPattern pattern)
{
    if (pattern.steps.empty())
        return;

    patterns[key].push_back (std::move (pattern));
    ++numPatterns;
}

//==============================================================================
RhythmicPatternDatabase& RhythmicPatternDatabase::getInstance()
{
    static RhythmicPatternDatabase instance;
    return instance;
}

bool RhythmicPatternDatabase::loadFromFile (const juce::File& file)
{
    logLine ("=== loadFromFile START ===");
    const auto root = readRoot (file, "ERROR: File not found");

    if (root.isVoid())
        return false;

    auto read = Contents::fromJson (root);
    const std::lock_guard lock (mutex);
    contents = read ? std::move (*read) : Contents();

    if (! read)
        return false;

    std::sort (contents.genres.begin(), contents.genres.end());
    loaded = true;

    logLine ("  Loaded " + juce::String (contents.numPatterns) + " patterns");
    logLine ("  " + juce::String (contents.genres.size()) + " genres available");
    logLine ("=== loadFromFile END ===");
    return true;
}

bool RhythmicPatternDatabase::loadAdditionalFile (const juce::File& file)
{
    logLine ("=== loadAdditionalFile START ===");
    const auto root = readRoot (file, "WARNING: Additional file not found, skipping");
    auto read = root.isVoid() ? std::nullopt : Contents::fromJson (root);

    if (! read)
        return false;

    const std::lock_guard lock (mutex);

    for (auto& [key, list] : read->patterns)
        for (auto& pattern : list)
            contents.add (key, std::move (pattern));

    auto& genres = contents.genres;
    std::vector<std::string> newGenres;
    std::copy_if (read->genres.begin(), read->genres.end(), std::back_inserter (newGenres),
                  [&] (const auto& genre) { return ! std::binary_search (genres.begin(), genres.end(), genre); });

    genres.insert (genres.end(), newGenres.begin(), newGenres.end());
    std::sort (genres.begin(), genres.end());

    logLine ("  Added " + juce::String (read->numPatterns) + " patterns from additional file");
    logLine ("  New genres added: " + juce::String (newGenres.size()));

    for (const auto& genre : newGenres)
        logLine ("    - " + juce::String (genre));

    logLine ("  Total patterns now: " + juce::String (contents.numPatterns));
    logLine ("=== loadAdditionalFile END ===");
    return read->numPatterns > 0;
}

void RhythmicPatternDatabase::clear()
{
    const std::lock_guard lock (mutex);
    contents = {};
    loaded = false;
}

//==============================================================================
int RhythmicPatternDatabase::getTotalPatternCount() const
{
    const std::lock_guard lock (mutex);
    return contents.numPatterns;
}

std::vector<std::string> RhythmicPatternDatabase::getGenres() const
{
    const std::lock_guard lock (mutex);
    return contents.genres;
}

std::vector<RhythmicPattern> RhythmicPatternDatabase::getPatterns (const std::string& genre, DrumCategory category, RhythmicType type) const
{
    const std::lock_guard lock (mutex);
    const auto found = contents.patterns.find (makeKey (genre, category, type));
    return found != contents.patterns.end() ? found->second : std::vector<RhythmicPattern>();
}

std::vector<RhythmicPattern> RhythmicPatternDatabase::getPatternsByGrid (const std::string& genre, DrumCategory category, RhythmicType type,
                                                                         int gridSize) const
{
    auto list = getPatterns (genre, category, type);
    list.erase (std::remove_if (list.begin(), list.end(), [&] (const auto& pattern) { return pattern.gridType != gridSize; }), list.end());
    return list;
}

std::vector<RhythmicPattern> RhythmicPatternDatabase::getAllPatternsForGenre (const std::string& genre, DrumCategory category) const
{
    logLine ("getAllPatternsForGenre: " + juce::String (genre + " / " + categoryToString (category)));
    std::vector<RhythmicPattern> all;

    for (int type = 0; type < numRhythmicTypes; ++type)
        for (auto& pattern : getPatterns (genre, category, (RhythmicType) type))
            all.push_back (std::move (pattern));

    logLine ("  Found " + juce::String (all.size()) + " patterns");
    return all;
}

RhythmicPattern RhythmicPatternDatabase::getRandomPattern (const std::string& genre, DrumCategory category, RhythmicType type, int gridSize) const
{
    auto candidates = gridSize > 0 ? getPatternsByGrid (genre, category, type, gridSize) : getPatterns (genre, category, type);

    if (candidates.empty())
    {
        logLine ("No patterns for " + juce::String (genre + "/" + categoryToString (category) + "/" + typeToString (type)) + ", trying fallback");
        candidates = getPatterns (genre, category, type);
    }

    if (candidates.empty())
        candidates = getPatterns (genre, category, RhythmicType::Foundation);

    if (candidates.empty())
        logLine ("No patterns found, returning empty");

    const std::lock_guard lock (mutex);
    return pickAtRandom (candidates, rng);
}

std::string RhythmicPatternDatabase::makeKey (const std::string& genre, DrumCategory category, RhythmicType type)
{
    return genre + "|" + categoryToString (category) + "|" + typeToString (type);
}

std::string RhythmicPatternDatabase::categoryToString (DrumCategory category)
{
    return categoryToWord (category, DrumCategory::Kick);
}

} // namespace kv5
