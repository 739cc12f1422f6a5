#include "analysis/MiniBpm.h"
#include "analysis/Autocorrelation.h"
#include "analysis/SpectralFlux.h"

namespace breakfastquay
{

namespace
{

constexpr double frameSeconds = 0.023;
constexpr double bassHz = 200.0;
constexpr double fullRepeatShare = 0.85; // of the clearest repetition's strength
constexpr double beatBetweenShare = 0.15;
constexpr double slowestLikelyTempo = 65.0;
constexpr double halfBarShare = 0.6;
constexpr size_t maxCandidates = 10;

/** How strongly a rhythm repeats at a lag, whatever the lag's length: 1 is an exact repetition. */
class Repetition
{
public:
    explicit Repetition (const std::vector<float>& flux) : products (kv5::autocorrelation (flux))
    {
        const auto numFrames = (double) products.size();
        const auto energy = products.empty() ? 0.0 : products[0];

        for (size_t lag = 0; lag < products.size(); ++lag)
            products[lag] = energy > 0.0 ? products[lag] / energy * numFrames / (numFrames - (double) lag) : 0.0;
    }

    size_t size() const noexcept { return products.size(); }
    double operator[] (size_t lag) const noexcept { return products[lag]; }

    /** The largest value within a frame or two of a lag: hits are never exactly in time. */
    double around (double lag) const noexcept
    {
        const auto centre = (size_t) lag;
        double largest = 0.0;

        for (auto near = centre > 2 ? centre - 2 : 0; near <= centre + 2 && near < size(); ++near)
            largest = std::max (largest, products[near]);

        return largest;
    }

    /** The lag of the peak next to the given one, between the frames. */
    double peakNear (double lag) const noexcept
    {
        auto peak = std::min ((size_t) std::lround (lag), size() - 2);

        while (peak + 2 < size() && products[peak + 1] > products[peak])
            ++peak;

        while (peak > 1 && products[peak - 1] > products[peak])
            --peak;

        const auto before = products[peak - 1], at = products[peak], after = products[peak + 1];
        const auto curvature = before - 2.0 * at + after;
        return (double) peak + (curvature < 0.0 ? 0.5 * (before - after) / curvature : 0.0);
    }

private:
    std::vector<double> products;
};

/** Follows a lag to its multiples, up to half the loop: the farther the peak, the finer its share of a lag. */
double refineLag (const Repetition& repetition, double lag)
{
    for (double multiple = 1.0; lag * multiple < 0.5 * (double) repetition.size(); multiple *= 2.0)
        lag = repetition.peakNear (lag * multiple) / multiple;

    return lag;
}

} // namespace

MiniBPM::MiniBPM (float rate) : sampleRate (rate) {}

void MiniBPM::setBPMRange (double minBPM, double maxBPM)
{
    minTempo = minBPM;
    maxTempo = maxBPM;
}

double MiniBPM::estimateTempoOfSamples (const float* samples, int numSamples)
{
    candidates.clear();

    if (sampleRate <= 0.0f || minTempo <= 0.0 || maxTempo < minTempo)
        return 0.0;

    const kv5::RealFft fft (1 << juce::jmax (4, juce::roundToInt (std::log2 (sampleRate * frameSeconds))));
    const auto hop = fft.getSize() / 4;
    const auto framesPerMinute = 60.0 * sampleRate / hop;
    const auto bassBins = juce::jmax (2, (int) (bassHz * fft.getSize() / sampleRate) + 1);

    const Repetition whole (kv5::spectralFlux (fft, samples, numSamples, hop, fft.getSize() / 2));
    const Repetition bass (kv5::spectralFlux (fft, samples, numSamples, hop, bassBins));

    // A lag that repeats only part of the rhythm, such as three steps out of eight, loses it when doubled.
    const auto clarity = [&] (size_t lag)
    {
        double sum = 0.0;
        int numLags = 0;

        for (auto multiple = lag; multiple <= 4 * lag && (multiple == lag || multiple < whole.size() * 3 / 4); multiple *= 2, ++numLags)
            sum += whole.around ((double) multiple) + bass.around ((double) multiple);

        return sum / numLags;
    };

    // Kick and snare take turns, so a rhythm repeats after two beats.
    const auto shortest = juce::jmax ((size_t) 2, (size_t) (2.0 * framesPerMinute / maxTempo * 0.98));
    const auto longest = (size_t) (2.0 * framesPerMinute / minTempo * 1.02);

    std::vector<size_t> repeats;

    for (auto lag = shortest; lag <= longest && lag + 2 < whole.size(); ++lag)
        if (const auto here = whole[lag] + bass[lag]; here > 0.0 && here > whole[lag - 1] + bass[lag - 1] && here >= whole[lag + 1] + bass[lag + 1])
            repeats.push_back (lag);

    if (repeats.empty())
        return 0.0;

    std::stable_sort (repeats.begin(), repeats.end(), [&] (size_t a, size_t b) { return clarity (a) > clarity (b); });

    // A whole bar repeats even better: the shortest lag that is nearly as clear as the clearest comes first.
    const auto enough = fullRepeatShare * clarity (repeats.front());
    const auto isEnough = [&] (size_t lag) { return clarity (lag) >= enough; };
    auto first = repeats.begin();

    for (auto lag = repeats.begin(); lag != repeats.end(); ++lag)
        if (isEnough (*lag) && *lag < *first)
            first = lag;

    std::rotate (repeats.begin(), first, first + 1);

    // Where the kick varies, only the whole bar repeats fully: too slow a beat is halved when the rest repeats at half a bar.
    auto& best = repeats.front();

    if (2.0 * framesPerMinute / (double) best < slowestLikelyTempo && best / 2 >= shortest && whole.around (0.5 * (double) best) > halfBarShare * whole.around ((double) best))
        best /= 2;

    for (const auto lag : repeats)
    {
        const auto tempo = 2.0 * framesPerMinute / refineLag (whole, (double) lag);
        const auto hasBeatBetween = whole.around (0.5 * (double) lag) > beatBetweenShare * whole[lag];

        // With nothing half-way the hits themselves are the beats.
        candidates.push_back (hasBeatBetween || 0.5 * tempo < minTempo ? tempo : 0.5 * tempo);

        if (candidates.size() == maxCandidates)
            break;
    }

    return candidates.front();
}

} // namespace breakfastquay
