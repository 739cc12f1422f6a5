#include "sequencer/library/PatternLibraryContents.h"

#include "patterns/EnhancedPatternLibrary.h"
#include "patterns/PatternSource.h"
#include "patterns/ShippedFiles.h"

#include <set>

namespace kv5::PatternLibraryContents
{

namespace
{
constexpr size_t maxShippedSets = 100, minDrumsInShippedSet = 2;

constexpr const char* latinGenres[] = { "reggaeton", "salsa", "cumbia", "samba" };
constexpr const char* instrumentSuffixes[] = { "_Kick", "_Snare",  "_Sn",    "_HiHat", "_Hi-Hat", "_Hh",  "_Perc",   "_Percussion",
                                               "_Tom",  "_Cymbal", "_Crash", "_Ride",  "_Clap",   "_Rim", "_Rimshot" };

bool hasLatinGenres (const RhythmicPatternDatabase& shipped)
{
    const auto genres = shipped.getGenres();
    return std::find_first_of (genres.begin(), genres.end(), std::begin (latinGenres), std::end (latinGenres)) != genres.end();
}

std::vector<UserPattern> getLearnedRows (const juce::String& genre, const UserPatternDatabase& learned)
{
    std::vector<UserPattern> rows;

    for (const auto category : patternSetCategories)
        for (auto& row : learned.getPatternsForGenreAndCategory (genre, category))
            rows.push_back (std::move (row));

    return rows;
}

/** Of two rows for one place in a set the later stays. */
std::vector<PatternSet> assembleLearnedSets (const juce::String& genre, const UserPatternDatabase& learned)
{
    const auto rows = getLearnedRows (genre, learned);
    std::map<juce::String, PatternSet> groups;
    int numSubcategories = 0;

    for (const auto& row : rows)
    {
        const auto group = getGroupName (row.name);
        const auto stepsPerBar = validStepsPerBar (row.getStepsPerBar());
        auto& set = groups.try_emplace (group, PatternSet { group.toStdString(), genre.toStdString(), true, stepsPerBar, {}, {} }).first->second;

        if (row.isSubcategory && row.subcategoryName.isNotEmpty())
        {
            set.subcategoryPatterns[row.subcategoryName] = { row.category, row.subcategoryName, PatternSource::toRhythmicPattern (row) };
            logLine ("    Subcategory: " + row.subcategoryName + " (base: " + juce::String ((int) row.category) + ") -> group: " + group);
            ++numSubcategories;
        }
        else
        {
            set.basePatterns[row.category] = PatternSource::toRhythmicPattern (row);
        }
    }

    std::vector<PatternSet> sets;

    for (auto& [group, set] : groups)
    {
        logLine ("  User group: " + group + " (" + juce::String (set.basePatterns.size()) + " instruments)");
        sets.push_back (std::move (set));
    }

    logLine ("  User patterns: " + juce::String (rows.size()) + " -> " + juce::String (sets.size()) + " groups ("
             + juce::String (numSubcategories) + " subcategories)");
    return sets;
}

PatternSet makeShippedSet (const std::string& name, const std::string& genre, std::map<DrumCategory, RhythmicPattern> rows)
{
    PatternSet set { name, genre, false, 16, std::move (rows), {} };

    for (auto& [category, pattern] : set.basePatterns)
    {
        pattern.rollData.clear();

        if (set.gridSize == 16 && pattern.gridType > 0)
            set.gridSize = pattern.gridType;
    }

    return set;
}

/** Of two rows for one place in a set the earlier stays. */
std::vector<PatternSet> assembleShippedSets (const std::string& genre, const RhythmicPatternDatabase& shipped)
{
    std::map<std::string, std::map<DrumCategory, RhythmicPattern>> groups;

    for (const auto category : patternSetCategories)
    {
        auto rows = shipped.getAllPatternsForGenre (genre, category);
        logLine ("  Category " + juce::String ((int) category) + ": " + juce::String (rows.size()) + " patterns");

        for (auto& row : rows)
            groups[getGroupName (row.name).toStdString()].try_emplace (category, std::move (row));
    }

    logLine ("  Found " + juce::String (groups.size()) + " unique pattern groups");
    std::vector<PatternSet> sets;

    for (auto& [group, rows] : groups)
        if (rows.size() >= minDrumsInShippedSet && sets.size() < maxShippedSets)
            sets.push_back (makeShippedSet (group, genre, std::move (rows)));

    logLine ("  Added " + juce::String (sets.size()) + " multi-instrument pattern sets");
    return sets;
}
} // namespace

void loadShippedPatterns (RhythmicPatternDatabase& shipped)
{
    if (! shipped.isLoaded())
    {
        logLine ("Database not loaded, loading now...");

        for (const auto* name : { ShippedFiles::patternsWithRolls, ShippedFiles::legacyPatterns })
        {
            if (const auto file = findShippedFile (name); file.existsAsFile())
            {
                logLine ("  Loading: " + file.getFullPathName());
                shipped.loadFromFile (file);
                break;
            }
        }
    }
    else if (hasLatinGenres (shipped))
    {
        return;
    }
    else
    {
        logLine ("Database loaded but missing Latin genres, loading latin_patterns.json...");
    }

    const auto latin = findShippedFile (ShippedFiles::latinPatterns);
    logLine (latin.existsAsFile() ? "  Loading Latin patterns: " + latin.getFullPathName() : "  latin_patterns.json not found");

    if (latin.existsAsFile())
        shipped.loadAdditionalFile (latin);
}

std::vector<GenreInfo> listGenres (const UserPatternDatabase& learned, const RhythmicPatternDatabase& shipped)
{
    const auto learnedGenres = learned.getUniqueGenres();
    std::set<juce::String> names (learnedGenres.begin(), learnedGenres.end());

    if (shipped.isLoaded())
        for (const auto& name : shipped.getGenres())
            names.emplace (name);

    std::vector<GenreInfo> genres;

    for (const auto& name : names)
    {
        const auto numLearned = (int) getLearnedRows (name, learned).size();
        auto& genre = genres.emplace_back (GenreInfo { name, numLearned, numLearned });

        if (shipped.isLoaded())
            for (const auto category : patternSetCategories)
                genre.patternCount += (int) shipped.getPatterns (name.toStdString(), category, RhythmicType::Foundation).size();
    }

    std::stable_partition (genres.begin(), genres.end(), [] (const GenreInfo& genre) { return genre.userPatternCount > 0; });
    return genres;
}

juce::String getGroupName (const juce::String& patternName)
{
    for (const auto* suffix : instrumentSuffixes)
        if (patternName.endsWithIgnoreCase (suffix))
            return patternName.dropLastCharacters ((int) std::strlen (suffix));

    return patternName;
}

juce::String findFreeSetName (const juce::String& name, const juce::String& genre, const UserPatternDatabase& learned)
{
    std::set<juce::String> taken;

    for (const auto& row : getLearnedRows (genre, learned))
        taken.insert (getGroupName (row.name));

    auto free = name;

    for (int number = 2; taken.count (free) + taken.count (getGroupName (free)) > 0; ++number)
        free = name + " " + juce::String (number);

    return free;
}

std::vector<PatternSet> assembleSets (const juce::String& genre, const UserPatternDatabase& learned, const RhythmicPatternDatabase& shipped)
{
    auto sets = assembleLearnedSets (genre, learned);

    if (shipped.isLoaded())
        for (auto& set : assembleShippedSets (genre.toStdString(), shipped))
            sets.push_back (std::move (set));

    logLine ("  Total pattern sets: " + juce::String (sets.size()));
    return sets;
}

std::vector<UserPattern> findMembers (const PatternSet& set, const UserPatternDatabase& learned)
{
    auto rows = getLearnedRows (set.genre, learned);
    const auto isOfAnotherSet = [&] (const UserPattern& row) { return getGroupName (row.name).toStdString() != set.name; };

    rows.erase (std::remove_if (rows.begin(), rows.end(), isOfAnotherSet), rows.end());
    return rows;
}

PatternSet vary (PatternSet set, float amount)
{
    for (auto& [category, pattern] : set.basePatterns)
        pattern.steps = EnhancedPatternLibrary::applyVariation (pattern.steps, category, amount);

    for (auto& [name, row] : set.subcategoryPatterns)
        row.pattern.steps = EnhancedPatternLibrary::applyVariation (row.pattern.steps, row.baseCategory, amount);

    return set;
}

} // namespace kv5::PatternLibraryContents
