#include "core/TaggedLog.h"
#include "ui/ProgressWindow.h"
#include "classification/CustomCategoryManager.h"
#include "classification/SpotlightBrowser.h"
#include "classification/ml/DrumMLClassifier.h"
#include "pages/browser/EqDividerComponent.h"
#include "pages/browser/SampleTile.h"

namespace kv5
{

static constexpr TaggedLog logLine { "[SampleBrowserPage] " };

/** What the user chose for some samples: a built-in category, one of their own, or Other for "automatic". */
struct SampleBrowserPage::ManualCategory
{
    static ManualCategory of (DrumCategory builtIn) { return { builtIn, DrumMapping::getCategoryColour (builtIn), {} }; }
    static ManualCategory of (const CustomCategory& custom) { return { DrumCategory::Custom, custom.color, custom.id.toString() }; }

    /** The first enabled user category of that colour. Without one the samples only keep the colour. */
    static ManualCategory ofCustomColour (juce::Colour customColour)
    {
        for (const auto& custom : CustomCategoryManager::getInstance().getCategories())
            if (custom.enabled && custom.color == customColour)
                return of (custom);

        return { DrumCategory::Custom, customColour, {} };
    }

    bool isAutomatic() const noexcept { return category == DrumCategory::Other; }
    bool isBuiltIn() const noexcept { return category != DrumCategory::Custom && ! isAutomatic(); }

    /** Not for the message thread: the classifier may train. */
    void teach (const juce::File& file) const
    {
        if (isBuiltIn())
            ml::DrumMLClassifier::getInstance().recordCorrection (file, category);
        else if (customId.isNotEmpty())
            ml::DrumMLClassifier::getInstance().recordCustomCategoryCorrection (file, customId);
    }

    /** The same with one training for all, on the classifier's worker. */
    void enqueue (const std::vector<juce::File>& files) const
    {
        if (isBuiltIn())
        {
            ml::DrumMLClassifier::LabelledFiles labelled;

            for (const auto& file : files)
                labelled.emplace_back (file, category);

            ml::DrumMLClassifier::getInstance().enqueueBatchTraining (labelled);
        }
        else if (customId.isNotEmpty())
        {
            ml::DrumMLClassifier::getInstance().enqueueCustomCategoryTraining (files, customId);
        }
    }

