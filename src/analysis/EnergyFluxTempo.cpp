#include "analysis/BeatAnalysisService.h"
#include "core/Text.h"

#include <numeric>

namespace kv5
{

std::vector<float> BeatAnalysisService::computeOnsetFunction (const float* samples, int numSamples, double, int hopSize)
{
    const auto numFrames = hopSize > 0 ? numSamples / hopSize : 0;

    if (numFrames < 2)
        return {};

    std::vector<float> onsets;
    onsets.reserve ((size_t) numFrames);
    float previousEnergy = 0.0f, highest = 0.0f;

    for (int frame = 0; frame < numFrames; ++frame)
    {
        const auto* begin = samples + (size_t) frame * (size_t) hopSize;
        const auto energy = std::inner_product (begin, begin + hopSize, begin, 0.0f) / (float) hopSize;

        onsets.push_back (std::max (0.0f, energy - previousEnergy));
        highest = std::max (highest, onsets.back());
        previousEnergy = energy;
    }

    if (highest > 0.0001f)
        for (auto& value : onsets)
            value /= highest;

    return onsets;
}

float BeatAnalysisService::findBestBPM (const std::vector<float>& onsetFunction, double sampleRate, int hopSize, float& confidence)
{
    confidence = 0.0f;

    if (! (sampleRate > 0.0 && hopSize > 0))
        return 0.0f;

    const auto framesPerSecond = sampleRate / hopSize;
    const auto numFrames = (int) onsetFunction.size();
    const auto minLag = std::max (1, (int) (0.3 * framesPerSecond));
    const auto maxLag = (int) framesPerSecond < numFrames / 2 ? (int) framesPerSecond : numFrames / 2 - 1;

    juce::Logger::writeToLog (utf8 ("🎵 [BeatAnalysisService] Searching lags ") + juce::String (minLag) + " to " + juce::String (maxLag));

    auto bestLag = minLag;
    float highest = 0.0f;

    for (int lag = minLag; lag <= maxLag; ++lag)
    {
        const auto likeness = std::inner_product (onsetFunction.begin() + lag, onsetFunction.end(), onsetFunction.begin(), 0.0f)
                            / (float) (numFrames - lag);

        if (likeness > highest)
        {
            highest = likeness;
            bestLag = lag;
        }
    }

    confidence = std::min (1.0f, 2.0f * highest);
    const auto bpm = (float) (framesPerSecond * 60.0 / bestLag);

    juce::Logger::writeToLog (utf8 ("🎵 [BeatAnalysisService] Best lag: ") + juce::String (bestLag) + " -> " + juce::String (bpm, 1) + " BPM");
    return bpm;
}

} // namespace kv5
