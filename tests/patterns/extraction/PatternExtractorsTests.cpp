#include "audio/AudioFileIO.h"
#include "classification/CustomCategoryManager.h"
#include "classification/ml/DrumMLClassifier.h"
#include "patterns/extraction/AudioPatternExtractor.h"
#include "patterns/extraction/DrumCategoryPatternExtractor.h"
#include "patterns/LoopMeasures.h"
#include "patterns/extraction/MultiBandPatternExtractor.h"
#include "support/DrumLoopGenerator.h"
#include "support/Signals.h"
#include "support/TemporaryFolder.h"

namespace kv5
{

namespace
{
    constexpr auto rate = signals::sampleRate;

    juce::AudioBuffer<float> silence (double seconds, int numChannels = 1)
    {
        juce::AudioBuffer<float> buffer (numChannels, juce::roundToInt (seconds * rate));
        buffer.clear();
        return buffer;
    }

    /** A hit every half second, low and middle in turn. */
    juce::AudioBuffer<float> fourBarsAt120()
    {
        auto buffer = silence (8.0);

        for (int beat = 0; beat < 16; ++beat)
            for (int i = 0; i < 8820; ++i)
                buffer.setSample (0, beat * 22050 + i, (float) (0.8 * std::exp (-i / (0.03 * rate)) * std::sin (juce::MathConstants<double>::twoPi * (beat % 2 == 0 ? 60.0 : 500.0) * i / rate)));

        return buffer;
    }

    juce::AudioBuffer<float> withBrokenSamples (juce::AudioBuffer<float> buffer)
    {
        buffer.setSample (0, 100, std::numeric_limits<float>::quiet_NaN());
        buffer.setSample (0, 200, std::numeric_limits<float>::infinity());
        return buffer;
    }

    template <typename Config>
    Config knownTempo (float bpm)
    {
        Config config;
        config.knownBPM = bpm;
        return config;
    }
} // namespace

struct MultiBandPatternExtractorTests : juce::UnitTest
{
    MultiBandPatternExtractorTests() : UnitTest ("MultiBandPatternExtractor", "patterns") {}

    using Extractor = MultiBandPatternExtractor;

