#include "classification/ClassificationService.h"

#include "support/FullDisk.h"
#include "support/RecordedLog.h"
#include "support/TemporaryFolder.h"

namespace kv5
{
namespace
{

/** At this distance from silence, and strongest in the highest band. */
ml::SpectralFingerprint airy (float level)
{
    return { { 0, 0, 0, 0, 0, level } };
}

ml::LabeledHit hitOf (const ml::SpectralFingerprint& fingerprint, ml::HitTags tags)
{
    return { "id", fingerprint, tags, 1.5f, 0.25f, "loop.wav", 1700000000000 };
}

struct LabeledHitDatabaseTests : juce::UnitTest
{
    LabeledHitDatabaseTests() : UnitTest ("LabeledHitDatabase", "classification") {}

    void runTest() override
    {
        const RecordedLog log;
        const TemporaryFolder folder;
        const auto file = folder.getChildFile ("data/labeled_hits.json");
        const auto detailed = hitOf ({ { 1, 2, 3, 4, 5, 6 }, 1, 2, 3, 4, 5, 6, 7 }, ml::HitTag::K | ml::HitTag::S);

        beginTest ("hits survive a restart; those with tags are found, nearest first");
        {
            ml::LabeledHitDatabase first (file);
            expect (first.save() && ! file.exists());

            for (const auto& hit : { detailed, hitOf (airy (0.5f), ml::HitTag::K), hitOf (airy (0.0f), 0), hitOf (airy (0.1f), ml::HitTag::K) })
                first.addLabeledHit (hit);
        }

        ml::LabeledHitDatabase database (file);
        expectEquals ((int) database.getAllHits().size(), 4);
        expectEquals (juce::JSON::toString (database.getAllHits()[0].toJson()), juce::JSON::toString (detailed.toJson()));
        expect (database.getCountsByTag() == std::map<ml::HitTags, int> { { 0x1, 2 }, { 0x3, 1 } });

        database.addLabeledHit (hitOf (airy (NAN), ml::HitTag::H));
        const auto nearest = database.findSimilarHits ({}, 9);
        expectEquals ((int) nearest.size(), 4);
        expectWithinAbsoluteError (nearest[0].first, 0.1f, 1.0e-6f);
        expectWithinAbsoluteError (nearest[2].first, std::sqrt (163.7f), 1.0e-4f);
        expect (nearest[3].second.userTags == ml::HitTag::H);
        expect (database.findSimilarHits ({}, -1).empty());

        beginTest ("a failed save is made up for, and an export holds the newest hit");
        const auto exported = folder.getChildFile ("exported.json"), other = folder.getChildFile ("other.json");
        {
            const FullDisk full (100);
            expect (! database.save() && ! database.exportTo (exported));
        }

        expect (database.exportTo (exported));
        expect (exported.hasIdenticalContentTo (file));

        beginTest ("only a database is imported");
        for (const auto* text : { "RIFF", "[]", R"({"version": 2, "samples": []})", R"({"hits": 3})" })
        {
            other.replaceWithText (text);
            expect (! database.importFrom (other));
        }

        expect (database.getLabeledCount() == 4 && exported.hasIdenticalContentTo (file));
        expect (database.clear() && database.save() && ! file.exists() && database.getAllHits().empty());
        expect (database.importFrom (exported));
        expectEquals (ml::LabeledHitDatabase (file).getLabeledCount(), 4);

        beginTest ("a file that was not understood is kept aside");
        file.replaceWithText ("{ cut off");
        expect (! database.load() && database.getLabeledCount() == 4);
        file.replaceWithText (R"({"other": 1})");
        expect (database.load() && database.getAllHits().empty());
        database.addLabeledHit (detailed);
        expect (database.save());
        expectEquals (file.getParentDirectory().getNumberOfChildFiles (juce::File::findFiles, "*.unreadable-*"), 1);
    }
};

struct ClassificationServiceTests : juce::UnitTest
{
    using Service = ClassificationService;

    ClassificationServiceTests() : UnitTest ("ClassificationService", "classification") {}

    void runTest() override
    {
        const RecordedLog log;
        testVotes();
        testTags();
        testFingerprints();
    }

    void expectResult (const Service::Result& result, Service::Method method, SuggestedCategory guess, float confidence)
    {
        expect (result.method == method && result.category == guess && result.tags == Service::categoryToTags (guess));
        expectWithinAbsoluteError (result.confidence, confidence, 1.0e-5f);
    }

