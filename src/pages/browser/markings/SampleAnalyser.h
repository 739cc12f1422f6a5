#pragma once

#include "core/Worker.h"
#include "pages/browser/markings/ManualCategory.h"
#include "pages/browser/markings/SampleMarkings.h"

namespace kv5
{

struct JobProgress;

/** Lets samples be analysed, and asks and teaches the learning classifier about them, on workers of its own. What it
    knows of samples stands in the markings; the callbacks say what there is to show. Message thread only.
*/
class SampleAnalyser
{
public:
    using AnalysedFiles = std::vector<std::pair<juce::File, SampleAnalysis>>;

    explicit SampleAnalyser (SampleMarkings& markingsToFill) : markings_ (markingsToFill) {}

    /** For each sample of the listing, by its place there, and after the last. Remembering the results is left to the
        owner, who knows where a sample that has moved meanwhile lies now.
    */
    std::function<void (int sample, const SampleAnalysis&, const LearnedCategory&)> onAnalysed;
    std::function<void()> onListingDone;

    std::function<void (const std::unordered_set<juce::String>& paths)> onMarked; ///< For other samples, listed or not.
    std::function<void()> onCorrectionsForgotten;                                 ///< refreshLearnedCategories() is due.

    //==============================================================================
    /** Returns at once, and waits for the cache while that is being read. */
    void analyseListing (juce::Array<juce::File> listing);

    /** Drops what the analysis of the listing has posted and tells it to stop, without waiting for it. */
    void stopAnalysis();
    bool isAnalysisRunning() const noexcept { return analysisRunning_; }

    /** Asks the model again about those of the samples that it has seen. */
    void refreshLearnedCategories (const juce::Array<juce::File>& samples);

    /** For a sample that is classified before the analysis has come to it, or after it was cut or moved. */
    void analyseLater (const juce::File& sample);

    /** Gives no answer once the progress is cancelled. */
    void analyse (std::function<juce::Array<juce::File>()> findFiles, std::shared_ptr<JobProgress> progress, std::function<void (const AnalysedFiles&)> onDone);

    //==============================================================================
    /** What the classifier is told reaches it in the order of these calls. Automatic takes the files' corrections back. */
    void teach (const ManualCategory& manual, std::vector<juce::File> files, bool trainsAtOnce);
    void moveCorrections (const MovedFiles& moves);
    void logMLStatus();

    void loadAnalysisCacheFromDisk();
    void saveAnalysisCacheToDisk();
    bool isBusy() const { return eqProcessor_.isBusy() || classificationWorker_.isBusy(); }

private:
    void run (juce::Array<juce::File> listing);

    SampleMarkings& markings_;
    juce::Array<juce::File> waitingListing_; ///< For the cache.
    bool analysisCacheLoaded_ = false, analysisRunning_ = false;

    Worker eqProcessor_ { "EqDividerProcessor" };
    Worker classificationWorker_ { "SampleClassification" }; ///< Also teaches the classifier and keeps the cache: never cancelled.
};

} // namespace kv5
