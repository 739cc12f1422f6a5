#include "editor/EditorSample.h"
#include "audio/AudioFileIO.h"
#include "audio/AudioFormats.h"

namespace kv4juce
{

std::shared_ptr<EditorSample> EditorSample::read (const juce::File& file, const std::function<bool()>& shouldStop)
{
    try
    {
        const auto version = kv5::FileVersion::of (file); // first, so that a change during the reading shows
        const auto reader = kv5::openAudioFile (file);

        if (reader == nullptr)
            return nullptr;

        constexpr int numCopies = 5; // rendered twice, cut, kept for the browser and compared with the file
        const auto numChannels = std::min ((int) reader->numChannels, 2);
        auto loaded = kv5::readWholeFile (*reader, shouldStop, numCopies * numChannels);

        if (! loaded.has_value())
            return nullptr;

        auto& audio = loaded->buffer;
        audio.setSize (numChannels, audio.getNumSamples(), true);

        auto envelope = std::make_shared<PeakEnvelope> (audio);
        return std::make_shared<EditorSample> (EditorSample { std::move (audio), loaded->sampleRate, std::move (envelope), version });
    }
    catch (const std::bad_alloc&)
    {
        return nullptr;
    }
}

} // namespace kv4juce
