#include "audio/AudioFileIO.h"
#include "audio/AudioFormats.h"
#include "audio/RateConversion.h"
#include "separation/OnnxSeparationProvider.h"

namespace kv5
{

static constexpr int maxSamples = std::numeric_limits<int>::max() / 2; // leaves room to count past a song's end

static juce::String describeUnreadable (const juce::File& file)
{
    const auto reader = openAudioFile (file);

    if (reader != nullptr && (reader->lengthInSamples <= 0 || reader->numChannels == 0))
        return "Input audio is empty";

    if (reader != nullptr && reader->lengthInSamples > maxSamples)
        return "Input audio is too long";

    return "Failed to read input audio (unsupported format?): " + file.getFullPathName();
}

bool OnnxSeparationProvider::loadAudio441Stereo (const juce::File& file,
                                                 std::vector<float>& left,
                                                 std::vector<float>& right,
                                                 juce::String& error)
{
    auto audio = readWholeFile (file);

    if (! audio)
    {
        error = describeUnreadable (file);
        return false;
    }

    const auto numSamples = audio->buffer.getNumSamples();
    const juce::String rate (audio->sampleRate);
    juce::Logger::writeToLog ("[ONNX] [load] " + file.getFileName() + " sr=" + rate + " ch=" + juce::String (audio->buffer.getNumChannels())
                              + " len=" + juce::String (numSamples));

    const auto speed = audio->sampleRate / stemSampleRate;

    if (numSamples / speed > maxSamples)
    {
        error = "Input audio is too long";
        return false;
    }

    if (std::abs (audio->sampleRate - stemSampleRate) > 0.5) // rates are sometimes stored with a rounding error
    {
        audio->buffer = convertRate (audio->buffer, speed);
        juce::Logger::writeToLog ("[ONNX] [load] resampled " + rate + " -> 44100 (" + juce::String (numSamples) + " -> "
                                  + juce::String (audio->buffer.getNumSamples()) + " samples)");
    }

    const auto copyChannel = [&buffer = audio->buffer] (int channel, std::vector<float>& samples)
    {
        const auto* source = buffer.getReadPointer (std::min (channel, buffer.getNumChannels() - 1));
        samples.assign (source, source + buffer.getNumSamples());
    };

    copyChannel (0, left);
    copyChannel (1, right);
    return true;
}

bool OnnxSeparationProvider::writeStemWav (const juce::File& file,
                                           const float* left,
                                           const float* right,
                                           int numSamples,
                                           juce::String& error)
{
    if (! file.getParentDirectory().isDirectory() || file.isDirectory() || ! file.hasWriteAccess())
    {
        error = "Cannot open stem file for writing: " + file.getFullPathName();
        return false;
    }

    // The buffer only refers to the samples, and is only read.
    float* const channels[] { const_cast<float*> (left), const_cast<float*> (right) };
    const juce::AudioBuffer<float> stem (channels, 2, numSamples);

    if (writeWav (file, stem, 0, numSamples, stemSampleRate, 16, 2))
        return true;

    error = "Failed to write WAV samples to: " + file.getFullPathName();
    return false;
}

} // namespace kv5
