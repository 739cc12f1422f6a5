#include "core/AppSettings.h"
#include "pages/settings/LearningModelPanel.h"
#include "support/FullDisk.h"
#include "support/MessageLoop.h"
#include "support/TemporaryFolder.h"
#include "support/Widgets.h"

#include <future>

namespace kv5
{

namespace
{
/** A panel over a classifier and a database of its own, with a user who answers every question alike. */
struct Classroom
{
    Classroom()
    {
        panel->showAlert = [this] (const juce::MessageBoxOptions& box, std::function<void (int)> onClosed)
        {
            if (box.getNumButtons() == 2)
                onClosed (agrees ? 1 : 0);
            else
                message = box.getTitle() + ": " + box.getMessage();
        };
    }

    void teach (int numSamples)
    {
        while (classifier.getTrainingSampleCount() < numSamples)
            classifier.recordCorrection (ml::DrumFeatures(), classifier.getTrainingSampleCount() % 2 == 0 ? DrumCategory::Kick : DrumCategory::Snare, {});
    }

    void labelHit()
    {
        ml::LabeledHit hit;
        hit.userTags = ml::HitTag::K;
        hits.addLabeledHit (hit);
    }

    juce::String nextMessage()
    {
        pumpMessagesUntil ([this] { return message.isNotEmpty(); });
        return std::exchange (message, {});
    }

    TemporaryFolder folder;
    ml::DrumMLClassifier classifier { folder.get() };
    ml::LabeledHitDatabase hits { folder.getChildFile ("data/labeled_hits.json") };
    std::unique_ptr<LearningModelPanel> panel = std::make_unique<LearningModelPanel> (classifier, hits);
    bool agrees = true;
    juce::String message;
};
} // namespace

struct LearningModelPanelTests : juce::UnitTest
{
    LearningModelPanelTests() : UnitTest ("LearningModelPanel", "pages") {}

    void runTest() override
    {
        testStatistics();
        testTraining();
        testFiles();
    }

    void testStatistics()
    {
        beginTest ("rows count single labels and custom categories, also deleted ones");
        {
            CustomCategory shaker;
            shaker.name = "Shaker";
            shaker.id = juce::Uuid ("00000000000000000000000000000001");

            const auto rows = summariseTraining ({ { ml::HitTag::K, 2 }, { ml::HitTag::K | ml::HitTag::S, 8 }, { ml::HitTag::CUSTOM, 5 } },
                                                 { { shaker.id.toString(), 4 }, { "gone", 1 } }, { shaker });
            juce::String text;

            for (const auto& row : rows)
                if (row.count > 0)
                    text << row.name << " " << row.count << " " << row.ratio << ";";

            expectEquals ((int) rows.size(), 9);
            expectEquals (text, juce::String ("KICK 2 0.25;Shaker 4 0.5;[Deleted] 1 0.125;"));
        }

        beginTest ("labelled hits are placed by brightness and decay, inside the plot");
        {
            std::vector<ml::LabeledHit> hits (2);
            hits[1].userTags = ml::HitTag::S | ml::HitTag::K;
            hits[1].fingerprint.bandEnergies = { 0.2f, 0.1f, 0.3f, 0.3f, 0.1f, 0.0f };
            hits[1].fingerprint.decayFactor = -2.0f;

            const auto points = projectHits (hits);
            expectEquals ((int) points.size(), 1);
            expectWithinAbsoluteError (points[0].x, 0.25f, 0.001f);
            expectEquals (points[0].y, 1.0f);
            expect (points[0].colour == juce::Colour (0xffff4444));
        }
    }

