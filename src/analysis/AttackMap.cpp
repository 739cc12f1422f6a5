#include "analysis/AttackMap.h"

#include <numeric>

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

constexpr float firstHitThreshold = 0.3f;   // of the strongest hit
constexpr float firstRiseThreshold = 0.15f; // of its steepest
constexpr float firstHitBonus = 0.5f;
constexpr float outlyingShare = 0.1f; // of a beat's rises, at either end
constexpr double marginSeconds = 0.0015;
constexpr double trimmedAttackSeconds = 0.005; // what a loop may have lost of its first hit
constexpr double longestLeadInBeats = 3.0;     // drums that come in later have had an intro

constexpr double binSeconds = 0.002;
constexpr size_t binsPerWindow = 5;
constexpr double tempoStepSeconds = 0.004; // by which the last beat moves from one tried tempo to the next
constexpr int finerTempoSteps = 8;
constexpr double leastTempoGain = 1.05;
constexpr double roundingSeconds = 0.003; // by which a round tempo may move the last beat

/** The steepest are enough to fit a tempo by; with all of them the cost would grow with the square of the length. */
constexpr size_t mostRisesForTempo = 4096;

constexpr double repetitionStepSeconds = 0.02;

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

    // Seconds in the beat: just before the hits, and when they have come.
    double getEarliest() const { return (double) findStep (outlyingShare) * stepSeconds - marginSeconds; }
    double getLatest() const { return (double) findStep (1.0f - outlyingShare) * stepSeconds; }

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

double getFittedBeatSeconds (double bpm)
{
    while (bpm < slowestFittedBpm)
        bpm *= 2.0;

    return 60.0 / bpm;
}

/** Large when two folded beats of one length have their rises in the same few places. */
double overlap (const std::vector<float>& first, const std::vector<float>& second)
{
    return std::inner_product (first.begin(), first.end(), second.begin(), 0.0);
}
} // namespace

AttackMap::AttackMap (const juce::AudioBuffer<float>& audio, double sampleRate)
    : AttackMap (findRises (audio, sampleRate), { 0.0, audio.getNumSamples() / sampleRate })
{
}

AttackMap::AttackMap (std::vector<Rise> risesInOrder, juce::Range<double> seconds) : rises (std::move (risesInOrder)), span (seconds)
{
    if (! rises.empty())
        findFirstHit();
}

AttackMap AttackMap::getPart (juce::Range<double> seconds) const
{
    std::vector<Rise> inside;
    std::copy_if (rises.begin(), rises.end(), std::back_inserter (inside), [&] (Rise rise) { return seconds.contains (rise.seconds); });
    return { std::move (inside), seconds };
}

std::vector<AttackMap::Rise> AttackMap::findRises (const juce::AudioBuffer<float>& audio, double sampleRate)
{
    const auto stepFrames = std::max (1, juce::roundToInt (stepSeconds * sampleRate));
    std::array<float, memorySteps> recentPeaks {};
    std::vector<Rise> found;

    for (int step = 0; step < audio.getNumSamples() / stepFrames; ++step)
    {
        const auto peak = audio.getMagnitude (step * stepFrames, stepFrames);

        if (const auto amount = peak - juce::FloatVectorOperations::findMaximum (recentPeaks.data(), memorySteps); amount > 0.0f)
            found.push_back ({ step * stepFrames / sampleRate, amount });

        recentPeaks[(size_t) step % memorySteps] = peak;
    }

    return found;
}

void AttackMap::findFirstHit()
{
    const auto endOfHit = [this] (auto start)
    {
        return std::find_if (start, rises.end(), [&] (Rise rise) { return rise.seconds >= start->seconds + hitSeconds; });
    };

    const auto strengthFrom = [&] (auto start)
    {
        return std::accumulate (start, endOfHit (start), 0.0f, [] (float sum, Rise rise) { return sum + rise.amount; });
    };

    auto strongest = 0.0f;

    for (auto rise = rises.begin(); rise != rises.end(); ++rise)
        strongest = std::max (strongest, strengthFrom (rise));

    // Told by all of its rises, since a kick has many small ones where a snare has a steep one.
    auto hit = rises.begin();

    while (strengthFrom (hit) < firstHitThreshold * strongest)
        ++hit;

    const auto end = endOfHit (hit);
    const auto steepest = std::max_element (hit, end, [] (Rise a, Rise b) { return a.amount < b.amount; })->amount;
    const auto first = std::find_if (hit, end, [&] (Rise rise) { return rise.amount >= firstRiseThreshold * steepest; });

    firstHitSeconds = first->seconds;
    firstHitStrength = strengthFrom (first) / strongest;
}

//==============================================================================
std::vector<AttackMap::Rise> AttackMap::getSteepestRises() const
{
    std::vector<Rise> steepest (std::min (rises.size(), mostRisesForTempo));
    std::partial_sort_copy (rises.begin(), rises.end(), steepest.begin(), steepest.end(), [] (Rise a, Rise b) { return a.amount > b.amount; });
    return steepest;
}