    DrumCategory category;
    juce::Colour colour;
    juce::String customId;
};

//==============================================================================
void SampleBrowserPage::applyClassificationOverride (int index, DrumCategory category, bool reset)
{
    if (! juce::isPositiveAndBelow (index, files_.size()))
        return;

    const auto file = files_[index];
    const auto* tile = findTileForIndex (index);
    auto manual = ManualCategory::of (reset ? DrumCategory::Other : category);

    if (manual.category == DrumCategory::Custom && tile != nullptr)
        manual = ManualCategory::ofCustomColour (tile->waveformColour_);

    logLine ("Classified " + file.getFileName() + " as " + (manual.isAutomatic() ? "AUTO" : DrumMapping::getCategoryName (category)));
    setManualCategory (file.getFullPathName(), manual);
    showMarkings (index);
    completeChart();

    if (analysisCache_.count (file.getFullPathName()) == 0)
        analyseLater (file);

    teach (manual, { file }, false);
    saveClassifications();
}

void SampleBrowserPage::teach (const ManualCategory& manual, std::vector<juce::File> files, bool trainsAtOnce)
{
    // By way of the page's worker, because the first to ask for the classifier loads it.
    classificationWorker_.add ([this, manual, taught = std::move (files), trainsAtOnce] (const Worker::Job& job)
                               {
                                   auto& classifier = ml::DrumMLClassifier::getInstance();

                                   if (manual.isAutomatic())
                                       classifier.runInBackground ([this, &classifier, taught, job] (const Worker::Job&)
                                                                   {
                                                                       classifier.forgetCorrections (taught);
                                                                       job.post ([this] { refreshLearnedCategories(); });
                                                                   });
                                   else if (trainsAtOnce)
                                       manual.enqueue (taught);
                                   else
                                       classifier.runInBackground ([manual, taught] (const Worker::Job&)
                                                                   {
                                                                       for (const auto& file : taught)
                                                                           manual.teach (file);
                                                                   });
                               });
}

void SampleBrowserPage::moveCorrections (const std::vector<std::pair<juce::File, juce::File>>& moves)
{
    classificationWorker_.add ([moves] (const Worker::Job&)
                               {
                                   auto& classifier = ml::DrumMLClassifier::getInstance();
                                   classifier.runInBackground ([&classifier, moves] (const Worker::Job&) { classifier.followMovedFiles (moves); });
                               });
}

void SampleBrowserPage::setManualCategory (const juce::String& path, const ManualCategory& manual)
{
    if (! manual.isAutomatic())
    {
        manuallyClassifiedPaths_.insert (path);
        manualCategoryOverridesByPath_[path] = (int) manual.category;
        eqWaveColorsByPath_[path] = manual.colour;
        return;
    }

    manuallyClassifiedPaths_.erase (path);
    manualCategoryOverridesByPath_.erase (path);

    if (const auto analysis = analysisCache_.find (path); analysis != analysisCache_.end())
        eqWaveColorsByPath_[path] = analysis->second.colour;
    else
        eqWaveColorsByPath_.erase (path);
}

void SampleBrowserPage::analyseLater (const juce::File& file)
{
    classificationWorker_.add ([this, file] (const Worker::Job& job)
                               {
                                   if (const auto analysis = analyseSample (file, {}, job.stopCheck()))
                                       job.post ([this, path = file.getFullPathName(), analysis]
                                                 {
                                                     rememberAnalysis (path, *analysis);
                                                     showMarkingsOfPaths ({ path });
                                                 });
                               });
}

void SampleBrowserPage::showMarkingsOfPaths (const std::unordered_set<juce::String>& paths)
{
    if (paths.empty())
        return;

    for (int index = 0; index < files_.size(); ++index)
        if (paths.count (files_.getReference (index).getFullPathName()) > 0)
            showMarkings (index);

    completeChart();
}

//==============================================================================
void SampleBrowserPage::classifySelectedSamples (DrumCategory category, const juce::Colour&)
{
    classifySelected (ManualCategory::of (category));
}

void SampleBrowserPage::classifySelectedAsCustom (const CustomCategory& category)
{
    classifySelected (ManualCategory::of (category));
}

void SampleBrowserPage::classifyFolderSamples (const juce::File& folder, DrumCategory category, const juce::Colour&)
{
    classifyFolder (folder, ManualCategory::of (category));
}

void SampleBrowserPage::classifyFolderAsCustom (const juce::File& folder, const CustomCategory& category)
{
    classifyFolder (folder, ManualCategory::of (category));
}

void SampleBrowserPage::classifySelected (const ManualCategory& manual)
{
    if (selectedIndices_.empty())
        return logLine ("classifySelectedSamples: no samples selected");

    juce::Array<juce::File> selected;

    for (const auto index : selectedIndices_)
        selected.add (files_[index]);

    classifyInBackground ([selected] { return selected; }, manual, {});
}

void SampleBrowserPage::classifyFolder (const juce::File& folder, const ManualCategory& manual)
{
    if (folder.isDirectory())
        classifyInBackground ([folder] { return SpotlightBrowser::getAudioFiles (folder, SpotlightBrowser::allAudioWildcard, true); }, manual, folder);
}

void SampleBrowserPage::classifyInBackground (std::function<juce::Array<juce::File>()> findFiles, const ManualCategory& manual, const juce::File& folder)
{
    const auto progress = std::make_shared<JobProgress>();
    classificationWindow_ = showProgress ("Classifying Samples", progress);

    classificationWorker_.add ([this, findFiles, manual, folder, progress, cache = analysisCache_] (const Worker::Job& job)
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

                                   job.post ([this, results = std::move (analysed), manual, folder, progress]
                                             {
                                                 if (progress->cancelled)
                                                     return logLine ("Classification cancelled");

                                                 classificationWindow_.reset();
                                                 applyClassifications (results, manual, folder);
                                             });
                               });
}

