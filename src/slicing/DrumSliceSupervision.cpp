#include "slicing/DrumSliceEvents.h"
#include "slicing/DrumSliceSpectrum.h"

namespace kv5
{

namespace
{
constexpr int searchReach = 3;

using MelFrame = DrumSliceService::BandFrames::value_type;

/** Returns how many standard deviations the frame's bands rise above the frames of its history, summed. */
float noveltyAfter (const MelFrame* history, int historyLength, const MelFrame& frame)
{
    double novelty = 0.0;

    for (size_t band = 0; band < frame.size(); ++band)
    {
        double sum = 0.0, squaredDeviations = 0.0;
        for (int i = 0; i < historyLength; ++i)
            sum += history[i][band];

        const auto mean = sum / historyLength;
        for (int i = 0; i < historyLength; ++i)
            squaredDeviations += juce::square (history[i][band] - mean);

        const auto deviation = std::sqrt (squaredDeviations / historyLength);
        novelty += std::max (0.0, (frame[band] - mean) / (deviation + 0.000001));
    }

    return (float) novelty;
}

/** Frames without a full history have no novelty. */
std::vector<float> noveltyCurve (const std::vector<MelFrame>& frames, int historyLength)
{
    std::vector<float> novelty (frames.size());
    for (auto frame = (size_t) historyLength; frame < frames.size(); ++frame)
        novelty[frame] = noveltyAfter (&frames[frame - (size_t) historyLength], historyLength, frames[frame]);

    return novelty;
}

/** Returns the frame itself when nothing nearby is stronger, else the first of the strongest. */
int strongestFrameNear (const std::vector<float>& novelty, int frame)
{
    const auto first = novelty.begin() + std::max (frame - searchReach, 0);
    const auto end = novelty.begin() + std::min (frame + searchReach + 1, (int) novelty.size());
    const auto strongest = std::max_element (first, end);

    return *strongest > novelty[(size_t) frame] ? (int) (strongest - novelty.begin()) : frame;
}
} // namespace

juce::Array<double> DrumSliceService::supervise (const juce::AudioBuffer<float>& mono,
                                                 double sampleRate,
                                                 const juce::Array<double>& onsets,
                                                 const Config& config)
{
    if (onsets.isEmpty() || mono.getNumSamples() == 0)
        return {};

    DrumSliceSpectrum spectrum (mono, config);
    DrumSliceBandCollector collector (spectrum, sampleRate);

    for (int frame = 0; frame < spectrum.getNumFrames(); ++frame)
        collector.add (spectrum.calculatePower (frame));

    return supervise (collector.takeFrames(), sampleRate, onsets, config);
}

juce::Array<double> DrumSliceService::supervise (const BandFrames& bands,
                                                 double sampleRate,
                                                 const juce::Array<double>& onsets,
                                                 const Config& config)
{
    if (onsets.isEmpty() || bands.empty())
        return {};

    const DrumSliceEvents events (onVisualizationEvent);
    events.send ("phase_start", { { "phase", "supervision" }, { "input_onsets", onsets.size() } });

    const auto novelty = noveltyCurve (bands, std::max (config.noveltyHistoryFrames, 1));
    const auto lastFrame = (double) novelty.size() - 1.0;
    const auto hop = std::max (config.hopSize, 1);

    juce::Array<double> supervised;
    for (int index = 0; index < onsets.size(); ++index)
    {
        const auto onset = onsets[index];
        events.send ("supervision_progress",
                     { { "onset_index", index },
                       { "total_onsets", onsets.size() },
                       { "progress", (double) ((float) index / (float) onsets.size()) },
                       { "current_time_seconds", onset } });
        events.pause (config.eventDelayMs);

        const auto detected = (int) juce::jlimit (0.0, lastFrame, std::round (onset * sampleRate / hop));
        const auto strongest = strongestFrameNear (novelty, detected);
        const auto strength = novelty[(size_t) strongest];
        if (strength < config.minNovelty)
            continue;

        const auto adjusted = (double) strongest * hop / sampleRate;
        supervised.add (adjusted);
        events.send ("onset_supervised",
                     { { "original_time", onset },
                       { "adjusted_time", adjusted },
                       { "onset_time", adjusted },
                       { "sample_position", (int) std::lround (adjusted * sampleRate) },
                       { "novelty_value", (double) strength },
                       { "processed_count", supervised.size() },
                       { "total_input", onsets.size() } });
    }

    events.send ("phase_complete",
                 { { "phase", "supervision" }, { "input_onsets", onsets.size() }, { "output_onsets", supervised.size() } });
    return supervised;
}

} // namespace kv5
