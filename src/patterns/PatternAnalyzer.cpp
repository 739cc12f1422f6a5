#include "patterns/PatternAnalyzer.h"

#include "core/TaggedLog.h"

namespace kv5
{

namespace
{
constexpr TaggedLog logLine { "[PatternAnalyzer] " };

constexpr int beatsPerBar = 4;
constexpr int minHitsForCharacter = 3;

int countHitsAt (const StepRow& steps, const std::vector<int>& positions)
{
    return (int) std::count_if (positions.begin(), positions.end(),
                                [&] (int position) { return (size_t) position < steps.size() && steps[(size_t) position] != 0; });
}

int findLongestRun (const StepRow& steps)
{
    int run = 0, longest = 0;

    for (const auto step : steps)
    {
        run = step != 0 ? run + 1 : 0;
        longest = std::max (longest, run);
    }

    return longest;
}

RhythmicType classify (const PatternAnalyzer::Analysis& analysis, DrumCategory category)
{
    return category == DrumCategory::Kick  ? PatternAnalyzer::classifyKick (analysis)
         : category == DrumCategory::Snare ? PatternAnalyzer::classifySnare (analysis)
         : category == DrumCategory::HiHat ? PatternAnalyzer::classifyHiHat (analysis)
                                           : PatternAnalyzer::classifyPerc (analysis);
}
} // namespace

PatternAnalyzer::Analysis PatternAnalyzer::analyze (const StepRow& steps, int gridSize, DrumCategory category)
{
    logLine ("=== analyze START ===");
    logLine ("  steps.size: " + juce::String (steps.size()));
    logLine ("  gridSize: " + juce::String (gridSize));
    logLine ("  category: " + juce::String ((int) category));

    if (steps.empty())
    {
        logLine ("  Empty pattern, returning defaults");
        return {};
    }

    const auto backbeats = getBackbeatPositions (gridSize);

    Analysis analysis;
    analysis.hits = countHits (steps);
    analysis.density = (float) analysis.hits / (float) steps.size();
    analysis.startsOnDownbeat = steps.front() != 0;
    analysis.offBeatRatio = (float) (analysis.hits - countHitsAt (steps, getOnBeats (gridSize))) / (float) std::max (analysis.hits, 1);
    analysis.longestRun = findLongestRun (steps);
    analysis.backbeatRatio = (float) countHitsAt (steps, backbeats) / (float) backbeats.size();
    analysis.type = classify (analysis, category);

    logLine ("  Result: density=" + juce::String (analysis.density, 2) + " hits=" + juce::String (analysis.hits)
             + " offBeatRatio=" + juce::String (analysis.offBeatRatio, 2) + " type=" + rhythmicTypeToString (analysis.type));
    logLine ("=== analyze END ===");
    return analysis;
}

PatternAnalyzer::Analysis PatternAnalyzer::analyzeBar (const StepRow& steps, int barIndex, int gridSize, DrumCategory category)
{
    logLine ("=== analyzeBar START ===");
    logLine ("  barIndex: " + juce::String (barIndex));

    const std::ptrdiff_t length = getStepsPerBar (gridSize), start = barIndex * length, numSteps = steps.end() - steps.begin();

    if (start < 0 || start >= numSteps)
    {
        logLine ("  Bar index out of range");
        return {};
    }

    const StepRow segment (steps.begin() + start, steps.begin() + std::min (numSteps, start + length));
    logLine ("  Extracted " + juce::String (segment.size()) + " steps for bar");
    logLine ("=== analyzeBar END ===");
    return analyze (segment, gridSize, category);
}

float PatternAnalyzer::calculateSimilarity (const StepRow& a, const StepRow& b)
{
    const auto numSteps = std::min (a.size(), b.size());
    int numAlike = 0;

    for (size_t step = 0; step < numSteps; ++step)
        if ((a[step] != 0) == (b[step] != 0))
            ++numAlike;

    return numSteps > 0 ? (float) numAlike / (float) numSteps : 0.0f;
}

int PatternAnalyzer::getStepsPerBar (int gridSize)
{
    return (int) gridTypeFromStepCount (gridSize) / beatsPerBar;
}

std::vector<int> PatternAnalyzer::getOnBeats (int gridSize)
{
    const auto beat = getStepsPerBar (gridSize);
    return { 0, beat, 2 * beat, 3 * beat };
}

std::vector<int> PatternAnalyzer::getBackbeatPositions (int gridSize)
{
    const auto beat = getStepsPerBar (gridSize);
    return { beat, 3 * beat };
}

RhythmicType PatternAnalyzer::classifyKick (const Analysis& analysis)
{
    return analysis.hits < minHitsForCharacter ? RhythmicType::Sparse
         : analysis.density > 0.4f             ? RhythmicType::Dense
         : analysis.offBeatRatio > 0.5f        ? RhythmicType::Syncopated
                                               : RhythmicType::Foundation;
}

RhythmicType PatternAnalyzer::classifySnare (const Analysis& analysis)
{
    return analysis.hits == 0                  ? RhythmicType::Sparse
         : analysis.longestRun > 2             ? RhythmicType::Rolling
         : analysis.hits < minHitsForCharacter ? RhythmicType::Sparse
         : analysis.density > 0.4f             ? RhythmicType::Dense
         : analysis.backbeatRatio >= 0.5f      ? RhythmicType::Backbeat
         : analysis.offBeatRatio > 0.5f        ? RhythmicType::Syncopated
                                               : RhythmicType::Backbeat;
}

RhythmicType PatternAnalyzer::classifyHiHat (const Analysis& analysis)
{
    return analysis.hits < minHitsForCharacter                 ? RhythmicType::Sparse
         : analysis.density >= 0.9f                            ? RhythmicType::Straight16th
         : analysis.density >= 0.4f && analysis.density < 0.6f ? RhythmicType::Straight8th
         : analysis.offBeatRatio > 0.5f                        ? RhythmicType::Syncopated
                                                               : RhythmicType::Straight8th;
}

RhythmicType PatternAnalyzer::classifyPerc (const Analysis& analysis)
{
    return analysis.hits < minHitsForCharacter ? RhythmicType::Sparse
         : analysis.offBeatRatio > 0.6f        ? RhythmicType::Accent
         : analysis.offBeatRatio > 0.4f        ? RhythmicType::Syncopated
                                               : RhythmicType::Foundation;
}

} // namespace kv5
