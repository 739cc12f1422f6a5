#pragma once

#include "pages/browser/files/MovedEntries.h"
#include "pages/browser/markings/LearnedCategory.h"
#include "pages/browser/markings/StoredClassifications.h"

namespace kv5
{

/** What is known of samples by their full paths, whether they are listed or not: what the user gave them, what the
    analysis found and what the learning model says. Folders have a colour at most. Message thread only.
*/
class SampleMarkings
{
public:
    using ColoursByPath = std::unordered_map<juce::String, juce::Colour>;

    bool isManual (const juce::String& path) const { return manualCategoryOverridesByPath_.count (path) > 0; }

    /** The manual category, else the confident learned one, else Unknown. */
    DrumCategory shownCategoryOf (const juce::String& path) const;

    /** The same, else that of the analysis, else Other. */
    DrumCategory categoryOf (const juce::String& path) const;

    /** The one given by hand, else that of the analysis. */
    std::optional<juce::Colour> findColour (const juce::String& path) const;

    /** No result for a sample that the model wasn't asked about. */
    LearnedCategory getLearned (const juce::String& path) const;

    /** Null for a sample that isn't analysed. */
    const SampleAnalysis* findAnalysis (const juce::String& path) const;

    /** Whatever its category: the classifier may take a whole break for a snare. */
    bool mayBeLoop (const juce::File& sample) const;

    /** Transparent for a folder without one. */
    juce::Colour getFolderColour (const juce::File& folder) const;

    StoredClassifications getClassifications() const { return { manualCategoryOverridesByPath_, folderCategoryColors_ }; }
    const AnalysisCache& getAnalysisCache() const noexcept { return analysisCache_; }
    AnalysisCache getAnalysesOf (const juce::Array<juce::File>& samples) const;
    const ColoursByPath& getColours() const noexcept { return eqWaveColorsByPath_; }

    /** Of the samples inside the folder that are marked by hand or analysed, whether they still exist or not. */
    std::unordered_set<juce::String> getPathsIn (const juce::File& folder) const;

    //==============================================================================
    /** Other means back to automatic, with the colour of the analysis. */
    void setManualCategory (const juce::String& path, DrumCategory category, juce::Colour colour);

    /** A transparent or grey colour takes the mark away. */
    void setFolderColour (const juce::File& folder, juce::Colour colour);

    /** A sample that was classified by hand keeps its colour. */
    void rememberAnalysis (const juce::String& path, const SampleAnalysis& analysis);

    /** False when the sample's letter stays as it was. */
    bool rememberLearned (const juce::String& path, const LearnedCategory& learned);

    /** Those found in this run win. */
    void addAnalyses (AnalysisCache earlier) { analysisCache_.merge (earlier); }

    /** For a sample whose audio has changed. */
    void forgetAnalysis (const juce::String& path) { analysisCache_.erase (path); }

    /** Jobs leave their slices in the temporary folder, where those of earlier ones are hardly listed again. Does nothing
        for a folder elsewhere.
    */
    void forgetAnalysesOfOtherJobs (const juce::File& jobFolder);

    /** Whether analyses have changed since they were last stored. Returns what it was. */
    bool setAnalysesUnsaved (bool areUnsaved) noexcept { return std::exchange (analysesUnsaved_, areUnsaved); }

    /** For a new sample: what is there was left by a file that is gone. */
    void forgetPredecessorOf (const juce::String& path);

    /** Gives a copy the manual category and the colour of its source. */
    void copyMarkings (const juce::File& source, const juce::File& copy);
    void follow (const MovedFiles& moves);

    //==============================================================================
    /** Both carry only what has changed since either was last called: another running program may share the settings.
        What load() returns has yet to be applied; save() is false when the settings could not be written.
    */
    StoredClassifications::Changes load();
    bool save();

private:
    std::map<juce::String, StoredClassifications::Sample> manualCategoryOverridesByPath_;
    std::map<juce::String, juce::Colour> folderCategoryColors_;
    StoredClassifications storedClassifications_; ///< As they were last loaded or saved.
    AnalysisCache analysisCache_;
    bool analysesUnsaved_ = false;

    // Hashed, because they are asked for every sample at each move of a filter.
    ColoursByPath eqWaveColorsByPath_;
    std::unordered_map<juce::String, LearnedCategory> mlResultsByPath_;
};

} // namespace kv5
