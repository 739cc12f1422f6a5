#pragma once

#include "core/Juce.h"

namespace kv5
{

/** The one way to open an audio file. Null when it is missing or can't be read. Any thread may call it. */
std::unique_ptr<juce::AudioFormatReader> openAudioFile (const juce::File& file);

/** For classes of the framework that open files by themselves, such as thumbnails: makes the manager read
    files as openAudioFile() does. In place of registerBasicFormats().
*/
void registerAudioFormats (juce::AudioFormatManager& manager);

} // namespace kv5
