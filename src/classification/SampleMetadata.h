#pragma once

#include "classification/DrumAnalyzer.h"

namespace kv5
{

/** What analysis found out about one audio file. */
struct SampleMetadata
{
    static constexpr int currentVersion = 1;

    juce::String filePath, fileName;
    juce::int64 fileSize = 0;
    juce::int64 lastModified = 0; ///< Milliseconds since 1970.

    float duration = 0.0f; ///< Seconds.
    double sampleRate = 44100.0;
    int numChannels = 1;

    DrumAnalyzer::DrumSubType drumType = DrumAnalyzer::DrumSubType::Unknown;
    float dominantFrequency = 0.0f;
    float spectralFlatness = 0.5f;
    float classificationConfidence = 0.0f;
    juce::Colour color;

    float bpm = 0.0f;
    float tempoConfidence = 0.0f;
    bool isLoop = false;
    float loopLengthBeats = 0.0f;
    int downbeatIndex = 0;
    float downbeatConfidence = 0.0f;

    bool hasSlices = false;
    int numSlices = 0;
    std::vector<float> slicePositions;

    juce::StringArray tags;
    int version = currentVersion;

    juce::var toVar() const;

    /** The defaults for what is no object. In an object a missing key reads as zero or empty, not as its default. */
    static SampleMetadata fromVar (const juce::var& json);

    juce::String getDrumTypeName() const { return DrumAnalyzer::getSubTypeName (drumType); }
};

} // namespace kv5