    void testVotes()
    {
        const TemporaryFolder folder;
        ml::LabeledHitDatabase database (folder.getChildFile ("hits.json"));

        beginTest ("equal votes go to the lower tag, and near hits outweigh far ones");
        const ml::HitClassifier classifier (database);
        expectEquals (classifier.predict ({}, 5).avgDistance, 999.0f);

        database.addLabeledHit (hitOf (airy (0.1f), ml::HitTag::S));
        database.addLabeledHit (hitOf (airy (-0.1f), ml::HitTag::K));
        expect (classifier.predict ({}, 5).tags == ml::HitTag::K);
        expectWithinAbsoluteError (classifier.predict ({}, 5).confidence, 0.4f, 1.0e-5f);

        database.addLabeledHit (hitOf (airy (-0.1f), ml::HitTag::K));
        expect (classifier.predict (airy (0.09f), 5).tags == ml::HitTag::S);

        beginTest ("the strongest band decides until five labelled hits are near");
        {
            Service service (database);
            expectEquals (service.getLabeledCount(), 3, "labels given before the service was made");
            database.clear();

            for (int i = 0; i < 5; ++i)
            {
                expectResult (service.classify (airy (0.5f)), Service::Method::Heuristic, SuggestedCategory::Crash, 1.0f);
                service.labelFingerprint (airy (0.5f), ml::HitTag::S, "loop.wav", 0.0f);
            }

            expectResult (service.classify (airy (0.6f)), Service::Method::KNN, SuggestedCategory::Snare, 0.8f);

            const auto far = service.classify (airy (0.8f));
            expectResult (far, Service::Method::Hybrid, SuggestedCategory::Crash, 1.0f);
            expect (far.numNeighbors == 5 && far.dominantBand == 5);
            expectWithinAbsoluteError (far.avgDistance, 0.3f, 1.0e-5f);
        }

        expectEquals (juce::JSON::parse (database.getDatabaseFile())["hits"].size(), 5);
        expectResult (Service::classifyWithHeuristic ({ { 1, 1, 1, 1, 1, 1 } }), Service::Method::Heuristic, SuggestedCategory::Kick, 1.0f / 6.0f);
        expectEquals (Service::classifyWithHeuristic (airy (0.0009f)).confidence, 0.0f);
    }

    void testTags()
    {
        beginTest ("ride, clap and tom name a hit only alone, and a discarded hit is nothing");
        using Guess = SuggestedCategory;

        for (const auto& [tags, guess] : { std::pair (0x3, Guess::Kick), { 0x4, Guess::HiHat }, { 0x18, Guess::Crash }, { 0x90, Guess::Perc },
                                           { 0x80, Guess::Tom }, { 0x60, Guess::None }, { 0x101, Guess::None }, { 0x200, Guess::None } })
            expect (Service::tagsToCategory ((ml::HitTags) tags) == guess);

        expect (Service::categoryToTags (Guess::Fill) == ml::HitTag::P && Service::categoryToTags (Guess::Ghost) == 0);
    }

    void testFingerprints()
    {
        constexpr double rate = 44100.0;
        juce::AudioBuffer<float> audio (2, 20000);
        audio.clear();

        for (int i = 8000; i < 14000; ++i)
            audio.setSample (1, i, (float) std::sin (juce::MathConstants<double>::twoPi * 1000.0 * i / rate));

        beginTest ("a steady tone has one band and no decay");
        const auto tone = Service::extractFingerprint (audio, rate, 10000, 50.0f);
        expectGreaterThan (tone.bandEnergies[3], 0.99f);
        expectWithinAbsoluteError (tone.zeroCrossingRate, 0.09f, 0.002f);
        expectWithinAbsoluteError (tone.spectralCentroid, 900.0f / 9900.0f, 0.002f);
        expectWithinAbsoluteError (tone.crestFactor, 0.4142f / 9.0f, 0.001f);
        expectWithinAbsoluteError (tone.temporalCentroid, 0.5f, 0.01f);
        expectWithinAbsoluteError (tone.decayFactor, 0.0f, 0.05f);

        beginTest ("a click is sharp, short and flat");
        audio.setSample (0, 2441, 1.0f);
        audio.setSample (0, 2500, NAN);
        const auto click = Service::extractFingerprint (audio, rate, 2000, 50.0f);
        expect (click.transientStrength == 1.0f && click.crestFactor == 1.0f && click.decayFactor == 1.0f);
        expectWithinAbsoluteError (click.attackTimeMs, 0.2f, 1.0e-5f);
        expectWithinAbsoluteError (click.bandEnergies[0], 1.0f / 6.0f, 1.0e-4f);

        beginTest ("short buffers, hits outside them and impossible rates are survived");
        const auto isZero = [] (const ml::SpectralFingerprint& fingerprint) { return fingerprint.distanceTo ({}) == 0.0f; };
        expect (isZero (Service::extractFingerprint ({}, rate, 0, 50.0f)) && isZero (Service::extractFingerprint (audio, 0.0, 10000, 50.0f)));
        expect (isZero (Service::extractFingerprint (audio, rate, 18000, 50.0f)));

        const juce::AudioBuffer<float> snippet (audio.getArrayOfWritePointers(), 2, 10000, 1500);
        expectGreaterThan (Service::extractFingerprint (snippet, rate, -5, 500.0f).zeroCrossingRate, 0.08f);

        const auto beyond = Service::extractFingerprint (snippet, rate, 9000, 50.0f);
        expect (beyond.bandEnergies[3] > 0.5f && isZero ({ {}, beyond.transientStrength, beyond.spectralCentroid }));
    }
};

LabeledHitDatabaseTests labeledHitDatabaseTests;
ClassificationServiceTests classificationServiceTests;

} // namespace
} // namespace kv5