    void runTest() override
    {
        Extractor extractor;
        const auto at120 = knownTempo<Extractor::Config> (120.0f);

        beginTest ("every hit lands on its step and in its row, broken samples or not");
        const auto result = extractor.extract (signals::loopA(), rate, at120);
        expect (result.success && result.numBars == 1 && result.bpmConfidence == 1.0f);

        // An attack clicks in the neighbouring bands too, but more softly.
        for (const auto& [category, loudSteps] : { std::pair (DrumCategory::Kick, "..x.....x......."),
                                                   std::pair (DrumCategory::Snare, "....x.......x..."),
                                                   std::pair (DrumCategory::HiHat, "......x...x...x.") })
        {
            auto row = result.patterns.at (category);
            std::transform (row.begin(), row.end(), row.begin(), [] (auto velocity) { return velocity > 110; });
            expect (row == rowFromText (loudSteps), loops::drawRow (row));
        }

        expect (result.patterns.at (DrumCategory::Perc) == StepRow (16, 0));
        expectEquals ((int) result.hits.size(), result.totalHits);
        expect (std::is_sorted (result.hits.begin(), result.hits.end(), [] (const auto& a, const auto& b) { return std::tie (a.time, a.category) < std::tie (b.time, b.category); }));
        expect (extractor.extract (withBrokenSamples (signals::loopA()), rate, at120).patterns == result.patterns);

        beginTest ("a drummer's hits are all found after the first step");
        DrumLoopGenerator drummer (2, DrumLoopGenerator::Style::clean);
        const auto performance = drummer.make (120.0, 4.0);
        const auto played = extractor.extract (performance, rate, at120);

        for (const auto& hit : drummer.getHits())
            expect (hit.step == 0 || played.patterns.at ((DrumCategory) hit.drum)[(size_t) hit.step] != 0, juce::String (hit.step));

        beginTest ("a lead-in finds the first step too, and moves nothing else");
        auto withLeadIn = at120;
        withLeadIn.leadInWithSilence = true;
        const auto whole = extractor.extract (performance, rate, withLeadIn);
        expect (whole.duration == played.duration && whole.hits.front().time == 0.0f && whole.hits.back().time == played.hits.back().time);
        expect (extractor.extract (signals::loopA(), rate, withLeadIn).patterns == result.patterns);

        for (const auto& hit : drummer.getHits())
            expect (whole.patterns.at ((DrumCategory) hit.drum)[(size_t) hit.step] != 0, juce::String (hit.step));

        beginTest ("the tempo gives the bars; silence has the usual one");
        const auto beats = extractor.extract (fourBarsAt120(), rate);
        expectWithinAbsoluteError (beats.bpm, 120.19f, 0.01f);
        expectWithinAbsoluteError (beats.bpmConfidence, 0.94f, 0.03f);
        expect (beats.numBars == 4 && beats.totalSteps == 64);
        expectEquals (extractor.extract (silence (5.0), rate, at120).numBars, 3);

        const auto silent = extractor.extract (silence (1.0), rate);
        expect (silent.success && silent.bpm == 120.0f && silent.bpmConfidence == 0.5f && silent.hits.empty());

        beginTest ("too little audio is refused, and impossible frames find nothing");
        for (const auto& [buffer, sampleRate] : { std::pair (silence (0.49), rate), std::pair (silence (1.0), 0.0), std::pair (silence (1.0, 0), rate) })
        {
            const auto refused = extractor.extract (buffer, sampleRate);
            expect (! refused.success && refused.totalSteps == 16 && refused.numBars == 0 && refused.patterns.empty());
            expectEquals (refused.errorMessage, juce::String ("Sample too short for pattern extraction."));
        }

        Extractor::Config withoutHop;
        withoutHop.hopSize = 0;
        expect (extractor.extract (silence (0.5), rate).success);
        expect (extractor.extract (signals::loopA(), rate, withoutHop).hits.empty());

        beginTest ("working block by block finds what the whole bands hold");
        const auto loop = signals::loopA();
        const auto band = Extractor::splitIntoBands (loop.getReadPointer (0), loop.getNumSamples(), rate, at120)[2];
        const auto onsets = extractor.detectOnsetsInBand (band.data(), (int) band.size(), rate, 0.15f, 0.1f, 40.0f, 2048, 512);
        expect (std::equal (onsets.begin(), onsets.end(), result.bandHits[2].begin(), result.bandHits[2].end(),
                            [] (const auto& a, const auto& b) { return std::abs (a.strength - b.strength) < 1.0e-4f; }));

        beginTest ("only accepted peaks keep others away");
        const std::vector<float> envelope { 0.45f, 0.45f, 0.5f, 0.1f, 0.1f, 0.6f, 0.0f, 0.0f, 0.9f, 0.0f, 0.0f, 0.7f, 0.0f, 0.0f };
        const auto peaks = Extractor::findPeaks (envelope, 10, 0.2f, 0.1f, 4);
        expect (peaks.size() == 2 && peaks[0].samplePosition == 50 && peaks[1].samplePosition == 110);

        beginTest ("a step keeps its strongest hit, and the end of the loop is the last step");
        Extractor::PerBand<std::vector<Extractor::BandHit>> hits;
        hits[0] = { { 0.49f, 1.0f }, { 0.51f, 0.5f }, { 2.0f, 0.0f } };
        expect (Extractor::quantizeToGrid (hits, 2.0f, 4)[0] == StepRow { 0, 127, 0, 64 });
        expect (Extractor::quantizeToGrid (hits, 2.0f, 0)[0].empty());
    }
};

struct AudioPatternExtractorTests : juce::UnitTest
{
    AudioPatternExtractorTests() : UnitTest ("AudioPatternExtractor", "patterns") {}

    using Extractor = AudioPatternExtractor;

    void runTest() override
    {
        Extractor extractor;
        const auto at120 = knownTempo<Extractor::Config> (120.0f);

        beginTest ("each hit is named by its own sound, not by the silence before it");
        const auto result = extractor.extractFromBuffer (withBrokenSamples (signals::loopA()), rate, at120);
        expect (result.success && result.numBars == 1 && result.gridSize == 4);
        expect (result.hitCounts == std::map<DrumCategory, int> { { DrumCategory::Kick, 2 }, { DrumCategory::Snare, 2 }, { DrumCategory::HiHat, 3 } });
        expect (result.patterns.at (DrumCategory::Snare) == rowFromText (".x.x"));

        beginTest ("a file gives its tempo and rows");
        const TemporaryFolder folder;
        const auto audio = fourBarsAt120();
        writeWav (folder.getChildFile ("loop.wav"), audio, 0, audio.getNumSamples(), rate, 24, 2);
        const auto fromFile = extractor.extractFromFile (folder.getChildFile ("loop.wav"));
        expectWithinAbsoluteError (fromFile.bpm, 120.19f, 0.01f);
        expect (fromFile.success && fromFile.patterns.at (DrumCategory::Snare) == rowFromText (".x.x.x.x.x.x.x.x"));

        beginTest ("every failure says what is wrong");
        auto strictAt150 = knownTempo<Extractor::Config> (150.0f);
        strictAt150.snapToBars = false;

        for (const auto& [failure, message] : { std::pair (extractor.extractFromFile (folder.getChildFile ("missing.wav")), "Failed to load audio file"),
                                                std::pair (extractor.extractFromBuffer (silence (0.9), rate), "requires at least 1.0 seconds."),
                                                std::pair (extractor.extractFromBuffer (silence (2.0), 0.0), "Sample too short."),
                                                std::pair (extractor.extractFromBuffer (silence (2.0), rate), "Could not detect tempo"),
                                                std::pair (extractor.extractFromBuffer (silence (2.0), rate, at120), "No drum hits"),
                                                std::pair (extractor.extractFromBuffer (silence (2.0), rate, strictAt150), "Calculated bars: 1.25\n") })
            expect (! failure.success && failure.errorMessage.contains (message), message);

        beginTest ("bars are whole within a fifth, and the last half step wraps");
        auto bars = 0;
        expect (Extractor::validateLoop (3.8f, 120.0f, bars) && bars == 2);
        expect (! Extractor::validateLoop (3.4f, 120.0f, bars) && ! Extractor::validateLoop (0.2f, 120.0f, bars));
        expect (Extractor::quantizeToGrid ({ { 0.99f, DrumCategory::Kick } }, 1.0f, 4).at (DrumCategory::Kick) == rowFromText ("x..."));
        expect (Extractor::quantizeToGrid ({ { 0.99f, DrumCategory::Kick } }, 1.0f, 0).at (DrumCategory::Kick).empty());

        const auto oneSample = 1.0f;
        expect (std::isfinite (extractor.computeDominantFrequency (&oneSample, 1, rate)));
    }
};

struct DrumCategoryPatternExtractorTests : juce::UnitTest
{
    DrumCategoryPatternExtractorTests() : UnitTest ("DrumCategoryPatternExtractor", "patterns") {}

