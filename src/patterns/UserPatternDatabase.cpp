#include "patterns/UserPatternDatabase.h"

#include "core/DataPaths.h"
#include "core/Json.h"
#include "core/TaggedLog.h"
#include "core/Text.h"
#include "patterns/PatternAnalyzer.h"
#include "patterns/RandomChoice.h"

namespace kv5
{

namespace
{
constexpr TaggedLog logLine { "[UserPatternDatabase] " };

template <typename List>
auto findById (List& list, const juce::String& id)
{
    return std::find_if (list.begin(), list.end(), [&] (const auto& pattern) { return pattern.id == id; });
}

bool isInGenreOrAny (const UserPattern& pattern, const juce::String& genre)
{
    return genre.isEmpty() || pattern.genre.equalsIgnoreCase (genre);
}

bool overlaps (const juce::String& a, const juce::String& b)
{
    return a.containsIgnoreCase (b) || b.containsIgnoreCase (a);
}

juce::String orNone (const juce::String& text)
{
    return text.isEmpty() ? "(none)" : text;
}
} // namespace

UserPatternDatabase& UserPatternDatabase::getInstance()
{
    static UserPatternDatabase instance (DataPaths::getUserDataDirectory().getChildFile ("user_patterns.json"));
    return instance;
}

UserPatternDatabase::UserPatternDatabase (const juce::File& databaseFile) : storage (databaseFile)
{
    logLine ("=== INITIALIZING ===");
    load();
}

//==============================================================================
void UserPatternDatabase::load()
{
    logLine ("=== LOADING DATABASE ===");
    logLine ("  File: " + getDatabaseFile().getFullPathName());

    const auto outcome = storage.load ([this] (const juce::var& root)
    {
        logLine ("  Database version: " + root["version"].toString());

        if (! root["patterns"].isArray())
            return false;

        for (const auto& element : jsonElements (root["patterns"]))
            patterns.push_back (UserPattern::fromJson (element));

        logLine ("  Loaded " + juce::String (patterns.size()) + " patterns");
        return true;
    });

    switch (outcome)
    {
        case JsonStoreFile::Outcome::missing:  logLine ("  File doesn't exist yet (new database)"); break;
        case JsonStoreFile::Outcome::empty:    logLine ("  File is empty"); break;
        case JsonStoreFile::Outcome::notJson:  logLine ("  ERROR: Failed to parse JSON!"); break;
        case JsonStoreFile::Outcome::rejected:
        case JsonStoreFile::Outcome::loaded:   logLine ("=== LOAD COMPLETE ==="); break;
    }
}

bool UserPatternDatabase::save()
{
    const std::lock_guard fileLock (fileMutex);

    // A copy, so that queries don't wait for the disk.
    return write (select ([] (const auto&) { return true; }));
}

bool UserPatternDatabase::write (const std::vector<UserPattern>& list)
{
    logLine ("=== SAVING DATABASE ===");
    logLine ("  File: " + getDatabaseFile().getFullPathName());

    if (const auto folder = getDatabaseFile().getParentDirectory(); ! folder.exists())
        logLine ("  Creating directory: " + folder.getFullPathName());

    juce::Array<juce::var> elements;

    for (const auto& pattern : list)
        elements.add (pattern.toJson());

    const auto root = jsonObject ({ { "version", "1.0" }, { "savedAt", juce::Time::getCurrentTime().toISO8601 (true) }, { "patterns", elements } });
    const auto isSaved = storage.saveText (juce::JSON::toString (root, true));

    logLine (isSaved ? "  Saved " + juce::String (list.size()) + " patterns" : "  ERROR: Failed to save!");
    return isSaved;
}

bool UserPatternDatabase::replaceWhenWritten (std::vector<UserPattern> list)
{
    if (! write (list))
        return false;

    patterns = std::move (list);
    return true;
}

//==============================================================================
UserPattern UserPatternDatabase::learn (UserPattern pattern)
{
    const auto hasRollData = ! pattern.rollData.empty();
    logLine (hasRollData ? "=== learnPatternWithRolls START ===" : "=== learnPattern START ===");
    logLine ("  name: " + pattern.name);
    logLine ("  category: " + juce::String ((int) pattern.category));
    logLine ("  subcategoryName: " + orNone (pattern.subcategoryName));
    logLine ("  isSubcategory: " + yesOrNo (pattern.isSubcategory));
    logLine ("  steps count: " + juce::String (pattern.steps.size()));
    logLine ("  rollData count: " + juce::String (pattern.rollData.size()));
    logLine ("  Steps with rolls: " + juce::String (std::count_if (pattern.rollData.begin(), pattern.rollData.end(), std::mem_fn (&StepData::hasRoll))));
    logLine ("  genre: " + orNone (pattern.genre));

    pattern.rhythmicType = PatternAnalyzer::analyze (pattern.steps, (int) pattern.steps.size(), pattern.category).type;
    pattern.typeClassified = true;
    logLine ("  Auto-classified type: " + juce::String (rhythmicTypeToString (pattern.rhythmicType)));

    {
        const std::lock_guard lock (listMutex);
        patterns.push_back (pattern);
    }

    logLine ("  Created pattern ID: " + pattern.id);
    logLine ("  Total patterns: " + juce::String (getPatternCount()));
    logLine (hasRollData ? "=== learnPatternWithRolls END ===" : "=== learnPattern END ===");
    return pattern;
}

UserPattern UserPatternDatabase::learnPatternWithRolls (const juce::String& name, DrumCategory category, const StepRow& steps,
                                                        const std::vector<StepData>& rollData, const juce::String& genre,
                                                        const juce::String& subcategoryName, bool isSubcategory)
{
    UserPattern pattern (name, category, steps, genre, subcategoryName, isSubcategory);
    pattern.rollData = rollData;
    pattern.rollData.resize (steps.size());
    return learnAndSave (std::move (pattern));
}

UserPattern UserPatternDatabase::learnAndSave (UserPattern pattern)
{
    pattern = learn (std::move (pattern));
    save();
    return pattern;
}

bool UserPatternDatabase::deletePattern (const juce::String& id)
{
    logLine ("=== deletePattern ===");
    logLine ("  Deleting ID: " + id);

    const std::lock_guard fileLock (fileMutex), lock (listMutex);
    auto changed = patterns;
    const auto found = findById (changed, id);

    if (found == changed.end())
    {
        logLine ("  Pattern not found");
        return false;
    }

    const auto name = found->name;
    changed.erase (found);

    if (! replaceWhenWritten (std::move (changed)))
        return false;

    logLine ("  Found and deleted: " + name);
    return true;
}

bool UserPatternDatabase::renamePattern (const juce::String& id, const juce::String& newName)
{
    logLine ("=== renamePattern ===");
    logLine ("  ID: " + id);
    logLine ("  New name: " + newName);

    const std::lock_guard fileLock (fileMutex), lock (listMutex);
    auto changed = patterns;
    const auto found = findById (changed, id);

    if (found == changed.end())
    {
        logLine ("  Pattern not found");
        return false;
    }

    logLine ("  Found pattern, old name: " + found->name);
    found->name = newName;

    if (! replaceWhenWritten (std::move (changed)))
        return false;

    logLine ("  Renamed successfully");
    return true;
}

void UserPatternDatabase::markPatternUsed (const juce::String& id)
{
    const std::lock_guard lock (listMutex);

    if (const auto found = findById (patterns, id); found != patterns.end())
    {
        found->lastUsed = juce::Time::getCurrentTime();
        ++found->useCount;
        logLine ("Pattern used: " + found->name + " (count: " + juce::String (found->useCount) + ")");
    }
}

void UserPatternDatabase::clearAll()
{
    logLine ("=== CLEARING ALL PATTERNS ===");

    {
        const std::lock_guard lock (listMutex);
        patterns.clear();
    }

    save();
}

//==============================================================================
std::vector<UserPattern> UserPatternDatabase::select (const std::function<bool (const UserPattern&)>& isWanted) const
{
    const std::lock_guard lock (listMutex);
    std::vector<UserPattern> wanted;
    std::copy_if (patterns.begin(), patterns.end(), std::back_inserter (wanted), isWanted);
    return wanted;
}

UserPattern UserPatternDatabase::pickFrom (const std::vector<UserPattern>& candidates) const
{
    const std::lock_guard lock (listMutex);
    return pickAtRandom (candidates, rng);
}

std::vector<UserPattern> UserPatternDatabase::getPatternsForCategory (DrumCategory category) const
{
    return select ([&] (const auto& pattern) { return pattern.category == category; });
}

std::vector<UserPattern> UserPatternDatabase::getPatternsForGenreAndCategory (const juce::String& genre, DrumCategory category) const
{
    return select ([&] (const auto& pattern) { return pattern.category == category && pattern.genre.equalsIgnoreCase (genre); });
}

std::vector<UserPattern> UserPatternDatabase::getPatternsForQuery (const juce::String& genre, DrumCategory category, RhythmicType type) const
{
    return select ([&] (const auto& pattern)
    {
        return pattern.category == category && (! pattern.typeClassified || pattern.rhythmicType == type) && isInGenreOrAny (pattern, genre);
    });
}

UserPattern UserPatternDatabase::getRandomPattern (const juce::String& genre, DrumCategory category, RhythmicType type) const
{
    auto candidates = getPatternsForQuery (genre, category, type);

    if (candidates.empty())
        candidates = getPatternsForQuery ({}, category, type);

    if (candidates.empty())
        candidates = getPatternsForCategory (category);

    return pickFrom (candidates);
}

std::vector<UserPattern> UserPatternDatabase::getPatternsForSubcategory (const juce::String& genre, const juce::String& subcategoryName) const
{
    logLine ("=== getPatternsForSubcategory ===");
    logLine ("  genre: " + genre);
    logLine ("  subcategoryName: " + subcategoryName);

    auto matches = select ([&] (const auto& pattern)
    {
        const auto matchesChannel = pattern.subcategoryName.isNotEmpty() && overlaps (pattern.subcategoryName, subcategoryName);
        return isInGenreOrAny (pattern, genre) && (matchesChannel || overlaps (DrumMapping::getCategoryName (pattern.category), subcategoryName));
    });

    logLine ("  Found " + juce::String (matches.size()) + " patterns");
    return matches;
}

UserPattern UserPatternDatabase::getPatternForSubcategory (const juce::String& genre, const juce::String& subcategoryName) const
{
    const auto candidates = getPatternsForSubcategory (genre, subcategoryName);
    auto picked = pickFrom (candidates);

    logLine (candidates.empty() ? "No patterns for subcategory: " + subcategoryName
                                : "Selected pattern: " + picked.name + " for subcategory: " + subcategoryName);
    return picked;
}

juce::StringArray UserPatternDatabase::getUniqueSubcategoriesForGenre (const juce::String& genre) const
{
    logLine ("=== getUniqueSubcategoriesForGenre ===");
    logLine ("  genre: " + genre);

    juce::StringArray channels;

    for (const auto& pattern : select ([&] (const auto& candidate) { return isInGenreOrAny (candidate, genre); }))
    {
        const auto channel = pattern.subcategoryName.isNotEmpty() ? pattern.subcategoryName : DrumMapping::getCategoryName (pattern.category);

        if (channels.addIfNotAlreadyThere (channel))
            logLine ("  Found channel: " + channel);
    }

    logLine ("  Total unique channels: " + juce::String (channels.size()));
    return channels;
}

juce::StringArray UserPatternDatabase::getUniqueGenres() const
{
    const std::lock_guard lock (listMutex);
    juce::StringArray genres;

    for (const auto& pattern : patterns)
        if (pattern.genre.isNotEmpty())
            genres.addIfNotAlreadyThere (pattern.genre);

    genres.sort (true);
    return genres;
}

juce::String UserPatternDatabase::findPatternId (const juce::String& name, const juce::String& genre) const
{
    const auto matches = select ([&] (const auto& pattern) { return pattern.name == name && pattern.genre.equalsIgnoreCase (genre); });
    return matches.empty() ? juce::String() : matches.front().id;
}

int UserPatternDatabase::getPatternCount() const
{
    const std::lock_guard lock (listMutex);
    return (int) patterns.size();
}

std::map<DrumCategory, int> UserPatternDatabase::getPatternCountByCategory() const
{
    const std::lock_guard lock (listMutex);
    std::map<DrumCategory, int> counts;

    for (const auto& pattern : patterns)
        ++counts[pattern.category];

    return counts;
}

const UserPattern* UserPatternDatabase::getPatternById (const juce::String& id) const
{
    const std::lock_guard lock (listMutex);
    const auto found = findById (patterns, id);
    return found != patterns.end() ? &*found : nullptr;
}

} // namespace kv5
