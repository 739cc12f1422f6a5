#include "classification/MetadataStore.h"
#include "support/FullDisk.h"
#include "support/TemporaryFolder.h"

namespace kv5
{

struct MetadataStoreTests : juce::UnitTest
{
    MetadataStoreTests() : UnitTest ("MetadataStore", "classification") {}

    void runTest() override
    {
        const TemporaryFolder folder;
        const auto kick = folder.getChildFile ("kick.wav"), loop = folder.getChildFile ("deep/loop.wav");
        const auto sidecar = folder.getChildFile ("kick.wav.kv5meta");

        auto record = makeFileAndRecord (kick);
        record.drumType = DrumAnalyzer::DrumSubType::Kick808;
        record.color = juce::Colour (0xfe123456);
        record.dominantFrequency = 55.1f;
        record.slicePositions = { 0.1f, 0.75f };
        record.tags = { "dry", "deep" };

        beginTest ("a record comes back whole from its sidecar");
        MetadataStore store;
        expect (store.store (kick, record) && store.hasValidMetadata (kick));
        expectEquals ((juce::int64) juce::JSON::parse (sidecar)["colorARGB"], (juce::int64) 0xfe123456);

        const auto loaded = MetadataStore().load (kick).value_or (SampleMetadata());
        expectEquals (juce::JSON::toString (loaded.toVar()), juce::JSON::toString (record.toVar()));
        expect (loaded.slicePositions == record.slicePositions && loaded.tags == record.tags);

        beginTest ("a full disk changes neither sidecar nor cache");
        {
            const FullDisk fullDisk (100);
            expect (! store.store (kick, {}));
        }
        expect (MetadataStore().load (kick).has_value() && store.findByDrumType (record.drumType).size() == 1);

        beginTest ("preloading takes the valid records, and queries find them");
        auto loopRecord = makeFileAndRecord (loop);
        loopRecord.isLoop = true;
        loopRecord.bpm = 120.0f;
        store.storeBatch ({ { loop.getFullPathName(), loopRecord }, { folder.getChildFile ("gone.wav").getFullPathName(), loopRecord } });

        for (const auto recursive : { false, true })
        {
            store.clearCache();
            store.preloadDirectory (folder.get(), recursive);
            expectEquals ((int) store.getCacheSize(), recursive ? 2 : 1);
        }

        expect (store.findLoops() == std::vector { loop.getFullPathName() } && store.findByTempoRange (120.0f, 120.0f) == store.findLoops());

        beginTest ("damaged sidecars and those of other versions give nothing");
        const auto sound = sidecar.loadFileAsString();

        for (const auto& text : { juce::String(), juce::String ("{ broken"), juce::String ("[1]"), sound.replace ("\"version\": 1", "\"version\": 2"),
                                  sound.replace ("\"version\"", "\"other\"") })
        {
            sidecar.replaceWithText (text);
            expect (! MetadataStore().load (kick), text);
        }

        beginTest ("a changed audio file makes its record stale");
        sidecar.replaceWithText (sound);
        kick.setLastModificationTime (juce::Time::getCurrentTime() + juce::RelativeTime::hours (1));
        expect (! store.hasValidMetadata (kick));
        expectEquals ((int) store.loadBatch ({ kick, loop }).size(), 1);
        expectEquals ((int) store.getCacheSize(), 1);

        beginTest ("removing takes the sidecar and leaves the audio");
        expect (store.remove (loop) && store.remove (loop) && ! store.load (loop) && loop.existsAsFile());
    }

    static SampleMetadata makeFileAndRecord (const juce::File& file)
    {
        file.create();
        file.appendText ("audio");

        SampleMetadata record;
        record.fileSize = file.getSize();
        record.lastModified = file.getLastModificationTime().toMilliseconds();
        return record;
    }
};

static MetadataStoreTests metadataStoreTests;

} // namespace kv5
