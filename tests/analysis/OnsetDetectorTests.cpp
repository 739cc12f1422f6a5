#include "analysis/OnsetDetector.h"

namespace kv5
{

struct OnsetDetectorTests : juce::UnitTest
{
    OnsetDetectorTests() : UnitTest ("OnsetDetector", "analysis") {}

    static juce::AudioBuffer<float> clicks (std::initializer_list<std::pair<int, float>> positions, int numChannels = 1)
    {
        juce::AudioBuffer<float> buffer (numChannels, 22050);
        buffer.clear();

        for (const auto& [position, level] : positions)
            for (int channel = 0; channel < numChannels; ++channel)
                buffer.setSample (channel, position, channel == 0 ? level : -level);

        return buffer;
    }

    static std::vector<int> onsetsOf (const juce::AudioBuffer<float>& buffer, float threshold = 0.1f)
    {
        return OnsetDetector::detect (buffer, 44100.0, 2048, 512, threshold, 50.0f).onsetSamples;
    }

    void runTest() override
    {
        beginTest ("an onset is the start of a frame that holds the click; of two close ones the stronger stays");
        for (const auto& buffer : { clicks ({ { 10000, 0.8f } }), clicks ({ { 10000, 0.8f }, { 10882, 0.4f } }), clicks ({ { 9118, 0.4f }, { 10000, 0.8f } }) })
        {
            const auto onsets = onsetsOf (buffer);
            expectEquals ((int) onsets.size(), 1);
            expect (onsets[0] % 512 == 0 && onsets[0] <= 10000 && onsets[0] + 2048 > 10000);
        }
        expectEquals ((int) onsetsOf (clicks ({ { 5000, 0.8f }, { 15000, 0.8f } })).size(), 2);

        beginTest ("a sample that is no number hides nothing");
        expect (onsetsOf (clicks ({ { 3000, std::numeric_limits<float>::infinity() }, { 10000, 0.8f } })) == onsetsOf (clicks ({ { 10000, 0.8f } })));

        beginTest ("silence, opposite channels, short buffers and a threshold of 1 give nothing");
        expect (onsetsOf (clicks ({})).empty());
        expect (onsetsOf (clicks ({ { 10000, 0.8f } }, 2)).empty());
        expect (onsetsOf (juce::AudioBuffer<float> (1, 2047)).empty());
        expect (onsetsOf (clicks ({ { 10000, 0.8f } }), 1.0f).empty());
    }
};

static OnsetDetectorTests onsetDetectorTests;

} // namespace kv5
