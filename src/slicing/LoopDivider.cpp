#include "slicing/LoopDivider.h"
#include "core/SafeFiles.h"
#include "core/Text.h"
#include "audio/AudioFileIO.h"
#include "slicing/AudioRange.h"

namespace kv5
{

static void log (const char* mark, const juce::String& message)
{
    juce::Logger::writeToLog (utf8 (mark) + " [LoopDivider] " + message);
}

LoopDivider::LoopDivider()
{
    log ("🔄", "Created");
}

LoopDivider::DivisionResult LoopDivider::divide (const juce::AudioBuffer<float>& loop, double sampleRate, const TempoAnalyzer::Result& tempo)
{
    return divide (loop, sampleRate, tempo, Config());
}

LoopDivider::DivisionResult LoopDivider::divide (const juce::AudioBuffer<float>& loop, double sampleRate, const TempoAnalyzer::Result& tempo, const Config& config)
{
    log ("🔄", "=== DIVIDING LOOP ===");
    log ("🔄", "BPM: " + juce::String (tempo.bpm, 1) + " Confidence: " + juce::String (tempo.confidence, 2));
    log ("🔄", "Beat positions: " + juce::String (tempo.beatPositions.size()));

    DivisionResult result;
    result.bpm = tempo.bpm;
    result.confidence = tempo.confidence;

    if (tempo.bpm <= 0.0f || tempo.confidence < config.minConfidence)
    {
        log ("⚠️", "Tempo detection too weak: " + juce::String (tempo.confidence, 2) + " < " + juce::String (config.minConfidence, 2));
        result.errorMessage = "Tempo detection confidence too low";
        return result;
    }

    if (tempo.beatPositions.empty())
    {
        log ("⚠️", "No beat positions detected");
        result.errorMessage = "No beat positions detected";
        return result;
    }

    result.segments = calculateSegments (tempo.beatPositions, sampleRate, loop.getNumSamples(), config);

    if (config.snapToZeroCrossings && loop.getNumChannels() > 0)
    {
        const auto radius = (int) (sampleRate * 0.001 * config.zeroCrossingSearchMs);

        for (auto& segment : result.segments)
            for (auto* edge : { &segment.startSample, &segment.endSample })
                *edge = snapToZeroCrossing (loop.getReadPointer (0), loop.getNumSamples(), *edge, radius);
    }

    result.loopLengthBeats = tempo.loopLengthBeats;
    result.isLoop = tempo.isLoop;
    result.numBars = (int) (result.loopLengthBeats / (float) juce::jmax (1, config.beatsPerBar));

    log ("✅", "Created " + juce::String (result.segments.size()) + " segments (" + juce::String (result.numBars) + " bars)");
    return result;
}

LoopDivider::DivisionResult LoopDivider::divideWithAnalysis (const juce::AudioBuffer<float>& loop, double sampleRate)
{
    return divideWithAnalysis (loop, sampleRate, Config(), TempoAnalyzer::Config());
}

LoopDivider::DivisionResult LoopDivider::divideWithAnalysis (const juce::AudioBuffer<float>& loop, double sampleRate, const Config& config, const TempoAnalyzer::Config& tempoConfig)
{
    log ("🔄", "Running tempo analysis first...");
    const auto tempo = tempoAnalyzer.analyze (loop, sampleRate, tempoConfig);

    if (tempo.errorMessage.isNotEmpty())
    {
        DivisionResult failed;
        failed.errorMessage = tempo.errorMessage;
        return failed;
    }

    return divide (loop, sampleRate, tempo, config);
}

LoopDivider::DivisionResult LoopDivider::divideFile (const juce::File& file)
{
    return divideFile (file, Config(), TempoAnalyzer::Config());
}

LoopDivider::DivisionResult LoopDivider::divideFile (const juce::File& file, const Config& config, const TempoAnalyzer::Config& tempoConfig)
{
    log ("🔄", "Processing file: " + file.getFileName());

    if (const auto audio = readWholeFile (file))
        return divideWithAnalysis (audio->buffer, audio->sampleRate, config, tempoConfig);

    log ("❌", "Failed to load: " + file.getFileName());
    DivisionResult failed;
    failed.errorMessage = "Failed to load audio file";
    return failed;
}

std::vector<LoopDivider::LoopSegment> LoopDivider::calculateSegments (const std::vector<float>& beatTimes, double sampleRate, int numSamples, const Config& config) const
{
    const auto beatsPerSegment = config.beatsPerBar * config.barsPerSegment;

    if (beatTimes.empty() || config.beatsPerBar < 1 || beatsPerSegment < 1)
        return {};

    log ("🔄", "Calculating segments:");
    log ("🔄", "  Beats per bar: " + juce::String (config.beatsPerBar));
    log ("🔄", "  Bars per segment: " + juce::String (config.barsPerSegment));
    log ("🔄", "  Beats per segment: " + juce::String (beatsPerSegment));

    const auto numBeats = (int) beatTimes.size();
    std::vector<LoopSegment> segments;

    for (int beat = 0, bar = 0; beat < numBeats; beat += beatsPerSegment, bar += config.barsPerSegment)
    {
        const auto isLast = beat + beatsPerSegment >= numBeats; // it runs to the end of the loop

        LoopSegment segment;
        segment.barIndex = bar;
        segment.startBeatIndex = beat;
        segment.numBeats = (float) (isLast ? numBeats - beat : beatsPerSegment);
        segment.numBars = segment.numBeats / (float) config.beatsPerBar;
        segment.startTime = beatTimes[(size_t) beat];
        segment.endTime = isLast ? (float) numSamples / (float) sampleRate : beatTimes[(size_t) (beat + beatsPerSegment)];
        segment.startSample = (int) (segment.startTime * sampleRate);
        segment.endSample = juce::jmin (numSamples, (int) (segment.endTime * sampleRate));

        if (segment.numBeats < config.minSegmentBeats || segment.endSample <= segment.startSample)
            continue;

        log ("🔄", "  Segment " + juce::String (bar + 1) + ": " + juce::String (segment.startTime, 3) + "s - "
                       + juce::String (segment.endTime, 3) + "s (" + juce::String (segment.numBeats, 1) + " beats)");
        segments.push_back (segment);
    }

    return segments;
}

int LoopDivider::snapToZeroCrossing (const float* samples, int numSamples, int position, int radius)
{
    if (position <= 0 || position >= numSamples || radius <= 0)
        return position;

    const auto fallsAt = [samples] (int i) { return samples[i - 1] > 0.0f && samples[i] <= 0.0f; };
    const auto risesAt = [samples] (int i) { return samples[i - 1] < 0.0f && samples[i] >= 0.0f; };
    auto quietest = position;

    for (int distance = 1; distance <= radius; ++distance)
    {
        const auto ahead = position + distance;
        const auto behind = position - distance;

        if (ahead < numSamples)
        {
            if (fallsAt (ahead) || risesAt (ahead))
                return ahead;

            if (std::abs (samples[ahead]) < std::abs (samples[quietest]))
                quietest = ahead;
        }

        if (behind >= 0)
        {
            if (behind > 0 && (fallsAt (behind) || risesAt (behind)))
                return behind;

            if (std::abs (samples[behind]) < std::abs (samples[quietest]))
                quietest = behind;
        }
    }

    return quietest;
}

bool LoopDivider::validateLoop (float bpm, float confidence, int numBeats, float durationSeconds, const Config& config)
{
    if (confidence < config.minConfidence || numBeats < (int) config.minSegmentBeats)
        return false;

    const auto expectedSeconds = (float) numBeats * 60.0f / bpm;
    return std::abs (durationSeconds - expectedSeconds) / expectedSeconds <= 0.05f;
}

juce::AudioBuffer<float> LoopDivider::extractSegment (const juce::AudioBuffer<float>& loop, const LoopSegment& segment)
{
    auto extract = copyRange (loop, segment.startSample, segment.endSample);

    if (extract.getNumSamples() == 0)
        log ("⚠️", "Invalid segment bounds");

    return extract;
}

juce::Array<juce::File> LoopDivider::exportSegments (const juce::AudioBuffer<float>& loop, double sampleRate, const std::vector<LoopSegment>& segments,
                                                     const juce::File& folder, const juce::String& prefix) const
{
    log ("💾", "Exporting " + juce::String (segments.size()) + " segments to: " + folder.getFullPathName());
    folder.createDirectory();
    juce::Array<juce::File> files;

    for (const auto& segment : segments)
    {
        const auto extract = extractSegment (loop, segment);

        if (extract.getNumSamples() == 0)
            continue;

        const auto file = childNamed (folder, prefix + juce::String::formatted ("bar%02d.wav", segment.barIndex + 1));

        if (! writeWav (file, extract, 0, extract.getNumSamples(), sampleRate, 24, extract.getNumChannels()))
        {
            log ("❌", "Failed to create: " + file.getFileName());
            continue;
        }

        files.add (file);
        log ("💾", "Exported: " + file.getFileName() + " (" + juce::String (segment.numBeats, 1) + " beats)");
    }

    log ("✅", "Exported " + juce::String (files.size()) + " segment files");
    return files;
}

} // namespace kv5
