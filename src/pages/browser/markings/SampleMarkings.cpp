#include "pages/browser/markings/SampleMarkings.h"
#include "core/TaggedLog.h"
#include "pages/browser/files/SampleListing.h"

namespace kv5
{

static constexpr TaggedLog logLine { "[SampleBrowserPage] " };

template <class Map>
static const typename Map::mapped_type* find (const Map& entries, const juce::String& path)
{
    const auto found = entries.find (path);
    return found != entries.end() ? &found->second : nullptr;
}

DrumCategory SampleMarkings::shownCategoryOf (const juce::String& path) const
{
    if (const auto* manual = find (manualCategoryOverridesByPath_, path))
        return manual->category;

    const auto answer = getLearned (path);
    return answer.confident ? answer.category : DrumCategory::Unknown;
}

DrumCategory SampleMarkings::categoryOf (const juce::String& path) const
{
    if (const auto shown = shownCategoryOf (path); shown != DrumCategory::Unknown)
        return shown;

    const auto* analysis = findAnalysis (path);
    return analysis != nullptr ? categoryOfSubType (analysis->subType) : DrumCategory::Other;
}

std::optional<juce::Colour> SampleMarkings::findColour (const juce::String& path) const
{
    const auto* colour = find (eqWaveColorsByPath_, path);
    return colour != nullptr ? std::optional (*colour) : std::nullopt;
}

const SampleAnalysis* SampleMarkings::findAnalysis (const juce::String& path) const
{
    return find (analysisCache_, path);
}

AnalysisCache SampleMarkings::getAnalysesOf (const juce::Array<juce::File>& samples) const
{
    AnalysisCache analyses;

    for (const auto& file : samples)
        if (const auto* analysis = findAnalysis (file.getFullPathName()))
            analyses.emplace (file.getFullPathName(), *analysis);

    return analyses;
}

std::unordered_set<juce::String> SampleMarkings::getPathsIn (const juce::File& folder) const
{
    const auto start = juce::File::addTrailingSeparator (folder.getFullPathName());
    std::unordered_set<juce::String> paths;

    const auto addThoseOf = [&] (const auto& entries)
    {
        for (const auto& [path, entry] : entries)
            if (path.startsWith (start))
                paths.insert (path);
    };

    addThoseOf (manualCategoryOverridesByPath_);
    addThoseOf (analysisCache_);
    return paths;
}

LearnedCategory SampleMarkings::getLearned (const juce::String& path) const
{
    const auto* answer = find (mlResultsByPath_, path);
    return answer != nullptr ? *answer : LearnedCategory();
}

bool SampleMarkings::mayBeLoop (const juce::File& sample) const
{
    const auto& path = sample.getFullPathName();
    const auto* analysis = findAnalysis (path);
    const auto isLong = analysis != nullptr && analysis->subType == DrumAnalyzer::DrumSubType::LongSample;
    return isNamedAsLoop (sample) || (isLong && ! isManual (path));
}

juce::Colour SampleMarkings::getFolderColour (const juce::File& folder) const
{
    const auto* colour = find (folderCategoryColors_, folder.getFullPathName());
    return colour != nullptr ? *colour : juce::Colours::transparentBlack;
}

//==============================================================================
void SampleMarkings::setManualCategory (const juce::String& path, DrumCategory category, juce::Colour colour)
{
    if (category != DrumCategory::Other)
    {
        manualCategoryOverridesByPath_.insert_or_assign (path, StoredClassifications::Sample { category, colour });
        eqWaveColorsByPath_[path] = colour;
        return;
    }

    manualCategoryOverridesByPath_.erase (path);

    if (const auto* analysis = findAnalysis (path))
        eqWaveColorsByPath_[path] = analysis->colour;
    else
        eqWaveColorsByPath_.erase (path);
}

void SampleMarkings::setFolderColour (const juce::File& folder, juce::Colour colour)
{
    if (colour.isTransparent() || colour == juce::Colours::grey)
        folderCategoryColors_.erase (folder.getFullPathName());
    else
        folderCategoryColors_[folder.getFullPathName()] = colour;
}

void SampleMarkings::rememberAnalysis (const juce::String& path, const SampleAnalysis& analysis)
{
    if (const auto* known = findAnalysis (path); known == nullptr || ! (*known == analysis))
    {
        analysisCache_[path] = analysis;
        analysesUnsaved_ = true;
    }

    if (! isManual (path))
        eqWaveColorsByPath_[path] = analysis.colour;
}

bool SampleMarkings::rememberLearned (const juce::String& path, const LearnedCategory& learned)
{
    const auto before = std::exchange (mlResultsByPath_[path], learned);
    return before.confident != learned.confident || before.category != learned.category;
}

void SampleMarkings::forgetAnalysesOfOtherJobs (const juce::File& jobFolder)
{
    const auto allJobs = juce::File::getSpecialLocation (juce::File::tempDirectory);

    if (! jobFolder.isAChildOf (allJobs))
        return;

    const auto allPaths = juce::File::addTrailingSeparator (allJobs.getFullPathName());
    const auto keptPaths = juce::File::addTrailingSeparator (jobFolder.getFullPathName());

    for (auto entry = analysisCache_.begin(); entry != analysisCache_.end();)
    {
        const auto isOfOtherJob = entry->first.startsWith (allPaths) && ! entry->first.startsWith (keptPaths);
        analysesUnsaved_ = analysesUnsaved_ || isOfOtherJob;
        entry = isOfOtherJob ? analysisCache_.erase (entry) : std::next (entry);
    }
}

void SampleMarkings::forgetPredecessorOf (const juce::String& path)
{
    manualCategoryOverridesByPath_.erase (path);
    eqWaveColorsByPath_.erase (path);
    mlResultsByPath_.erase (path);
    analysesUnsaved_ = analysisCache_.erase (path) > 0 || analysesUnsaved_;
}

void SampleMarkings::copyMarkings (const juce::File& source, const juce::File& copy)
{
    const auto &from = source.getFullPathName(), &to = copy.getFullPathName();
    forgetPredecessorOf (to);

    if (const auto* manual = find (manualCategoryOverridesByPath_, from))
        setManualCategory (to, manual->category, manual->colour);
    else if (const auto colour = findColour (from))
        eqWaveColorsByPath_[to] = *colour;
}

void SampleMarkings::follow (const MovedFiles& moves)
{
    moveEntries (manualCategoryOverridesByPath_, moves);
    moveEntries (analysisCache_, moves);
    moveEntries (eqWaveColorsByPath_, moves);
    moveEntries (mlResultsByPath_, moves);
    analysesUnsaved_ = true;
}

//==============================================================================
StoredClassifications::Changes SampleMarkings::load()
{
    const auto before = std::exchange (storedClassifications_, StoredClassifications::load());
    logLine ("Loaded the classifications of " + juce::String (storedClassifications_.samples.size()) + " samples and "
             + juce::String (storedClassifications_.folderColours.size()) + " folders");

    return before.findChangesTo (storedClassifications_);
}

bool SampleMarkings::save()
{
    auto current = getClassifications();

    if (! StoredClassifications::save (storedClassifications_.findChangesTo (current)))
        return false;

    storedClassifications_ = std::move (current);
    return true;
}

} // namespace kv5
