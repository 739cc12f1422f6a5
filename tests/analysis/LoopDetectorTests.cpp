#include "analysis/LoopDetector.h"
#include "support/Signals.h"

namespace
{

/** Ten bars at 120 BPM with a kick on every first beat and hats on the others, after a number of samples. */
juce::AudioBuffer<float> bars (int start)
{
    juce::AudioBuffer<float> audio (1, start + 10 * 88200);
    audio.clear();

    for (int beat = 0; beat < 40; ++beat)
    {
        const auto hit = beat % 4 == 0 ? signals::kick() : signals::hat();
        audio.addFrom (0, start + beat * 22050, hit, 0, 0, std::min (22050, hit.getNumSamples()));
    }

    return audio;
}

} // namespace

struct LoopDetectorTests : juce::UnitTest
{
    LoopDetectorTests()
        : UnitTest ("LoopDetector", "analysis")
    {
    }

    void runTest() override
    {
        kv5::LoopDetector detector;

        beginTest ("cuts loops of four bars from the first downbeat on");
        constexpr auto start = 441 * 50;
        const auto audio = bars (start);
        const auto numSamples = audio.getNumSamples();
        const auto result = detector.analyze (audio.getReadPointer (0), numSamples, 44100.0, 120.0);

        expectEquals (result.loopBoundaries.size(), (std::size_t) 3);
        expect (std::abs (result.loopBoundaries[0] - start) <= 441);
        expectEquals (result.loopBoundaries[1] - result.loopBoundaries[0], (juce::int64) 352800);
        expectEquals (result.loopBoundaries[2] - result.loopBoundaries[1], (juce::int64) 352800);
        expectEquals (result.loopBars, 4);
        expectEquals (result.sampleOnsets.size(), (std::size_t) 41); // the hits and the silent start

        beginTest ("falls back to the start where there is nothing to go by");
        const auto* samples = audio.getReadPointer (0);
        using Positions = std::vector<juce::int64>;

        for (const auto bpm : { 0.0, -1.0, std::numeric_limits<double>::quiet_NaN() })
        {
            const auto untimed = detector.analyze (samples, numSamples, 44100.0, bpm);
            expect (untimed.loopBoundaries == Positions { 0 });
            expect (untimed.sampleOnsets == result.sampleOnsets);
        }

        expectEquals (detector.findFirstDownbeat (samples, numSamples, 44100.0, 60.0 * 4.0 * 44100.0 / 15.0), (juce::int64) 0);
        expectEquals (detector.findFirstDownbeat (samples, 100000, 44100.0, 120.0), (juce::int64) 0);
        expect (detector.analyze (samples, numSamples, 0.0, 120.0).sampleOnsets.empty());

        const std::vector<float> silence (44100);
        expect (detector.detectOnsets (silence.data(), 44100, 44100.0) == Positions { 0 });
    }
};

static LoopDetectorTests loopDetectorTests;
