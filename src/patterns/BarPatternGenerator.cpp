#include "patterns/BarPatternGenerator.h"
#include "core/TaggedLog.h"
#include "patterns/ChannelPatternGenerator.h"
#include "patterns/PatternSource.h"

namespace kv5
{

namespace
{
    using Type = RhythmicType;

    constexpr TaggedLog logLine { "[BarPatternGenerator] " };
    constexpr float fillDensity = 0.6f;
    constexpr float silentBreakProbability = 0.3f;

    struct Neighbours
    {
        Type type, busier, busierSnare, sparser, sparserSnare;
    };

    // clang-format off
    constexpr Neighbours neighbourTable[] = {
        { Type::Foundation,   Type::Syncopated, Type::Syncopated, Type::Sparse,     Type::Sparse },
        { Type::Syncopated,   Type::Dense,      Type::Dense,      Type::Foundation, Type::Backbeat },
        { Type::Sparse,       Type::Foundation, Type::Backbeat,   Type::Sparse,     Type::Sparse },
        { Type::Dense,        Type::Dense,      Type::Rolling,    Type::Syncopated, Type::Syncopated },
        { Type::Backbeat,     Type::Syncopated, Type::Syncopated, Type::Sparse,     Type::Sparse },
        { Type::Rolling,      Type::Rolling,    Type::Rolling,    Type::Syncopated, Type::Syncopated },
        { Type::Straight8th,  Type::Dense,      Type::Dense,      Type::Foundation, Type::Backbeat },
        { Type::Straight16th, Type::Dense,      Type::Rolling,    Type::Syncopated, Type::Syncopated },
        { Type::Accent,       Type::Syncopated, Type::Syncopated, Type::Sparse,     Type::Sparse },
    };
    // clang-format on

    Neighbours neighboursOf (Type type) noexcept
    {
        for (const auto& row : neighbourTable)
            if (row.type == type)
                return row;

        return { type, Type::Dense, Type::Dense, Type::Sparse, Type::Sparse };
    }

    std::mt19937& getBarRng()
    {
        static auto rng = makeSeededEngine();
        return rng;
    }

    PatternAnalyzer::Analysis contextOf (const StepRow& row, int gridSize, DrumCategory category)
    {
        PatternAnalyzer::Analysis context;

        if (row.empty())
        {
            context.density = 0.25f;
            context.hits = 2;
            context.startsOnDownbeat = true;
            context.type = ChannelPatternGenerator::getDefaultTypeForCategory (category);
            return context;
        }

        context = PatternAnalyzer::analyze (row, gridSize, category);
        logLine ("  Context type: " + juce::String (rhythmicTypeToString (context.type)));
        return context;
    }

    Type logTarget (Type type)
    {
        logLine ("  Target type: " + juce::String (rhythmicTypeToString (type)));
        return type;
    }

    /** The whole bars of some stored pattern of the type, or all of one that is shorter than a bar. None without a pattern. */
    std::vector<StepRow> storedBars (const std::string& genre, DrumCategory category, Type type, int stepsPerBar, int gridSize)
    {
        const auto steps = PatternSource::getInstance().getRandomPattern (genre, category, type, gridSize, PatternSource::usualUserPatternProb).steps;
        const auto numBars = steps.empty() ? 0 : std::max (1, (int) steps.size() / stepsPerBar);
        std::vector<StepRow> bars;

        for (int bar = 0; bar < numBars; ++bar)
            bars.push_back (BarPatternGenerator::extractBar (steps, bar, stepsPerBar));

        return bars;
    }

    bool hasFewerHits (const StepRow& a, const StepRow& b)
    {
        return countHits (a) < countHits (b);
    }

