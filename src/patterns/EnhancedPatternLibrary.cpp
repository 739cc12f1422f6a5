#include "patterns/EnhancedPatternLibrary.h"

#include "core/TaggedLog.h"
#include "patterns/GenreLookup.h"
#include "patterns/RandomChoice.h"
#include "patterns/UserPatternDatabase.h"

namespace kv5
{

namespace
{
constexpr TaggedLog logLine { "[EnhancedPatternLibrary] " };

constexpr float chanceOfOtherGenre = 0.5f;

StepRow rests (GridType grid)
{
    return StepRow ((size_t) std::max ((int) grid, 0), 0);
}

/** A set of four tracks without hits. */
FlexiblePatternSet makeSet (const juce::String& name, const juce::String& family, double bpm, GridType grid)
{
    FlexiblePatternSet set;
    set.name = name;
    set.genre = family;
    set.tempoBpm = bpm;
    set.numSteps = (int) grid;
    set.tracks = { { 36, "Kick", DrumCategory::Kick, set.numSteps },
                   { 38, "Snare", DrumCategory::Snare, set.numSteps },
                   { 42, "HiHat", DrumCategory::HiHat, set.numSteps },
                   { 39, "Perc", DrumCategory::Perc, set.numSteps } };
    return set;
}

/** Reads a row of another length as sixteenths. */
StepRow fitAndVary (StepRow row, DrumCategory category, GridType grid, float variation, juce::Random& random)
{
    if ((int) row.size() != (int) grid)
        row = EnhancedPatternLibrary::convertGrid (row, GridType::Sixteenths, grid);

    varyRow (row, category, variation, random);
    return row;
}

/** All of the genre, and by chance some of the others. */
std::vector<UserPattern> drawCandidates (const juce::String& genre, DrumCategory category, juce::Random& random)
{
    const auto& store = UserPatternDatabase::getInstance();
    auto candidates = store.getPatternsForGenreAndCategory (genre, category);

    for (auto& pattern : store.getPatternsForCategory (category))
        if ((pattern.genre.isEmpty() || ! pattern.genre.equalsIgnoreCase (genre)) && random.nextFloat() < chanceOfOtherGenre)
            candidates.push_back (std::move (pattern));

    return candidates;
}
} // namespace

StepRow CategoryPatternBank::getRandomPattern (juce::Random& random) const
{
    return patterns.empty() ? rests (GridType::Sixteenths) : patterns[(size_t) random.nextInt ((int) patterns.size())];
}

CategoryPatternBank& EnhancedGenre::getOrCreateBank (DrumCategory category)
{
    auto& bank = banks[category];
    bank.category = category;
    return bank;
}

FlexiblePatternSet EnhancedGenre::generate (float variation, GridType targetGrid, juce::Random& random) const
{
    auto set = makeSet (name, family, bpm, targetGrid);

    for (auto& track : set.tracks)
        if (const auto bank = banks.find (track.category); bank != banks.end() && ! bank->second.patterns.empty())
            track.steps = fitAndVary (bank->second.getRandomPattern (random), track.category, targetGrid, variation, random);

    return set;
}

//==============================================================================
StepRow EnhancedPatternLibrary::generateCategoryPattern (const juce::String& genre, DrumCategory category, GridType grid, float variation,
                                                         bool useUserPatterns)
{
    logLine ("generateCategoryPattern: " + genre + " cat=" + juce::String ((int) category));

    juce::Random random;
    const auto candidates = useUserPatterns ? drawCandidates (genre, category, random) : std::vector<UserPattern>();

    if (candidates.empty())
    {
        logLine ("No user patterns - returning empty");
        return rests (grid);
    }

    return fitAndVary (candidates[(size_t) random.nextInt ((int) candidates.size())].steps, category, grid, variation, random);
}

FlexiblePatternSet EnhancedPatternLibrary::generateFullPattern (const juce::String& genre, GridType grid, float variation, bool useUserPatterns)
{
    logLine ("generateFullPattern: " + genre);

    const auto* builtIn = getGenre (genre);
    auto set = builtIn != nullptr ? makeSet (builtIn->name, builtIn->family, builtIn->bpm, grid) : makeSet (genre, "Unknown", 120.0, grid);

    for (auto& track : set.tracks)
        track.steps = generateCategoryPattern (genre, track.category, grid, variation, useUserPatterns);

    return set;
}

StepRow EnhancedPatternLibrary::applyVariation (const StepRow& row, DrumCategory category, float amount)
{
    auto varied = row;
    juce::Random random;
    varyRow (varied, category, amount, random);
    return varied;
}

StepRow EnhancedPatternLibrary::convertGrid (const StepRow& row, GridType from, GridType to)
{
    if (from == to)
        return row;

    auto converted = rests (to);

    for (size_t step = 0; step < converted.size(); ++step)
        if (const auto source = step * (size_t) from / converted.size(); source < row.size())
            converted[step] = row[source];

    return converted;
}

//==============================================================================
const std::vector<EnhancedGenre>& EnhancedPatternLibrary::getLibrary()
{
    static const auto library = createLibrary();
    return library;
}

const EnhancedGenre* EnhancedPatternLibrary::getGenre (const juce::String& name)
{
    return GenreLookup::byName (getLibrary(), name);
}

const EnhancedGenre* EnhancedPatternLibrary::getGenreByIndex (int index)
{
    return GenreLookup::byIndex (getLibrary(), index);
}

juce::StringArray EnhancedPatternLibrary::getGenreNames()
{
    return GenreLookup::names (getLibrary());
}

juce::StringArray EnhancedPatternLibrary::getCombinedGenreNames()
{
    auto names = getGenreNames();
    names.mergeArray (UserPatternDatabase::getInstance().getUniqueGenres());
    return names;
}

} // namespace kv5
