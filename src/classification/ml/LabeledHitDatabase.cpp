#include "classification/ml/LabeledHitDatabase.h"

#include "core/DataPaths.h"
#include "core/Json.h"
#include "core/SafeFiles.h"
#include "core/TaggedLog.h"

namespace kv5::ml
{

namespace
{
constexpr TaggedLog logLine { "[LabeledHitDB] " };

bool isLabeled (const LabeledHit& hit)
{
    return hit.userTags != HitTag::None;
}

bool isDatabase (const juce::var& json)
{
    return json["hits"].isArray();
}

std::vector<LabeledHit> hitsFromJson (const juce::var& json)
{
    std::vector<LabeledHit> hits;

    for (const auto& hit : jsonElements (json["hits"]))
        hits.push_back (LabeledHit::fromJson (hit));

    return hits;
}

juce::String toJsonText (const std::vector<LabeledHit>& hits)
{
    juce::Array<juce::var> list;

    for (const auto& hit : hits)
        list.add (hit.toJson());

    return juce::JSON::toString (jsonObject ({ { "version", "1.0" }, { "hits", list } }), true);
}
} // namespace

LabeledHitDatabase& LabeledHitDatabase::getInstance()
{
    juce::StringPool::getGlobalPool(); // made first, so destroyed last: the save at exit needs it

    static LabeledHitDatabase instance (
        DataPaths::getExecutableFile().getSiblingFile ("data").getChildFile ("labeled_hits.json"));
    return instance;
}

LabeledHitDatabase::LabeledHitDatabase (const juce::File& databaseFile) : storage (databaseFile)
{
    load();
}

LabeledHitDatabase::~LabeledHitDatabase()
{
    save();
}

void LabeledHitDatabase::addLabeledHit (const LabeledHit& hit)
{
    const std::lock_guard lock (mutex);
    hits.push_back (hit);
    hasUnsavedChanges = true;
    logLine ("Added hit: " + getCompoundTagString (hit.userTags) + " from " + hit.sourceFile);
}

std::vector<LabeledHit> LabeledHitDatabase::getAllHits() const
{
    const std::lock_guard lock (mutex);
    return hits;
}

int LabeledHitDatabase::getLabeledCount() const
{
    const std::lock_guard lock (mutex);
    return (int) std::count_if (hits.begin(), hits.end(), isLabeled);
}

std::map<HitTags, int> LabeledHitDatabase::getCountsByTag() const
{
    const std::lock_guard lock (mutex);
    std::map<HitTags, int> counts;

    for (const auto& hit : hits)
        if (isLabeled (hit))
            ++counts[hit.userTags];

    return counts;
}

std::vector<std::pair<float, LabeledHit>> LabeledHitDatabase::findSimilarHits (const SpectralFingerprint& query, int k) const
{
    const std::lock_guard lock (mutex);
    std::vector<std::pair<float, size_t>> candidates;

    for (size_t i = 0; i < hits.size(); ++i)
        if (isLabeled (hits[i]))
            candidates.emplace_back (query.distanceTo (hits[i].fingerprint), i);

    const auto nearestEnd = candidates.begin() + std::clamp (k, 0, (int) candidates.size());
    std::partial_sort (candidates.begin(), nearestEnd, candidates.end());

    std::vector<std::pair<float, LabeledHit>> nearest;

    for (auto candidate = candidates.begin(); candidate != nearestEnd; ++candidate)
        nearest.emplace_back (candidate->first, hits[candidate->second]);

    return nearest;
}

bool LabeledHitDatabase::save()
{
    const std::lock_guard lock (mutex);

    if (! hasUnsavedChanges)
        return true;

    if (! storage.saveText (toJsonText (hits)))
    {
        logLine ("ERROR: Failed to save database");
        return false;
    }

    hasUnsavedChanges = false;
    logLine ("Saved " + juce::String (hits.size()) + " hits to " + getDatabaseFile().getFullPathName());
    return true;
}

bool LabeledHitDatabase::load()
{
    using Outcome = JsonStoreFile::Outcome;

    const std::lock_guard lock (mutex);
    std::vector<LabeledHit> stored;

    const auto outcome = storage.load ([&] (const juce::var& json)
                                       {
                                           stored = hitsFromJson (json);
                                           return isDatabase (json);
                                       });

    if (outcome == Outcome::empty || outcome == Outcome::notJson)
    {
        logLine ("ERROR: Failed to parse database JSON");
        return false;
    }

    adopt (std::move (stored));
    logLine (outcome == Outcome::missing ? "No database file found, starting fresh"
                                         : "Loaded " + juce::String (hits.size()) + " hits from database");
    return true;
}

bool LabeledHitDatabase::exportTo (const juce::File& target)
{
    save(); // may fail in a read-only installation, where an export is the only way to keep the labels
    return saveTextSafely (target, toJsonText (getAllHits()));
}

bool LabeledHitDatabase::importFrom (const juce::File& source)
{
    const auto json = parseJson (source);

    if (! isDatabase (json) || ! save())
        return false;

    auto imported = hitsFromJson (json);
    const std::lock_guard lock (mutex);

    if (! keepCopyBeside (getDatabaseFile(), "replaced") || ! storage.saveText (toJsonText (imported)))
        return false;

    adopt (std::move (imported));
    logLine ("Imported " + juce::String (hits.size()) + " hits from " + source.getFullPathName());
    return true;
}

bool LabeledHitDatabase::clear()
{
    const std::lock_guard lock (mutex);

    if (! storage.remove())
        return false;

    adopt ({});
    return true;
}

void LabeledHitDatabase::adopt (std::vector<LabeledHit> storedHits)
{
    hits = std::move (storedHits);
    hasUnsavedChanges = false;
}

} // namespace kv5::ml
