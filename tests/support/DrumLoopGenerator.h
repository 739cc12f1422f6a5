#pragma once

#include "core/Juce.h"

/** Plays drum loops the way people do: kick, snare and swinging hats, ghost notes, fills, loose timing, some noise.

    The seed decides on groove, swing and sounds; the same seed gives the same loop.
*/
class DrumLoopGenerator
{
public:
    enum class Drum
    {
        kick,
        snare,
        hat
    };

    struct Hit
    {
        Drum drum;
        int step; ///< In sixteenths from the start.
    };

    enum class Style
    {
        bySeed,
        clean,    ///< Neither swing nor ghost notes.
        swinging, ///< Always both.
        withBass  ///< Clean, over a bass line in eighths.
    };

    explicit DrumLoopGenerator (int seed, Style styleToPlay = Style::bySeed) : random (seed), style (styleToPlay) {}

    /** What the last loop holds, in order of time. */
    const std::vector<Hit>& getHits() const noexcept { return hits; }

    /** A mono loop that starts on a downbeat. */
    juce::AudioBuffer<float> make (double bpm, double seconds, double sampleRate = 44100.0)
    {
        const Kit kit = makeKit (sampleRate);
        const auto& groove = grooves[(size_t) random.nextInt ((int) grooves.size())];
        const auto swing = chooseSwing();
        const auto hatSpacing = bpm > 130.0 || random.nextBool() ? 2 : 1;
        const auto stepSeconds = 15.0 / bpm;

        juce::AudioBuffer<float> loop (1, (int) (seconds * sampleRate));
        loop.clear();
        hits.clear();

        for (int step = 0; step * stepSeconds < seconds; ++step)
        {
            const auto inBar = step % stepsPerBar;
            const auto isFill = (step / stepsPerBar) % 4 == 3 && inBar >= 12;
            const auto late = step % 2 == 1 ? swing * stepSeconds : 0.0;

            const auto play = [&] (Drum drum, double level)
            {
                hits.push_back ({ drum, step });

                const auto jitter = 0.004 * (random.nextDouble() - 0.5);
                addHit (loop, kit[(size_t) drum], (step * stepSeconds + late + jitter) * sampleRate, level * (0.85 + 0.3 * random.nextDouble()));
            };

            if (groove.kick[inBar] == 'x' && ! isFill)
                play (Drum::kick, 0.9);

            if (groove.snare[inBar] == 'x' || isFill)
                play (Drum::snare, 0.7);
            else if (playsGhostNote())
                play (Drum::snare, 0.12);

            if (inBar % hatSpacing == 0)
                play (Drum::hat, inBar % 4 == 0 ? 0.3 : 0.2);
        }

        if (style == Style::withBass)
            addBassLine (loop, 2.0 * stepSeconds, sampleRate);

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

    using Kit = std::array<std::vector<float>, 3>; ///< In the order of Drum.

    double chooseSwing()
    {
        if (style == Style::bySeed)
            return random.nextBool() ? 0.0 : 0.3 * random.nextDouble();

        return style == Style::swinging ? 0.15 + 0.18 * random.nextDouble() : 0.0;
    }

    bool playsGhostNote()
    {
        return (style == Style::bySeed && random.nextInt (16) == 0) || (style == Style::swinging && random.nextInt (6) == 0);
    }

    /** Notes of a pentatonic scale from 55 Hz up on two of three eighths, each dying away before the next. */
    void addBassLine (juce::AudioBuffer<float>& loop, double noteSeconds, double sampleRate)
    {
        constexpr std::array semitones { 0, 3, 5, 7, 10 };
        std::vector<float> note ((size_t) (noteSeconds * sampleRate));

        for (size_t start = 0; start < (size_t) loop.getNumSamples(); start += note.size())
        {
            if (random.nextInt (3) == 0)
                continue;

            const auto hz = 55.0 * std::exp2 (semitones[(size_t) random.nextInt ((int) semitones.size())] / 12.0);

            for (size_t i = 0; i < note.size(); ++i)
            {
                const auto seconds = (double) i / sampleRate;
                const auto phase = juce::MathConstants<double>::twoPi * hz * seconds;
                note[i] = (float) ((std::sin (phase) + 0.4 * std::sin (2.0 * phase)) * std::min (seconds / 0.01, 1.0 - seconds / noteSeconds));
            }

            addHit (loop, note, (double) start, 0.3);
        }
    }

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
    const Style style;
    std::vector<Hit> hits;
};
