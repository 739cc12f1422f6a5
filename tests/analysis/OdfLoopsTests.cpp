#include "analysis/BeatAnalysisService.h"
#include "analysis/OdfLoops.h"
#include "analysis/SpectralFlux.h"
#include "support/Signals.h"

namespace kv5
{

struct OdfLoopsTests : juce::UnitTest
{
    OdfLoopsTests() : UnitTest ("OdfLoops", "analysis") {}

    static constexpr int barFrames = 200; // two seconds at 100 frames a second

    /** An onset function in which bars with the same letter have the same rhythm, over a beat that all share. */
    static BPMResult play (const std::string& bars, float dwtBPM, float floor = 0.0f)
    {
        BPMResult result;
        result.dwtBPM = dwtBPM;
        result.odfFrameRate = 100.0;
        result.odf.assign (bars.size() * barFrames, floor);

        for (size_t bar = 0; bar < bars.size(); ++bar)
        {
            for (size_t beat = 0; beat < 4; ++beat)
                result.odf[bar * barFrames + beat * 50] += 0.5f;

            for (size_t hit = 0; hit < 3 && bars[bar] != '-'; ++hit)
                result.odf[bar * barFrames + (size_t) (bars[bar] - 'A') * 7 + hit * 60 + 3] += 1.0f;
        }

        return result;
    }

    static std::vector<BarAnalysis> barsWith (const std::vector<float>& correlations)
    {
        std::vector<BarAnalysis> bars (correlations.size());

        for (size_t i = 0; i < bars.size(); ++i)
            bars[i].correlationNext = correlations[i];

        return bars;
    }

    static juce::String describe (const std::vector<BarAnalysis>& bars)
    {
        juce::String types;

        for (const auto& bar : bars)
            types << juce::String ("?ATFIO").substring ((int) bar.type, (int) bar.type + 1);

        return types;
    }

    void runTest() override
    {
        testDrumLoop();
        testBars();
        testTempoDecision();
        testMissingInput();
        testAnchors();
    }

    void testDrumLoop()
    {
        beginTest ("finds the exact tempo of a drum track and lays its bars from the first hit on");
        constexpr double bpm = 126.3;
        constexpr int numBars = 32;
        const auto kick = signals::kick(), hat = signals::hat();
        const auto startOf = [] (int beat) { return 0.25 + beat * 60.0 / bpm; };

        juce::AudioBuffer<float> track (1, (int) (44100.0 * startOf (4 * numBars)));
        track.clear();

        for (int beat = 0; beat < 4 * numBars; ++beat)
        {
            const auto start = (int) (44100.0 * startOf (beat));
            const auto length = std::min (track.getNumSamples() - start, 11025);
            track.addFrom (0, start, hat, 0, 0, length, 0.1f);

            if (beat % 4 == 0)
                track.addFrom (0, start, kick, 0, 0, length);
        }

        BPMResult tempo;
        tempo.dwtBPM = 126.5f;
        tempo.odf = spectralFlux (RealFft (1024), track.getReadPointer (0), track.getNumSamples(), 512, 512);
        tempo.odfFrameRate = 44100.0 / 512.0;
        const auto result = BeatAnalysisService::detectLoopsFromODF (tempo, track, 44100.0, 4);

        expectWithinAbsoluteError (result.discoveredBPM, (float) bpm, 0.01f);
        expectGreaterThan (result.microCorrectionConfidence, 0.999f);
        expectEquals ((int) result.loops.size(), numBars);
        expectWithinAbsoluteError (result.loops.front().first, startOf (0), 0.003);
        expectWithinAbsoluteError (result.loops.back().second, startOf (4 * numBars), 0.01);
    }

    void testBars()
    {
        beginTest ("tells repeating bars from intro, fill, transition and outro");
        const auto result = BeatAnalysisService::detectLoopsFromODF (play ("BCAAAAAAAAADAAAAAAAAAEF", 120.0f), {}, 44100.0, 4);

        expectEquals (describe (result.bars), juce::String ("IIAAAAAAAATFAAAAAAAAOOO"));
        expectEquals (result.anchorBars, 16);
        expectWithinAbsoluteError (result.gridConfidence, 16.0f / 23.0f, 0.001f);
        expectWithinAbsoluteError (result.anchors.at (1).startTime, 24.0, 1e-9);
    }

