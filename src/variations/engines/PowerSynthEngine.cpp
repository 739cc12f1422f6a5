#include "variations/engines/PowerSynthEngine.h"
#include "variations/engines/EngineSupport.h"

namespace kv5
{

namespace
{

constexpr double shareOfKicks = 0.6;
constexpr double kickSeconds = 0.4;
constexpr double snareSeconds = 0.35;
constexpr double snareToneHz = 180.0;
constexpr float snareToneLevel = 0.3f;

/** From 0 at the first sample to 1 at the last. */
float progressAt (int index, int length)
{
    return (float) index / (float) std::max (1, length - 1);
}

double sineAt (int index, double frequency, double sampleRate)
{
    return std::sin (juce::MathConstants<double>::twoPi * index * frequency / sampleRate);
}

} // namespace

void PowerSynthEngine::setTarget (const juce::AudioBuffer<float>&, double sampleRate)
{
    sampleRate_ = sampleRate;
}

std::vector<juce::AudioBuffer<float>> PowerSynthEngine::generate (int count, std::optional<float>, std::optional<float>)
{
    const auto draw = [] (double low, double high) { return (float) engine::randomUniform (low, high); };
    std::vector<juce::AudioBuffer<float>> hits;

    for (int i = 0; i < count; ++i)
        hits.push_back (engine::randomUniform() < shareOfKicks ? synthKick (kickSeconds, draw (50.0, 90.0), draw (30.0, 60.0))
                                                               : synthSnare (snareSeconds, draw (0.6, 0.95)));

    return hits;
}

int PowerSynthEngine::lengthOf (double seconds) const
{
    return std::max (1, (int) std::lround (seconds * sampleRate_));
}

juce::AudioBuffer<float> PowerSynthEngine::synthKick (double seconds, float startHz, float endHz) const
{
    const auto length = lengthOf (seconds);
    juce::AudioBuffer<float> kick (1, length);
    auto* samples = kick.getWritePointer (0);

    for (int i = 0; i < length; ++i)
    {
        // The phase is frequency times time, not the frequency's integral: the pitch dips below its goal on the way.
        const auto x = progressAt (i, length);
        const auto frequency = endHz + (startHz - endHz) * std::exp (-6.0f * x);
        samples[i] = (float) (sineAt (i, frequency, sampleRate_) * std::exp (-8.0f * x));
    }

    return kick;
}

juce::AudioBuffer<float> PowerSynthEngine::synthSnare (double seconds, float noiseMix) const
{
    const auto length = lengthOf (seconds);
    juce::AudioBuffer<float> snare (1, length);
    auto* samples = snare.getWritePointer (0);
    engine::fillWithNoise (samples, length);

    for (int i = 0; i < length; ++i)
    {
        const auto tone = snareToneLevel * (float) sineAt (i, snareToneHz, sampleRate_);
        samples[i] = juce::jmap (noiseMix, tone, samples[i]) * std::exp (-10.0f * progressAt (i, length));
    }

    return snare;
}

} // namespace kv5
