#include "pages/browser/SampleBrowserPage.h"
#include "core/TaggedLog.h"
#include "ui/ProgressWindow.h"
#include "classification/SpotlightBrowser.h"
#include "pages/browser/markings/EqDividerComponent.h"
#include "pages/browser/tiles/SampleTile.h"

namespace kv5
{

static constexpr TaggedLog logLine { "[SampleBrowserPage] " };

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
    markings_.setManualCategory (file.getFullPathName(), manual.category, manual.colour);
    showMarkings (index);
    completeChart();

    if (markings_.findAnalysis (file.getFullPathName()) == nullptr)
        analyser_.analyseLater (file);

    analyser_.teach (manual, { file }, false);
    saveClassifications();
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
    if (pages_.selectedIndices_.empty())
        return logLine ("classifySelectedSamples: no samples selected");

    classifyInBackground ([selected = getSelectedFiles()] { return juce::Array<juce::File> (selected.data(), (int) selected.size()); }, manual, {});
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

    analyser_.analyse (std::move (findFiles), progress, [this, manual, folder] (const SampleAnalyser::AnalysedFiles& analysed)
                       {
                           classificationWindow_.reset();
                           applyClassifications (analysed, manual, folder);
                       });
}

void SampleBrowserPage::applyClassifications (const SampleAnalyser::AnalysedFiles& analysed, const ManualCategory& manual, const juce::File& folder)
{
    if (analysed.empty())
        return logLine ("No files to classify");

    std::vector<juce::File> files;
    std::unordered_set<juce::String> paths;

    for (const auto& [file, analysis] : analysed)
    {
        markings_.rememberAnalysis (file.getFullPathName(), analysis);
        markings_.setManualCategory (file.getFullPathName(), manual.category, manual.colour);
        paths.insert (file.getFullPathName());
        files.push_back (file);
    }

    if (folder != juce::File())
        setFolderCategoryColor (folder, manual.isAutomatic() ? juce::Colours::transparentBlack : manual.colour);

    logLine ("Classified " + juce::String (files.size()) + " samples");
    showMarkingsOfPaths (paths);
    analyser_.teach (manual, std::move (files), true);
    analyser_.saveAnalysisCacheToDisk();
    saveClassifications();
}

//==============================================================================
void SampleBrowserPage::showClassifications (const StoredClassifications::Changes& changes)
{
    std::unordered_set<juce::String> paths;

    for (const auto& [path, sample] : changes.samples)
    {
        markings_.setManualCategory (path, sample ? sample->category : DrumCategory::Other, sample ? sample->colour : juce::Colour());
        paths.insert (path);
    }

    for (const auto& [path, colour] : changes.folderColours)
        setFolderCategoryColor (juce::File (path), colour.value_or (juce::Colours::transparentBlack));

    showMarkingsOfPaths (paths);
}

void SampleBrowserPage::loadClassifications()
{
    showClassifications (markings_.load());
}

void SampleBrowserPage::saveClassifications()
{
    if (markings_.save())
        return;

    logLine ("ERROR: Could not save the classifications");
    showMessage (juce::MessageBoxIconType::WarningIcon, "Save Failed",
                 "The settings file could not be written. The latest classifications will be lost when the program ends.");
}

void SampleBrowserPage::forgetManualClassifications()
{
    for (auto* page : livingPages_)
    {
        page->showClassifications (page->markings_.getClassifications().findChangesTo ({}));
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
        page->showClassifications (page->markings_.getClassifications().findRecolouring (newColoursByOldArgb));
        page->saveClassifications();
    }
}

DrumCategory SampleBrowserPage::categoryOf (int index) const
{
    return markings_.categoryOf (files_[index].getFullPathName());
}

} // namespace kv5
