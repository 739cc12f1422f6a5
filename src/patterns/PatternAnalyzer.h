#pragma once

#include "patterns/StepPattern.h"

namespace kv5
{

/** Measures a step row and names its rhythmic character. Any thread may call it.

    A grid size only says where the four beats lie; one that is no GridType counts as 16.
*/
class PatternAnalyzer
{
public:
    struct Analysis
    {
        float density = 0.0f; ///< Hits for each step.
        int hits = 0;
        bool startsOnDownbeat = false;
        float offBeatRatio = 0.0f;  ///< Share of the hits that are on none of the first bar's beats.
        int longestRun = 0;         ///< Of consecutive hits.
        float backbeatRatio = 0.0f; ///< Share of the beats two and four that have a hit.
        RhythmicType type = RhythmicType::Sparse;
    };

    static Analysis analyze (const StepRow& steps, int gridSize, DrumCategory category);

    /** Analyses one segment of getStepsPerBar() steps. */
    static Analysis analyzeBar (const StepRow& steps, int barIndex, int gridSize, DrumCategory category);

    /** The share of the shorter row's steps on which both agree. */
    static float calculateSimilarity (const StepRow& a, const StepRow& b);

    /** The length of what the generators call a bar: one beat. */
    static int getStepsPerBar (int gridSize);

    static std::vector<int> getOnBeats (int gridSize);
    static std::vector<int> getBackbeatPositions (int gridSize);

    static RhythmicType classifyKick (const Analysis& analysis);
    static RhythmicType classifySnare (const Analysis& analysis);
    static RhythmicType classifyHiHat (const Analysis& analysis);
    static RhythmicType classifyPerc (const Analysis& analysis);

    PatternAnalyzer() = delete;
};

} // namespace kv5
