#include "classification/ml/DrumMLClassifier.h"

#include "audio/AudioFileIO.h"
#include "support/MessageLoop.h"
#include "support/RecordedLog.h"
#include "support/Signals.h"
#include "support/TemporaryFolder.h"
#include "support/WorkerHold.h"

namespace kv5::ml
{
namespace
{

juce::AudioBuffer<float> shortened (juce::AudioBuffer<float> sound)
{
    sound.setSize (1, 2048, true);
    return sound;
}

/** Corrections of made-up files that are low kicks and high snares in turn. */
void teach (DrumMLClassifier& classifier, int first, int count)
{
    for (int i = first; i < first + count; ++i)
        classifier.recordCorrection (DrumFeatures { (float) (i % 2 * 400 + i) }, (DrumCategory) (i % 2), "/" + juce::String (i) + ".wav");
}

struct DrumMLClassifierTests : juce::UnitTest
{
    DrumMLClassifierTests() : UnitTest ("DrumMLClassifier", "classification") {}

    void runTest() override
    {
        const TemporaryFolder sounds;
        DrumMLClassifier::LabelledFiles files;

        // Taught against the rules, so that only learning can give these answers.
        for (int i = 0; i < 60; ++i)
        {
            auto sound = shortened (i % 2 == 0 ? signals::kick() : signals::hat());
            sound.applyGain (0.3f + 0.01f * (float) i);
            files.emplace_back (sounds.getChildFile (juce::String (i) + ".wav"), i % 2 == 0 ? DrumCategory::Tom : DrumCategory::Perc);
            writeWav (files.back().first, sound, 0, sound.getNumSamples(), signals::sampleRate, 16, 1);
        }

        files[7].first.deleteFile();

        testRules();
        testRetraining();
        testQueue (files);
        testStopping (files);
        testBatches (files);
        testThreads();
    }

    void testRules()
    {
        beginTest ("the first rule that fits decides");
        const struct { float dominantHz, transientHz, flatness; DrumCategory category; } cases[] {
            { 150, 6000, 0.9f, DrumCategory::Kick },    { 5000, 249, 0.9f, DrumCategory::Kick },   { 5000, 6000, 0.6f, DrumCategory::HiHat },
            { 5000, 6000, 0.4f, DrumCategory::Cymbal }, { 500, 3001, 0.4f, DrumCategory::Cymbal }, { 200, 3500, 0.5f, DrumCategory::Snare },
            { 999, 250, 0.35f, DrumCategory::Tom },     { 1000, 900, 0.39f, DrumCategory::Tom },   { 1000, 900, 0.4f, DrumCategory::Perc },
            { 3000, 900, 0.1f, DrumCategory::Perc },
        };

        for (const auto& c : cases)
            expectEquals ((int) DrumMLClassifier::convertAnalyzerResult ({ c.dominantHz, c.flatness, 10.0f, c.transientHz }), (int) c.category);
    }

    void testRetraining()
    {
        const RecordedLog log;
        const TemporaryFolder folder;
        auto classifier = std::make_unique<DrumMLClassifier> (folder.get());
        auto untouched = std::make_unique<DrumMLClassifier> (folder.get());
        const auto modelFile = classifier->getModelFile();

        const auto restart = [&] (const std::function<void()>& meanwhile)
        {
            classifier.reset();
            meanwhile();
            classifier = std::make_unique<DrumMLClassifier> (folder.get());
        };

        beginTest ("trains at the 50th sample and after every 20 corrections");
        teach (*classifier, 0, 49);
        classifier->recordCorrection (folder.getChildFile ("missing.wav"), DrumCategory::Kick);
        expectEquals (classifier->getStatusString(), juce::String ("Need 1 more samples"));
        expect (! classifier->forceRetrain() && ! modelFile.exists());
        expectEquals (juce::JSON::parse (classifier->getTrainingDataFile())["samples"].size(), 49);

        teach (*classifier, 49, 1);
        expectEquals (classifier->getStatusString(), juce::String ("ML Active (50 samples)"));
        expect (modelFile.existsAsFile());

        for (int i = 1; i <= 20; ++i)
        {
            classifier->recordCorrectionWithTags ({}, HitTag::H, "loop");
            expectEquals (log.count ("Training complete!"), i < 20 ? 1 : 2);
        }

        beginTest ("the model survives a restart and the end of an untouched second program, and a lost one is trained anew");
        restart ([&] { untouched.reset(); });
        expectEquals (classifier->getStatusString(), juce::String ("ML Active (51 samples)"));
        expect (classifier->getModel()->hasExampleLike ({}, (int) DrumCategory::HiHat));
        expectEquals (log.count ("Training complete!"), 2);

        restart ([&] { modelFile.replaceWithText ("{ cut off"); });
        expect (classifier->isMLReady());
        expectEquals (log.count ("Training complete!"), 3);

        beginTest ("corrections that are taken back, even of files that have moved, leave the model, which goes with the last of a class");
        classifier->followMovedFiles ({ { juce::File ("/0.wav"), juce::File ("/1.wav") }, { juce::File ("/1.wav"), juce::File ("/moved.wav") } });
        classifier->forgetCorrections ({ juce::File ("/0.wav") });
        expectEquals (log.count ("Training complete!"), 3);
        classifier->forgetCorrections ({ juce::File ("/moved.wav") });
        expectEquals (classifier->getModel()->trainingSampleCount, 50);
        const auto numSaved = log.count ("Saved model to: ");
        classifier->forgetCorrections ({ juce::File ("/1.wav") });
        expectEquals ((int) classifier->getModel()->examples.size(), 49);
        expectEquals (log.count ("Saved model to: "), numSaved);
        restart ([] {});
        expectEquals (classifier->getStatusString(), juce::String ("ML Active (49 samples)"));

        std::vector<juce::File> snares;

        for (int i = 3; i < 50; i += 2)
            snares.emplace_back ("/" + juce::String (i) + ".wav");

        classifier->forgetCorrections (snares);
        restart ([] {});
        expectEquals (classifier->getStatusString(), juce::String ("Need 25 more samples"));

        beginTest ("what was cleared doesn't come back");
        expect (classifier->clearTrainingData());
        expect (! classifier->isMLReady() && ! modelFile.exists() && ! classifier->getTrainingDataFile().exists());
        restart ([] {});
        expectEquals (classifier->getStatusString(), juce::String ("Need 50 more samples"));
    }

