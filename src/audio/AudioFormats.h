#pragma once

#include "core/Juce.h"

namespace kv5
{

/** The one way to open an audio file. Any thread may call it.

    Null when the file is missing, has an impossible format or nothing of it can be decoded. Whatever its header
    claims, the reader has 1 to 64 channels, a rate, and the length of what the file holds. It carries no metadata.
*/
std::unique_ptr<juce::AudioFormatReader> openAudioFile (const juce::File& file);

/** A WAV or AIFF file, whose reader fails only where its disk does. */
bool isUncompressed (const juce::AudioFormatReader&);

/** For classes of the framework that open files by themselves, such as thumbnails: makes the manager read
    files as openAudioFile() does. In place of registerBasicFormats(). The formats only read.
*/
void registerAudioFormats (juce::AudioFormatManager& manager);

} // namespace kv5
