#include "analysis/AttackMap.h"

namespace kv5
{

namespace
{
constexpr double stepSeconds = 0.0005;
constexpr size_t memorySteps = 40; // outlasts half a wave of the lowest kick, which so doesn't rise again and again

/** Holds a slow attack, and the same beat of all bars as a drummer plays it. A narrower window prefers the hats. */
constexpr size_t hitSteps = 60;
constexpr double hitSeconds = hitSteps * stepSeconds;

/** A slower tempo is often half the true one, and its beats would settle on the snare. So it is fitted at its double. */
constexpr double slowestFittedBpm = 90.0;

constexpr float firstHitThreshold = 0.15f; // of the steepest rise
constexpr float firstHitBonus = 0.5f;
constexpr float outlyingShare = 0.1f; // of a beat's rises, at either end
constexpr double marginSeconds = 0.0015;
constexpr double trimmedAttackSeconds = 0.005; // what a loop may have lost of its first hit

/** The rises within one hit's length, at some place in the folded beat. It may reach round the beat's end. */
struct Window
{
    Window (const std::vector<float>& foldedBeat, size_t firstStep) : start (firstStep)
    {
        auto sum = 0.0f;

        for (size_t i = 0; i < hitSteps; ++i)
            sums[i] = sum += foldedBeat[(start + i) % foldedBeat.size()];
    }

    float getStrength() const { return sums.back(); }

    /** The step by which this share of the strength has come. */
    size_t findStep (float share) const { return start + (size_t) (std::lower_bound (sums.begin(), sums.end(), share * getStrength()) - sums.begin()); }

    size_t start;
    std::array<float, hitSteps> sums;
};

Window findStrongestWindow (const std::vector<float>& foldedBeat, size_t favouredStep, float favour)
{
    size_t strongest = 0;
    auto highestScore = 0.0f;

    for (size_t start = 0; start < foldedBeat.size(); ++start)
    {
        const auto isFavoured = (favouredStep + foldedBeat.size() - start) % foldedBeat.size() < hitSteps;
        const auto score = Window (foldedBeat, start).getStrength() * (isFavoured ? favour : 1.0f);

        if (score > highestScore)
        {
            highestScore = score;
            strongest = start;
        }
    }

    return { foldedBeat, strongest };
}

size_t stepInBeat (double seconds, double beatSeconds)
{
    return (size_t) (std::fmod (seconds, beatSeconds) / stepSeconds);
}
} // namespace

AttackMap::AttackMap (const juce::AudioBuffer<float>& audio, double sampleRate)
{
    findRises (audio, sampleRate);

    if (! rises.empty())
        findFirstHit();
}

void AttackMap::findRises (const juce::AudioBuffer<float>& audio, double sampleRate)
{
    const auto stepFrames = std::max (1, juce::roundToInt (stepSeconds * sampleRate));
    std::array<float, memorySteps> recentPeaks {};

    for (int step = 0; step < audio.getNumSamples() / stepFrames; ++step)
    {
        const auto peak = audio.getMagnitude (step * stepFrames, stepFrames);

        if (const auto amount = peak - juce::FloatVectorOperations::findMaximum (recentPeaks.data(), memorySteps); amount > 0.0f)
            rises.push_back ({ step * stepFrames / sampleRate, amount });

        recentPeaks[(size_t) step % memorySteps] = peak;
    }
}

void AttackMap::findFirstHit()
{
    const auto steepest = std::max_element (rises.begin(), rises.end(), [] (Rise a, Rise b) { return a.amount < b.amount; })->amount;
    const auto first = std::find_if (rises.begin(), rises.end(), [&] (Rise rise) { return rise.amount >= firstHitThreshold * steepest; });

    const auto strengthFrom = [this] (auto start)
    {
        auto sum = 0.0f;

        for (auto rise = start; rise != rises.end() && rise->seconds < start->seconds + hitSeconds; ++rise)
            sum += rise->amount;

        return sum;
    };

    auto strongest = 0.0f;

    for (auto rise = first; rise != rises.end(); ++rise)
        strongest = std::max (strongest, strengthFrom (rise));

    firstHitSeconds = first->seconds;
    firstHitStrength = strengthFrom (first) / strongest;
}

std::vector<float> AttackMap::fold (double beatSeconds) const
{
    std::vector<float> foldedBeat ((size_t) (beatSeconds / stepSeconds) + 1);

    for (const auto& rise : rises)
        foldedBeat[stepInBeat (rise.seconds, beatSeconds)] += rise.amount;

    return foldedBeat;
}

std::optional<double> AttackMap::findFirstBeat (double bpm) const
{
    if (rises.empty() || ! (bpm > 0.0))
        return {};

    const auto beatSeconds = 60.0 / (bpm < slowestFittedBpm ? 2.0 * bpm : bpm);

    // In a break the off-beats weigh as much as the beats. Then the first hit decides, unless it is a soft pick-up.
    const auto favour = 1.0f + firstHitBonus * std::pow (firstHitStrength, 3.0f);
    const auto hits = findStrongestWindow (fold (beatSeconds), stepInBeat (firstHitSeconds, beatSeconds), favour);

    const auto earliest = (double) hits.findStep (outlyingShare) * stepSeconds - marginSeconds;
    const auto latest = (double) hits.findStep (1.0f - outlyingShare) * stepSeconds;

    // The beats before the first hit are silence. One that the recording begins in counts from that beginning.
    const auto soonest = std::max (firstHitSeconds - hitSeconds, -trimmedAttackSeconds);
    return std::max (0.0, earliest + std::ceil ((soonest - latest) / beatSeconds) * beatSeconds);
}

} // namespace kv5
