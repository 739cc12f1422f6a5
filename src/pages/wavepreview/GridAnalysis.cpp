#include "pages/wavepreview/GridAnalysis.h"

namespace kv5
{

namespace
{
using Span = juce::Range<double>;

/** A loop that lacks this much of its last bar still has it. */
constexpr double barShortfall = 0.1;

constexpr double drummersReach = 0.03; // the share of its tempo by which a song strays
constexpr double leastAgreement = 0.6; // of a part with its song, which has hits in more places than a single bar

constexpr int phraseBars = 4;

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
} // namespace

TempoFinding layGrid (BPMResult detected, const PreviewAudio& audio)
{
    auto finding = fitGrid (std::move (detected), audio.getBuffer(), audio.getSampleRate());

    if (finding.grid.bpmResult.odf.empty())
        finding.grid.loops = findLoops (audio, finding.grid, { 0.0, finding.grid.audioLength });

    return finding;
}

std::optional<double> findTempoOfPart (const AttackMap& attacks, double wholeFileBpm, Span part)
{
    const auto attacksOfPart = attacks.getPart (part);
    const auto bpm = attacksOfPart.fitTempo (wholeFileBpm, drummersReach);

    return attacks.getAgreement (attacksOfPart, wholeFileBpm, bpm) >= leastAgreement ? std::nullopt : std::optional (bpm);
}

std::vector<LoopBoundary> findLoops (const PreviewAudio& audio, const BeatGridInfo& grid, Span selection)
{
    if (grid.bpmResult.isPlaceholder())
        return {};

    const Bars bars (grid, selection);
    const auto passages = bars.count <= 2 * phraseBars ? std::vector { juce::Range<int> (0, bars.count) } : findPassages (audio, bars);
    std::vector<LoopBoundary> loops;

    for (const auto passage : passages)
    {
        for (auto bar = passage.getStart(); bar < passage.getEnd(); bar += loops.back().numBars)
        {
            const auto barsLeft = passage.getEnd() - bar;
            const auto numBars = barsLeft < 2 * phraseBars ? barsLeft : phraseBars;

            // The first line may lie a little before the recording, but its loop is as long as the others.
            const auto start = bars.getSpan (bar, bar + numBars).getStart();
            loops.push_back ({ start, std::min (start + numBars * bars.seconds, selection.getEnd()), 0, numBars });
        }
    }

    // A loop that is cut again stays as long as it is, though its hits come a little late.
    if (loops.size() == 1 && loops.front().startTime - selection.getStart() <= earlyHitSeconds
        && std::abs (loops.front().numBars * bars.seconds - selection.getLength()) <= AttackMap::cutToleranceSeconds)
    {
        loops.front().startTime = selection.getStart();
        loops.front().endTime = selection.getEnd();
    }

    numberBars (loops);
    return loops;
}

double findFirstLineIndex (const BeatGridInfo& grid, double spacingSeconds, double selectionStart)
{
    const auto earliest = selectionStart - AttackMap::cutToleranceSeconds - gridToleranceSeconds;
    return std::ceil ((earliest - grid.downbeatTime) / spacingSeconds);
}

} // namespace kv5