    using Extractor = DrumCategoryPatternExtractor;

    void runTest() override
    {
        auto& categories = CustomCategoryManager::getInstance();
        categories.replaceAll ({});

        auto at120 = knownTempo<Extractor::Config> (120.0f);
        at120.useML = false;

        beginTest ("the rules give each drum its row");
        const auto result = Extractor::extract (withBrokenSamples (signals::loopA()), rate, at120);
        expect (result.success && result.totalClassified == 7 && result.gridSize == 16);

        for (const auto& [key, row] : { std::pair ("Kick", "..X.....X......."), std::pair ("Percussion", "....X.......X..."), std::pair ("HiHat", "......X...X...X.") })
            expectEquals (result.patterns.count (key) > 0 ? loops::drawRow (result.patterns.at (key)) : juce::String(), juce::String (row));

        beginTest ("a category of the user's comes first");
        const auto key = categories.addCategory ("Boom", 40.0f, 100.0f, juce::Colour (0xff123456), 1, "B", DrumCategory::Kick).toString();
        auto withCustom = Extractor::extract (signals::loopA(), rate, at120);
        expectEquals (loops::drawRow (withCustom.patterns[key]), juce::String ("..X.....X......."));
        expect (withCustom.labels[key] == "BOOM" && withCustom.colours[key] == juce::Colour (0xff123456) && withCustom.hitCounts[key] == 2);
        expect (withCustom.patterns.count ("Kick") == 0);
        categories.replaceAll ({});

        beginTest ("what the learning classifier has been taught holds over the rules, where it is sure enough");
        auto& learner = ml::DrumMLClassifier::getInstance();
        learner.clearTrainingData();

        for (int i = 0; i < 25; ++i)
            for (const auto& [sound, category] : { std::pair (signals::kick(), DrumCategory::Tom), std::pair (signals::hat(), DrumCategory::Cymbal) })
                learner.recordCorrection (ml::FeatureExtractor().extractFeatures (sound, rate), category, {});

        const auto usualThreshold = learner.confidenceThreshold.exchange (0.5f);

        for (const auto& [threshold, category] : { std::pair (0.5f, DrumCategory::Tom), std::pair (0.999f, DrumCategory::Kick) })
        {
            Extractor::Config config;
            config.mlConfidenceThreshold = threshold;
            expect (Extractor::classifyHit (signals::kick(), rate, config).category == category);
        }

        learner.setConfidenceThreshold (usualThreshold);
        learner.clearTrainingData();

        beginTest ("the tempo is found when it is not known");
        at120.knownBPM = 0.0f;
        const auto beats = Extractor::extract (fourBarsAt120(), rate, at120);
        expectWithinAbsoluteError (beats.bpm, 120.19f, 0.01f);
        expectEquals (beats.gridSize, 64);

        beginTest ("silence succeeds with a warning, too little audio fails");
        for (const auto& [outcome, success, message] : { std::tuple (Extractor::extract (silence (1.0), rate), true, "No onsets detected"),
                                                         std::tuple (Extractor::extract (silence (0.4), rate), false, "Audio too short (minimum 0.5s)"),
                                                         std::tuple (Extractor::extract (silence (1.0, 0), rate), false, "Invalid audio buffer or sample rate"),
                                                         std::tuple (Extractor::extract (silence (1.0), 0.0), false, "Invalid audio buffer or sample rate") })
            expect (outcome.success == success && outcome.errorMessage == message && outcome.patterns.empty(), message);
    }
};

static MultiBandPatternExtractorTests multiBandPatternExtractorTests;
static AudioPatternExtractorTests audioPatternExtractorTests;
static DrumCategoryPatternExtractorTests drumCategoryPatternExtractorTests;

} // namespace kv5
