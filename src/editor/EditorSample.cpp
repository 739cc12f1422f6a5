#include "editor/EditorSample.h"
#include "audio/AudioFileIO.h"
#include "audio/AudioMemory.h"

namespace kv4juce
{

std::shared_ptr<EditorSample> EditorSample::read (const juce::File& file, const std::function<bool()>& shouldStop)
{
    try
    {
        const auto version = kv5::FileVersion::of (file); // first, so that a change during the reading shows
        auto loaded = kv5::readWholeFile (file, shouldStop);

        if (! loaded.has_value())
            return nullptr;

        auto& audio = loaded->buffer;
        audio.setSize (std::min (audio.getNumChannels(), 2), audio.getNumSamples(), true);

        constexpr int numCopies = 4; // rendered, cut, kept for the browser and compared with the file
        kv5::requireAudioMemory (numCopies * audio.getNumChannels(), audio.getNumSamples());

        auto envelope = std::make_shared<PeakEnvelope> (audio);
        return std::make_shared<EditorSample> (EditorSample { std::move (audio), loaded->sampleRate, std::move (envelope), version });
    }
    catch (const std::bad_alloc&)
    {
        return nullptr;
    }
}

} // namespace kv4juce
