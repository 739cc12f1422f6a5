#pragma once

#include "audio/AudioFileIO.h"

/** Writes a 441 Hz sine as a 16-bit stereo file at 44.1 kHz: 0.4 on the left, 0.2 on the right. */
inline juce::File writeTestSong (const juce::File& file, double seconds = 1.0)
{
    juce::AudioBuffer<float> song (2, (int) (seconds * 44100.0));

    for (int i = 0; i < song.getNumSamples(); ++i)
    {
        const auto sample = 0.4f * (float) std::sin (juce::MathConstants<double>::twoPi * 441.0 * i / 44100.0);
        song.setSample (0, i, sample);
        song.setSample (1, i, sample / 2.0f);
    }

    kv5::writeWav (file, song, 0, song.getNumSamples(), 44100.0, 16, 2);
    return file;
}
