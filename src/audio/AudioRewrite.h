#pragma once

#include "core/Juce.h"

namespace kv5
{

// These change an audio file in place, and only once its new content stands complete on the disk. A failure leaves
// the file as it was and has a sentence for the user. WAV and AIFF files keep their tags, but no loop points.
// They are slow: for workers.

/** True for WAV, AIFF and FLAC, which can be written again without loss. Goes by the name alone. */
bool canRewriteAudioFile (const juce::File& file);

/** Gives the file other audio, in the format and bit depth it had. */
juce::Result rewriteAudioFile (const juce::File& file, const juce::AudioBuffer<float>& audio, double sampleRate);

/** Keeps the frames from floor (start * length) up to floor (end * length), at least one, bit for bit. */
juce::Result trimAudioFile (const juce::File& file, juce::Range<double> fractionsToKeep);

/** Makes the target a copy of the source, whether it exists or not. */
juce::Result overwriteWithCopy (const juce::File& target, const juce::File& source);

} // namespace kv5
