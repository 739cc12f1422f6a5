#include "pages/browser/markings/SampleAnalysis.h"
#include "core/Json.h"
#include "core/SafeFiles.h"
#include "audio/AudioFormats.h"
#include "pages/browser/files/SampleListing.h"

#include <nlohmann/json.hpp>

namespace kv5
{

namespace
{
using SubType = DrumAnalyzer::DrumSubType;

constexpr int cacheVersion = 1;
constexpr float audibleLevel = 0.001f;
constexpr int framesPerBlock = 4096;

/** A file that can't be read doesn't count as silent: it would be hidden without a word. */
bool isSilent (const juce::File& file, const std::function<bool()>& shouldStop)
{
    const auto reader = openAudioFile (file);

    if (reader == nullptr)
        return false;

    juce::AudioBuffer<float> block ((int) reader->numChannels, framesPerBlock);

    for (juce::int64 start = 0; start < reader->lengthInSamples && ! shouldStop(); start += framesPerBlock)
    {
        const auto numFrames = (int) std::min<juce::int64> (framesPerBlock, reader->lengthInSamples - start);

        if (! reader->read (block.getArrayOfWritePointers(), block.getNumChannels(), start, numFrames)
            || block.getMagnitude (0, numFrames) >= audibleLevel)
            return false;
    }

    return true;
}

/** What couldn't be read is tried again, since that may change while time and size stay. */
bool canBeReused (const SampleAnalysis& cached, juce::int64 modTime, juce::int64 size)
{
    return cached.modTime == modTime && cached.size == size && (cached.silent || cached.subType != SubType::Unknown);
}

/** Their bytes, since thirteen decimal numbers for each of thousands of files are slow to write and to read. */
juce::String featuresToText (const ml::DrumFeatures& features)
{
    juce::MemoryOutputStream bytes;

    for (const auto& field : ml::drumFeatureFields)
        bytes.writeFloat (features.*field.member);

    return juce::Base64::toBase64 (bytes.getData(), bytes.getDataSize());
}

std::optional<ml::DrumFeatures> featuresFromText (const juce::String& text)
{
    juce::MemoryOutputStream bytes;

    if (! juce::Base64::convertFromBase64 (bytes, text) || bytes.getDataSize() != ml::drumFeatureFields.size() * sizeof (float))
        return {};

    juce::MemoryInputStream values (bytes.getData(), bytes.getDataSize(), false);
    ml::DrumFeatures features;

    for (const auto& field : ml::drumFeatureFields)
        features.*field.member = values.readFloat();

    return features;
}

juce::var toJson (const SampleAnalysis& entry)
{
    auto json = jsonObject ({ { "modTime", entry.modTime },
                              { "size", entry.size },
                              { "frequency", entry.frequency },
                              { "colour", entry.colour.toDisplayString (true).toLowerCase() },
                              { "subType", (int) entry.subType },
                              { "isLoop", entry.isLoop },
                              { "silent", entry.silent } });

    if (entry.features)
        json.getDynamicObject()->setProperty ("features", featuresToText (*entry.features));

    return json;
}

/** Nothing where a value is of another kind than it should be. */
std::optional<SampleAnalysis> fromJson (const nlohmann::json& json)
try
{
    const auto subType = json.value ("subType", -1);
    const auto frequency = json.value ("frequency", 0.0f);

    if (! juce::isPositiveAndNotGreaterThan (subType, (int) SubType::Unknown) || ! std::isfinite (frequency))
        return {};

    const auto textOf = [&json] (const char* name) { return juce::String (json.value (name, std::string())); };

    return SampleAnalysis { frequency, juce::Colour::fromString (textOf ("colour")), (SubType) subType, json.value ("isLoop", false),
                            json.value ("modTime", juce::int64()), json.value ("size", juce::int64()), json.value ("silent", false), featuresFromText (textOf ("features")) };
}
catch (const nlohmann::json::exception&)
{
    return {};
}

/** A name in an old encoding isn't valid text, and would make the whole store unreadable. */
juce::String quoted (const juce::String& path)
{
    return nlohmann::json (path.toStdString()).dump (-1, ' ', true, nlohmann::json::error_handler_t::replace);
}
} // namespace

bool SampleAnalysis::operator== (const SampleAnalysis& other) const noexcept
{
    const auto valuesOf = [] (const SampleAnalysis& a)
    { return std::make_tuple (a.frequency, a.colour, a.subType, a.isLoop, a.modTime, a.size, a.silent, a.features.has_value()); };

    return valuesOf (*this) == valuesOf (other);
}

std::optional<SampleAnalysis> analyseSample (const juce::File& file, const AnalysisCache& cache, const std::function<bool()>& shouldStop)
{
    if (! file.existsAsFile())
        return {};

    const auto modTime = file.getLastModificationTime().toMilliseconds();
    const auto size = file.getSize();

    if (const auto cached = cache.find (file.getFullPathName()); cached != cache.end() && canBeReused (cached->second, modTime, size))
        return cached->second;

    const auto silent = isSilent (file, shouldStop);

    if (shouldStop())
        return {};

    const auto result = DrumAnalyzer().analyze (file);

    if (isNamedAsLoop (file))
        return SampleAnalysis { result.loudestFrequency, DrumColors::Loop, SubType::Loop, true, modTime, size, silent };

    return SampleAnalysis { result.loudestFrequency, result.colour, result.subType, false, modTime, size, silent };
}

DrumCategory categoryOfSubType (SubType subType) noexcept
{
    using C = DrumCategory;

    // clang-format off
    constexpr C categories[] = {
        C::Kick,  C::Kick,  C::Kick,   C::Kick,                        // Kick to Impact
        C::Snare, C::Snare, C::Clap,   C::Snare,  C::Snare,            // Snare to Snap
        C::Tom,   C::Tom,   C::Perc,   C::Perc,   C::Perc,  C::Perc,   // Tom to Percussion
        C::HiHat, C::HiHat, C::Cymbal, C::Cymbal, C::Perc,  C::Perc,   // HiHatClosed to Tambourine
    };
    // clang-format on

    static_assert (std::size (categories) == (size_t) SubType::LongSample);
    return (size_t) subType < std::size (categories) ? categories[(size_t) subType] : C::Other;
}

//==============================================================================
AnalysisCache readAnalysisCache (const juce::File& file)
{
    AnalysisCache cache;

    // Not as one object of the framework, which searches all its keys for each new one.
    try
    {
        const auto root = nlohmann::json::parse (file.loadFileAsString().toStdString());

        if (root.at ("version") == cacheVersion && root.value ("rules", 1) == DrumAnalyzer::rulesVersion)
            for (const auto& [path, json] : root.at ("files").items())
                if (const auto entry = fromJson (json))
                    cache[juce::String::fromUTF8 (path.c_str())] = *entry;
    }
    catch (const nlohmann::json::exception&)
    {
        return {};
    }

    return cache;
}

bool writeAnalysisCache (const juce::File& file, const AnalysisCache& cache)
{
    juce::StringArray lines; // an object of the framework would take as long to fill as to read

    for (const auto& [path, entry] : cache)
        lines.add ("    " + quoted (path) + ": " + juce::JSON::toString (toJson (entry), true));

    juce::MemoryOutputStream text;
    text << "{\n  \"version\": " << cacheVersion << ",\n"
         << "  \"rules\": " << DrumAnalyzer::rulesVersion << ",\n"
         << "  \"created\": " << juce::Time::getCurrentTime().toISO8601 (true).quoted() << ",\n"
         << "  \"files\": {\n" << lines.joinIntoString (",\n") << "\n  }\n}\n";

    return file.getParentDirectory().createDirectory() && saveTextSafely (file, text.toUTF8());
}

} // namespace kv5
