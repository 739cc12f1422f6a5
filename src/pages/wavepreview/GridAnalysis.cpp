#include "pages/wavepreview/GridAnalysis.h"

#include "analysis/BeatAnalysisService.h"
#include "analysis/OdfLoops.h"

namespace kv5
{

namespace
{
using Span = juce::Range<double>;

constexpr float trustedConfidence = 0.3f;
constexpr float odfLoopConfidence = 0.8f;

/** A loop that lacks this much of its last bar still has it. */
constexpr double barShortfall = 0.1;

// Shares of a tempo: how far a detector may be off, and how far a drummer strays within a song.
constexpr double detectorsReach = 0.01, drummersReach = 0.03;

constexpr double barSecondsAtOneBpm = 240.0; // of four beats
constexpr double slowestDrumsBpm = 87.75;    // of the octave in which drums play
constexpr double doubtfulBpm = 140.0;        // what is heard above may be the double
constexpr double clearlyMore = 1.05;

constexpr double shortestBarSeconds = barSecondsAtOneBpm / (2.0 * slowestDrumsBpm);
constexpr double longestBarSeconds = 2.0 * shortestBarSeconds;
constexpr double barStepSeconds = 0.02; // as fine as a repetition can be told

// A file of this length was mostly cut to one, two or four bars.
constexpr juce::Range<double> usualCutSeconds (shortestBarSeconds, 11.0);
constexpr double threeBarsTolerance = 0.1;  // in bars
constexpr double singleHitRepetition = 0.3; // what its decay repeats of itself

constexpr int phraseBars = 4; // what the loop detector compares
constexpr int longestLoopBars = 2 * phraseBars;

constexpr float silentShare = 0.03f;    // of the selection's peak
constexpr double earlyHitSeconds = 0.03; // a hit that comes this little before a bar belongs to it

/** The whole bars of a selection. */
struct Bars
{
    Bars (const BeatGridInfo& grid, Span selected)
        : selection (selected),
          seconds (getBarSeconds (grid)),
          firstLine (grid.downbeatTime + findFirstLineIndex (grid, seconds, selected.getStart()) * seconds),
          count ((int) std::floor ((selected.getEnd() - firstLine) / seconds + barShortfall))
    {
    }

    Span getSpan (int first, int end) const { return selection.getIntersectionWith ({ firstLine + first * seconds, firstLine + end * seconds }); }