    StepRow scatterHits (int numSteps, float density, int leastHits)
    {
        StepRow bar ((size_t) numSteps, 0);
        std::fill_n (bar.begin(), std::min (numSteps, std::max (leastHits, (int) ((float) numSteps * density))), 1);
        std::shuffle (bar.begin(), bar.end(), getBarRng());
        return bar;
    }
} // namespace

StepRow BarPatternGenerator::generateBar (const std::string& genre, DrumCategory category, const StepRow& row, int barIndex, int gridSize, Mode mode, int numBars)
{
    logLine ("=== generateBar START ===");
    logLine ("  genre: " + juce::String (genre));
    logLine ("  category: " + juce::String ((int) category));
    logLine ("  barIndex: " + juce::String (barIndex));
    logLine ("  gridSize: " + juce::String (gridSize));
    logLine ("  numBars: " + juce::String (numBars));
    logLine ("  mode: " + juce::String (modeToString (mode)));

    const auto context = contextOf (row, gridSize, category);
    const auto stepsPerBar = std::max (0, getStepsPerBar (gridSize, numBars));
    StepRow bar;

    if (mode == Mode::Variation)
        bar = generateVariationBar (genre, category, context, stepsPerBar, gridSize);
    else if (mode == Mode::Fill)
        bar = generateFillBar (genre, category, context, stepsPerBar, gridSize);
    else if (mode == Mode::Break)
        bar = generateBreakBar (genre, category, context, stepsPerBar, gridSize);

    bar.resize ((size_t) stepsPerBar, 0);
    logLine ("  Generated bar size: " + juce::String (stepsPerBar));
    logLine ("=== generateBar END ===");
    return bar;
}

StepRow BarPatternGenerator::generateVariationBar (const std::string& genre, DrumCategory category, const PatternAnalyzer::Analysis& context, int stepsPerBar, int gridSize)
{
    logLine ("generateVariationBar");

    if (stepsPerBar < 1)
        return {};

    if (const auto bars = storedBars (genre, category, context.type, stepsPerBar, gridSize); ! bars.empty())
        return pickAtRandom (bars, getBarRng());

    logLine ("  No pattern found, generating based on density");
    return scatterHits (stepsPerBar, context.density, 1);
}

StepRow BarPatternGenerator::generateFillBar (const std::string& genre, DrumCategory category, const PatternAnalyzer::Analysis& context, int stepsPerBar, int gridSize)
{
    logLine ("generateFillBar");

    if (stepsPerBar < 1)
        return {};

    if (const auto bars = storedBars (genre, category, logTarget (getBusierType (context.type, category)), stepsPerBar, gridSize); ! bars.empty())
        return *std::max_element (bars.begin(), bars.end(), hasFewerHits);

    logLine ("  No pattern found, generating busy fill");
    auto bar = scatterHits (stepsPerBar, fillDensity, 2);

    // These drums lead into the next bar with a run.
    if ((category == DrumCategory::Snare || category == DrumCategory::Perc) && stepsPerBar > 2)
        std::fill_n (bar.rbegin(), stepsPerBar >= 4 ? 3 : 2, 1);

    return bar;
}

StepRow BarPatternGenerator::generateBreakBar (const std::string& genre, DrumCategory category, const PatternAnalyzer::Analysis& context, int stepsPerBar, int gridSize)
{
    logLine ("generateBreakBar");

    if (stepsPerBar < 1)
        return {};

    if (const auto bars = storedBars (genre, category, logTarget (getSparserType (context.type, category)), stepsPerBar, gridSize); ! bars.empty())
        return *std::min_element (bars.begin(), bars.end(), hasFewerHits);

    logLine ("  No pattern found, generating sparse break");
    StepRow bar ((size_t) stepsPerBar, 0);

    if (drawFraction (getBarRng()) > silentBreakProbability)
        bar[drawIndex (getBarRng(), bar.size())] = 1;

    return bar;
}

RhythmicType BarPatternGenerator::getBusierType (RhythmicType type, DrumCategory category) noexcept
{
    return category == DrumCategory::Snare ? neighboursOf (type).busierSnare : neighboursOf (type).busier;
}

RhythmicType BarPatternGenerator::getSparserType (RhythmicType type, DrumCategory category) noexcept
{
    return category == DrumCategory::Snare ? neighboursOf (type).sparserSnare : neighboursOf (type).sparser;
}

StepRow BarPatternGenerator::extractBar (const StepRow& row, int barIndex, int stepsPerBar)
{
    const auto length = (std::ptrdiff_t) std::max (0, stepsPerBar);
    const auto start = barIndex * length;

    if (! juce::isPositiveAndBelow (start, row.size()))
        return StepRow ((size_t) length, 0);

    return { row.begin() + start, row.begin() + std::min ((std::ptrdiff_t) row.size(), start + length) };
}

std::string BarPatternGenerator::modeToString (Mode mode)
{
    constexpr std::array names { "Variation", "Fill", "Break" };
    return (size_t) mode < names.size() ? names[(size_t) mode] : "Unknown";
}

} // namespace kv5
