#include "core/DataPaths.h"
#include "core/TaggedLog.h"
#include "core/Text.h"
#include "classification/ml/DrumMLClassifier.h"
#include "pages/browser/EqDividerComponent.h"
#include "pages/browser/SampleTile.h"

namespace kv5
{

namespace
{
constexpr TaggedLog logLine { "[Browser] " };

constexpr double postIntervalMs = 100.0;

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
} // namespace

//==============================================================================
void SampleBrowserPage::createFrequencyChart()
{
    eqDivider_ = std::make_unique<EqDividerComponent>();
    addAndMakeVisible (*eqDivider_);

    const auto showFirstPage = [this]
    {
        currentPage_ = 0;
        refreshGrid();
    };

    const auto showOnly = [this, showFirstPage] (const std::set<int>& passing)
    {
        hasFrequencyFilter_ = eqDivider_->filtersByRangeOrCategory();
        frequencyFilterIndices_ = hasFrequencyFilter_ ? passing : std::set<int>();
        showFirstPage();
    };

    eqDivider_->onFrequencyRange = [this, showOnly] (float minHz, float maxHz, const std::set<int>& passing)
    {
        filterMinHz_ = minHz;
        filterMaxHz_ = maxHz;
        showOnly (passing);
    };

    eqDivider_->onCategory = [showOnly] (DrumCategory, const std::set<int>& passing) { showOnly (passing); };

    eqDivider_->onExcludedColours = [this, showFirstPage] (const std::set<int>& excluded)
    {
        excludedColours_ = excluded;
        showFirstPage();
    };
}

void SampleBrowserPage::clearChart()
{
    frequencyFilterIndices_.clear();
    excludedColours_.clear();
    hasFrequencyFilter_ = false;
    filterMinHz_ = lowestFilterHz;
    filterMaxHz_ = highestFilterHz;

    if (eqDivider_ != nullptr)
        eqDivider_->clearSamples();
}

void SampleBrowserPage::refillChartFromCache()
{
    auto numAdded = 0;

    for (int index = 0; index < files_.size(); ++index)
        numAdded += showInChart (index) ? 1 : 0;

    completeChart();
    logLine ("Chart refilled with " + juce::String (numAdded) + " samples");
    refreshLearnedCategories();
}

bool SampleBrowserPage::showInChart (int index)
{
    const auto& file = files_.getReference (index);
    const auto found = analysisCache_.find (file.getFullPathName());

    if (eqDivider_ == nullptr || found == analysisCache_.end() || found->second.silent)
        return false;

    const auto& analysis = found->second;
    const auto shown = eqWaveColorsByPath_.find (file.getFullPathName());

    eqDivider_->addSampleFrequency (index, analysis.frequency, file.getFileNameWithoutExtension(),
                                    shown != eqWaveColorsByPath_.end() ? shown->second : analysis.colour, analysis.subType);
    eqDivider_->setSampleIsLoop (index, analysis.isLoop);
    eqDivider_->setSampleMLCategory (index, shownCategoryOf (file.getFullPathName()));
    return true;
}

void SampleBrowserPage::completeChart()
{
    if (eqDivider_ != nullptr && ! analysisRunning_)
        eqDivider_->endProgressiveLoading();
}

void SampleBrowserPage::showMarkings (int index)
{
    showInChart (index);

    if (auto* tile = findTileForIndex (index))
    {
        tile->isManual_ = tile->wasMLConfident_ = false;
        tile->manualCategory_ = tile->mlCategory_ = DrumCategory::Unknown;
        applyStoredMarkings (*tile);
        tile->repaint();
    }
}

//==============================================================================
void SampleBrowserPage::startProgressiveEqDividerLoading()
{
    if (eqDivider_ == nullptr)
        return logLine ("[FAILED] No EQ divider component available");

    clearChart();
    analysisRunning_ = analysisUnfinished_ = true;

    if (analysisCacheLoaded_)
        analyseListing();
}

void SampleBrowserPage::analyseListing()
{
    eqProcessor_.replace ([this, files = files_, cache = analysisCache_] (const Worker::Job& job)
                          {
                              std::vector<AnalysedSample> batch;
                              auto lastPostMs = juce::Time::getMillisecondCounterHiRes();

                              const auto postBatch = [&]
                              {
                                  job.post ([this, results = std::exchange (batch, {})] { showAnalysed (results); });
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
                              job.post ([this] { finishAnalysis(); });
                          });
}

void SampleBrowserPage::showAnalysed (const std::vector<AnalysedSample>& results)
{
    for (const auto& [index, analysis, learned] : results)
    {
        const auto& path = files_.getReference (index).getFullPathName();
        rememberAnalysis (path, analysis);
        rememberLearned (path, learned);

        if (analysis.silent)
            silentIndices_.insert (index);
        else
            silentIndices_.erase (index);

        showMarkings (index);
    }
}

void SampleBrowserPage::refreshLearnedCategories()
{
    std::vector<std::pair<juce::String, SampleAnalysis>> measured;

    for (const auto& file : files_)
        if (const auto known = analysisCache_.find (file.getFullPathName()); known != analysisCache_.end() && known->second.features)
            measured.emplace_back (*known);

    if (measured.empty())
        return;

    eqProcessor_.add ([this, samples = std::move (measured)] (const Worker::Job& job)
                      {
                          const auto& classifier = ml::DrumMLClassifier::getInstance();
                          const auto model = classifier.getModel();
                          std::vector<std::pair<juce::String, LearnedCategory>> answers;

                          for (const auto& [path, analysis] : samples)
                              answers.emplace_back (path, askModel (analysis, *model, classifier.confidenceThreshold));

                          job.post ([this, results = std::move (answers)]
                                    {
                                        std::unordered_set<juce::String> changed;

                                        for (const auto& [path, learned] : results)
                                            if (rememberLearned (path, learned))
                                                changed.insert (path);

                                        showMarkingsOfPaths (changed);
                                    });
                      });
}

void SampleBrowserPage::followClassifier()
{
    for (auto* page : livingPages_)
        page->refreshLearnedCategories();
}

bool SampleBrowserPage::rememberLearned (const juce::String& path, const LearnedCategory& learned)
{
    const auto before = std::exchange (mlResultsByPath_[path], learned);
    return before.confident != learned.confident || before.category != learned.category;
}

void SampleBrowserPage::rememberAnalysis (const juce::String& path, const AnalysisCacheEntry& analysis)
{
    analysisCache_[path] = analysis;

    if (manuallyClassifiedPaths_.count (path) == 0)
        eqWaveColorsByPath_[path] = analysis.colour;
}

void SampleBrowserPage::finishAnalysis()
{
    logLine ("Analysis complete: " + juce::String (files_.size()) + " files, " + juce::String (silentIndices_.size()) + " silent");
    analysisRunning_ = analysisUnfinished_ = false;
    completeChart();

    dealAroundWorkInProgress(); // only now, because it deals the samples to the pages anew
    rebuildGrid();
    updateBatchInfo();

    saveAnalysisCacheToDisk();
    saveFolderCacheToDisk();
}

void SampleBrowserPage::stopAnalysis()
{
    eqProcessor_.cancel();

    // Half of a large library is minutes of work.
    if (std::exchange (analysisRunning_, false))
        saveAnalysisCacheToDisk();
}

void SampleBrowserPage::resumeAnalysis()
{
    if (analysisUnfinished_ && ! analysisRunning_)
        startProgressiveEqDividerLoading();
    else
        refreshLearnedCategories();
}

//==============================================================================
void SampleBrowserPage::loadAnalysisCacheFromDisk()
{
    classificationWorker_.add ([this, file = getAnalysisCacheFile()] (const Worker::Job& job)
                               {
                                   if (job.shouldStop())
                                       return;

                                   job.post ([this, stored = std::make_shared<AnalysisCache> (readAnalysisCache (file))]
                                             {
                                                 logLine ("Analysis cache: " + juce::String (stored->size()) + " files");
                                                 analysisCache_.merge (*stored);

                                                 if (! std::exchange (analysisCacheLoaded_, true) && analysisRunning_)
                                                     analyseListing();
                                             });
                               });
}

void SampleBrowserPage::saveAnalysisCacheToDisk()
{
    if (! analysisCacheLoaded_)
        return;

    classificationWorker_.add ([file = getAnalysisCacheFile(), cache = analysisCache_] (const Worker::Job&)
                               {
                                   if (! writeAnalysisCache (file, cache))
                                       logLine ("ERROR: Could not save " + file.getFullPathName());
                               });
}

void SampleBrowserPage::logMLStatus()
{
    // On the worker, because the first to ask for the classifier loads it and may train it.
    classificationWorker_.add ([] (const Worker::Job& job)
                               {
                                   if (! job.shouldStop())
                                       logStatusOf (ml::DrumMLClassifier::getInstance());
                               });
}

} // namespace kv5
