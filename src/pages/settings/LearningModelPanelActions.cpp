#include "pages/settings/LearningModelPanel.h"
#include "core/AppSettings.h"
#include "core/ErrorText.h"
#include "core/SafeFiles.h"
#include "core/TaggedLog.h"
#include "pages/browser/markings/StoredClassifications.h"
#include "pages/browser/SampleBrowserPage.h"
#include "ui/DialogWindows.h"

namespace kv5
{

namespace
{
constexpr TaggedLog logLine { "[LearningModelPanel] " };

/** What the work throws counts as a failure, so that the user always hears of the outcome. */
bool succeeds (const std::function<bool()>& work)
{
    try
    {
        return work();
    }
    catch (const std::exception& error)
    {
        logLine ("EXCEPTION: " + describeError (error));
        return false;
    }
}

/** Runs something that deletes files, and logs those of the given ones that have gone. */
bool deleteLogged (juce::Array<juce::File> files, const std::function<bool()>& deleteThem)
{
    files.removeIf ([] (const juce::File& file) { return ! file.existsAsFile(); });
    const auto deleted = deleteThem();

    for (const auto& file : files)
        if (! file.exists())
            logLine ("Deleted: " + file.getFullPathName());

    return deleted;
}

juce::MessageBoxOptions messageBox (juce::MessageBoxIconType icon, const juce::String& title, const juce::String& message)
{
    return juce::MessageBoxOptions().withIconType (icon).withTitle (title).withMessage (message);
}
} // namespace

//==============================================================================
void LearningModelPanel::onForceRetrain()
{
    const auto numSamples = classifier.getTrainingSampleCount();

    if (classifier.getSamplesNeededForTraining() > 0)
    {
        inform ("Not Enough Data", "Need at least " + juce::String (ml::GradientBoostingModel::minTrainingSamples)
                                       + " training samples to train the model.\nCurrent samples: " + juce::String (numSamples));
        return;
    }

    retrainButton.setEnabled (false);
    retrainButton.setButtonText ("Retraining...");

    // Corrections that are queued before the training add to the samples.
    const auto numTrainedOn = std::make_shared<int> (0);

    runOnClassifier ([numTrainedOn] (ml::DrumMLClassifier& learner)
                     {
                         *numTrainedOn = learner.getTrainingSampleCount();
                         return learner.forceRetrain();
                     },
                     [this, numTrainedOn] (bool trained) { finishRetrain (trained, *numTrainedOn); });
}

void LearningModelPanel::finishRetrain (bool trained, int numSamples)
{
    retrainButton.setEnabled (true);
    retrainButton.setButtonText (retrainButtonText);
    refreshData();

    if (trained)
        inform ("Retrain Complete", "Model has been retrained with " + juce::String (numSamples) + " samples.");
    else
        warn ("Retrain Failed", "The model could not be trained.");
}

//==============================================================================
void LearningModelPanel::onExport()
{
    if (hitDatabase.getLabeledCount() == 0)
        return inform ("Nothing to Export", "There is nothing to export: no hits have been labeled in the learn dialog yet.");

    chooseDatabaseFile ("Export Database", juce::FileBrowserComponent::saveMode | juce::FileBrowserComponent::warnAboutOverwriting,
                        [this] (const juce::File& file) { exportDatabase (file); });
}

void LearningModelPanel::onImport()
{
    chooseDatabaseFile ("Import Database", juce::FileBrowserComponent::openMode, [this] (const juce::File& file) { importDatabase (file); });
}

void LearningModelPanel::exportDatabase (const juce::File& chosen)
{
    // The import offers no other files. The chooser has asked whether to replace the chosen one only.
    const auto target = chosen.hasFileExtension ("json") ? chosen : nextFreeFile (chosen.getParentDirectory(), chosen.getFileName(), ".json");

    fileWorker.add ([this, target] (const Worker::Job& job)
                    {
                        if (succeeds ([&] { return hitDatabase.exportTo (target); }))
                            job.post ([this, target] { inform ("Export Complete", "Database exported to:\n" + target.getFullPathName()); });
                        else
                            job.post ([this] { warn ("Export Failed", "Could not export the database."); });
                    });
}

void LearningModelPanel::importDatabase (const juce::File& source)
{
    fileWorker.add ([this, source] (const Worker::Job& job)
                    {
                        if (! succeeds ([&] { return hitDatabase.importFrom (source); }))
                            return job.post ([this] { warn ("Import Failed", "Could not import the database."); });

                        job.post ([this]
                                  {
                                      refreshData();
                                      inform ("Import Complete", "Database imported successfully.");
                                  });
                    });
}

//==============================================================================
void LearningModelPanel::onClear()
{
    confirm ("Clear All Training Data",
             "This will delete ALL training data and the trained model.\n\nThis action cannot be undone. Are you sure?",
             "Clear All",
             [this] { clearTrainingData(); });
}

void LearningModelPanel::onClearManual()
{
    confirm ("Clear Manual Classifications",
             "This will remove ALL per-file category overrides.\n\nSamples will revert to automatic ML/rule-based classification.\nThis action cannot be undone.",
             "Clear All",
             [this] { clearManualClassifications(); });
}

void LearningModelPanel::onClearCustom()
{
    confirm ("Delete All Custom Categories",
             "This will delete ALL custom category definitions.\n\nSamples previously classified with custom categories will need to be reclassified.\nThis action cannot be undone.",
             "Delete All",
             [this] { deleteCustomCategories(); });
}

void LearningModelPanel::clearTrainingData()
{
    const auto hitsCleared = deleteLogged ({ hitDatabase.getDatabaseFile() }, [this] { return hitDatabase.clear(); });
    clearButton.setEnabled (false);

    runOnClassifier ([] (ml::DrumMLClassifier& learner)
                     { return deleteLogged ({ learner.getTrainingDataFile(), learner.getModelFile() }, [&learner] { return learner.clearTrainingData(); }); },
                     [this, hitsCleared] (bool cleared)
                     {
                         clearButton.setEnabled (true);
                         refreshData();

                         if (! cleared || ! hitsCleared)
                             warn ("Clear Failed", "Some of the training data could not be deleted.");
                     });
}

void LearningModelPanel::clearManualClassifications()
{
    const auto saved = withAppSettings ([] (juce::PropertiesFile& settings)
                                        {
                                            settings.removeValue (StoredClassifications::samplesKey);
                                            settings.removeValue (StoredClassifications::foldersKey);
                                        });

    if (! saved)
        return warn ("Clear Failed", "The settings file could not be written.");

    SampleBrowserPage::forgetManualClassifications(); // or its next save would bring them back
    refreshManualCount();
    inform ("Done", "All manual classifications have been cleared.\n\nRestart the app or reload folders to see samples revert to auto-classification.");
}

void LearningModelPanel::deleteCustomCategories()
{
    auto& manager = CustomCategoryManager::getInstance();
    const auto file = manager.getConfigFile();

    if (! deleteLogged ({ file }, [&file] { return file.deleteFile(); }))
        return warn ("Delete Failed", "Could not delete " + file.getFullPathName());

    manager.load();
    refreshCustomCategories();
    inform ("Done", "All custom categories have been deleted.\n\nRestart the app or reload folders to see the changes.");
}

//==============================================================================
void LearningModelPanel::runOnClassifier (std::function<bool (ml::DrumMLClassifier&)> work, std::function<void (bool)> useResult)
{
    classifier.runInBackground ([&learner = classifier, work, useResult, alive = liveness.token()] (const Worker::Job& job)
                                {
                                    job.post ([useResult, alive, succeeded = succeeds ([&] { return work (learner); })]
                                              {
                                                  SampleBrowserPage::followClassifier();

                                                  if (alive)
                                                      useResult (succeeded);
                                              });
                                });
}

void LearningModelPanel::chooseDatabaseFile (const juce::String& title, int mode, std::function<void (const juce::File&)> useFile)
{
    chooser = makeFileChooser (title, juce::File(), "*.json");
    openFileChooser (*chooser, mode | juce::FileBrowserComponent::canSelectFiles, [useFile, alive = liveness.token()] (const juce::FileChooser& finished)
                     {
                         if (alive && finished.getResult() != juce::File())
                             useFile (finished.getResult());
                     });
}

void LearningModelPanel::confirm (const juce::String& title, const juce::String& message, const juce::String& yes, std::function<void()> action)
{
    showAlert (messageBox (juce::MessageBoxIconType::WarningIcon, title, message).withButton (yes).withButton ("Cancel"),
               [title, action, alive = liveness.token()] (int button)
               {
                   const auto isConfirmed = button == 1 && alive;
                   logLine (title + (isConfirmed ? ": confirmed" : ": cancelled"));

                   if (isConfirmed)
                       action();
               });
}

void LearningModelPanel::inform (const juce::String& title, const juce::String& message)
{
    logLine (title);
    showAlert (messageBox (juce::MessageBoxIconType::InfoIcon, title, message).withButton ("OK"), [] (int) {});
}

void LearningModelPanel::warn (const juce::String& title, const juce::String& message)
{
    logLine (title + ": " + message);
    showAlert (messageBox (juce::MessageBoxIconType::WarningIcon, title, message).withButton ("OK"), [] (int) {});
}

} // namespace kv5
