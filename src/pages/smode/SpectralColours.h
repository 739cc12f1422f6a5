#pragma once

#include "core/Juce.h"

namespace kv5::smode
{

constexpr double spectralColoursPerSecond = 100.0;

/** A colour for every 10 ms that tells where the power lies: red for bass through to cyan for treble, grey for silence.
    Takes some tenths of a second for a song. Empty when it was told to stop.
*/
std::vector<juce::Colour> computeSpectralColours (const juce::AudioBuffer<float>& audio,
                                                  double sampleRate,
                                                  const std::function<bool()>& shouldStop = {});

} // namespace kv5::smode
