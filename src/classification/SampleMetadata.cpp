#include "classification/SampleMetadata.h"

namespace kv5
{

namespace
{
    /** The keys of a sidecar in their order, for writing and reading alike. */
    template <class Record, class Visitor>
    void forEachField (Record& record, Visitor&& visit)
    {
        visit ("filePath", record.filePath);
        visit ("fileName", record.fileName);
        visit ("fileSize", record.fileSize);
        visit ("lastModified", record.lastModified);
        visit ("duration", record.duration);
        visit ("sampleRate", record.sampleRate);
        visit ("numChannels", record.numChannels);
        visit ("drumType", record.drumType);
        visit ("dominantFrequency", record.dominantFrequency);
        visit ("spectralFlatness", record.spectralFlatness);
        visit ("classificationConfidence", record.classificationConfidence);
        visit ("colorARGB", record.color);
        visit ("bpm", record.bpm);
        visit ("tempoConfidence", record.tempoConfidence);
        visit ("isLoop", record.isLoop);
        visit ("loopLengthBeats", record.loopLengthBeats);
        visit ("downbeatIndex", record.downbeatIndex);
        visit ("downbeatConfidence", record.downbeatConfidence);
        visit ("hasSlices", record.hasSlices);
        visit ("numSlices", record.numSlices);
        visit ("slicePositions", record.slicePositions);
        visit ("tags", record.tags);
        visit ("version", record.version);
    }

    template <class Value>
    juce::var toJson (const Value& value) { return value; }
    juce::var toJson (DrumAnalyzer::DrumSubType subType) { return (int) subType; }
    juce::var toJson (juce::Colour colour) { return (juce::int64) colour.getARGB(); }
    juce::var toJson (const std::vector<float>& values) { return juce::Array<juce::var> (values.data(), (int) values.size()); }

    template <class Value>
    void read (const juce::var& json, Value& value) { value = json.operator Value(); }
    void read (const juce::var& json, DrumAnalyzer::DrumSubType& subType) { subType = (DrumAnalyzer::DrumSubType) (int) json; }
    void read (const juce::var& json, juce::Colour& colour) { colour = juce::Colour ((juce::uint32) (juce::int64) json); }

    void read (const juce::var& json, std::vector<float>& values)
    {
        if (const auto* elements = json.getArray())
            values.assign (elements->begin(), elements->end());
    }

    void read (const juce::var& json, juce::StringArray& texts)
    {
        if (const auto* elements = json.getArray())
            for (const auto& element : *elements)
                texts.add (element.toString());
    }
} // namespace

juce::var SampleMetadata::toVar() const
{
    const juce::DynamicObject::Ptr object (new juce::DynamicObject());
    forEachField (*this, [&] (const char* key, const auto& field) { object->setProperty (key, toJson (field)); });
    return object.get();
}

SampleMetadata SampleMetadata::fromVar (const juce::var& json)
{
    SampleMetadata record;

    if (json.getDynamicObject() != nullptr)
        forEachField (record, [&] (const char* key, auto& field) { read (json[key], field); });

    return record;
}

} // namespace kv5
