#include "sequencer/PatternRender.h"

#include "audio/AudioFileIO.h"
#include "audio/AudioFormats.h"
#include "audio/RateConversion.h"
#include "core/TaggedLog.h"

namespace kv5
{
namespace
{
    constexpr TaggedLog logLine { "[StepSequencer] " };
    constexpr int numChannels = 2;
    constexpr float peakOfLoudMix = 0.95f;

    /** In stereo at the render's rate, and no longer than can be heard: a whole song may lie on a row. Empty, with a line in the log, when
        the row has nothing to play.
    */
    std::optional<juce::AudioBuffer<float>> readSample (const SequencerRow& row, int rowIndex, int maxFrames)
    {
        const auto logRow = [rowIndex] (const juce::String& text)
        {
            logLine ("Row " + juce::String (rowIndex) + ": " + text);
            return std::nullopt;
        };

        if (! row.file.existsAsFile())
            return logRow ("No sample file");

        const auto numHits = countHits (row.steps);

        if (numHits == 0)
            return logRow ("No active steps");

        const auto reader = openAudioFile (row.file);

        if (reader == nullptr)
            return logRow ("Failed to load sample: " + row.file.getFileName());

        const auto speed = reader->sampleRate / patternRenderRate;
        juce::AudioBuffer<float> sample (numChannels, (int) std::min ((double) reader->lengthInSamples, maxFrames * speed));
        sample.clear();
        reader->read (&sample, 0, sample.getNumSamples(), 0, true, true);
        silenceNonFiniteSamples (sample);

        logRow (row.file.getFileName() + " (" + juce::String (reader->lengthInSamples) + " samples, " + juce::String (numHits) + " hits)");
        return speed == 1.0 ? sample : convertRate (sample, speed);
    }

    void addHits (juce::AudioBuffer<float>& mix, const juce::AudioBuffer<float>& sample, const SequencerRow& row, double framesPerStep, double swing)
    {
        for (int step = 0; step < row.getNumSteps(); ++step)
        {
            for (const auto& hit : row.getHits (step, swing))
            {
                const auto start = (int) ((step + hit.delay + hit.position) * framesPerStep);
                const auto numFrames = std::min (mix.getNumSamples() - start, sample.getNumSamples());

                for (int channel = 0; channel < numChannels && numFrames > 0; ++channel)
                    mix.addFrom (channel, start, sample, channel, 0, numFrames, row.getGain() * hit.gain);
            }
        }
    }
} // namespace

void keepFromClipping (juce::AudioBuffer<float>& mix)
{
    if (const auto peak = mix.getMagnitude (0, mix.getNumSamples()); peak > 1.0f)
    {
        logLine ("Normalizing (max level: " + juce::String (peak, 2) + ")");
        mix.applyGain (peakOfLoudMix / peak);
    }
}

juce::AudioBuffer<float> renderPattern (const SequencerGrid& grid, const std::function<void (float)>& progress)
{
    logLine ("=== RENDER PATTERN TO AUDIO START ===");

    const auto patternFrames = grid.getSeconds() * patternRenderRate;
    juce::AudioBuffer<float> mix (numChannels, (int) patternFrames + patternTailFrames);
    mix.clear();

    logLine ("Render params: " + juce::String (grid.numSteps) + " steps, " + juce::String (grid.getNumRows()) + " rows, " + juce::String (grid.tempo)
             + " BPM, " + juce::String (grid.getSeconds(), 2) + "s duration, " + juce::String (mix.getNumSamples()) + " total samples");

    auto numRendered = 0;

    for (int index = 0; index < grid.getNumRows(); ++index)
    {
        const auto& row = grid.rows[(size_t) index];

        if (grid.hasAnySoloed() && ! row.soloed)
            continue;

        if (const auto sample = readSample (row, index, mix.getNumSamples()))
        {
            addHits (mix, *sample, row, patternFrames / grid.numSteps, grid.getSwing());
            ++numRendered;

            if (progress)
                progress ((float) numRendered / (float) grid.getNumRows());
        }
    }

    logLine ("Rendered " + juce::String (numRendered) + " rows");
    keepFromClipping (mix);
    logLine ("=== RENDER PATTERN TO AUDIO COMPLETE ===");
    return mix;
}

} // namespace kv5
