#include "analysis/TempoCache.h"
#include "core/DataPaths.h"
#include "core/Json.h"
#include "core/SafeFiles.h"

namespace kv5
{

static constexpr int schemaVersion = 1;
static constexpr int hashedSamplesAtEachEnd = 16384;

juce::File TempoCache::getCacheDirectory()
{
    const auto folder = DataPaths::getUserDataDirectory().getChildFile ("tempo_cache");

    if (! folder.isDirectory())
        folder.createDirectory();

    return folder;
}

juce::File TempoCache::keyToFile (const juce::String& key)
{
    return getCacheDirectory().getChildFile (key + ".json");
}

static bool isSilent (const float* samples, int numSamples)
{
    return std::all_of (samples, samples + numSamples, [] (float sample) { return sample == 0.0f; });
}

juce::String TempoCache::computeKey (const juce::AudioBuffer<float>& buffer, double sampleRate)
{
    const auto numSamples = buffer.getNumSamples();

    if (numSamples == 0 || buffer.getNumChannels() == 0)
        return {};

    const auto* samples = buffer.getReadPointer (0);
    const auto numHashed = std::min (numSamples, hashedSamplesAtEachEnd);
    const auto numBytes = (size_t) numHashed * sizeof (float);

    juce::MemoryOutputStream content (16 + 2 * numBytes);
    content.writeInt (numSamples);
    content.writeInt (buffer.getNumChannels());
    content.writeDouble (sampleRate);
    content.write (samples, numBytes);

    if (numSamples > 2 * numHashed)
    {
        const auto* tail = samples + numSamples - numHashed;
        content.write (tail, numBytes);

        // Two recordings of one length that begin and end in silence differ only between.
        if (isSilent (samples, numHashed) && isSilent (tail, numHashed))
        {
            const auto* firstSound = std::find_if (samples, tail, [] (float sample) { return sample != 0.0f; });
            content.write (firstSound, (size_t) std::min ((std::ptrdiff_t) numHashed, tail - firstSound) * sizeof (float));
        }
    }

    return juce::SHA256 (content.getData(), content.getDataSize()).toHexString();
}

std::optional<BPMResult> TempoCache::get (const juce::String& key)
{
    if (key.isEmpty())
        return {};

    const auto file = keyToFile (key);

    if (! file.existsAsFile())
        return {};

    const auto stored = parseJson (file);

    if (stored.getDynamicObject() == nullptr)
        return {};

    if (const auto version = (int) stored["schemaVersion"]; version != schemaVersion)
    {
        juce::Logger::writeToLog ("[TempoCache] schema mismatch (" + juce::String (version) + "); ignoring " + file.getFileName());
        return {};
    }

    return varToResult (stored);
}

void TempoCache::put (const juce::String& key, const BPMResult& result)
{
    if (key.isNotEmpty())
        saveTextSafely (keyToFile (key), juce::JSON::toString (resultToVar (result)));
}

void TempoCache::invalidate (const juce::String& key)
{
    if (key.isNotEmpty())
        keyToFile (key).deleteFile();
}

/** The values of a result that are stored as they are, and their keys. */
template <class Result, class Visitor>
static void visitStoredValues (Result& result, const Visitor& visit)
{
    visit ("bpm", result.bpm);
    visit ("confidence", result.confidence);
    visit ("fftBPM", result.fftBPM);
    visit ("fftConfidence", result.fftConfidence);
    visit ("dwtBPM", result.dwtBPM);
    visit ("dwtConfidence", result.dwtConfidence);
    visit ("detectorSource", result.detectorSource);
    visit ("lteBPM", result.lteBPM);
    visit ("lteScore", result.lteScore);
    visit ("lteDetectedAsLoop", result.lteDetectedAsLoop);
    visit ("lteTooLong", result.lteTooLong);
    visit ("correctedBPM", result.correctedBPM);
    visit ("octaveCorrected", result.octaveCorrected);
}

juce::var TempoCache::resultToVar (const BPMResult& result)
{
    auto* object = new juce::DynamicObject();
    const juce::var value (object);

    visitStoredValues (result, [object] (const char* key, const auto& stored) { object->setProperty (key, stored); });
    object->setProperty ("cachedAtMs", juce::Time::currentTimeMillis());
    object->setProperty ("schemaVersion", schemaVersion);

    if (result.beatThisPresent)
        object->setProperty ("beatModel", result.beatThisUsed);

    return value;
}

BPMResult TempoCache::varToResult (const juce::var& value)
{
    BPMResult result;

    if (value.getDynamicObject() == nullptr)
        return result;

    visitStoredValues (result, [&value] (const char* key, auto& stored) { stored = value[key]; });
    result.beatThisPresent = value.hasProperty ("beatModel");
    result.beatThisUsed = value["beatModel"];
    return result;
}

} // namespace kv5
