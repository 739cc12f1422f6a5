#include "patterns/PatternLibrary.h"

#include "patterns/GenreLookup.h"
#include "patterns/RandomChoice.h"

namespace kv5
{

namespace
{
struct Role
{
    const char* name;
    DrumCategory category;
    CorePattern GenrePatterns::*row;
    std::array<const char*, 5> words; ///< That mark the name of such a row; the rest is null.
};

/** In the order of PatternRole, which is also that in which names are tried. */
constexpr Role roles[] = {
    { "Kick", DrumCategory::Kick, &GenrePatterns::kick, { "kick", "bass", "bd" } },
    { "Snare", DrumCategory::Snare, &GenrePatterns::snare, { "snare", "sd" } },
    { "HiHat", DrumCategory::HiHat, &GenrePatterns::hihat, { "hat", "hh" } },
    { "Perc", DrumCategory::Perc, &GenrePatterns::perc, { "perc", "tom", "rim", "shaker", "clap" } },
};

constexpr auto numRoles = (int) std::size (roles);

bool isKnown (PatternRole role) noexcept
{
    return juce::isPositiveAndBelow ((int) role, numRoles);
}

template <typename Words>
bool containsAny (const juce::String& text, const Words& words)
{
    return std::any_of (words.begin(), words.end(), [&] (const char* word) { return word != nullptr && text.containsIgnoreCase (word); });
}

/** Kick, snare and closed hi-hat, then these. */
std::vector<DrumTrack> basicKitWith (std::vector<DrumTrack> tracks)
{
    tracks.insert (tracks.begin(), { { 36, "Kick", DrumCategory::Kick }, { 38, "Snare", DrumCategory::Snare }, { 42, "Closed HH", DrumCategory::HiHat } });
    return tracks;
}

DrumTrack clapTrack()
{
    return { 39, "Clap", DrumCategory::Perc };
}

/** The genre's row for the role of that category. */
StepRow coreRowFor (const GenrePatterns& genre, DrumCategory category)
{
    const auto& row = genre.*roles[(int) PatternLibrary::categoryToRole (category)].row;
    return { row.begin(), row.end() };
}
} // namespace

juce::String PatternLibrary::getRoleName (PatternRole role)
{
    return isKnown (role) ? roles[(int) role].name : "Unknown";
}

PatternRole PatternLibrary::parseRole (const juce::String& name)
{
    for (int role = 0; role < numRoles; ++role)
        if (containsAny (name, roles[role].words))
            return (PatternRole) role;

    return PatternRole::Kick;
}

DrumCategory PatternLibrary::roleToCategory (PatternRole role) noexcept
{
    return isKnown (role) ? roles[(int) role].category : DrumCategory::Other;
}

PatternRole PatternLibrary::categoryToRole (DrumCategory category) noexcept
{
    for (int role = 0; role < numRoles; ++role)
        if (roles[role].category == category)
            return (PatternRole) role;

    return PatternRole::Perc;
}

//==============================================================================
const std::vector<GenrePatterns>& PatternLibrary::getLibrary()
{
    static const auto library = createPatternLibrary();
    return library;
}

const GenrePatterns* PatternLibrary::getGenre (const juce::String& name)
{
    return GenreLookup::byName (getLibrary(), name);
}

const GenrePatterns* PatternLibrary::getGenreByIndex (int index)
{
    return GenreLookup::byIndex (getLibrary(), index);
}

juce::StringArray PatternLibrary::getGenreNames()
{
    return GenreLookup::names (getLibrary());
}

//==============================================================================
FlexiblePatternSet PatternLibrary::toFlexible (const GenrePatterns& genre, double tempoBpm)
{
    FlexiblePatternSet set;
    set.name = genre.name;
    set.genre = genre.family;
    set.tempoBpm = tempoBpm;
    set.tracks = basicKitWith ({ clapTrack() });

    for (auto& track : set.tracks)
        track.steps = coreRowFor (genre, track.category);

    return set;
}

std::vector<DrumTrack> PatternLibrary::getGenreDefaultTracks (const juce::String& genreName)
{
    const auto mentions = [&] (std::initializer_list<const char*> words) { return containsAny (genreName, words); };
    const DrumTrack openHat (46, "Open HH", DrumCategory::HiHat), crash (49, "Crash", DrumCategory::Cymbal), ride (51, "Ride", DrumCategory::Cymbal);

    if (mentions ({ "latin", "afro", "cuban", "cumbia", "samba", "bossa", "reggaeton", "dembow" }))
        return basicKitWith ({ openHat, { 63, "Conga", DrumCategory::Perc }, { 75, "Claves", DrumCategory::Perc } });

    if (mentions ({ "trap", "drill" }))
        return basicKitWith ({ openHat, clapTrack(), { 44, "Pedal HH", DrumCategory::HiHat } });

    if (mentions ({ "jazz", "swing" }))
        return basicKitWith ({ ride, { 53, "Ride Bell", DrumCategory::Cymbal }, { 37, "Side Stick", DrumCategory::Snare } });

    if (mentions ({ "house", "techno", "trance" }))
        return basicKitWith ({ openHat, clapTrack() });

    if ((mentions ({ "drum" }) && mentions ({ "bass" })) || mentions ({ "jungle" }))
        return basicKitWith ({ openHat, crash, ride });

    if (mentions ({ "rock", "metal" }))
        return basicKitWith ({ openHat, { 50, "Tom High", DrumCategory::Tom }, { 45, "Tom Low", DrumCategory::Tom }, crash });

    return basicKitWith ({ clapTrack() });
}

FlexiblePatternSet PatternLibrary::generateFlexiblePattern (int genreIndex, float variation, double tempoBpm)
{
    const auto* genre = getGenreByIndex (genreIndex);

    if (genre == nullptr)
    {
        FlexiblePatternSet empty;
        empty.name = "Empty";
        empty.genre = "None";
        empty.tempoBpm = tempoBpm;
        return empty;
    }

    auto set = toFlexible (*genre, tempoBpm);
    auto kit = getGenreDefaultTracks (genre->name);
    juce::Random random;

    // The core tracks stand for as many of the kit's first instruments.
    for (auto index = set.tracks.size(); index < kit.size(); ++index)
    {
        auto& track = set.tracks.emplace_back (kit[index]);
        track.steps = coreRowFor (*genre, track.category);
        varyRow (track.steps, track.category, variation / 2.0f, random);
    }

    applyFlexibleVariation (set, variation);
    return set;
}

CorePattern PatternLibrary::applyVariation (const CorePattern& pattern, PatternRole role, float amount)
{
    if (! isKnown (role))
        return pattern;

    StepRow row (pattern.begin(), pattern.end());
    juce::Random random;
    varyRow (row, roleToCategory (role), amount, random);

    CorePattern varied {};
    std::copy (row.begin(), row.end(), varied.begin());
    return varied;
}

void PatternLibrary::applyFlexibleVariation (FlexiblePatternSet& set, float amount)
{
    juce::Random random;

    for (auto& track : set.tracks)
        varyRow (track.steps, track.category, amount, random);
}

} // namespace kv5
