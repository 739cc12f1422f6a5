#include "core/TaggedLog.h"
#include "ui/ProgressWindow.h"
#include "classification/CustomCategoryManager.h"
#include "classification/SpotlightBrowser.h"
#include "classification/ml/DrumMLClassifier.h"
#include "pages/browser/SampleTile.h"
#include "pages/browser/StoredClassifications.h"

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

    /** The same with one training for all. */
    void teach (const std::vector<juce::File>& files) const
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

    classificationWorker_.add ([manual, file] (const Worker::Job&) { manual.teach (file); });
    saveClassifications();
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
    classificationWorker_.add ([manual, taught = std::move (files)] (const Worker::Job&) { manual.teach (taught); });
    saveAnalysisCacheToDisk();
    saveClassifications();
}

//==============================================================================
void SampleBrowserPage::loadClassifications()
{
    const auto stored = StoredClassifications::load();

    for (const auto& [path, category, colour] : stored.samples)
        setManualCategory (path, { category, colour, {} });

    for (const auto& [path, colour] : stored.folderColours)
        folderCategoryColors_[path] = colour;

    logLine ("Loaded the classifications of " + juce::String (stored.samples.size()) + " samples and " + juce::String (stored.folderColours.size()) + " folders");
}

void SampleBrowserPage::saveClassifications()
{
    StoredClassifications stored { {}, folderCategoryColors_ };

    for (const auto& path : manuallyClassifiedPaths_)
    {
        const auto category = shownCategoryOf (path);
        const auto colour = eqWaveColorsByPath_.find (path);
        stored.samples.push_back ({ path, category, colour != eqWaveColorsByPath_.end() ? colour->second : DrumMapping::getCategoryColour (category) });
    }

    if (stored.save())
        return;

    logLine ("ERROR: Could not save the classifications");
    showMessage (juce::MessageBoxIconType::WarningIcon, "Save Failed",
                 "The settings file could not be written. The latest classifications will be lost when the program ends.");
}

void SampleBrowserPage::forgetManualClassifications()
{
    for (auto* page : livingPages_)
    {
        const std::unordered_set paths (page->manuallyClassifiedPaths_.begin(), page->manuallyClassifiedPaths_.end());

        for (const auto& path : paths)
            page->setManualCategory (path, ManualCategory::of (DrumCategory::Other));

        for (const auto& [path, colour] : std::exchange (page->folderCategoryColors_, {}))
            page->setFolderCategoryColor (juce::File (path), juce::Colours::transparentBlack);

        page->showMarkingsOfPaths (paths);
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
