#include "pages/browser/markings/SampleAnalyser.h"
#include "core/DataPaths.h"
#include "core/TaggedLog.h"
#include "core/Text.h"
#include "ui/ProgressWindow.h"
#include "classification/ml/DrumMLClassifier.h"

namespace kv5
{

namespace
{
constexpr TaggedLog logLine { "[Browser] " };

constexpr double postIntervalMs = 100.0;

struct AnalysedSample
{
    int index;
    SampleAnalysis analysis;
    LearnedCategory learned;
};

juce::File getAnalysisCacheFile()
{
    return DataPaths::getUserDataDirectory().getChildFile ("cache/analysis_cache.json");
}

/** Measures the sample's features into its analysis when they are needed and not yet known. */
LearnedCategory askClassifier (const juce::File& file, SampleAnalysis& analysis)
{
    const auto& classifier = ml::DrumMLClassifier::getInstance();
    const auto model = classifier.getModel();

    if (! analysis.features && isMatterForModel (analysis, *model))
        analysis.features = ml::FeatureExtractor().extractFeatures (file);

    return askModel (analysis, *model, classifier.confidenceThreshold);
}

void logStatusOf (const ml::DrumMLClassifier& classifier)
{
    logLine ("[ML] Training samples: " + juce::String (classifier.getTrainingSampleCount()));
    logLine ("[ML] Ready: " + yesOrNo (classifier.isMLReady()));
    logLine ("[ML] Confidence threshold: " + juce::String (classifier.confidenceThreshold.load(), 2));
    logLine ("[ML] Samples still needed: " + juce::String (classifier.getSamplesNeededForTraining()));

    for (const auto& [tags, count] : classifier.getCountsByTag())
        logLine ("[ML]   " + ml::getTagString (tags) + ": " + juce::String (count));
}

/** One training for all, on the classifier's worker. */
void enqueueCorrections (ml::DrumMLClassifier& classifier, const ManualCategory& manual, const std::vector<juce::File>& files)
{
    if (manual.isBuiltIn())
    {
        ml::DrumMLClassifier::LabelledFiles labelled;

        for (const auto& file : files)
            labelled.emplace_back (file, manual.category);

        classifier.enqueueBatchTraining (labelled);
    }
    else if (manual.customId.isNotEmpty())
    {
        classifier.enqueueCustomCategoryTraining (files, manual.customId);
    }
}

/** Not for the message thread: the classifier may train. */
void recordCorrection (ml::DrumMLClassifier& classifier, const ManualCategory& manual, const juce::File& file)
{
    if (manual.isBuiltIn())
        classifier.recordCorrection (file, manual.category);
    else if (manual.customId.isNotEmpty())
        classifier.recordCustomCategoryCorrection (file, manual.customId);
}
} // namespace

//==============================================================================
void SampleAnalyser::analyseListing (juce::Array<juce::File> listing)
{
    analysisRunning_ = true;

    if (analysisCacheLoaded_)
        run (std::move (listing));
    else
        waitingListing_ = std::move (listing);
}

void SampleAnalyser::run (juce::Array<juce::File> listing)
{
    const auto show = [this] (const std::vector<AnalysedSample>& results)
    {
        for (const auto& [index, analysis, learned] : results)
            onAnalysed (index, analysis, learned);
    };

    const auto finish = [this]
    {
        analysisRunning_ = false;
        onListingDone();
    };

    auto known = markings_.getAnalysesOf (listing);

    eqProcessor_.replace ([files = std::move (listing), cache = std::move (known), show, finish] (const Worker::Job& job)
                          {
                              std::vector<AnalysedSample> batch;
                              auto lastPostMs = juce::Time::getMillisecondCounterHiRes();

                              const auto postBatch = [&]
                              {
                                  job.post ([show, results = std::exchange (batch, {})] { show (results); });
                                  lastPostMs = juce::Time::getMillisecondCounterHiRes();
                              };

                              for (int index = 0; index < files.size() && ! job.shouldStop(); ++index)
                              {
                                  if (auto analysis = analyseSample (files[index], cache, job.stopCheck()))
                                  {
                                      const auto learned = askClassifier (files[index], *analysis);
                                      batch.push_back ({ index, *analysis, learned });
                                  }

                                  if (juce::Time::getMillisecondCounterHiRes() - lastPostMs >= postIntervalMs)
                                      postBatch();
                              }

                              postBatch();
                              job.post (finish);
                          });
}

void SampleAnalyser::stopAnalysis()
{
    eqProcessor_.cancel();

    // Half of a large library is minutes of work.
    if (std::exchange (analysisRunning_, false))
        saveAnalysisCacheToDisk();
}

void SampleAnalyser::refreshLearnedCategories (const juce::Array<juce::File>& samples)
{
    std::vector<std::pair<juce::String, SampleAnalysis>> measured;

    for (const auto& file : samples)
        if (const auto* known = markings_.findAnalysis (file.getFullPathName()); known != nullptr && known->features)
            measured.emplace_back (file.getFullPathName(), *known);

    if (measured.empty())
        return;

    const auto show = [this] (const std::vector<std::pair<juce::String, LearnedCategory>>& answers)
    {
        std::unordered_set<juce::String> changed;

        for (const auto& [path, learned] : answers)
            if (markings_.rememberLearned (path, learned))
                changed.insert (path);

        onMarked (changed);
    };

    eqProcessor_.add ([samplesToAsk = std::move (measured), show] (const Worker::Job& job)
                      {
                          const auto& classifier = ml::DrumMLClassifier::getInstance();
                          const auto model = classifier.getModel();
                          std::vector<std::pair<juce::String, LearnedCategory>> answers;

                          for (const auto& [path, analysis] : samplesToAsk)
                              answers.emplace_back (path, askModel (analysis, *model, classifier.confidenceThreshold));

                          job.post ([show, results = std::move (answers)] { show (results); });
                      });
}

//==============================================================================
void SampleAnalyser::analyseLater (const juce::File& sample)
{
    classificationWorker_.add ([this, sample] (const Worker::Job& job)
                               {
                                   auto analysis = analyseSample (sample, {}, job.stopCheck());

                                   if (! analysis)
                                       return;

                                   const auto learned = askClassifier (sample, *analysis);
                                   job.post ([this, sample, path = sample.getFullPathName(), analysis, learned]
                                             {
                                                 markings_.rememberAnalysis (path, *analysis);
                                                 markings_.rememberLearned (path, learned);
                                                 onMarked ({ path });
                                                 refreshLearnedCategories ({ sample }); // there may be another model by now
                                             });
                               });
}

void SampleAnalyser::analyse (std::function<juce::Array<juce::File>()> findFiles, std::shared_ptr<JobProgress> progress, std::function<void (const AnalysedFiles&)> onDone)
{
    classificationWorker_.add ([findFiles, progress, onDone, cache = markings_.getAnalysisCache()] (const Worker::Job& job)
                               {
                                   const auto shouldStop = [&] { return job.shouldStop() || progress->cancelled; };
                                   const auto files = shouldStop() ? juce::Array<juce::File>() : findFiles();
                                   AnalysedFiles analysed;

                                   for (int i = 0; i < files.size() && ! shouldStop(); ++i)
                                   {
                                       if (const auto analysis = analyseSample (files[i], cache, shouldStop))
                                           analysed.emplace_back (files[i], *analysis);

                                       progress->fraction = (i + 1.0) / files.size();
                                   }

                                   job.post ([results = std::move (analysed), progress, onDone]
                                             {
                                                 if (progress->cancelled)
                                                     logLine ("Classification cancelled");
                                                 else
                                                     onDone (results);
                                             });
                               });
}

//==============================================================================
void SampleAnalyser::teach (const ManualCategory& manual, std::vector<juce::File> files, bool trainsAtOnce)
{
    // By way of the worker, because the first to ask for the classifier loads it.
    classificationWorker_.add ([this, manual, taught = std::move (files), trainsAtOnce] (const Worker::Job& job)
                               {
                                   auto& classifier = ml::DrumMLClassifier::getInstance();

                                   if (manual.isAutomatic())
                                       classifier.runInBackground ([this, &classifier, taught, job] (const Worker::Job&)
                                                                   {
                                                                       classifier.forgetCorrections (taught);
                                                                       job.post ([this] { onCorrectionsForgotten(); });
                                                                   });
                                   else if (trainsAtOnce)
                                       enqueueCorrections (classifier, manual, taught);
                                   else
                                       classifier.runInBackground ([&classifier, manual, taught] (const Worker::Job&)
                                                                   {
                                                                       for (const auto& file : taught)
                                                                           recordCorrection (classifier, manual, file);
                                                                   });
                               });
}

void SampleAnalyser::moveCorrections (const MovedFiles& moves)
{
    classificationWorker_.add ([moves] (const Worker::Job&)
                               {
                                   auto& classifier = ml::DrumMLClassifier::getInstance();
                                   classifier.runInBackground ([&classifier, moves] (const Worker::Job&) { classifier.followMovedFiles (moves); });
                               });
}

void SampleAnalyser::logMLStatus()
{
    // On the worker, because the first to ask for the classifier loads it and may train it.
    classificationWorker_.add ([] (const Worker::Job& job)
                               {
                                   if (! job.shouldStop())
                                       logStatusOf (ml::DrumMLClassifier::getInstance());
                               });
}

//==============================================================================
void SampleAnalyser::loadAnalysisCacheFromDisk()
{
    classificationWorker_.add ([this, file = getAnalysisCacheFile()] (const Worker::Job& job)
                               {
                                   if (job.shouldStop())
                                       return;

                                   job.post ([this, stored = std::make_shared<AnalysisCache> (readAnalysisCache (file))]
                                             {
                                                 logLine ("Analysis cache: " + juce::String (stored->size()) + " files");
                                                 markings_.addAnalyses (std::move (*stored));

                                                 if (! std::exchange (analysisCacheLoaded_, true) && analysisRunning_)
                                                     run (std::exchange (waitingListing_, {}));
                                             });
                               });
}

void SampleAnalyser::saveAnalysisCacheToDisk()
{
    if (! analysisCacheLoaded_ || ! markings_.setAnalysesUnsaved (false))
        return;

    classificationWorker_.add ([this, file = getAnalysisCacheFile(), cache = markings_.getAnalysisCache()] (const Worker::Job& job)
                               {
                                   if (writeAnalysisCache (file, cache))
                                       return;

                                   logLine ("ERROR: Could not save " + file.getFullPathName());
                                   job.post ([this] { markings_.setAnalysesUnsaved (true); });
                               });
}

} // namespace kv5
