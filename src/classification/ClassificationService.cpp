#include "classification/ClassificationService.h"

#include "core/TaggedLog.h"

namespace kv5
{

namespace
{
constexpr TaggedLog logLine { "[ClassificationService] " };

constexpr int minLabeledHits = 5;
constexpr int numNeighborsAsked = 5;
constexpr float minKnnConfidence = 0.5f;

constexpr std::array<SuggestedCategory, SpectralFingerprint::numBands> categoryOfBand {
    SuggestedCategory::Kick,  SuggestedCategory::Kick,  SuggestedCategory::Snare,
    SuggestedCategory::Snare, SuggestedCategory::HiHat, SuggestedCategory::Crash
};

struct TaggedCategory
{
    SuggestedCategory category;
    ml::HitTags tag;
    bool countsAmongOthers = false; ///< Else the tag names the category only when it stands alone.
};

/** For a tag, the first row that matches holds. */
constexpr TaggedCategory taggedCategories[] {
    { SuggestedCategory::Kick, ml::HitTag::K, true },
    { SuggestedCategory::Snare, ml::HitTag::S, true },
    { SuggestedCategory::HiHat, ml::HitTag::H, true },
    { SuggestedCategory::Crash, ml::HitTag::C, true },
    { SuggestedCategory::Perc, ml::HitTag::P, true },
    { SuggestedCategory::Ride, ml::HitTag::R },
    { SuggestedCategory::Clap, ml::HitTag::CL },
    { SuggestedCategory::Tom, ml::HitTag::T },
    { SuggestedCategory::OpenHat, ml::HitTag::H },
    { SuggestedCategory::Rim, ml::HitTag::P },
    { SuggestedCategory::Fill, ml::HitTag::P },
};

juce::String percent (float fraction)
{
    return juce::String (fraction * 100.0f, 1) + "%";
}

juce::String describeBands (const ml::SpectralFingerprint& fingerprint)
{
    juce::StringArray values;

    for (const auto energy : fingerprint.bandEnergies)
        values.add (juce::String (energy, 2));

    return values.joinIntoString ("/");
}

void addTo (ml::LabeledHitDatabase& database, const ml::LabeledHit& hit)
{
    database.addLabeledHit (hit);
    logLine ("Added labeled hit: " + ml::getCompoundTagString (hit.userTags) + " from " + hit.sourceFile);
}
} // namespace

ClassificationService& ClassificationService::getInstance()
{
    static ClassificationService instance;
    return instance;
}

ClassificationService::ClassificationService (ml::LabeledHitDatabase& labeledHits) : database (labeledHits)
{
    logLine ("=== INITIALIZING ===");

    if (database.save()) // loading drops labels that aren't in the file yet
        database.load();

    logLine ("Ready - " + juce::String (getLabeledCount()) + " labeled hits in database");
}

ClassificationService::~ClassificationService()
{
    logLine ("=== SHUTTING DOWN ===");
    database.save();
}

ClassificationService::Result ClassificationService::classify (const ml::SpectralFingerprint& fingerprint) const
{
    logLine ("classify() - bands: " + describeBands (fingerprint));

    auto byBand = classifyWithHeuristic (fingerprint);
    const juce::String bandGuess (getSuggestedCategoryName (byBand.category));

    if (! hasEnoughData (minLabeledHits))
    {
        logLine ("Heuristic: " + bandGuess + " (" + percent (byBand.confidence) + ")");
        return byBand;
    }

    const auto byNeighbors = classifyWithKNN (fingerprint);

    if (byNeighbors.confidence >= minKnnConfidence)
    {
        logLine ("KNN confident: " + ml::getCompoundTagString (byNeighbors.tags) + " (" + percent (byNeighbors.confidence) + ")");
        return byNeighbors;
    }

    byBand.method = Method::Hybrid;
    byBand.numNeighbors = byNeighbors.numNeighbors;
    byBand.avgDistance = byNeighbors.avgDistance;
    logLine ("Hybrid fallback: " + bandGuess + " (KNN was " + percent (byNeighbors.confidence) + " confident)");
    return byBand;
}

ClassificationService::Result ClassificationService::classifyFromAudio (const juce::AudioBuffer<float>& buffer, double sampleRate, int hitStart,
                                                                        float windowMs) const
{
    return classify (extractFingerprint (buffer, sampleRate, hitStart, windowMs));
}

ClassificationService::Result ClassificationService::classifyWithKNN (const ml::SpectralFingerprint& fingerprint) const
{
    const auto prediction = classifier.predict (fingerprint, numNeighborsAsked);
    const auto byBand = classifyWithHeuristic (fingerprint);

    return { tagsToCategory (prediction.tags), prediction.confidence,  prediction.tags,     Method::KNN,
             prediction.numNeighbors,          prediction.avgDistance, byBand.dominantBand, byBand.bandRatio };
}

ClassificationService::Result ClassificationService::classifyWithHeuristic (const ml::SpectralFingerprint& fingerprint)
{
    const auto bands = convertToSimpleFingerprint (fingerprint);

    Result result;
    result.dominantBand = bands.dominantBand;
    result.bandRatio = bands.totalEnergy > silentBandSum ? bands.dominantRatio : 0.0f;
    result.confidence = result.bandRatio;
    result.category = categoryOfBand[(size_t) bands.dominantBand];
    result.tags = categoryToTags (result.category);
    return result;
}

void ClassificationService::labelFingerprint (const ml::SpectralFingerprint& fingerprint, ml::HitTags tags, const juce::String& sourceFile,
                                              float timeSeconds)
{
    addTo (database, { juce::Uuid().toString(), fingerprint, tags, timeSeconds, 0.0f, sourceFile, juce::Time::currentTimeMillis() });
}

void ClassificationService::addLabeledHit (const ml::LabeledHit& hit)
{
    addTo (ml::LabeledHitDatabase::getInstance(), hit);
}

SuggestedCategory ClassificationService::tagsToCategory (ml::HitTags tags) noexcept
{
    if ((tags & ml::HitTag::DISCARD) == 0)
        for (const auto& row : taggedCategories)
            if (row.countsAmongOthers ? (tags & row.tag) != 0 : tags == row.tag)
                return row.category;

    return SuggestedCategory::None;
}

ml::HitTags ClassificationService::categoryToTags (SuggestedCategory category) noexcept
{
    for (const auto& row : taggedCategories)
        if (row.category == category)
            return row.tag;

    return ml::HitTag::None;
}

SpectralFingerprint ClassificationService::convertToSimpleFingerprint (const ml::SpectralFingerprint& fingerprint) noexcept
{
    return SpectralFingerprint::fromBands (fingerprint.bandEnergies);
}

} // namespace kv5