/** The share of all rises in each window of the beat, from bin to bin. */
std::vector<float> AttackMap::foldCoarsely (const std::vector<Rise>& rises, double bpm)
{
    const auto beatsPerSecond = bpm / 60.0;
    const auto numBins = (size_t) std::ceil (1.0 / (beatsPerSecond * binSeconds));
    std::vector<float> bins (numBins + binsPerWindow), windows (numBins);

    // A rise is shared between two bins, or tempos that differ by less than one would score by chance.
    for (const auto& rise : rises)
    {
        const auto beats = rise.seconds * beatsPerSecond;
        const auto place = (beats - (double) (juce::int64) beats) * (double) numBins;
        const auto bin = (int) place;
        const auto later = rise.amount * (float) (place - bin);

        bins[(size_t) bin] += rise.amount - later;
        bins[(size_t) bin + 1] += later;
    }

    bins[0] += std::exchange (bins[numBins], 0.0f);
    const auto total = std::accumulate (bins.begin(), bins.end(), 0.0f);
    std::copy_n (bins.begin(), binsPerWindow, bins.begin() + (std::ptrdiff_t) numBins);

    for (size_t i = 0; i < binsPerWindow; ++i)
        juce::FloatVectorOperations::addWithMultiply (windows.data(), bins.data() + i, 1.0f / total, (int) numBins);

    return windows;
}

double AttackMap::fitTempo (double bpm, double reach) const
{
    if (rises.empty() || ! (bpm > 0.0))
        return bpm;

    const auto steepest = getSteepestRises();

    const auto scoreOf = [&] (double tempo)
    {
        const auto folded = foldCoarsely (steepest, tempo);
        return overlap (folded, folded);
    };

    const auto givenScore = scoreOf (bpm);
    auto best = bpm, bestScore = givenScore;

    const auto searchRound = [&] (double centre, double step, int numSteps)
    {
        for (auto i = -numSteps; i <= numSteps; ++i)
        {
            if (const auto score = scoreOf (centre + i * step); score > bestScore)
            {
                bestScore = score;
                best = centre + i * step;
            }
        }
    };

    const auto bpmPerSecondOfDrift = bpm / span.getLength();
    const auto step = tempoStepSeconds * bpmPerSecondOfDrift;
    searchRound (bpm, step, (int) (reach * bpm / step));
    searchRound (best, step / finerTempoSteps, finerTempoSteps);

    const auto fitted = bestScore > leastTempoGain * givenScore ? best : bpm;
    const auto rounded = std::round (2.0 * fitted) / 2.0;

    // A tempo that was too good to be replaced may still be a hair off the round one that fits best.
    return std::min (std::abs (rounded - fitted), std::abs (rounded - best)) <= roundingSeconds * bpmPerSecondOfDrift ? rounded : fitted;
}

double AttackMap::getAgreement (const AttackMap& part, double bpm, double partBpm) const
{
    if (part.rises.empty())
        return 1.0;

    const auto whole = foldCoarsely (rises, bpm), along = foldCoarsely (part.rises, bpm), alone = foldCoarsely (part.rises, partBpm);
    return overlap (along, whole) / overlap (alone, alone);
}

double AttackMap::getRepetition (double seconds) const
{
    const auto numSteps = (size_t) (span.getEnd() / repetitionStepSeconds) + 1;
    const auto lag = (size_t) juce::roundToInt (seconds / repetitionStepSeconds);

    if (rises.empty() || 2 * lag > numSteps)
        return 0.0;

    std::vector<float> steps (numSteps), threeSteps (numSteps + 2);

    for (const auto& rise : rises)
    {
        const auto step = (size_t) (rise.seconds / repetitionStepSeconds);
        steps[step] += rise.amount;

        // A hit that comes again a little early or late falls into the step beside.
        for (size_t i = step; i < step + 3; ++i)
            threeSteps[i] += rise.amount;
    }

    const std::vector<float> later (threeSteps.begin() + (int) lag + 1, threeSteps.end() - 1);
    return overlap (later, steps) / overlap (steps, steps) * (double) numSteps / (double) later.size();
}

//==============================================================================
std::vector<float> AttackMap::fold (double beatSeconds) const
{
    std::vector<float> foldedBeat ((size_t) (beatSeconds / stepSeconds) + 1);

    for (const auto& rise : rises)
        foldedBeat[stepInBeat (rise.seconds, beatSeconds)] += rise.amount;

    return foldedBeat;
}

double AttackMap::findFirstBeat (double bpm) const
{
    if (rises.empty() || ! (bpm > 0.0))
        return 0.0;

    const auto beatSeconds = getFittedBeatSeconds (bpm);

    // In a break the off-beats weigh as much as the beats. Then the first hit decides, unless it is a soft pick-up.
    const auto favour = 1.0f + firstHitBonus * std::pow (firstHitStrength, 3.0f);
    const auto hits = findStrongestWindow (fold (beatSeconds), stepInBeat (firstHitSeconds, beatSeconds), favour);

    // The beats before the first hit are silence. One that the recording begins in may lie before it, or all others
    // would be as late as that one.
    const auto soonest = std::max (firstHitSeconds - hitSeconds, span.getStart() - trimmedAttackSeconds);
    const auto beat = hits.getEarliest() + std::ceil ((soonest - hits.getLatest()) / beatSeconds) * beatSeconds;
    return std::max (span.getStart() - cutToleranceSeconds, beat);
}

double AttackMap::findDownbeat (double bpm) const
{
    if (rises.empty() || ! (bpm > 0.0))
        return 0.0;

    const auto beatSeconds = getFittedBeatSeconds (bpm);
    const auto isWholeBars = std::abs (std::remainder (span.getLength(), 4.0 * beatSeconds)) <= cutToleranceSeconds;

    if (isWholeBars || firstHitSeconds > longestLeadInBeats * beatSeconds + hitSeconds)
    {
        // A pick-up may be loud and off the beat, so here the start has the say that the first hit has otherwise.
        const auto hits = findStrongestWindow (fold (beatSeconds), 0, 1.0f + firstHitBonus);

        if (const auto beat = std::remainder (hits.getEarliest(), beatSeconds); std::abs (beat) <= cutToleranceSeconds)
            return beat;
    }

    return findFirstBeat (bpm);
}

} // namespace kv5
