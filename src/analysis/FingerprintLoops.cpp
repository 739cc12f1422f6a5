#include "analysis/BeatAnalysisService.h"
#include "analysis/Correlation.h"
#include "core/TaggedLog.h"
#include "core/Text.h"

#include <numeric>

namespace kv5
{

static constexpr int numSegments = 16;
static constexpr int barsPerChunk = 4;
static constexpr float similarEnough = 0.7f;
static constexpr float loopConfidence = 0.8f;
static constexpr float wholeFileConfidence = 0.5f;

static constexpr TaggedLog logLine { "🎵 [BeatAnalysisService] " };

struct Chunk
{
    double startSeconds;
    std::vector<float> fingerprint;
};

static std::vector<Chunk> fingerprintChunks (const juce::AudioBuffer<float>& buffer, double sampleRate, double firstSecond, juce::int64 chunkLength)
{
    const juce::int64 numSamples = buffer.getNumSamples();
    std::vector<Chunk> chunks;

    // A downbeat behind the audio's end leaves no chunk.
    for (auto start = (juce::int64) juce::jlimit (0.0, (double) numSamples, sampleRate * firstSecond);
         start + chunkLength <= numSamples;
         start += chunkLength)
        chunks.push_back ({ (double) start / sampleRate,
                            BeatAnalysisService::computeSpectralFingerprint (buffer.getReadPointer (0, (int) start), (int) chunkLength, sampleRate) });

    return chunks;
}

/** How many chunks later the first one follows that sounds alike; up to the end when none does. */
static size_t distanceToRepetition (const std::vector<Chunk>& chunks, size_t first)
{
    size_t distance = 1;

    while (first + distance < chunks.size()
           && BeatAnalysisService::computeFingerPrintSimilarity (chunks[first].fingerprint, chunks[first + distance].fingerprint) < similarEnough)
        ++distance;

    return distance;
}

std::vector<LoopBoundary> BeatAnalysisService::detectLoops (const juce::AudioBuffer<float>& buffer, double sampleRate, const BeatGridInfo& grid)
{
    logLine ("=== STARTING LOOP DETECTION ===");

    const auto bpm = (double) grid.bpmResult.bpm;

    if (! (bpm > 0.0 && sampleRate > 0.0) || buffer.getNumChannels() == 0 || buffer.getNumSamples() == 0)
        return {};

    const auto duration = buffer.getNumSamples() / sampleRate;
    const auto barSeconds = std::max (1, grid.beatsPerBar) * 60.0 / bpm;
    const auto barSamples = std::floor (barSeconds * sampleRate);

    if (barSamples < 1.0 || buffer.getNumSamples() < barsPerChunk * barSamples)
    {
        juce::Logger::writeToLog (utf8 ("⚠️ [BeatAnalysisService] Chunk size invalid, creating single loop"));

        const auto numBars = juce::jlimit (1.0, (double) std::numeric_limits<int>::max(), (duration - grid.downbeatTime) / barSeconds);
        return { { grid.downbeatTime, duration, 0, (int) numBars, wholeFileConfidence } };
    }

    const auto chunks = fingerprintChunks (buffer, sampleRate, grid.downbeatTime, barsPerChunk * (juce::int64) barSamples);
    logLine ("Computed " + juce::String (chunks.size()) + " chunk fingerprints");

    if (chunks.size() < 2)
        return { { grid.downbeatTime, duration, 0, barsPerChunk, wholeFileConfidence } };

    std::vector<LoopBoundary> loops;

    for (size_t first = 0; first < chunks.size();)
    {
        const auto numChunks = distanceToRepetition (chunks, first);
        const auto numBars = barsPerChunk * (int) numChunks;
        const auto start = chunks[first].startSeconds;
        const auto end = std::min (start + numBars * barSeconds, duration);

        loops.push_back ({ start, end, 0, numBars, loopConfidence });
        logLine ("Found loop: " + juce::String (start, 2) + "s - " + juce::String (end, 2) + "s (" + juce::String (numBars) + " bars)");

        first += numChunks;
    }

    juce::Logger::writeToLog (utf8 ("✅ [BeatAnalysisService] Loop Detection Complete: ") + juce::String (loops.size()) + " loops found");
    return loops;
}

std::vector<float> BeatAnalysisService::computeSpectralFingerprint (const float* samples, int numSamples, double)
{
    std::vector<float> fingerprint;
    const auto segmentLength = std::max (1, numSamples / numSegments);

    for (int segment = 0; segment < numSegments; ++segment)
    {
        const auto begin = std::min (numSamples, segment * segmentLength);
        const auto end = std::min (numSamples, begin + segmentLength);
        const auto energy = std::inner_product (samples + begin, samples + end, samples + begin, 0.0f);

        fingerprint.push_back (std::sqrt (energy / (float) (end - begin + 1)));
    }

    if (const auto loudest = *std::max_element (fingerprint.begin(), fingerprint.end()); loudest > 0.0001f)
        for (auto& value : fingerprint)
            value /= loudest;

    return fingerprint;
}

float BeatAnalysisService::computeFingerPrintSimilarity (const std::vector<float>& first, const std::vector<float>& second)
{
    if (first.size() != second.size())
        return 0.0f;

    return normalisedCorrelation (first.data(), second.data(), first.size()).value_or (0.0f);
}

} // namespace kv5
