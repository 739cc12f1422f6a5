#include "pages/settings/LearningStats.h"
#include "pages/settings/SettingsLook.h"

namespace kv5
{

namespace
{
struct BuiltInLabel
{
    const char* name;
    ml::HitTags tag;
    juce::uint32 colour;
};

constexpr BuiltInLabel builtInLabels[] = { { "KICK", ml::HitTag::K, 0xffff4444 },
                                           { "SNARE", ml::HitTag::S, 0xff4488ff },
                                           { "HIHAT", ml::HitTag::H, 0xff44ff44 },
                                           { "TOM", ml::HitTag::T, 0xffff8844 },
                                           { "PERC", ml::HitTag::P, 0xffffaa00 },
                                           { "CRASH", ml::HitTag::C, 0xffffff44 },
                                           { "DISCARD", ml::HitTag::DISCARD, 0xff666666 } };

template <class Key>
int largestCount (const std::map<Key, int>& counts, int atLeast)
{
    for (const auto& entry : counts)
        atLeast = std::max (atLeast, entry.second);

    return atLeast;
}

CategoryStats customRow (const juce::String& id, const std::vector<CustomCategory>& categories, int count, int largest)
{
    const auto ratio = (float) count / (float) largest;

    for (const auto& category : categories)
        if (category.id.toString() == id)
            return { category.name, count, category.color, ratio };

    return { "[Deleted]", count, juce::Colour (0xff555555), ratio };
}
} // namespace

std::vector<CategoryStats> summariseTraining (const std::map<ml::HitTags, int>& countsByTag,
                                              const std::map<juce::String, int>& countsByCustomId,
                                              const std::vector<CustomCategory>& customCategories)
{
    const auto largest = largestCount (countsByTag, 1);
    const auto largestWithCustom = largestCount (countsByCustomId, largest);
    std::vector<CategoryStats> rows;

    for (const auto& label : builtInLabels)
    {
        const auto found = countsByTag.find (label.tag);
        const auto count = found != countsByTag.end() ? found->second : 0;
        rows.push_back ({ label.name, count, juce::Colour (label.colour), (float) count / (float) largest });
    }

    for (const auto& [id, count] : countsByCustomId)
        rows.push_back (customRow (id, customCategories, count, largestWithCustom));

    return rows;
}

std::vector<FeaturePoint> projectHits (const std::vector<ml::LabeledHit>& hits)
{
    std::vector<FeaturePoint> points;

    for (const auto& hit : hits)
    {
        if (hit.userTags == ml::HitTag::None)
            continue;

        const auto& bands = hit.fingerprint.bandEnergies;
        const auto low = bands[0] + bands[1], high = bands[4] + bands[5];

        // fmin and fmax also turn a value that is not a number into one.
        const auto toUnit = [] (float value) { return std::fmin (1.0f, std::fmax (0.0f, value)); };
        points.push_back ({ toUnit (high / (0.001f + low + high)), toUnit (1.0f - hit.fingerprint.decayFactor), hit.userTags, labelColour (hit.userTags) });
    }

    return points;
}

juce::Colour labelColour (ml::HitTags tags)
{
    for (const auto& label : builtInLabels)
        if ((tags & label.tag) != 0)
            return juce::Colour (label.colour);

    return SettingsLook::dimTextColour;
}

} // namespace kv5
