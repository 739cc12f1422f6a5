#include "patterns/extraction/DrumCategoryPatternExtractor.h"
#include "patterns/extraction/IntelligentPatternClassifier.h"
#include "patterns/extraction/MultiBandPatternExtractor.h"
#include "support/DrumLoopGenerator.h"

#include <benchmark/benchmark.h>
#include <set>

namespace
{
using kv5::DrumCategory;
using Style = DrumLoopGenerator::Style;

constexpr double sampleRate = 44100.0;
constexpr int numBars = 4;

/** The cells that are on: a step of the whole loop, and its row. */
using Cells = std::set<std::pair<int, DrumCategory>>;
using Extraction = Cells (*) (const juce::AudioBuffer<float>& loop, float bpm);

void addRow (Cells& cells, DrumCategory category, const kv5::StepRow& row)
{
    for (size_t step = 0; step < row.size(); ++step)
        if (row[step] != 0)
            cells.emplace ((int) step, category);
}

Cells byBands (const juce::AudioBuffer<float>& loop, float bpm)
{
    kv5::MultiBandPatternExtractor::Config config;
    config.knownBPM = bpm;
    Cells cells;

    for (const auto& [category, row] : kv5::MultiBandPatternExtractor().extract (loop, sampleRate, config).patterns)
        addRow (cells, category, row);

    return cells;
}

Cells byBandsWithoutTempo (const juce::AudioBuffer<float>& loop, float)
{
    return byBands (loop, 0.0f);
}

Cells byCategories (const juce::AudioBuffer<float>& loop, float bpm)
{
    kv5::DrumCategoryPatternExtractor::Config config;
    config.useML = false;
    config.knownBPM = bpm;
    Cells cells;

    for (const auto& [key, row] : kv5::DrumCategoryPatternExtractor::extract (loop, sampleRate, config).patterns)
        addRow (cells, kv5::DrumMapping::getCategoryFromName (key), row);

    return cells;
}

/** The classifier folds bars onto one, so it is told that the whole loop is one. Its crashes count as hats. */
Cells byHitClassifier (const juce::AudioBuffer<float>& loop, float bpm)
{
    Cells cells;

    for (const auto& hit : kv5::IntelligentPatternClassifier().classify (loop, sampleRate, 16 * numBars, bpm / numBars).hits)
        cells.emplace (hit.step, std::array { DrumCategory::Kick, DrumCategory::Snare, DrumCategory::HiHat }[(size_t) hit.winningBand / 2]);

    return cells;
}

struct Score
{
    double numPlayed = 0, numOnStep = 0, numInRow = 0, numFound = 0;

    void add (const std::vector<DrumLoopGenerator::Hit>& played, const Cells& found)
    {
        for (const auto& hit : played)
        {
            const auto row = std::array { DrumCategory::Kick, DrumCategory::Snare, DrumCategory::HiHat }[(size_t) hit.drum];

            numOnStep += std::any_of (found.begin(), found.end(), [&hit] (const auto& cell) { return cell.first == hit.step; }) ? 1 : 0;
            numInRow += (double) found.count ({ hit.step, row });
        }

        numPlayed += (double) played.size();
        numFound += (double) found.size();
    }
};
} // namespace

/** Of the hits played, those whose step is on in some row; of these, those in their own row; and of the cells that
    are on, those that nobody played. All in percent, over loops from 80 to 172 BPM.
*/
static void patternAccuracy (benchmark::State& state, Extraction extract, Style style)
{
    Score score;

    for (auto _ : state)
    {
        for (int seed = 0; seed < 24; ++seed)
        {
            const auto bpm = 80.0 + 4.0 * seed;
            DrumLoopGenerator drummer (seed, style);
            const auto loop = drummer.make (bpm, numBars * 240.0 / bpm - 1.0e-6, sampleRate);
            score.add (drummer.getHits(), extract (loop, (float) bpm));
        }
    }

    state.counters["onStep"] = 100.0 * score.numOnStep / score.numPlayed;
    state.counters["inRow"] = 100.0 * score.numInRow / score.numOnStep;
    state.counters["unplayed"] = 100.0 * (1.0 - score.numInRow / score.numFound);
}

static const bool accuracyIsRegistered = []
{
    const std::pair<const char*, Extraction> extractions[] = {
        { "bands", byBands }, { "bandsWithoutTempo", byBandsWithoutTempo }, { "categories", byCategories }, { "hitClassifier", byHitClassifier }
    };
    const std::pair<const char*, Style> styles[] = { { "clean", Style::clean }, { "swinging", Style::swinging }, { "withBass", Style::withBass } };

    for (const auto& [extractionName, extraction] : extractions)
        for (const auto& [styleName, style] : styles)
            benchmark::RegisterBenchmark ((std::string ("patternAccuracy/") + extractionName + "/" + styleName).c_str(), patternAccuracy, extraction, style)
                ->Iterations (1)
                ->Unit (benchmark::kMillisecond);

    return true;
}();

/** The argument is the length in seconds. The processor time is that of all threads together. */
static void extractPattern (benchmark::State& state)
{
    const auto loop = DrumLoopGenerator (1).make (120.0, (double) state.range (0), sampleRate);

    for (auto _ : state)
        benchmark::DoNotOptimize (kv5::MultiBandPatternExtractor().extract (loop, sampleRate).totalHits);
}
BENCHMARK (extractPattern)->Arg (10)->Arg (300)->MeasureProcessCPUTime()->Unit (benchmark::kMillisecond);

static void classifyPatternHits (benchmark::State& state)
{
    const auto loop = DrumLoopGenerator (1).make (120.0, (double) state.range (0), sampleRate);

    for (auto _ : state)
        benchmark::DoNotOptimize (kv5::IntelligentPatternClassifier().classify (loop, sampleRate, 16, 120.0f).numClusters);
}
BENCHMARK (classifyPatternHits)->Arg (10)->Arg (300)->Unit (benchmark::kMillisecond);