void SampleBrowserPage::applyClassifications (const AnalysedFiles& analysed, const ManualCategory& manual, const juce::File& folder)
{
    if (analysed.empty())
        return logLine ("No files to classify");

    std::vector<juce::File> files;
    std::unordered_set<juce::String> paths;

    for (const auto& [file, analysis] : analysed)
    {
        analysisCache_[file.getFullPathName()] = analysis;
        setManualCategory (file.getFullPathName(), manual);
        paths.insert (file.getFullPathName());
        files.push_back (file);
    }

    if (folder != juce::File())
        setFolderCategoryColor (folder, manual.isAutomatic() ? juce::Colours::transparentBlack : manual.colour);

    logLine ("Classified " + juce::String (files.size()) + " samples");
    showMarkingsOfPaths (paths);
    teach (manual, std::move (files), true);
    saveAnalysisCacheToDisk();
    saveClassifications();
}

//==============================================================================
StoredClassifications SampleBrowserPage::getClassifications() const
{
    StoredClassifications current { {}, folderCategoryColors_ };

    for (const auto& path : manuallyClassifiedPaths_)
    {
        const auto category = shownCategoryOf (path);
        const auto shown = eqWaveColorsByPath_.find (path);
        const auto colour = shown != eqWaveColorsByPath_.end() ? shown->second : DrumMapping::getCategoryColour (category);
        current.samples.emplace_hint (current.samples.end(), path, StoredClassifications::Sample { category, colour });
    }

    return current;
}

void SampleBrowserPage::showClassifications (const StoredClassifications::Changes& changes)
{
    std::unordered_set<juce::String> paths;

    for (const auto& [path, sample] : changes.samples)
    {
        setManualCategory (path, sample ? ManualCategory { sample->category, sample->colour, {} } : ManualCategory::of (DrumCategory::Other));
        paths.insert (path);
    }

    for (const auto& [path, colour] : changes.folderColours)
        setFolderCategoryColor (juce::File (path), colour.value_or (juce::Colours::transparentBlack));

    showMarkingsOfPaths (paths);
}

void SampleBrowserPage::loadClassifications()
{
    auto stored = StoredClassifications::load();
    logLine ("Loaded the classifications of " + juce::String (stored.samples.size()) + " samples and " + juce::String (stored.folderColours.size()) + " folders");

    showClassifications (storedClassifications_.findChangesTo (stored));
    storedClassifications_ = std::move (stored);
}

void SampleBrowserPage::saveClassifications()
{
    auto current = getClassifications();

    if (StoredClassifications::save (storedClassifications_.findChangesTo (current)))
    {
        storedClassifications_ = std::move (current);
        return;
    }

    logLine ("ERROR: Could not save the classifications");
    showMessage (juce::MessageBoxIconType::WarningIcon, "Save Failed",
                 "The settings file could not be written. The latest classifications will be lost when the program ends.");
}

void SampleBrowserPage::forgetManualClassifications()
{
    for (auto* page : livingPages_)
    {
        page->showClassifications (page->getClassifications().findChangesTo ({}));
        page->saveClassifications();
    }
}

void SampleBrowserPage::recolourUserCategories (const std::map<juce::uint32, juce::Colour>& newColoursByOldArgb)
{
    if (! StoredClassifications::save (StoredClassifications::load().findRecolouring (newColoursByOldArgb)))
        logLine ("ERROR: Could not save the new colours");

    for (auto* page : livingPages_)
    {
        page->eqDivider_->followColourChanges (newColoursByOldArgb);
        page->showClassifications (page->getClassifications().findRecolouring (newColoursByOldArgb));
        page->saveClassifications();
    }
}

//==============================================================================
DrumCategory SampleBrowserPage::shownCategoryOf (const juce::String& path) const
{
    if (manuallyClassifiedPaths_.count (path) > 0)
    {
        const auto manual = manualCategoryOverridesByPath_.find (path);
        return manual != manualCategoryOverridesByPath_.end() ? (DrumCategory) manual->second : DrumCategory::Custom;
    }

    const auto learned = mlResultsByPath_.find (path);
    return learned != mlResultsByPath_.end() && learned->second.confident ? learned->second.category : DrumCategory::Unknown;
}

DrumCategory SampleBrowserPage::categoryOf (int index) const
{
    const auto path = files_[index].getFullPathName();

    if (const auto shown = shownCategoryOf (path); shown != DrumCategory::Unknown)
        return shown;

    const auto analysis = analysisCache_.find (path);
    return analysis != analysisCache_.end() ? categoryOfSubType (analysis->second.subType) : DrumCategory::Other;
}

} // namespace kv5
