#pragma once

#include "classification/ml/LabeledHit.h"
#include "core/JsonStoreFile.h"

namespace kv5::ml
{

/** The single hits that the user has labelled. Loads when made and saves when destroyed; any thread may call anything.

    Hits without tags are kept, but neither searched nor counted.
*/
class LabeledHitDatabase
{
public:
    /** The program's database, in the "data" folder beside the executable. */
    static LabeledHitDatabase& getInstance();

    explicit LabeledHitDatabase (const juce::File& databaseFile);
    ~LabeledHitDatabase();

    /** Doesn't save. */
    void addLabeledHit (const LabeledHit& hit);

    std::vector<LabeledHit> getAllHits() const;
    int getLabeledCount() const;
    std::map<HitTags, int> getCountsByTag() const;

    /** At most k hits with their distances, nearest first. */
    std::vector<std::pair<float, LabeledHit>> findSimilarHits (const SpectralFingerprint& query, int k) const;

    /** Writes the file when there are unsaved changes. */
    bool save();

    /** Replaces the hits by those of the file, by none when it is missing. False, changing nothing, when it is not JSON. */
    bool load();

    /** Writes all hits, also the unsaved ones. After a false the target is as it was. */
    bool exportTo (const juce::File& target);

    /** Replaces hits and file by those of an exported database; a copy of the file stays beside it. After a false both
        are as they were.
    */
    bool importFrom (const juce::File& source);

    /** Deletes the file and forgets all hits; false, changing nothing, when the file can't be deleted. */
    bool clear();

    juce::File getDatabaseFile() const { return storage.getFile(); }

private:
    void adopt (std::vector<LabeledHit> storedHits);

    mutable std::mutex mutex;
    JsonStoreFile storage;
    std::vector<LabeledHit> hits;
    bool hasUnsavedChanges = false;

    JUCE_DECLARE_NON_COPYABLE (LabeledHitDatabase)
};

} // namespace kv5::ml
