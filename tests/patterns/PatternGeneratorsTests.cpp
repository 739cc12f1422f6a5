#include "patterns/BarPatternGenerator.h"
#include "patterns/ChannelPatternGenerator.h"
#include "patterns/PatternSource.h"
#include "patterns/RhythmicPatternDatabase.h"
#include "patterns/UserPatternDatabase.h"
#include "support/RecordedLog.h"
#include "support/TemporaryFolder.h"

#include <set>

namespace kv5
{

namespace
{
    using Type = RhythmicType;
    using Mode = BarPatternGenerator::Mode;

    constexpr auto kick = DrumCategory::Kick;
    constexpr auto snare = DrumCategory::Snare;

    /** The program's two stores, empty at the start and at the end. */
    struct Stores
    {
        Stores() { clear(); }
        ~Stores() { clear(); }

        void clear()
        {
            learned.clearAll();
            shipped.clear();
        }

        /** Ships these kick rows as the genre "rock", by the names of their types. */
        void ship (std::initializer_list<std::pair<const char*, std::vector<const char*>>> rowsByType, int gridType = 16)
        {
            juce::StringArray types;

            for (const auto& [type, rows] : rowsByType)
            {
                juce::StringArray patterns;

                for (const auto* row : rows)
                {
                    const auto steps = juce::String (row).replace ("x", "1,").replace (".", "0,").dropLastCharacters (1);
                    patterns.add ("{\"gridType\":" + juce::String (gridType) + ",\"steps\":[" + steps + "]}");
                }

                types.add (juce::String (type).quoted() + ":[" + patterns.joinIntoString (",") + "]");
            }

            const auto file = folder.getChildFile ("patterns.json");
            file.replaceWithText (R"({"genres":{"rock":{"kick":{)" + types.joinIntoString (",") + "}}}}");
            shipped.loadFromFile (file);
        }

        RecordedLog log;
        TemporaryFolder folder;
        UserPatternDatabase& learned = UserPatternDatabase::getInstance();
        RhythmicPatternDatabase& shipped = RhythmicPatternDatabase::getInstance();
    };

    constexpr auto fourOnTheFloor = "x...x...x...x...";
} // namespace

struct PatternSourceTests : juce::UnitTest
{
    PatternSourceTests() : UnitTest ("PatternSource", "patterns") {}

    void runTest() override
    {
        Stores stores;
        auto& source = PatternSource::getInstance();
        const auto pick = [&] (int gridSize, float probability) { return source.getRandomPattern ("rock", kick, Type::Foundation, gridSize, probability); };

        beginTest ("without patterns the answer has no steps");
        expect (pick (16, 0.7f).steps.empty());
        expectEquals (stores.log.count ("MIDI database not loaded!"), 1);

        beginTest ("a learned pattern is taken with the given probability, and counts as used");
        const auto id = stores.learned.learnPattern ("Mine", kick, rowFromText (fourOnTheFloor), "Rock").id;
        stores.ship ({ { "foundation", { "x.......x.x....." } } });

        for (const auto& [probability, least, most] : { std::tuple (0.0f, 0, 0), std::tuple (1.1f, 500, 500), std::tuple (0.7f, 290, 410) })
        {
            const auto usesBefore = stores.learned.getPatternById (id)->useCount;
            auto numLearned = 0;

            for (int i = 0; i < 500; ++i)
                numLearned += pick (-1, probability).name == "Mine" ? 1 : 0;

            expect (numLearned >= least && numLearned <= most, juce::String (numLearned));
            expectEquals (stores.learned.getPatternById (id)->useCount - usesBefore, numLearned);
        }

        beginTest ("learned patterns of another grid are passed over, yet counted");
        expect (pick (32, 1.1f).steps == rowFromText ("x.......x.x....."));
        expect (source.getAllMatchingPatterns ("rock", kick, Type::Foundation, 32).empty());
        expect (source.getPatternCounts ("rock", kick, Type::Foundation) == std::pair (1, 1));
        expect (source.hasUserPatterns ("rock", kick, Type::Foundation) && ! source.hasUserPatterns ("rock", kick, Type::Dense));

        const auto all = source.getAllMatchingPatterns ("rock", kick, Type::Foundation, 16);
        expect (all.size() == 2 && all[0].name == "Mine" && all[0].confidence == 1.0f && all[0].gridType == 16);
    }
};

struct BarPatternGeneratorTests : juce::UnitTest
{
    BarPatternGeneratorTests() : UnitTest ("BarPatternGenerator", "patterns") {}

    static StepRow generate (DrumCategory category, Mode mode, const char* row = "", int gridSize = 16, int numBars = 4)
    {
        return BarPatternGenerator::generateBar ("rock", category, rowFromText (row), 0, gridSize, mode, numBars);
    }

