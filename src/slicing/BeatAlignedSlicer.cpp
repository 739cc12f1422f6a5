#include "slicing/BeatAlignedSlicer.h"
#include "core/SafeFiles.h"
#include "core/Text.h"
#include "audio/AudioFileIO.h"
#include "analysis/OnsetDetector.h"
#include "slicing/AudioRange.h"

namespace kv5
{

namespace
{

constexpr float minOnsetGapMs = 50.0f;
constexpr float weakStrength = 0.3f;
constexpr float silentStrengthDb = -60.0f;
constexpr float silentPeakDb = -96.0f;
constexpr int exportFadeSamples = 64;
constexpr std::array typeWords { "beat", "off", "ghost", "quant" };

void log (const char* mark, const juce::String& message)
{
    juce::Logger::writeToLog (utf8 (mark) + " [BeatAlignedSlicer] " + message);
}

int countOf (const std::vector<BeatAlignedSlicer::Slice>& slices, BeatAlignedSlicer::SliceType type)
{
    return (int) std::count_if (slices.begin(), slices.end(), [type] (const auto& slice) { return slice.type == type; });
}

} // namespace

BeatAlignedSlicer::BeatAlignedSlicer()
{
    log ("✂️", "Created");
}

BeatAlignedSlicer::SliceResult BeatAlignedSlicer::slice (const juce::AudioBuffer<float>& loop, double sampleRate, const TempoAnalyzer::Result& tempo)
{
    return slice (loop, sampleRate, tempo, Config());
}

BeatAlignedSlicer::SliceResult BeatAlignedSlicer::slice (const juce::AudioBuffer<float>& loop, double sampleRate, const TempoAnalyzer::Result& tempo, const Config& config)
{
    log ("✂️", "=== SLICING WITH BEAT GRID ===");
    log ("✂️", "BPM: " + juce::String (tempo.bpm, 1) + " Beats: " + juce::String (tempo.beatPositions.size()));

    SliceResult result;
    result.bpm = tempo.bpm;
    result.confidence = tempo.confidence;

    if (tempo.beatPositions.empty())
        log ("⚠️", "No beat grid available, using pure onset detection");

    std::vector<float> strengths;
    const auto onsetTimes = detectOnsets (loop, sampleRate, config, strengths);
    log ("✂️", "Detected " + juce::String (onsetTimes.size()) + " onsets");

    if (onsetTimes.empty())
    {
        log ("⚠️", "No onsets detected");
        result.errorMessage = "No onsets detected";
        return result;
    }

    result.slices = alignOnsetsToBeatGrid (onsetTimes, strengths, tempo.beatPositions, sampleRate, loop.getNumSamples(), config);
    result.onBeatCount = countOf (result.slices, OnBeat);
    result.offBeatCount = countOf (result.slices, OffBeat);
    result.ghostCount = countOf (result.slices, Ghost);
    result.quantizedCount = countOf (result.slices, Quantized);

    log ("✅", "Created " + juce::String (result.slices.size()) + " slices:");
    log ("✅", "  On-beat: " + juce::String (result.onBeatCount));
    log ("✅", "  Off-beat: " + juce::String (result.offBeatCount));
    log ("✅", "  Ghost notes: " + juce::String (result.ghostCount));
    log ("✅", "  Quantized: " + juce::String (result.quantizedCount));
    return result;
}

BeatAlignedSlicer::SliceResult BeatAlignedSlicer::sliceWithAnalysis (const juce::AudioBuffer<float>& loop, double sampleRate)
{
    return sliceWithAnalysis (loop, sampleRate, Config(), TempoAnalyzer::Config());
}

BeatAlignedSlicer::SliceResult BeatAlignedSlicer::sliceWithAnalysis (const juce::AudioBuffer<float>& loop, double sampleRate, const Config& config, const TempoAnalyzer::Config& tempoConfig)
{
    log ("✂️", "Running tempo analysis first...");
    const auto tempo = tempoAnalyzer.analyze (loop, sampleRate, tempoConfig);

    if (tempo.errorMessage.isNotEmpty())
    {
        SliceResult failed;
        failed.errorMessage = tempo.errorMessage;
        return failed;
    }

    return slice (loop, sampleRate, tempo, config);
}

BeatAlignedSlicer::SliceResult BeatAlignedSlicer::sliceFile (const juce::File& file)
{
    return sliceFile (file, Config(), TempoAnalyzer::Config());
}

BeatAlignedSlicer::SliceResult BeatAlignedSlicer::sliceFile (const juce::File& file, const Config& config, const TempoAnalyzer::Config& tempoConfig)
{
    log ("✂️", "Processing file: " + file.getFileName());

    if (const auto audio = readWholeFile (file))
        return sliceWithAnalysis (audio->buffer, audio->sampleRate, config, tempoConfig);

    SliceResult failed;
    failed.errorMessage = "Failed to load audio file";
    return failed;
}

std::vector<float> BeatAlignedSlicer::detectOnsets (const juce::AudioBuffer<float>& loop, double sampleRate, const Config& config, std::vector<float>& strengths) const
{
    log ("✂️", "=== detectOnsets START ===");
    log ("✂️", "  Delegating to OnsetDetector");
    auto onsets = OnsetDetector::detect (loop, sampleRate, config.fftSize, config.hopSize, config.onsetThreshold, minOnsetGapMs);
    strengths = std::move (onsets.strengths);
    log ("✂️", "  Detected " + juce::String (onsets.onsetSamples.size()) + " onsets");
    log ("✂️", "=== detectOnsets END ===");
    return OnsetDetector::samplesToTimes (onsets.onsetSamples, sampleRate);
}

std::vector<BeatAlignedSlicer::Slice> BeatAlignedSlicer::alignOnsetsToBeatGrid (const std::vector<float>& onsetTimes, const std::vector<float>& strengths, const std::vector<float>& beatTimes,
                                                                                double sampleRate, int numSamples, const Config& config) const
{
    const auto toleranceSeconds = config.beatToleranceMs * 0.001f;
    const auto minLength = (int) (sampleRate * 0.001 * config.minSliceMs);
    const auto maxLength = (int) (sampleRate * 0.001 * config.maxSliceMs);
    const auto loopEndSeconds = (float) numSamples / (float) sampleRate;
    std::vector<Slice> slices;

    for (size_t onset = 0; onset < onsetTimes.size(); ++onset)
    {
        Slice slice;
        slice.strength = strengths[onset];
        slice.levelDb = slice.strength > 0.0f ? 20.0f * std::log10 (slice.strength) : silentStrengthDb;
        slice.beatIndex = findNearestBeat (onsetTimes[onset], beatTimes, slice.beatOffset);
        slice.type = classifySlice (slice.beatOffset, slice.levelDb, toleranceSeconds, config.ghostThresholdDb);

        if (slice.type == Ghost && ! config.includeGhostNotes)
            continue;

        const auto isOnGrid = std::abs (slice.beatOffset) <= toleranceSeconds;
        const auto isMoved = slice.beatIndex >= 0 && (isOnGrid || (config.quantizeWeakOnsets && slice.strength < weakStrength));

        slice.time = isMoved ? beatTimes[(size_t) slice.beatIndex] : onsetTimes[onset];
        slice.nextTime = onset + 1 < onsetTimes.size() ? onsetTimes[onset + 1] : loopEndSeconds;
        slice.startSample = juce::jmax (0, (int) (slice.time * sampleRate));
        slice.endSample = juce::jmin (numSamples, (int) (slice.nextTime * sampleRate));

        if (slice.endSample - slice.startSample < minLength)
            slice.endSample = juce::jmin (numSamples, slice.startSample + minLength);
        else if (slice.endSample - slice.startSample > maxLength)
            slice.endSample = slice.startSample + maxLength;

        slices.push_back (slice);
    }

    return slices;
}

juce::AudioBuffer<float> BeatAlignedSlicer::extractSlice (const juce::AudioBuffer<float>& loop, const Slice& slice, bool fade, int fadeSamples)
{
    auto extract = copyRange (loop, slice.startSample, slice.endSample);

    if (fade)
        applyFade (extract, fadeSamples);

    return extract;
}

void BeatAlignedSlicer::applyFade (juce::AudioBuffer<float>& buffer, int fadeSamples)
{
    const auto length = juce::jmin (fadeSamples, buffer.getNumSamples() / 4);

    for (int i = 0; i < length; ++i)
    {
        const auto gain = (float) i / (float) length;
        buffer.applyGain (i, 1, gain);
        buffer.applyGain (buffer.getNumSamples() - 1 - i, 1, gain);
    }
}

juce::Array<juce::File> BeatAlignedSlicer::exportSlices (const juce::AudioBuffer<float>& loop, double sampleRate, const std::vector<Slice>& slices,
                                                         const juce::File& folder, const juce::String& prefix) const
{
    log ("💾", "Exporting " + juce::String (slices.size()) + " slices to: " + folder.getFullPathName());
    folder.createDirectory();
    juce::Array<juce::File> files;
    int number = 0;

    for (const auto& slice : slices)
    {
        ++number; // skipped slices keep theirs
        const auto extract = extractSlice (loop, slice, true, exportFadeSamples);

        if (extract.getNumSamples() == 0)
            continue;

        const auto* word = juce::isPositiveAndBelow (slice.type, (int) typeWords.size()) ? typeWords[(size_t) slice.type] : "";
        const auto file = childNamed (folder, prefix + juce::String::formatted ("%03d_", number) + word + ".wav");

        if (writeWav (file, extract, 0, extract.getNumSamples(), sampleRate, 24, extract.getNumChannels()))
            files.add (file);
    }

    log ("✅", "Exported " + juce::String (files.size()) + " slice files");
    return files;
}

int BeatAlignedSlicer::findNearestBeat (float time, const std::vector<float>& beatTimes, float& offset)
{
    offset = std::numeric_limits<float>::max();
    int nearest = -1;

    for (size_t beat = 0; beat < beatTimes.size(); ++beat)
    {
        const auto distance = time - beatTimes[beat];

        if (std::abs (distance) < std::abs (offset))
        {
            offset = distance;
            nearest = (int) beat;
        }
        else if (distance < 0.0f)
        {
            break; // beats only get farther from here
        }
    }

    return nearest;
}

BeatAlignedSlicer::SliceType BeatAlignedSlicer::classifySlice (float beatOffset, float levelDb, float toleranceSeconds, float ghostThresholdDb)
{
    const auto distance = std::abs (beatOffset);

    if (levelDb < ghostThresholdDb)
        return Ghost;

    return distance <= toleranceSeconds ? OnBeat
         : distance <= 2.0f * toleranceSeconds ? Quantized
                                               : OffBeat;
}

std::vector<int> BeatAlignedSlicer::pickPeaks (const std::vector<float>& values, float threshold, int minDistance)
{
    return OnsetDetector::pickPeaks (values, threshold, minDistance);
}

float BeatAlignedSlicer::calculatePeakLevel (const float* samples, int start, int count)
{
    if (samples == nullptr || count < 1)
        return silentPeakDb;

    const auto range = juce::FloatVectorOperations::findMinAndMax (samples + start, count);
    const auto peak = juce::jmax (-range.getStart(), range.getEnd());
    return peak > 0.0f ? 20.0f * std::log10 (peak) : silentPeakDb;
}

void BeatAlignedSlicer::ensureFFTSize (int size)
{
    if (size == fftSize || size < 1)
        return;

    fft = std::make_unique<juce::dsp::FFT> ((int) std::log2 (size));
    fftSize = size;
}

} // namespace kv5
