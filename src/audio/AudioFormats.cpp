#include "audio/AudioFormats.h"

namespace kv5
{

std::unique_ptr<juce::AudioFormatReader> openAudioFile (const juce::File& file)
{
    juce::AudioFormatManager formats;
    registerAudioFormats (formats);
    return std::unique_ptr<juce::AudioFormatReader> (formats.createReaderFor (file));
}

void registerAudioFormats (juce::AudioFormatManager& manager)
{
    manager.registerBasicFormats();
}

} // namespace kv5
