#pragma once

#include "support/Signals.h"

/** The drums of a song, bar by bar, mono at signals::sampleRate.

    In the form 'x' is a groove, 's' the same softly, 'q' very quietly, '-' a rest and 'p' a pick-up of three eighths.
*/
struct DrumStem
{
    juce::String form;
    double bpm = 117.0;
    double leadSeconds = 0.0; ///< Before the first bar.
    double wander = 0.0;      ///< The share by which the tempo strays.

    /** Beats count from 0. */
    double getSecondsOf (double beat) const
    {
        constexpr auto beatsPerRadian = 20.0;
        return leadSeconds + (beat + wander * beatsPerRadian * std::sin (beat / beatsPerRadian)) * 60.0 / bpm;
    }

    juce::Range<double> getBars (int first, int end) const { return { getSecondsOf (4.0 * first), getSecondsOf (4.0 * end) }; }

    /** Over the hum that a separation leaves of other instruments. */
    juce::AudioBuffer<float> render() const
    {
        const auto kick = makeHit (90.0, 0.03), snare = makeHit (700.0, 0.02), hat = makeHit (8000.0, 0.005);
        juce::AudioBuffer<float> audio (1, (int) (getSecondsOf (4.0 * form.length()) * signals::sampleRate));

        for (int i = 0; i < audio.getNumSamples(); ++i)
            audio.setSample (0, i, i % 200 < 100 ? 0.0002f : -0.0002f);

        for (int eighth = 0; eighth < 8 * form.length(); ++eighth)
        {
            const auto play = [&] (const std::vector<float>& hit, float level)
            {
                const auto start = (int) (getSecondsOf (eighth / 2.0) * signals::sampleRate);
                audio.addFrom (0, start, hit.data(), std::min ((int) hit.size(), audio.getNumSamples() - start), level);
            };

            const auto kind = form[eighth / 8];
            const auto level = kind == 'q' ? 0.02f : kind == 's' ? 0.08f : 1.0f;
            const auto isBeat = eighth % 2 == 0;

            if (kind == 'x' || kind == 's' || kind == 'q')
                play (! isBeat ? hat : eighth % 4 == 0 ? kick : snare, level * (isBeat ? 0.8f : 0.6f));
            else if (kind == 'p' && eighth % 8 >= 5)
                play (snare, 0.9f);
        }

        return audio;
    }

private:
    static std::vector<float> makeHit (double hz, double decaySeconds)
    {
        std::vector<float> hit ((size_t) (6.0 * decaySeconds * signals::sampleRate));

        for (size_t i = 0; i < hit.size(); ++i)
        {
            const auto seconds = (double) i / signals::sampleRate;
            hit[i] = (float) (std::exp (-seconds / decaySeconds) * std::cos (juce::MathConstants<double>::twoPi * hz * seconds));
        }

        return hit;
    }
};