    void testTraining()
    {
        beginTest ("a retrain reports what happened, and the boxes reach the classifier");
        {
            Classroom room;
            auto& button = findButton (*room.panel, "Force Retrain Now");
            const std::pair<int, const char*> cases[] = { { 49, "Not Enough Data: Need at least 50 training samples to train the model.\nCurrent samples: 49" },
                                                          { 50, "Retrain Complete: Model has been retrained with 50 samples." } };

            for (const auto& [numSamples, message] : cases)
            {
                room.teach (numSamples);
                button.onClick();
                expect (button.isEnabled() == (numSamples < 50));
                expectEquals (room.nextMessage(), juce::String (message));
                expect (button.isEnabled() && button.getButtonText() == "Force Retrain Now");
            }

            const auto boxes = findWidgets<juce::ComboBox> (*room.panel);
            boxes[0]->setSelectedId (90, juce::sendNotificationSync);
            boxes[1]->setSelectedId (10, juce::sendNotificationSync);
            expectEquals (room.classifier.confidenceThreshold.load(), 0.9f);

            room.classifier.getModelFile().deleteFile();
            room.teach (60);
            expect (room.classifier.getModelFile().existsAsFile(), "no training after ten corrections");

            LearningModelPanel reopened (room.classifier, room.hits);
            deliverPostedMessages();
            expectEquals (room.classifier.confidenceThreshold.load(), 0.9f);
            expectEquals (findWidgets<juce::ComboBox> (reopened)[0]->getText(), juce::String ("90%"));
        }

        beginTest ("samples of custom categories alone train nothing, and the panel says that it failed");
        {
            Classroom room;

            for (int i = 0; i < 50; ++i)
                room.classifier.recordCustomCategoryCorrection (ml::DrumFeatures(), "shaker", {});

            room.panel->onForceRetrain();
            expectEquals (room.nextMessage(), juce::String ("Retrain Failed: The model could not be trained."));
        }

        beginTest ("clearing empties memory and disk, only when confirmed, also when the dialog closes while the classifier is busy");
        {
            Classroom room;
            room.teach (50);
            room.labelHit();
            room.hits.save();

            room.agrees = false;
            room.panel->onClear();
            room.panel->refreshData();
            expectEquals (room.panel->getTotalSamples() + room.hits.getLabeledCount(), 51);

            std::promise<void> release;
            auto isIdle = false;
            room.classifier.runInBackground ([&] (const Worker::Job&) { release.get_future().wait(); });
            room.agrees = true;
            room.panel->onClear();
            room.panel = nullptr;
            release.set_value();
            room.classifier.runInBackground ([&] (const Worker::Job& job) { job.post ([&] { isIdle = true; }); });
            expect (pumpMessagesUntil ([&] { return isIdle; }));

            expect (! room.classifier.isMLReady());
            expectEquals (room.classifier.getTrainingSampleCount() + room.hits.getLabeledCount(), 0);
            expect (room.folder.get().findChildFiles (juce::File::findFiles, true).isEmpty());
        }
    }

    void testFiles()
    {
        beginTest ("unsaved hits travel by export and import, which keeps those it replaces; a failure changes nothing and says so");
        {
            Classroom here, there;
            const auto file = here.folder.getChildFile ("export.json");
            file.replaceWithText (R"({"other": []})");

            here.panel->onExport();
            expect (here.nextMessage().startsWith ("Nothing to Export"));
            here.labelHit();

            {
                const FullDisk fullDisk (10);
                here.panel->exportDatabase (file);
                expect (here.nextMessage().startsWith ("Export Failed"));
            }

            here.panel->importDatabase (file);
            expect (here.nextMessage().startsWith ("Import Failed"));
            expect (file.loadFileAsString().contains ("other"));

            file.deleteFile();
            here.panel->exportDatabase (here.folder.getChildFile ("export")); // the import's chooser shows only ".json"
            expectEquals (here.nextMessage(), "Export Complete: Database exported to:\n" + file.getFullPathName());
            there.labelHit();
            there.labelHit();
            there.panel->importDatabase (file);
            expect (there.nextMessage().startsWith ("Import Complete"));
            expectEquals (there.hits.getLabeledCount(), 1);

            const auto replaced = there.folder.get().findChildFiles (juce::File::findFiles, true, "*.replaced-*.json");
            expect (replaced.size() == 1 && ml::LabeledHitDatabase (replaced.getFirst()).getLabeledCount() == 2);
        }

        beginTest ("clearing the manual classifications leaves the other settings");
        {
            Classroom room;
            withAppSettings ([] (juce::PropertiesFile& settings)
                             {
                                 for (const auto* key : { "sampleClassifications", "folderClassifications", "unrelated" })
                                     settings.setValue (key, "/a.wav:0:ffff0000||/b.wav:1:ff00ff00|");
                             });

            room.panel->switchSubTab (LearningModelPanel::manualTab);
            expectEquals (room.panel->getManualCount(), 2);

            room.panel->onClearManual();
            expect (room.nextMessage().startsWith ("Done"));
            expectEquals (room.panel->getManualCount(), 0);

            withAppSettings ([this] (juce::PropertiesFile& settings)
                             {
                                 expect (settings.containsKey ("unrelated") && ! settings.containsKey ("folderClassifications"));
                                 settings.removeValue ("unrelated");
                             });
        }

        beginTest ("custom categories can be deleted however many there are");
        {
            Classroom room;
            auto& manager = CustomCategoryManager::getInstance();
            manager.replaceAll (std::vector<CustomCategory> (12));

            room.panel->setSize (680, 390);
            room.panel->switchSubTab (LearningModelPanel::customTab);
            auto& button = findButton (*room.panel, "Delete All Custom Categories");
            expect (button.isVisible() && button.getHeight() == 35 && room.panel->getLocalBounds().contains (button.getBounds()));

            button.onClick();
            expect (room.nextMessage().startsWith ("Done"));
            expect (manager.getCategories().empty() && ! manager.getConfigFile().exists());
        }
    }
};

static LearningModelPanelTests learningModelPanelTests;

} // namespace kv5
