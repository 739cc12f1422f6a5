#include "analysis/GridFit.h"

#include "analysis/BeatAnalysisService.h"
#include "analysis/OdfLoops.h"

namespace kv5
{

namespace
{
constexpr float trustedConfidence = 0.3f;
constexpr float odfLoopConfidence = 0.8f;
constexpr double detectorsReach = 0.01; // the share of a tempo by which a detector may be off

constexpr double barSecondsAtOneBpm = 240.0; // of four beats
constexpr double slowestDrumsBpm = 87.75;    // of the octave in which drums play
constexpr double doubtfulBpm = 140.0;        // what is heard above may be the double
constexpr double clearlyMore = 1.05;

constexpr double shortestBarSeconds = barSecondsAtOneBpm / (2.0 * slowestDrumsBpm);
constexpr double longestBarSeconds = 2.0 * shortestBarSeconds;
constexpr double barStepSeconds = 0.02; // as fine as a repetition can be told
constexpr double barsReach = 2.5 * barStepSeconds / shortestBarSeconds; // correctByBars passes a bar that is off by so many steps
constexpr double leastSecondsForBars = 2.0 * longestBarSeconds; // in less, only the shorter bars could be told

// A file of this length was mostly cut to one, two or four bars.
constexpr juce::Range<double> usualCutSeconds (shortestBarSeconds, 11.0);
constexpr double threeBarsTolerance = 0.1;  // in bars
constexpr double singleHitRepetition = 0.3; // what its decay repeats of itself
constexpr double nearlyAsWell = 0.7;        // as the hits coincide at the heard tempo

/** The detectors may take three or five sixteenths for a beat, or hear none. But what comes again is the bar, so a tempo
    whose bars do that clearly better is the right one.
*/
std::optional<double> correctByBars (std::optional<double> heardBpm, const AttackMap& attacks, double seconds)
{
    if (seconds < leastSecondsForBars)
        return heardBpm;

    auto bpm = heardBpm;
    auto mostRepetition = singleHitRepetition;

    // The heard beats may make a waltz or an odd bar, or be the double of slow ones, and their tempo isn't fitted yet.
    if (heardBpm)
        for (const auto beats : { 3, 4, 5, 7, 8 })
            for (const auto shift : { -barStepSeconds, 0.0, barStepSeconds })
                mostRepetition = std::max (mostRepetition, clearlyMore * attacks.getRepetition (beats * 60.0 / foldIntoDrumsOctave (*heardBpm) + shift));

    for (auto bar = shortestBarSeconds; bar < longestBarSeconds; bar += barStepSeconds)
    {
        if (const auto repetition = attacks.getRepetition (bar); repetition > mostRepetition)
        {
            mostRepetition = repetition;
            bpm = barSecondsAtOneBpm / bar;
        }
    }

    return bpm;
}

std::vector<TempoFinding::Offer> fitOffers (const BPMResult& detected, const AttackMap& attacks, double seconds)
{
    const auto heardBpm = detected.isPlaceholder() ? std::nullopt : std::optional<double> (detected.bpm);
    const auto bestBpm = detected.beatThisUsed ? heardBpm : correctByBars (heardBpm, attacks, seconds);

    if (! bestBpm)
        return {};

    const TempoFinding::Offer heard[] { { "Best", *bestBpm }, { "Wavelet", detected.dwtBPM }, { "Onsets", detected.ioiBPM }, { "Model", detected.beatThisBPM } };
    const auto reach = seconds < leastSecondsForBars ? detectorsReach : barsReach; // a few hits would fit any tempo
    std::vector<TempoFinding::Offer> offers;

    for (const auto& [detector, bpm] : heard)
        if (bpm > 0.0)
            offers.push_back ({ detector, attacks.fitTempo (bpm, reach) });

    return offers;
}

/** The tempo at which the whole file is one, two or four bars, if its hits keep time with that. */
std::optional<double> findTempoOfCut (double seconds, const AttackMap& attacks, std::optional<double> heardBpm)
{
    const auto isThreeBars = heardBpm && std::abs (seconds * *heardBpm / barSecondsAtOneBpm - 3.0) < threeBarsTolerance;

    if (! usualCutSeconds.contains (seconds) || isThreeBars)
        return {};

    const auto bpm = foldIntoDrumsOctave (barSecondsAtOneBpm / seconds);

    if (heardBpm && std::abs (*heardBpm / bpm - 1.0) < detectorsReach)
        return attacks.fitTempo (bpm, detectorsReach); // some files end a few milliseconds late

    const auto keepsTime = heardBpm ? attacks.getAgreement (attacks, bpm, *heardBpm) >= nearlyAsWell : attacks.getRepetition (60.0 / bpm) > singleHitRepetition;
    return keepsTime ? std::optional (bpm) : std::nullopt;
}

/** Whether the hits want bars twice as long as this tempo makes them. */
bool isDouble (double bpm, const AttackMap& attacks)
{
    const auto bar = barSecondsAtOneBpm / bpm;
    return bpm > doubtfulBpm && attacks.getRepetition (2.0 * bar) > clearlyMore * attacks.getRepetition (bar);
}

/** The tempo to cut by: the detectors often hear half or double of it, and in a bar or two hardly any. */
std::optional<double> settleTempo (const TempoFinding& finding)
{
    const auto& attacks = *finding.attacks;
    const auto seconds = finding.grid.audioLength;

    if (finding.offers.empty())
        return findTempoOfCut (seconds, attacks, {});

    if (finding.grid.bpmResult.beatThisUsed)
        return finding.offers.front().bpm;

    const auto bpm = foldIntoDrumsOctave (finding.offers.front().bpm);
    return findTempoOfCut (seconds, attacks, bpm).value_or (isDouble (bpm, attacks) ? bpm / 2.0 : bpm);
}

std::vector<LoopBoundary> takeOdfLoops (const ODFLoopResult& analysis, const BeatGridInfo& grid)
{
    std::vector<LoopBoundary> loops;

    for (const auto& [start, end] : analysis.loops)
        if (start < grid.audioLength)
            loops.push_back ({ start, std::min (end, grid.audioLength), 0, std::max (1, juce::roundToInt ((end - start) / getBarSeconds (grid))), odfLoopConfidence });

    numberBars (loops);
    return loops;
}
} // namespace

TempoFinding fitGrid (BPMResult detected, const juce::AudioBuffer<float>& audio, double sampleRate)
{
    BeatAnalysisService::applyOctaveCorrection (detected);

    TempoFinding finding;
    auto& grid = finding.grid;
    grid.bpmResult = detected;
    grid.audioLength = audio.getNumSamples() / sampleRate;
    finding.attacks = std::make_shared<const AttackMap> (audio, sampleRate);
    finding.offers = fitOffers (detected, *finding.attacks, grid.audioLength);

    if (const auto bpm = settleTempo (finding))
    {
        grid.bpmResult.bpm = (float) *bpm;

        if (detected.isPlaceholder())
        {
            grid.bpmResult.detectorSource = "Bars";
            finding.offers = { { "Best", *bpm } };
        }
    }

    const auto odf = detected.odf.empty() ? ODFLoopResult() : BeatAnalysisService::detectLoopsFromODF (detected, audio, sampleRate, grid.beatsPerBar);

    if (odf.discoveredBPM > 0.0f && odf.confidence > trustedConfidence)
    {
        grid.bpmResult.bpm = finding.secondBpm = odf.discoveredBPM;
        finding.secondConfidence = odf.confidence;
    }

    grid.downbeatTime = wrapIntoFirstBar (grid, finding.attacks->findDownbeat (grid.bpmResult.bpm));
    grid.loops = takeOdfLoops (odf, grid);
    grid.recalculateBeats();
    return finding;
}

double foldIntoDrumsOctave (double bpm) noexcept
{
    return bpm / std::exp2 (std::floor (std::log2 (bpm / slowestDrumsBpm)));
}

double attractToMultiple (double value, double spacing, double reach) noexcept
{
    const auto multiple = spacing * std::round (value / spacing);
    return std::abs (multiple - value) <= reach ? multiple : value;
}

double attractToBeats (double shift, double beatSeconds, double reach) noexcept
{
    const auto wholeBeats = attractToMultiple (shift, beatSeconds, reach);
    return wholeBeats != 0.0 || reach >= beatSeconds / 2.0 ? wholeBeats : shift;
}

double wrapIntoFirstBar (const BeatGridInfo& grid, double barLine)
{
    const auto bar = getBarSeconds (grid);
    return barLine - bar * std::floor ((barLine + AttackMap::cutToleranceSeconds) / bar);
}

void numberBars (std::vector<LoopBoundary>& loops)
{
    int bar = 0;

    for (auto& loop : loops)
        loop.startBar = std::exchange (bar, bar + loop.numBars);
}

} // namespace kv5