    void testQueue (const DrumMLClassifier::LabelledFiles& files)
    {
        beginTest ("a queued folder teaches the model, with one save and one training");
        const RecordedLog log;
        const TemporaryFolder folder;
        DrumMLClassifier classifier (folder.get());
        const auto kick = files[0].first, missing = files[7].first;

        const auto untrained = classifier.classify (kick);
        expect (! untrained.mlReady && ! untrained.usedML && untrained.category == DrumCategory::Other);
        expect (untrained.ruleCategory == DrumCategory::Kick && untrained.ruleConfidence == 0.6f);

        classifier.enqueueBatchTraining ({});
        classifier.enqueueBatchTraining (files);
        classifier.enqueueCustomCategoryTraining ({ missing }, "mine");
        expect (pumpMessagesUntil ([&] { return classifier.getNumPendingJobs() == 0; }));

        for (const auto* line : { "Progress: 50/60", "Standard batch complete: 59/60", "Custom category batch complete: 0/1", "Save complete",
                                  "=== TRAINING MODEL ===" })
            expectEquals (log.count (line), 1, line);

        beginTest ("the model's answer is given however unsure, and is used from the threshold on");
        const auto unsure = classifier.classify (kick);
        expect (unsure.mlReady && ! unsure.usedML && unsure.category == DrumCategory::Tom && unsure.ruleCategory == DrumCategory::Kick);

        classifier.setConfidenceThreshold (unsure.confidence);
        expect (classifier.classify (kick).usedML);
        expect (classifier.classify (files[1].first).category == DrumCategory::Perc);
        expect (! classifier.classify (missing).mlReady);
    }

    void testStopping (const DrumMLClassifier::LabelledFiles& files)
    {
        beginTest ("quitting ends a job early, and keeps what it had recorded and the corrections that waited behind it");
        const TemporaryFolder folder;
        WorkerHold hold ("Added sample #3 ", "Stopping background training worker");
        {
            DrumMLClassifier classifier (folder.get());
            classifier.enqueueBatchTraining (files);
            classifier.enqueueCustomCategoryTraining ({ files[0].first }, "never");
            classifier.runInBackground ([&] (const Worker::Job&) { teach (classifier, 100, 1); });
            expect (pumpMessagesUntil ([&] { return classifier.getTrainingSampleCount() == 3; }));
        }

        const TrainingDataStore stored (folder.get());
        expectEquals (stored.getSampleCount(), 4);
        expect (stored.getCountsByCustomCategory().empty());
    }

    void testBatches (const DrumMLClassifier::LabelledFiles& files)
    {
        beginTest ("batches on the calling thread tell their progress and skip missing files");
        const RecordedLog log;
        const TemporaryFolder folder;
        DrumMLClassifier classifier (folder.get());
        std::vector<float> progress;

        expectEquals (classifier.recordCorrectionBatch ({ files.begin() + 5, files.begin() + 9 }, [&] (float done) { progress.push_back (done); }), 3);
        expect (progress == std::vector { 0.25f, 0.5f, 1.0f });
        expectEquals (classifier.recordCustomCategoryBatch ({ files[5].first, files[7].first }, "mine"), 1);
        expect (classifier.getCountsByTag() == std::map<HitTags, int> { { HitTag::T, 2 }, { HitTag::CUSTOM, 1 } });
        expectEquals (juce::JSON::parse (classifier.getTrainingDataFile())["samples"][0]["customCategoryId"].toString(), juce::String ("mine"));
    }

    void testThreads()
    {
        beginTest ("classifying never meets half a model while others train and correct");
        const RecordedLog log;
        const TemporaryFolder folder;
        DrumMLClassifier classifier (folder.get());
        teach (classifier, 0, 50);

        const auto kick = shortened (signals::kick());
        std::atomic<bool> isDone { false }, metBadModel { false };
        std::vector<std::thread> threads;

        for (int i = 0; i < 3; ++i)
            threads.emplace_back ([&, i]
                                  {
                                      do
                                      {
                                          if (i == 0 ? ! classifier.forceRetrain() : classifier.classify (kick, signals::sampleRate).confidence < 0.5f)
                                              metBadModel = true;
                                      } while (! isDone);
                                  });

        teach (classifier, 50, 25);
        isDone = true;

        for (auto& thread : threads)
            thread.join();

        expect (! metBadModel);
        expectEquals (juce::JSON::parse (classifier.getTrainingDataFile())["samples"].size(), 75);
    }
};

DrumMLClassifierTests drumMLClassifierTests;

} // namespace
} // namespace kv5::ml
