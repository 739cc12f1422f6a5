#include "patterns/PatternAnalyzer.h"

namespace
{
using namespace kv5;

struct PatternAnalyzerTests : juce::UnitTest
{
    PatternAnalyzerTests() : UnitTest ("PatternAnalyzer", "patterns") {}

    void runTest() override
    {
        beginTest ("a row's type follows the rules of its category");
        const std::tuple<DrumCategory, int, const char*, RhythmicType> cases[] = {
            { DrumCategory::Kick, 16, "", RhythmicType::Sparse },
            { DrumCategory::Kick, 16, "x.........x.....", RhythmicType::Sparse },
            { DrumCategory::Kick, 16, "x...x...x...x...", RhythmicType::Foundation },
            { DrumCategory::Kick, 16, "x......x..x.....", RhythmicType::Syncopated },
            { DrumCategory::Kick, 16, "x.x.x.x.x.x.x...", RhythmicType::Dense },
            { DrumCategory::Kick, 12, "x..x..x..x..", RhythmicType::Foundation },
            { DrumCategory::Kick, 32, "x...x...x...x...x...x...x...x...", RhythmicType::Foundation },
            { DrumCategory::Snare, 16, ".....xxx........", RhythmicType::Rolling },
            { DrumCategory::Snare, 16, "....x.......x.x.", RhythmicType::Backbeat },
            { DrumCategory::Snare, 16, "..x...x...x...x.", RhythmicType::Syncopated },
            { DrumCategory::Snare, 32, "..x...x.x.....x.", RhythmicType::Backbeat },
            { DrumCategory::HiHat, 16, ".x.x.x.x.x.x.x.x", RhythmicType::Straight8th },
            { DrumCategory::HiHat, 16, "xxxxxxxxxxxxxxx.", RhythmicType::Straight16th },
            { DrumCategory::HiHat, 16, "x.xxx.xxx.xxx.x.", RhythmicType::Syncopated },
            { DrumCategory::Clap, 16, "x...x.x.x.x.....", RhythmicType::Foundation },
            { DrumCategory::Perc, 16, "x..x..x...x.x...", RhythmicType::Syncopated },
            { DrumCategory::Tom, 16, "x..x..x.........", RhythmicType::Accent },
        };

        for (const auto& [drum, grid, row, type] : cases)
            expect (PatternAnalyzer::analyze (rowFromText (row), grid, drum).type == type, row);

        beginTest ("a segment is one beat, cut off by the row's end");
        for (const auto& [index, hits] : { std::pair { 0, 1 }, { 2, 2 }, { 3, 0 }, { -1, 0 }, { 1 << 30, 0 } })
            expectEquals (PatternAnalyzer::analyzeBar (rowFromText ("x...xxx.xx"), index, 16, DrumCategory::Kick).hits, hits);

        beginTest ("similarity compares hits, not velocities, over the shorter row");
        expectEquals (PatternAnalyzer::calculateSimilarity ({ 100, 0, 1, 0, 1 }, { 1, 0, 0, 0 }), 0.75f);
        expectEquals (PatternAnalyzer::calculateSimilarity ({}, { 1 }), 0.0f);
    }
};

PatternAnalyzerTests patternAnalyzerTests;
} // namespace
