#pragma once

#include "classification/DrumCategory.h"
#include "classification/SpectralFingerprint.h"
#include "classification/ml/HitClassifier.h"

namespace kv5
{

/** Says what a single hit of a loop is: by the hits that the user has labelled when enough of them are like it, else
    by its strongest band. All its state is the database's, so any thread may call anything.
*/
class ClassificationService
{
public:
    enum class Method
    {
        KNN,       ///< The labelled hits have decided.
        Heuristic, ///< The strongest band has; there are too few labelled hits to ask.
        Hybrid     ///< The strongest band has, after the labelled hits were unsure.
    };

    struct Result
    {
        SuggestedCategory category = SuggestedCategory::None;
        float confidence = 0.0f;
        ml::HitTags tags = ml::HitTag::None;
        Method method = Method::Heuristic;
        int numNeighbors = 0;
        float avgDistance = ml::HitClassifier::noDistance;
        int dominantBand = 0;
        float bandRatio = 0.0f;
    };

    static ClassificationService& getInstance();

    explicit ClassificationService (ml::LabeledHitDatabase& labeledHits = ml::LabeledHitDatabase::getInstance());
    ~ClassificationService();

    Result classify (const ml::SpectralFingerprint& fingerprint) const;
    Result classify (const SpectralFingerprint& fingerprint) const { return classify (convertToMLFingerprint (fingerprint)); }
    Result classifyFromAudio (const juce::AudioBuffer<float>& buffer, double sampleRate, int hitStart, float windowMs) const;

    Result classifyWithKNN (const ml::SpectralFingerprint& fingerprint) const;
    static Result classifyWithHeuristic (const ml::SpectralFingerprint& fingerprint);

    /** The bands come from 2048 samples around hitStart, the shape from the window that starts there. */
    static ml::SpectralFingerprint extractFingerprint (const juce::AudioBuffer<float>& buffer, double sampleRate, int hitStart, float windowMs);

    //==============================================================================
    /** The label reaches the disk with saveDatabase(), at the latest when the service is destroyed. */
    void labelFingerprint (const ml::SpectralFingerprint& fingerprint, ml::HitTags tags, const juce::String& sourceFile, float timeSeconds);

    /** Adds to the program's database. */
    static void addLabeledHit (const ml::LabeledHit& hit);

    bool saveDatabase() { return database.save(); }
    bool loadDatabase() { return database.load(); }

    int getLabeledCount() const { return database.getLabeledCount(); }
    bool hasEnoughData (int minimum) const { return getLabeledCount() >= minimum; }
    std::map<ml::HitTags, int> getCountsByTag() const { return database.getCountsByTag(); }

    //==============================================================================
    static SuggestedCategory tagsToCategory (ml::HitTags tags) noexcept;
    static ml::HitTags categoryToTags (SuggestedCategory category) noexcept;

    static ml::SpectralFingerprint convertToMLFingerprint (const SpectralFingerprint& plain) noexcept { return { plain.bandEnergies }; }
    static SpectralFingerprint convertToSimpleFingerprint (const ml::SpectralFingerprint& fingerprint) noexcept;

private:
    /** Bands that sum to no more than this are silence. */
    static constexpr float silentBandSum = 0.001f;

    ml::LabeledHitDatabase& database;
    const ml::HitClassifier classifier { database };

    JUCE_DECLARE_NON_COPYABLE (ClassificationService)
};

} // namespace kv5