    void testTempoDecision()
    {
        beginTest ("weighs the tempo of the beat against the wavelet's");
        struct Case
        {
            float dwtBPM, floor, bpm;
        };

        for (const auto& c : { Case { 0.0f, 0.0f, 120.0f },       // nothing to compare with
                               Case { 60.0f, 0.0f, 60.0f },       // an octave apart
                               Case { 118.0f, 0.0f, 119.0f },     // close
                               Case { 90.0f, 0.0f, 120.0f },      // unrelated
                               Case { 118.0f, 2.0f, 90.909f } }) // repeats as well at three quarters of the tempo
        {
            const auto result = BeatAnalysisService::detectLoopsFromODF (play ("------------", c.dwtBPM, c.floor), {}, 44100.0, 4);
            expectWithinAbsoluteError (result.discoveredBPM, c.bpm, 0.001f);
            expectEquals (result.microCorrectionConfidence, 0.6f);
        }
    }

    void testMissingInput()
    {
        beginTest ("finds nothing in nothing, and a tempo but no loops in less than two bars");
        const auto loopsOf = [] (const BPMResult& tempo, double sampleRate = 44100.0)
        { return BeatAnalysisService::detectLoopsFromODF (tempo, juce::AudioBuffer<float> (1, 0), sampleRate, 4); };

        auto unknownRate = play ("AAAA", 120.0f);
        unknownRate.odfFrameRate = 0.0;
        auto slowRate = play ("AAAA", 120.0f);
        slowRate.odfFrameRate = 0.4;

        for (const auto& tempo : { BPMResult(), unknownRate, slowRate, play ("A", 120.0f) })
        {
            expectEquals (loopsOf (tempo).discoveredBPM, 0.0f);
            expect (loopsOf (tempo).loops.empty());
        }

        auto almostTwoBars = play ("AA", 120.0f);
        almostTwoBars.odf.resize (2 * barFrames - 10);
        expectEquals (loopsOf (almostTwoBars).discoveredBPM, 120.0f);
        expect (loopsOf (almostTwoBars).loops.empty());

        expectEquals ((int) loopsOf (play ("AAAA", 120.0f), 0.0).loops.size(), 4);
        expectEquals (describe (loopsOf (play ("AA", 120.0f)).bars), juce::String ("AA"));
    }

    void testAnchors()
    {
        beginTest ("describes how alike the bars are");
        const auto stats = BeatAnalysisService::analyzeCorrelationDistribution (barsWith ({ 0.5f, 0.9f, 0.6f, 0.8f, 0.7f, 0.0f }));
        expectWithinAbsoluteError (stats.mean, 0.7f, 1e-5f);
        expectWithinAbsoluteError (stats.stdDev, 0.141421f, 1e-5f);
        expectWithinAbsoluteError (stats.p25, 0.6f, 1e-5f);
        expectWithinAbsoluteError (stats.p60, 0.74f, 1e-5f);
        expectWithinAbsoluteError (stats.adaptiveThreshold, 0.74f, 1e-5f);

        beginTest ("takes runs of like bars for anchors");
        auto bars = barsWith ({ 0.9f, 0.8f, 0.9f, 0.2f, 0.9f, 0.2f });
        const auto regions = BeatAnalysisService::findAnchorsWithThreshold (bars, 0.65f, 2, 2.0);
        expectEquals ((int) regions.size(), 1);
        expectEquals (regions[0].endBar, 2);
        expectWithinAbsoluteError (regions[0].avgCorr, 2.6f / 3.0f, 1e-5f);
        expectEquals (regions[0].minCorr, 0.8f);
        expectEquals (regions[0].endTime, 6.0);
        expectEquals (describe (bars), juce::String ("AAA???"));

        beginTest ("lowers its demands when the anchors cover too little of the song");
        std::vector<float> mostlyLoose (24, 0.42f);
        std::fill_n (mostlyLoose.begin() + 8, 4, 0.9f);
        mostlyLoose.back() = 0.0f;
        bars = barsWith (mostlyLoose);
        const auto found = BeatAnalysisService::findAnchorsAdaptive (bars, BeatAnalysisService::analyzeCorrelationDistribution (bars), 2.0);
        expectEquals ((int) found.size(), 1);
        expectEquals (found[0].lengthBars, 23);

        beginTest ("hears whether a pattern takes one bar or two");
        for (const auto& [rhythm, numBars] : { std::pair { "AAAAAAAA", 1 }, { "ABABABAB", 2 }, { "ABA", 1 } })
            expectEquals (BeatAnalysisService::detectPatternResolution (play (rhythm, 0.0f).odf, barFrames, (int) std::strlen (rhythm)), numBars);
    }
};

static OdfLoopsTests odfLoopsTests;

} // namespace kv5
