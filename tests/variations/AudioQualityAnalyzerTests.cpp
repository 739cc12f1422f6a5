#include "support/EngineTest.h"
#include "variations/engines/AudioQualityAnalyzer.h"

using namespace kv5;

struct AudioQualityAnalyzerTests : EngineTest
{
    AudioQualityAnalyzerTests() : EngineTest ("AudioQualityAnalyzer") {}

    struct Analysis
    {
        explicit Analysis (const Buffer& buffer, double sampleRate = rate) { AudioQualityAnalyzer::analyze (buffer, sampleRate, transient, profile, envelope); }

        TransientInfo transient;
        FrequencyProfile profile;
        EnvelopeInfo envelope;
    };

    void runTest() override
    {
        const RecordedLog log;

        beginTest ("finds a late attack, its peak and its decay");
        {
            const Analysis hit (signal (8000, [] (int i) { return i < 2200 ? 0.0 : std::exp ((2200 - i) / 50.0); }, 2));
            expectEquals (hit.transient.startSample, 2035);
            expectEquals (hit.transient.endSample, 2255);
            expect (hit.transient.isStrong);
            expectEquals (hit.envelope.peakSample, 2200);
            expectWithinAbsoluteError (hit.envelope.decayTime * rate, 116.0, 0.01);
            expectEquals (log.count ("Transient: start=2035, end=2255, peak=1.000, RMS=0.321, strong=YES"), 1);
        }

        beginTest ("a steady tone is not strong, and lies in its band");
        {
            const Analysis tone (sine (1000.0));
            expect (! tone.transient.isStrong);
            expectWithinAbsoluteError (tone.envelope.crestFactorDb, 3.01f, 0.01f);
            expectWithinAbsoluteError (tone.profile.midEnergy, 0.353f, 0.002f);
            expectLessThan (tone.profile.lowEnergy + tone.profile.highEnergy, 0.03f);
            expect (Analysis (sine (12000.0)).profile.drumType == FrequencyProfile::CYMBAL);
        }

        beginTest ("silence, nothing and a rate below the upper crossover give sane figures");
        expectEquals (Analysis (constant (44100, 0.0)).transient.endSample, 1375);
        expectEquals (Analysis (constant (1375, 0.0)).transient.endSample, 0);
        expectEquals (Analysis (Buffer (2, 0)).envelope.decayTime, 0.0f);
        expect (std::isfinite (Analysis (variations::hat.render (0.3, 8000.0, 1), 8000.0).profile.spectralCentroid));

        beginTest ("tells drums by their bands and their attack");

        for (auto [profile, isStrong, type] : { std::tuple { FrequencyProfile { 0.7f, 0.2f, 0.1f }, true, FrequencyProfile::KICK },
                                                { { 0.7f, 0.2f, 0.1f }, false, FrequencyProfile::UNKNOWN },
                                                { { 0.1f, 0.2f, 0.7f }, true, FrequencyProfile::HIHAT },
                                                { { 0.3f, 0.5f, 0.2f }, true, FrequencyProfile::TOM },
                                                { { 0.2f, 0.5f, 0.3f }, true, FrequencyProfile::SNARE },
                                                { { 0.0005f, 0.0f, 0.0f }, true, FrequencyProfile::UNKNOWN } })
        {
            AudioQualityAnalyzer::classifyDrumType (profile, { 0, 0, 0.0f, 0.0f, isStrong });
            expectEquals ((int) profile.drumType, (int) type);
        }
    }
};

static AudioQualityAnalyzerTests audioQualityAnalyzerTests;
