#pragma once

#include "core/Juce.h"

/** Plays drum loops the way people do: kick, snare and swinging hats, ghost notes, fills, loose timing, some noise.

    The seed decides on groove, swing and sounds; the same seed gives the same loop.
*/
class DrumLoopGenerator
{
public:
    explicit DrumLoopGenerator (int seed) : random (seed) {}

    /** A mono loop that starts on a downbeat. */
    juce::AudioBuffer<float> make (double bpm, double seconds, double sampleRate = 44100.0)
    {
        const Kit kit = makeKit (sampleRate);
        const auto& groove = grooves[(size_t) random.nextInt ((int) grooves.size())];
        const auto swing = random.nextBool() ? 0.0 : 0.3 * random.nextDouble();
        const auto hatSpacing = bpm > 130.0 || random.nextBool() ? 2 : 1;
        const auto stepSeconds = 15.0 / bpm;

        juce::AudioBuffer<float> loop (1, (int) (seconds * sampleRate));
        loop.clear();

        for (int step = 0; step * stepSeconds < seconds; ++step)
        {
            const auto inBar = step % stepsPerBar;
            const auto isFill = (step / stepsPerBar) % 4 == 3 && inBar >= 12;
            const auto late = step % 2 == 1 ? swing * stepSeconds : 0.0;

            const auto play = [&] (const std::vector<float>& sound, double level)
            {
                const auto jitter = 0.004 * (random.nextDouble() - 0.5);
                addHit (loop, sound, (step * stepSeconds + late + jitter) * sampleRate, level * (0.85 + 0.3 * random.nextDouble()));
            };

            if (groove.kick[inBar] == 'x' && ! isFill)
                play (kit.kick, 0.9);

            if (groove.snare[inBar] == 'x' || isFill)
                play (kit.snare, 0.7);
            else if (random.nextInt (16) == 0)
                play (kit.snare, 0.12);

            if (inBar % hatSpacing == 0)
                play (kit.hat, inBar % 4 == 0 ? 0.3 : 0.2);
        }

        for (int i = 0; i < loop.getNumSamples(); ++i)
            loop.addSample (0, i, 0.01f * noise());

        return loop;
    }

private:
    static constexpr int stepsPerBar = 16;

    struct Groove
    {
        const char* kick;
        const char* snare;
    };

    static constexpr std::array<Groove, 6> grooves { {
        { "x-------x-------", "----x-------x---" },
        { "x---x---x---x---", "----x-------x---" },
        { "x-----x---x-----", "----x-------x---" },
        { "x--x--x---x--x--", "----x-------x---" },
        { "x-x-------xx----", "----x--x-x--x--x" },
        { "x------x--x-----", "--------x-------" },
    } };

    struct Kit
    {
        std::vector<float> kick, snare, hat;
    };

    float noise() { return 2.0f * random.nextFloat() - 1.0f; }

    /** A tone that falls to its final pitch, mixed with noise that loses its lows. */
    std::vector<float> makeSound (double sampleRate, double startHz, double endHz, double toneSeconds, float noiseLevel, double noiseSeconds)
    {
        std::vector<float> sound ((size_t) (5.0 * std::max (toneSeconds, noiseSeconds) * sampleRate));
        double phase = 0.0;
        float previousNoise = 0.0f;

        for (size_t i = 0; i < sound.size(); ++i)
        {
            const auto seconds = (double) i / sampleRate;
            phase += juce::MathConstants<double>::twoPi * (endHz + (startHz - endHz) * std::exp (-seconds / 0.02)) / sampleRate;

            const auto freshNoise = noise();
            const auto brightNoise = 0.5f * (freshNoise - std::exchange (previousNoise, freshNoise));

            sound[i] = (1.0f - noiseLevel) * (float) (std::sin (phase) * std::exp (-seconds / toneSeconds))
                     + noiseLevel * brightNoise * (float) std::exp (-seconds / noiseSeconds);
        }

        return sound;
    }

    Kit makeKit (double sampleRate)
    {
        const auto vary = [this] (double value) { return value * (0.8 + 0.4 * random.nextDouble()); };

        return { makeSound (sampleRate, vary (180.0), vary (50.0), vary (0.08), 0.05f, 0.005),
                 makeSound (sampleRate, vary (260.0), vary (190.0), vary (0.04), 0.7f, vary (0.06)),
                 makeSound (sampleRate, 8000.0, 8000.0, 0.01, 0.95f, vary (0.02)) };
    }

    static void addHit (juce::AudioBuffer<float>& loop, const std::vector<float>& sound, double position, double level)
    {
        const auto start = std::max (0, (int) position);

        if (const auto length = std::min ((int) sound.size(), loop.getNumSamples() - start); length > 0)
            loop.addFrom (0, start, sound.data(), length, (float) level);
    }

    juce::Random random;
};