    Span selection;
    double seconds, firstLine;
    int count;
};

double foldIntoDrumsOctave (double bpm)
{
    return bpm / std::exp2 (std::floor (std::log2 (bpm / slowestDrumsBpm)));
}

/** The detectors may take three or five sixteenths for a beat, or hear none. But what comes again is the bar, so a tempo
    whose bars do that clearly better is the right one.
*/
std::optional<double> correctByBars (std::optional<double> heardBpm, const AttackMap& attacks, double seconds)
{
    if (seconds < 2.0 * longestBarSeconds)
        return heardBpm; // Only the shorter bars could be told.

    auto bpm = heardBpm;
    auto mostRepetition = singleHitRepetition;

    // The heard beats may make a waltz or be the double of slow ones, and their tempo isn't fitted yet.
    if (heardBpm)
        for (const auto beats : { 3, 4, 8 })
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
    std::vector<TempoFinding::Offer> offers;

    for (const auto& [detector, bpm] : heard)
        if (bpm > 0.0)
            offers.push_back ({ detector, attacks.fitTempo (bpm, detectorsReach) });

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

    const auto keepsTime = heardBpm ? attacks.keepsTimeWith (attacks, bpm, *heardBpm) : attacks.getRepetition (60.0 / bpm) > singleHitRepetition;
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

    if (finding.detected.beatThisUsed)
        return finding.offers.front().bpm;

    const auto bpm = foldIntoDrumsOctave (finding.offers.front().bpm);
    return findTempoOfCut (seconds, attacks, bpm).value_or (isDouble (bpm, attacks) ? bpm / 2.0 : bpm);
}

/** What the detector makes of a span that begins on a bar line, in whole bars. */
std::vector<LoopBoundary> detectLoops (const PreviewAudio& audio, const BeatGridInfo& grid, Span span)
{
    const auto bar = getBarSeconds (grid);

    BeatGridInfo gridOfSpan;
    gridOfSpan.bpmResult.bpm = grid.bpmResult.bpm;
    gridOfSpan.beatsPerBar = grid.beatsPerBar;

    // The detector takes only what is complete to the last frame, so silence makes up for the shortfall.
    const auto frames = audio.toFrames (span);
    juce::AudioBuffer<float> padded (1, frames.getLength() + (int) (barShortfall * bar * audio.getSampleRate()));
    padded.clear();
    padded.copyFrom (0, 0, audio.getBuffer(), 0, frames.getStart(), frames.getLength());

    std::vector<LoopBoundary> loops;

    for (auto loop : BeatAnalysisService::detectLoops (padded, audio.getSampleRate(), gridOfSpan))
    {
        loop.numBars = (int) std::floor ((std::min (loop.endTime, span.getLength()) - loop.startTime) / bar + barShortfall);
        loop.startTime += span.getStart();
        loop.endTime = std::min (loop.startTime + loop.numBars * bar, span.getEnd());

        if (loop.numBars >= 1)
            loops.push_back (loop);
    }

    return loops;
}

/** The runs of bars in which the drums play. The rests behind one fill up its last phrase, if it plays half of that. */
std::vector<juce::Range<int>> findPassages (const PreviewAudio& audio, const Bars& bars)
{
    const auto silence = silentShare * audio.getLevel (bars.selection).getPeak();

    const auto isSilent = [&] (int bar)
    {
        const auto span = bars.getSpan (bar, bar + 1);
        return audio.getLevel (span.withEnd (span.getEnd() - earlyHitSeconds)).getPeak() <= silence;
    };

    const auto skipBars = [&] (int bar, bool silent)
    {
        while (bar < bars.count && isSilent (bar) == silent)
            ++bar;

        return bar;
    };

    std::vector<juce::Range<int>> passages;

    for (auto first = skipBars (0, true); first < bars.count;)
    {
        const auto end = skipBars (first, false), next = skipBars (end, true);
        const auto numPhrases = std::min (end - first + phraseBars / 2, next - first) / phraseBars;

        passages.emplace_back (first, numPhrases > 0 ? first + numPhrases * phraseBars : end);
        first = next;
    }

    return passages;
}

std::vector<LoopBoundary> findLoopsOfSong (const PreviewAudio& audio, const BeatGridInfo& grid, const Bars& bars)
{
    std::vector<LoopBoundary> loops;

    for (const auto passage : findPassages (audio, bars))
    {
        for (auto bar = passage.getStart(); bar < passage.getEnd();)
        {
            // The detector runs on until the first phrase comes again. One phrase beyond the longest loop tells enough.
            const auto found = detectLoops (audio, grid, bars.getSpan (bar, std::min (bar + longestLoopBars + phraseBars, passage.getEnd())));

            if (found.empty())
                break;

            const auto numBars = found.front().numBars > longestLoopBars ? phraseBars : found.front().numBars;
            const auto span = bars.getSpan (bar, bar + numBars);
            loops.push_back ({ span.getStart(), span.getEnd(), 0, numBars, found.front().confidence });
            bar += numBars;
        }
    }

    return loops;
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

TempoFinding layGrid (BPMResult detected, const PreviewAudio& audio)
{
    BeatAnalysisService::applyOctaveCorrection (detected);

    TempoFinding finding { detected };
    finding.attacks = std::make_shared<const AttackMap> (audio.getBuffer(), audio.getSampleRate());
    finding.offers = fitOffers (detected, *finding.attacks, audio.getSeconds());

    auto& grid = finding.grid;
    grid.bpmResult = detected;
    grid.audioLength = audio.getSeconds();

    if (const auto bpm = settleTempo (finding))
    {
        grid.bpmResult.bpm = (float) *bpm;

        if (detected.isPlaceholder())
        {
            grid.bpmResult.detectorSource = "Bars";
            finding.offers = { { "Best", *bpm } };
        }
    }

    const auto hasOdf = ! detected.odf.empty();
    const auto odf = hasOdf ? BeatAnalysisService::detectLoopsFromODF (detected, audio.getBuffer(), audio.getSampleRate(), grid.beatsPerBar)
                            : ODFLoopResult();

    if (odf.discoveredBPM > 0.0f && odf.confidence > trustedConfidence)
    {
        grid.bpmResult.bpm = finding.secondBpm = odf.discoveredBPM;
        finding.secondConfidence = odf.confidence;
    }

    grid.downbeatTime = wrapIntoFirstBar (grid, finding.attacks->findDownbeat (grid.bpmResult.bpm).value_or (0.0));
    grid.loops = hasOdf ? takeOdfLoops (odf, grid) : findLoops (audio, grid, { 0.0, grid.audioLength });
    grid.recalculateBeats();
    return finding;
}

std::optional<double> findTempoOfPart (const AttackMap& attacks, double wholeFileBpm, Span part)
{
    const auto attacksOfPart = attacks.getPart (part);
    const auto bpm = attacksOfPart.fitTempo (wholeFileBpm, drummersReach);

    return attacks.keepsTimeWith (attacksOfPart, wholeFileBpm, bpm) ? std::nullopt : std::optional (bpm);
}

std::vector<LoopBoundary> findLoops (const PreviewAudio& audio, const BeatGridInfo& grid, Span selection)
{
    if (grid.bpmResult.isPlaceholder())
        return {};

    const Bars bars (grid, selection);
    auto loops = bars.count <= longestLoopBars ? detectLoops (audio, grid, bars.getSpan (0, bars.count + 1)) : findLoopsOfSong (audio, grid, bars);

    numberBars (loops);
    return loops;
}

double findFirstLineIndex (const BeatGridInfo& grid, double spacingSeconds, double selectionStart)
{
    const auto tolerance = selectionStart > 0.0 ? gridToleranceSeconds : AttackMap::cutToleranceSeconds;
    return std::ceil ((selectionStart - tolerance - grid.downbeatTime) / spacingSeconds);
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
