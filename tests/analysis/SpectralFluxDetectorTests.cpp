#include "analysis/SpectralFluxDetector.h"
#include "support/Signals.h"

struct SpectralFluxDetectorTests : juce::UnitTest
{
    SpectralFluxDetectorTests()
        : UnitTest ("SpectralFluxDetector", "analysis")
    {
    }

    void runTest() override
    {
        const kv5::SpectralFluxDetector detector;

        beginTest ("finds every hit of a beat over quiet noise, just before it sounds");
        auto beats = signals::beats128();
        juce::Random random (1);

        for (int i = 0; i < beats.getNumSamples(); ++i)
            beats.addSample (0, i, 0.002f * (random.nextFloat() - 0.5f));

        const auto onsets = detector.detect (beats.getReadPointer (0), beats.getNumSamples(), signals::sampleRate);
        expectEquals (onsets.size(), (std::size_t) 43);

        for (std::size_t i = 0; i < onsets.size(); ++i)
        {
            const auto hit = (0.1 + 0.46875 * (double) i) * signals::sampleRate;
            expect ((double) onsets[i] <= hit && (double) onsets[i] > hit - 1280.0, juce::String (onsets[i]));
        }

        beginTest ("takes no ripple of a fading or held sound for a hit");
        std::vector<float> ringing (4 * 44100);

        for (int i = 0; i < (int) ringing.size(); ++i)
        {
            const auto seconds = (float) (i % 44100) / 44100.0f;
            const auto chord = std::sin (1382.3f * seconds) + std::sin (1413.7f * seconds) + std::sin (2073.5f * seconds);
            ringing[(std::size_t) i] = 0.2f * chord * std::exp (-2.0f * seconds) + 0.5f * (random.nextFloat() - 0.5f) * std::exp (-6.0f * seconds);
        }

        const auto rings = detector.detect (ringing.data(), (int) ringing.size(), 44100.0);
        expectEquals (rings.size(), (std::size_t) 3); // the first sounds from the start

        beginTest ("reports hits closer than the minimum spacing once, and none in silence or short input");
        std::vector<float> samples (44100);
        const auto count = [&]
        { return detector.detect (samples.data(), (int) samples.size(), 44100.0).size(); };
        expectEquals (count(), (std::size_t) 0);

        samples[20000] = samples[21000] = 1.0f;
        expectEquals (count(), (std::size_t) 1);

        samples.resize (1023);
        expectEquals (count(), (std::size_t) 0);

        beginTest ("an onset moves back to the quietest block, the nearest of equals");
        std::vector<float> fading (1000, 1.0f);
        std::fill (fading.begin() + 300, fading.begin() + 400, 0.1f);
        expectEquals (detector.backtrack (fading.data(), 1000, 500), (juce::int64) 340);
        expectEquals (detector.backtrack (fading.data(), 1000, 999), (juce::int64) 999);
        expectEquals (detector.backtrack (fading.data(), 1000, 1100), (juce::int64) 1100); // nothing to look at behind the end
    }
};

static SpectralFluxDetectorTests spectralFluxDetectorTests;
