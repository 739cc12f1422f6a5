#pragma once

#include "classification/DrumAnalyzer.h"
#include "classification/DrumCategory.h"
#include "classification/ml/DrumFeatures.h"

namespace kv5
{

/** What the analysis found in a file, valid while the file keeps its time and size. */
struct SampleAnalysis
{
    float frequency = 0.0f; ///< In Hz.
    juce::Colour colour;
    DrumAnalyzer::DrumSubType subType = DrumAnalyzer::DrumSubType::Unknown;
    bool isLoop = false;
    juce::int64 modTime = 0; ///< In milliseconds since 1970.
    juce::int64 size = 0;
    bool silent = false;
    std::optional<ml::DrumFeatures> features {}; ///< Measured when a model first asks; they serve every later model too.

    /** Two measurements of the same file give the same features. */
    bool operator== (const SampleAnalysis& other) const noexcept;
};

/** By full path. */
using AnalysisCache = std::unordered_map<juce::String, SampleAnalysis>;

/** The cache's entry while it is valid, else a new analysis. Nothing when the file is gone or shouldStop has said so.
    Not for the message thread.
*/
std::optional<SampleAnalysis> analyseSample (const juce::File& file, const AnalysisCache& cache, const std::function<bool()>& shouldStop);

DrumCategory categoryOfSubType (DrumAnalyzer::DrumSubType subType) noexcept;

/** Empty for a file that is missing, or of another format or version, or whose samples were named by earlier rules. */
AnalysisCache readAnalysisCache (const juce::File& file);
bool writeAnalysisCache (const juce::File& file, const AnalysisCache& cache);

} // namespace kv5
