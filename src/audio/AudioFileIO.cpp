#include "audio/AudioFileIO.h"
#include "audio/AudioFormats.h"
#include "audio/AudioMemory.h"
#include "audio/MonoMix.h"
#include "core/SafeFiles.h"

namespace kv5
{

static constexpr int readBlockFrames = 65536;

void silenceNonFiniteSamples (juce::AudioBuffer<float>& buffer) noexcept
{
    for (int channel = 0; channel < buffer.getNumChannels(); ++channel)
    {
        auto* samples = buffer.getWritePointer (channel);

        for (int i = 0; i < buffer.getNumSamples(); ++i)
            if (! std::isfinite (samples[i]))
                samples[i] = 0.0f;
    }
}

std::optional<LoadedAudio> readWholeFile (const juce::File& file, const std::function<bool()>& shouldStop, int numFurtherChannels)
{
    const auto reader = openAudioFile (file);
    return reader != nullptr ? readWholeFile (*reader, shouldStop, numFurtherChannels) : std::nullopt;
}

std::optional<LoadedAudio> readWholeFile (juce::AudioFormatReader& reader, const std::function<bool()>& shouldStop, int numFurtherChannels)
{
    if (reader.numChannels == 0 || reader.lengthInSamples <= 0
        || reader.lengthInSamples > std::numeric_limits<int>::max()
        || ! std::isfinite (reader.sampleRate) || reader.sampleRate <= 0.0)
        return {};

    const auto numFrames = (int) reader.lengthInSamples;
    requireAudioMemory ((int) reader.numChannels + numFurtherChannels, numFrames);
    LoadedAudio audio { juce::AudioBuffer<float> ((int) reader.numChannels, numFrames), reader.sampleRate };
    audio.buffer.clear();

    for (int position = 0; position < numFrames; position += readBlockFrames)
    {
        if (shouldStop != nullptr && shouldStop())
            return {};

        const auto blockFrames = juce::jmin (readBlockFrames, numFrames - position);

        if (! reader.read (&audio.buffer, position, blockFrames, position, true, true))
        {
            // The system's decoders only estimate some lengths; the rest is silence.
            if (! isUncompressed (reader) && (position > 0 || audio.buffer.getMagnitude (0, blockFrames) > 0.0f))
                break;

            return {};
        }
    }

    silenceNonFiniteSamples (audio.buffer);
    return audio;
}

std::optional<LoadedAudio> readMonoFile (const juce::File& file)
{
    auto audio = readWholeFile (file);

    if (audio && audio->buffer.getNumChannels() > 1)
        audio->buffer = mixFirstTwoChannels (audio->buffer);

    return audio;
}

/** Channels that the buffer lacks are written as silence. */
static bool writeFrames (juce::AudioFormatWriter& writer, const juce::AudioBuffer<float>& buffer, int start, int length,
                         int numChannels, int blockSize)
{
    const std::vector<float> silence ((size_t) blockSize, 0.0f);
    std::vector<const float*> channels ((size_t) numChannels + 1, nullptr); // the writer wants a null at the end

    for (int done = 0; done < length; done += blockSize)
    {
        for (int channel = 0; channel < numChannels; ++channel)
            channels[(size_t) channel] = channel < buffer.getNumChannels() ? buffer.getReadPointer (channel, start + done)
                                                                           : silence.data();

        if (! writer.writeFromFloatArrays (channels.data(), numChannels, juce::jmin (blockSize, length - done)))
            return false;
    }

    return true;
}

static bool writeNewWav (const juce::File& file, const juce::AudioBuffer<float>& buffer, int start, int length,
                         double sampleRate, int bitsPerSample, int numChannels, int blockSize, bool waitForDisk)
{
    auto stream = std::make_unique<juce::FileOutputStream> (file);

    if (! stream->openedOk())
        return false;

    auto* const fileStream = stream.get();
    std::unique_ptr<juce::AudioFormatWriter> writer (
        juce::WavAudioFormat().createWriterFor (stream.get(), sampleRate, (unsigned int) numChannels, bitsPerSample, {}, 0));

    if (writer == nullptr)
        return false;

    stream.release(); // the writer owns it now

    const auto isWritten = writeFrames (*writer, buffer, start, length, numChannels, blockSize)
                        && writer->flush() // completes the header
                        && fileStream->getStatus().wasOk();

    const auto isOnDisk = ! waitForDisk || isWrittenCompletely (*fileStream);
    const auto expectedSize = fileStream->getPosition();
    writer.reset();
    return isWritten && isOnDisk && file.getSize() >= expectedSize;
}

bool writeWav (const juce::File& file, const juce::AudioBuffer<float>& buffer, int start, int length,
               double sampleRate, int bitsPerSample, int numChannels, int blockSize)
{
    if (start < 0 || length < 0 || start > buffer.getNumSamples() - length || numChannels < 1 || blockSize < 1)
        return false;

    const auto target = file.getLinkedTarget(); // replacing a link would cut it off from its file

    if (target == juce::File() || target.isDirectory())
        return false;

    // Under a name that no listing of samples shows.
    const auto draft = target.getSiblingFile ("." + juce::Uuid().toString() + ".part");

    // Only where an old file is at stake: waiting for the disk costs ten seconds for the hits of one song.
    const auto waitForDisk = target.existsAsFile();

    if (writeNewWav (draft, buffer, start, length, sampleRate, bitsPerSample, numChannels, blockSize, waitForDisk)
        && draft.replaceFileIn (target))
        return true;

    draft.deleteFile();
    return false;
}

} // namespace kv5
