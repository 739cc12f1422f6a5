#include "classification/ml/TrainingDataStore.h"

#include "core/Text.h"
#include "support/FullDisk.h"
#include "support/RecordedLog.h"
#include "support/TemporaryFolder.h"

namespace kv5::ml
{
namespace
{

struct TrainingDataStoreTests : juce::UnitTest
{
    TrainingDataStoreTests() : UnitTest ("TrainingDataStore", "classification") {}

    void runTest() override
    {
        const RecordedLog log;

        beginTest ("keeps one sample for each path, in its place, across restarts");
        {
            const TemporaryFolder folder;
            const auto oddPath = utf8 ("/Bässe \"1\"\\🥁.wav");
            {
                TrainingDataStore store (folder.get());
                store.addSample ({}, 0, "/gone.wav");
                store.addCustomCategorySample ({}, "old", oddPath);
                store.addCustomCategorySample ({}, "mine", "/b.wav");
                store.addSample ({}, 6, {});
                store.addSample ({ NAN, INFINITY }, 11, {});
                store.removeSamplesForFile ("/gone.wav");
                store.addSample ({ 123.456f }, 2, oddPath);
                expectEquals (store.getNewSamplesSinceTraining(), 6);
            }

            TrainingDataStore store (folder.get());
            store.addCustomCategorySample ({}, "other", "/b.wav");
            const auto samples = store.getSamples();
            expectEquals ((int) samples.size(), 4);
            expect (samples[0].filePath == oddPath && samples[0].label == 2 && samples[0].customCategoryId == "old");
            expectEquals (samples[0].features.dominantFrequency, 123.456f);
            expect (samples[0].timestamp > juce::Time (2020, 0, 1, 0, 0));
            expect (samples[3].features.dominantFrequency == 1000.0f && samples[3].features.spectralFlatness == 0.5f);
            expect (store.getCountsByTag() == std::map<HitTags, int> { { 0, 2 }, { HitTag::H, 1 }, { HitTag::CUSTOM, 1 } });
            expect (store.getCountsByCustomCategory() == std::map<juce::String, int> { { "other", 1 } });
            expect (store.getClassCounts() == std::array { 0, 0, 1, 0, 0, 0, 1 });
        }

        beginTest ("tags decide the class, and what arrives during a training stays new");
        {
            const TemporaryFolder folder;
            TrainingDataStore store (folder.get());

            for (const auto& [tags, label] : { std::pair (0x3, 0), { 0x6, 1 }, { 0x88, 3 }, { 0x18, 4 }, { 0x10, 5 }, { 0x20, 6 }, { 0, 6 } })
            {
                store.addSampleWithTags ({}, (HitTags) tags, {});
                expectEquals (store.getSamples().back().label, label);
            }

            const auto snapshot = store.getSnapshot();
            store.addSample ({}, 0, {});
            store.markTrainedOn (snapshot);
            expectEquals (store.getNewSamplesSinceTraining(), 1);
        }

        beginTest ("reads old and incomplete files");
        {
            const TemporaryFolder folder;
            folder.getChildFile ("ml_training_data.json")
                .appendText (R"({"version": 1, "samples": [{"features": {"mfcc1": 2, "rmsEnergy": 1e300}, "tags": 65538}, 3, [], {}]})");

            const auto samples = TrainingDataStore (folder.get()).getSamples();
            expectEquals ((int) samples.size(), 2);
            expect (samples[0].features.mfcc1 == 2.0f && samples[0].features.dominantFrequency == 0.0f && samples[0].tags == HitTag::S);
            expectEquals (samples[0].features.rmsEnergy, 0.1f);
            expectEquals (samples[1].features.dominantFrequency, 1000.0f);
        }

        beginTest ("neither a file of a newer version nor a full disk costs a sample");
        {
            const TemporaryFolder folder;
            const juce::String newer (R"({"version": 3, "samples": [1]})");
            folder.getChildFile ("ml_training_data.json").appendText (newer);
            TrainingDataStore store (folder.get());

            for (int i = 0; i < 10; ++i)
                store.addSample ({}, 0, {});

            expect (store.save());
            expectEquals (folder.get().findChildFiles (juce::File::findFiles, false, "*.unreadable-*")[0].loadFileAsString(), newer);

            store.addSample ({}, 1, {});
            const auto numSaves = log.count ("Save complete");
            const FullDisk full (2048);
            expect (! store.save());
            expectEquals (log.count ("Save complete"), numSaves);
            expectEquals (juce::JSON::parse (store.getStorageFile())["samples"].size(), 10);
        }
    }
};

TrainingDataStoreTests trainingDataStoreTests;

} // namespace
} // namespace kv5::ml
