#include "slicing/AttackCuts.h"

namespace kv5
{

namespace
{
constexpr double reachSeconds = 0.02;
constexpr double marginSeconds = 0.002;
constexpr double shortestHitSeconds = 0.01;
constexpr float attackRatio = 1.5f; // to the sound before it
constexpr float attackShare = 0.1f; // of the hit's peak: a separation lets hits swell faintly beforehand

constexpr float quietShare = 0.03f;
constexpr double ringSeconds = 0.5;   // before a slice, which may end a loud hit
constexpr double attackSeconds = 0.1; // behind a cut, where one may begin

/** The slope shows a hat that is quieter than the kick it falls into. */
struct Peaks
{
    float level = 0.0f, slope = 0.0f;
};

/** Of the loudest channel. Outside the audio there is silence. */
Peaks measurePeaks (const juce::AudioBuffer<float>& audio, juce::Range<int> frames)
{
    frames = frames.getIntersectionWith ({ 0, audio.getNumSamples() });
    Peaks peaks;

    for (int channel = 0; channel < audio.getNumChannels(); ++channel)
    {
        const auto* samples = audio.getReadPointer (channel);

        for (auto i = frames.getStart(); i < frames.getEnd(); ++i)
        {
            peaks.level = std::max (peaks.level, std::abs (samples[i]));
            peaks.slope = std::max (peaks.slope, std::abs (samples[i] - samples[std::max (0, i - 1)]));
        }
    }

    return peaks;
}

/** The first frame within reach before the cut that stands out from the stretch before that. */
std::optional<int> findAttack (const juce::AudioBuffer<float>& audio, int cut, int reach)
{
    const auto tail = measurePeaks (audio, { cut - 2 * reach, cut - reach }), hit = measurePeaks (audio, { cut - reach, cut + reach });
    const Peaks least { std::max (attackRatio * tail.level, attackShare * hit.level), std::max (attackRatio * tail.slope, attackShare * hit.slope) };

    for (auto frame = cut - reach; frame < cut; ++frame)
        if (const auto here = measurePeaks (audio, { frame, frame + 1 }); here.level > least.level || here.slope > least.slope)
            return frame;

    return {};
}
} // namespace

PeakFinder findPeaksIn (const juce::AudioBuffer<float>& audio, double sampleRate)
{
    return [&audio, sampleRate] (juce::Range<double> seconds)
    {
        const juce::Range<int> wanted (juce::roundToInt (seconds.getStart() * sampleRate), juce::roundToInt (seconds.getEnd() * sampleRate));
        const auto frames = wanted.getIntersectionWith ({ 0, audio.getNumSamples() });
        return audio.getMagnitude (frames.getStart(), frames.getLength());
    };
}

bool isRest (juce::Range<double> slice, const PeakFinder& findPeak, float loudest)
{
    const auto start = slice.getStart();
    return std::max (findPeak (slice), findPeak ({ start - ringSeconds, start })) < quietShare * loudest;
}

juce::Array<double> dropCutsInQuietPassages (const juce::AudioBuffer<float>& audio, double sampleRate, const juce::Array<double>& cuts)
{
    const auto findPeak = findPeaksIn (audio, sampleRate);
    const auto loudest = audio.getMagnitude (0, audio.getNumSamples());
    juce::Array<double> kept;

    for (const auto cut : cuts)
        if (! isRest ({ cut, cut + attackSeconds }, findPeak, loudest))
            kept.add (cut);

    return kept;
}

juce::Array<double> moveCutsBeforeAttacks (const juce::AudioBuffer<float>& audio, double sampleRate, const juce::Array<double>& cuts)
{
    const auto reach = juce::roundToInt (reachSeconds * sampleRate);
    juce::Array<double> moved;

    for (const auto cut : cuts)
    {
        const auto earliest = std::min (cut, moved.isEmpty() ? 0.0 : moved.getLast());
        const auto attack = findAttack (audio, juce::roundToInt (cut * sampleRate), reach);
        const auto before = attack ? std::max (earliest, *attack / sampleRate - marginSeconds) : cut;

        // Two onsets in one slow attack: the first would keep its beginning as a click, and the hit would lack it.
        const auto isSameAttack = attack && ! moved.isEmpty() && before - earliest < shortestHitSeconds;
        moved.add (isSameAttack ? earliest : before);
    }

    return moved;
}

} // namespace kv5
