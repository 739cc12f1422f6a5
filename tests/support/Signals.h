#pragma once

#include "core/Juce.h"

/** Short synthetic signals, mono at 44100 Hz. */
namespace signals
{

constexpr double sampleRate = 44100.0;

/** 43 bursts at 128 BPM from 0.1 s on, in 20 s of silence. */
juce::AudioBuffer<float> beats128();

/** Half a second of a falling 60 Hz sine. */
juce::AudioBuffer<float> kick();

/** Half a second of falling, bright noise; the same every time. */
juce::AudioBuffer<float> hat();

/** A two-second bar of sixteenths: low hits on steps 2 and 8, middle ones on 4 and 12, high ones on 6, 10 and 14. */
juce::AudioBuffer<float> loopA();

} // namespace signals
