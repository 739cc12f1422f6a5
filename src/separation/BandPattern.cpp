#include "separation/BandPattern.h"
#include "core/TaggedLog.h"

namespace kv5
{

namespace
{
constexpr TaggedLog logDetail { "[SpectralSeparateDialog]   " };

constexpr float quietestSignal = 0.005f, quietestStep = 0.001f;
constexpr float earliness = 0.1f; ///< The share of a step by which a drummer may be early.

/** In multiples of the band's RMS. A step is a hit when it is loud enough, or when it rises to a lower level. */
struct Thresholds
{
    const char* type;
    float energy, peak;
    bool needsPeak;
    std::optional<float> rise;
    float levelAfterRise;
};

constexpr Thresholds lowThresholds { "LOW", 1.2f, 1.8f, true, std::nullopt, 0.0f };
constexpr Thresholds midThresholds { "MID", 1.0f, 1.5f, true, 0.4f, 0.7f };
constexpr Thresholds highThresholds { "HIGH", 0.8f, 1.0f, false, 0.3f, 0.5f };

struct StepLevel
{
    float rms = 0.0f, peak = 0.0f;
};

bool isHit (StepLevel step, float previousRms, float bandRms, const Thresholds& limits)
{
    const auto isLoud = step.rms > limits.energy * bandRms && (! limits.needsPeak || step.peak > limits.peak * bandRms);
    const auto rises = limits.rise && step.rms - previousRms > *limits.rise * bandRms && step.rms > limits.levelAfterRise * bandRms;
    return isLoud || rises;
}

/** The first hit of a loop's next round may lie at its end. */
juce::AudioBuffer<float> withEndFirst (const juce::AudioBuffer<float>& band, int numSamples, int numAtEnd)
{
    juce::AudioBuffer<float> turned (1, numSamples);
    turned.copyFrom (0, 0, band, 0, numSamples - numAtEnd, numAtEnd);
    turned.copyFrom (0, numAtEnd, band, 0, 0, numSamples - numAtEnd);
    return turned;
}

std::vector<StepLevel> measureSteps (const juce::AudioBuffer<float>& band, int numSteps)
{
    std::vector<StepLevel> levels ((size_t) numSteps);

    if (const auto length = band.getNumSamples() / numSteps; length > 0)
    {
        const auto turned = withEndFirst (band, numSteps * length, (int) (earliness * (float) length));

        for (int step = 0; step < numSteps; ++step)
            levels[(size_t) step] = { turned.getRMSLevel (0, step * length, length), turned.getMagnitude (0, step * length, length) };
    }

    return levels;
}
} // namespace

BandPattern BandPattern::detect (int bandIndex, const juce::AudioBuffer<float>& band, int numSteps)
{
    BandPattern found;
    found.pattern.resize ((size_t) std::max (numSteps, 0));

    if (band.getNumSamples() == 0 || band.getNumChannels() == 0)
        return found;

    found.rms = band.getRMSLevel (0, 0, band.getNumSamples());
    found.hasSignal = found.rms > quietestSignal;
    logDetail ("Overall RMS: " + juce::String (found.rms, 4));

    if (numSteps <= 0)
        return found;

    const auto levels = measureSteps (band, numSteps);

    if (std::all_of (levels.begin(), levels.end(), [] (auto level) { return level.rms < quietestStep; }))
    {
        logDetail ("No significant energy detected");
        return found;
    }

    const auto& limits = bandIndex < 2 ? lowThresholds : bandIndex == 2 ? midThresholds : highThresholds;
    logDetail ("Band type: " + juce::String (limits.type));
    logDetail ("Energy threshold: " + juce::String (limits.energy * found.rms, 4));
    logDetail ("Peak threshold: " + juce::String (limits.peak * found.rms, 4));

    for (size_t step = 0; step < levels.size(); ++step)
        found.pattern[step] = isHit (levels[step], step > 0 ? levels[step - 1].rms : 0.0f, found.rms, limits);

    found.hitCount = (int) std::count (found.pattern.begin(), found.pattern.end(), true);
    logDetail ("Pattern (" + juce::String (found.hitCount) + " hits): " + found.toText());
    return found;
}

juce::String BandPattern::toText() const
{
    std::string text;

    for (size_t step = 0; step < pattern.size(); ++step)
    {
        if (step > 0 && step % 16 == 0)
            text += " | ";

        text += pattern[step] ? 'X' : '.';
    }

    return text;
}

} // namespace kv5
