#pragma once

#include "support/RecordedLog.h"
#include "support/VariationFigures.h"
#include "variations/VariationTypes.h"

/** The base of the tests that follow single samples through a variation engine. */
struct EngineTest : juce::UnitTest
{
    using Buffer = juce::AudioBuffer<float>;
    using Points = std::initializer_list<std::pair<int, double>>;

    static constexpr double rate = 44100.0;

    explicit EngineTest (const juce::String& testName) : UnitTest (testName, "variations") {}

    template <typename ValueAt>
    static Buffer signal (int length, ValueAt valueAt, int numChannels = 1)
    {
        Buffer buffer (numChannels, length);

        for (int channel = 0; channel < numChannels; ++channel)
            for (int i = 0; i < length; ++i)
                buffer.setSample (channel, i, (float) valueAt (i));

        return buffer;
    }

    static Buffer constant (int length, double level, int numChannels = 1) { return signal (length, [=] (int) { return level; }, numChannels); }
    static Buffer impulse (int length, int numChannels = 1) { return signal (length, [] (int i) { return i == 0; }, numChannels); }

    /** Every sample tells where it came from. */
    static Buffer ramp (int length, double step = 1.0) { return signal (length, [=] (int i) { return i * step; }); }

    static Buffer sine (double hz, int length = (int) rate)
    {
        return signal (length, [=] (int i) { return 0.5 * std::sin (juce::MathConstants<double>::twoPi * hz * i / rate); });
    }

    /** A tenth of a second of sound and nine tenths of nothing, as samples are often cut. */
    static Buffer hitWithLongSilence()
    {
        auto hit = variations::snare.render (0.1, rate, 1);
        hit.setSize (1, (int) rate, true, true);
        return hit;
    }

    template <typename Engine>
    static std::unique_ptr<Engine> engineFor (const Buffer& target, const kv5::EffectToggles& toggles = {})
    {
        auto made = std::make_unique<Engine>();
        made->setTarget (target, rate);
        made->setEffectToggles (toggles);
        return made;
    }

    /** The index after the last sample that is not 0. */
    static int endOfSound (const Buffer& buffer)
    {
        auto end = buffer.getNumSamples();

        while (end > 0 && buffer.getMagnitude (end - 1, 1) == 0.0f)
            --end;

        return end;
    }

    void expectSamples (const float* samples, Points points, double tolerance = 1.0e-3)
    {
        for (const auto& [index, value] : points)
            expectWithinAbsoluteError ((double) samples[index], value, tolerance, "sample " + juce::String (index));
    }

    void expectSamples (const Buffer& buffer, Points points, double tolerance = 1.0e-3)
    {
        expectSamples (buffer.getReadPointer (0), points, tolerance);
    }

    /** Runs an effect on the buffer and checks its first channel. */
    void expectEffect (Buffer buffer, const std::function<void (Buffer&)>& effect, Points points, double tolerance = 1.0e-3)
    {
        effect (buffer);
        expectSamples (buffer, points, tolerance);
    }
};
