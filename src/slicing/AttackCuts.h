#pragma once

#include "core/Juce.h"

namespace kv5
{

/** Tells the peak of a stretch of audio. What lies outside the audio is silent. */
using PeakFinder = std::function<float (juce::Range<double> seconds)>;

/** Reads every sample. The audio has to outlive it. */
PeakFinder findPeaksIn (const juce::AudioBuffer<float>& audio, double sampleRate);

/** Whether the drums rest in a slice, and have died away before it: all stays 30 dB below the loudest sound, as what a
    separated stem still holds of the other instruments does. Brushes, shakers and quiet verses are louder than that.
*/
bool isRest (juce::Range<double> sliceSeconds, const PeakFinder& findPeak, float loudest);

/** Drops the cuts where the drums rest. */
juce::Array<double> dropCutsInQuietPassages (const juce::AudioBuffer<float>& audio, double sampleRate, const juce::Array<double>& cuts);

/** Moves every cut that lies inside an attack back to just before it, so that the hit is whole and the slice before
    it holds nothing of it. Onsets are only known to an analysis frame, which is longer than an attack.

    Cuts are seconds. None moves forwards or past the one before it, and none by much more than 20 ms but to join
    the one before it in the same attack.
*/
juce::Array<double> moveCutsBeforeAttacks (const juce::AudioBuffer<float>& audio, double sampleRate, const juce::Array<double>& cuts);

} // namespace kv5