    void runTest() override
    {
        Stores stores;

        beginTest ("without stored patterns each mode places its number of hits");
        auto numSilentBreaks = 0;

        for (int i = 0; i < 500; ++i)
        {
            const auto snareFill = generate (snare, Mode::Fill);
            expect (snareFill.size() == 4 && snareFill[1] && snareFill[2] && snareFill[3]);
            expectEquals (countHits (generate (kick, Mode::Fill)), 2);

            const auto numInBreak = countHits (generate (kick, Mode::Break));
            expect (numInBreak <= 1);
            numSilentBreaks += 1 - numInBreak;
        }

        expect (numSilentBreaks > 95 && numSilentBreaks < 205, juce::String (numSilentBreaks));
        expectEquals (countHits (generate (kick, Mode::Fill, "", 16, 0)), 9);
        expectEquals (countHits (generate (kick, Mode::Variation, "", 16, 1)), 4);
        expectEquals (countHits (generate (kick, Mode::Variation, "xxxxxxxxxxxxxxx.")), 3);
        expectEquals (countHits (generate (kick, Mode::Variation, "................")), 1);
        expect (generate (snare, Mode::Fill, "", 4, 4) == rowFromText ("x"));
        expect (generate (kick, (Mode) 3) == rowFromText ("...."));

        beginTest ("a fill is the first busiest beat of a busier pattern, a break the first sparsest of a sparser one");
        stores.ship ({ { "foundation", { "x...x...x.x.x..." } }, { "syncopated", { "x....xxxxxx.x..x" } }, { "sparse", { "x.x..x....x.x..x" } } });
        expect (generate (kick, Mode::Fill, fourOnTheFloor) == rowFromText (".xxx"));
        expect (generate (kick, Mode::Break, fourOnTheFloor) == rowFromText (".x.."));

        beginTest ("a variation is any beat of a pattern like the row; a short pattern is filled up with rests");
        std::set<StepRow> variations;

        for (int i = 0; i < 100; ++i)
            variations.insert (generate (kick, Mode::Variation, fourOnTheFloor));

        expect (variations == std::set { rowFromText ("x..."), rowFromText ("x.x.") });
        expect (generate (kick, Mode::Variation, "", 20, 1) == rowFromText ("x...x...x.x.x......."));

        beginTest ("a grid with fewer steps than bars gives nothing");
        for (const auto mode : { Mode::Variation, Mode::Fill, Mode::Break })
            for (const auto gridSize : { 3, 0, -16 })
                expect (generate (kick, mode, fourOnTheFloor, gridSize).empty());

        beginTest ("a snare gets busier and sparser in its own ways");
        expect (BarPatternGenerator::getBusierType (Type::Dense, snare) == Type::Rolling && BarPatternGenerator::getBusierType (Type::Dense, kick) == Type::Dense);
        expect (BarPatternGenerator::getSparserType (Type::Syncopated, snare) == Type::Backbeat);
    }
};

struct ChannelPatternGeneratorTests : juce::UnitTest
{
    ChannelPatternGeneratorTests() : UnitTest ("ChannelPatternGenerator", "patterns") {}

    void runTest() override
    {
        using Generator = ChannelPatternGenerator;
        Stores stores;

        beginTest ("a row keeps its beats on another grid");
        for (const auto& [from, fromGrid, toGrid, to] : { std::tuple (fourOnTheFloor, 16, 12, "x..x..x..x.."),
                                                          std::tuple ("x..x..x..x..", 12, 16, fourOnTheFloor),
                                                          std::tuple (".xxx", 16, 12, "xxx........."),
                                                          std::tuple ("x.x.xxxx", 4, 8, "x...x..."),
                                                          std::tuple ("xxxx", 0, 4, "...."),
                                                          std::tuple ("xxxx", 4, -1, "") })
            expect (Generator::adaptPatternToGrid (rowFromText (from), fromGrid, toGrid) == rowFromText (to), from);

        beginTest ("other types stand in for a missing one, and rests for all");
        expect (Generator::generateFullPattern ("rock", kick, 16, Type::Dense) == StepRow (16, 0));
        stores.ship ({ { "sparse", { "x........x.." } } }, 12);
        expect (Generator::generateFullPattern ("rock", kick, 16, Type::Dense) == rowFromText ("x...........x..."));

        beginTest ("the row that is there already comes back only when there is no choice");
        const auto existing = rowFromText (fourOnTheFloor);
        stores.ship ({ { "foundation", { fourOnTheFloor } } });
        expect (Generator::generateFullPatternWithContext ("rock", kick, 16, existing) == existing);

        stores.ship ({ { "foundation", { fourOnTheFloor, fourOnTheFloor } } });
        auto numVaried = 0;

        for (int i = 0; i < 50; ++i)
        {
            const auto similarity = PatternAnalyzer::calculateSimilarity (existing, Generator::generateFullPatternWithContext ("rock", kick, 16, existing));
            expect (similarity >= 0.75f);
            numVaried += similarity < 1.0f ? 1 : 0;
        }

        expectGreaterThan (numVaried, 40);
        expectEquals (countHits (Generator::applyVariation (rowFromText ("..."), 0.25f)), 1);
    }
};

static PatternSourceTests patternSourceTests;
static BarPatternGeneratorTests barPatternGeneratorTests;
static ChannelPatternGeneratorTests channelPatternGeneratorTests;

} // namespace kv5
