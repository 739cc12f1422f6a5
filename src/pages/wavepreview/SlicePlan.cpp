#include "pages/wavepreview/SlicePlan.h"

#include "slicing/AttackCuts.h"

namespace kv5
{

namespace
{
constexpr double shortestSpanSeconds = 0.05; // of a selection or a loop
constexpr double shortestLastSliceSeconds = 0.03; // what is left behind the last line belongs to the slice before

/** Loops that follow each other may meet a few frames apart, the first two by what the selection lacks of its first bar. */
bool isSameBoundary (double first, double second)
{
    return std::abs (first - second) < 0.001 + AttackMap::cutToleranceSeconds + gridToleranceSeconds;
}

bool touches (SlicePlan::Span eraser, SlicePlan::Span slice)
{
    return slice.intersects (eraser) || slice.contains (eraser.getStart());
}
} // namespace

void SlicePlan::setAudioLength (double seconds)
{
    if (seconds == beatGrid_.audioLength)
        return;

    if (beatGrid_.audioLength > 0.0)
    {
        source = TempoSource::detection;
        keepsDownbeat = locked = followsPart = false;
    }

    beatGrid_.audioLength = lockedSelectionEnd_ = seconds;
    lockedSelectionStart_ = 0.0;
    gridChanged();
}

void SlicePlan::select (Span span)
{
    const Span whole (0.0, beatGrid_.audioLength);
    span = span.getIntersectionWith (whole);

    if (span.getLength() < shortestSpanSeconds || (span.getStart() <= gridToleranceSeconds && span.getEnd() >= whole.getEnd() - gridToleranceSeconds))
        span = whole;

    if (span == getSelection())
        return;

    lockedSelectionStart_ = span.getStart();
    lockedSelectionEnd_ = span.getEnd();
    fitIsStale = true;

    if (followsPart && (isFittedFreely() || selectsAll()))
    {
        followsPart = false;
        return takeTempo (isFittedFreely() ? wholeFileBpm : beatGrid_.bpmResult.bpm);
    }

    gridChanged();
}

double SlicePlan::attractToBar (double seconds, double reach) const
{
    if (attacks == nullptr || beatGrid_.bpmResult.isPlaceholder() || seconds >= beatGrid_.audioLength)
        return seconds;

    const auto first = beatGrid_.downbeatTime;
    return first + attractToMultiple (seconds - first, getBarSeconds (beatGrid_), std::min (reach, getBeatSeconds (beatGrid_)));
}

//==============================================================================
void SlicePlan::adopt (const TempoFinding& finding)
{
    const auto& detected = finding.grid;
    attacks = finding.attacks;
    setAudioLength (detected.audioLength);

    if (source != TempoSource::choice)
        wholeFileBpm = detected.bpmResult.bpm;

    if (isSetByHand() || locked)
    {
        fitDownbeat();
        return gridChanged();
    }

    followsPart = false;
    fitIsStale = true;

    if (source == TempoSource::choice)
        return takeTempo (wholeFileBpm);

    beatGrid_.bpmResult = detected.bpmResult;
    beatGrid_.downbeatTime = detected.downbeatTime;
    gridChanged();

    if (selectsAll() && beatGrid_.beatsPerBar == detected.beatsPerBar)
        setLoops (detected.loops);
}

void SlicePlan::setTempo (double bpm)
{
    if (! locked)
        takeUsersTempo (bpm, TempoSource::hand);
}

void SlicePlan::tapTempo (double bpm)
{
    if (! locked)
        takeUsersTempo (bpm, TempoSource::taps);
}

void SlicePlan::chooseTempo (double bpm)
{
    if (locked)
        return;

    wholeFileBpm = bpm;
    followsPart = false;
    fitIsStale = true;
    takeUsersTempo (bpm, TempoSource::choice);
}

void SlicePlan::scaleTempo (double factor)
{
    if (locked)
        return;

    // Before the detection there is no fit to keep.
    if (! isSetByHand())
        source = attacks != nullptr ? TempoSource::choice : TempoSource::hand;

    wholeFileBpm *= factor;
    takeUsersTempo (beatGrid_.bpmResult.bpm * factor, source);
}

void SlicePlan::setBeatsPerBar (int numBeats)
{
    if (locked)
        return;

    beatGrid_.beatsPerBar = juce::jlimit (fewestBeatsPerBar, mostBeatsPerBar, numBeats);
    fitDownbeat();
    gridChanged();
}

void SlicePlan::setDownbeat (double seconds)
{
    if (locked)
        return;

    beatGrid_.downbeatTime = seconds;
    source = TempoSource::hand;
    keepsDownbeat = true;
    gridChanged();
}

void SlicePlan::setLocked (bool shouldLock) noexcept
{
    locked = shouldLock;
    keepsDownbeat = keepsDownbeat || locked;

    if (locked && source == TempoSource::taps)
        source = TempoSource::hand;
}

std::optional<double> SlicePlan::findFit() const
{
    return source == TempoSource::taps ? attacks->fitTempo (beatGrid_.bpmResult.bpm, AttackMap::handsReach) : findTempoOfPart (*attacks, wholeFileBpm, getSelection());
}

void SlicePlan::setFit (std::optional<double> bpm)
{
    if (! needsFit())
        return;

    if (source == TempoSource::taps)
        return chooseTempo (*bpm);

    fitIsStale = false;
    followsPart = bpm.has_value();

    if (followsPart)
        takeTempo (*bpm);
}

void SlicePlan::setLoops (std::vector<LoopBoundary> loops)
{
    beatGrid_.loops = std::move (loops);
    loopsAreStale = false;
}

void SlicePlan::takeUsersTempo (double bpm, TempoSource newSource)
{
    source = newSource;
    beatGrid_.bpmResult.detectorSource = "Manual";
    takeTempo (bpm);
}

void SlicePlan::takeTempo (double bpm)
{
    beatGrid_.bpmResult.bpm = (float) juce::jlimit (slowestBpm, fastestBpm, bpm);
    fitDownbeat();
    gridChanged();
}

void SlicePlan::fitDownbeat()
{
    if (attacks == nullptr || keepsDownbeat)
        return;

    const auto bpm = beatGrid_.bpmResult.bpm;
    beatGrid_.downbeatTime = followsPart ? attacks->getPart (getSelection()).findFirstBeat (bpm) : attacks->findDownbeat (bpm);
}

void SlicePlan::gridChanged()
{
    beatGrid_.downbeatTime = wrapIntoFirstBar (beatGrid_, beatGrid_.downbeatTime);
    beatGrid_.recalculateBeats();
    loopsAreStale = true;
    layPoints();
}

//==============================================================================
void SlicePlan::setGranularity (Granularity newGranularity)
{
    granularity = newGranularity;
    layPoints();
}

double SlicePlan::getUnitSeconds() const
{
    const auto bar = getBarSeconds (beatGrid_), beat = getBeatSeconds (beatGrid_);
    const double units[] { bar, bar / 2.0, beat, beat / 2.0, beat / 4.0 };
    return units[(size_t) granularity];
}

void SlicePlan::layPoints()
{
    const auto unit = getUnitSeconds();
    const auto pointAt = [&] (double index) { return beatGrid_.downbeatTime + index * unit; };

    points.clear();

    for (auto index = findFirstLineIndex (beatGrid_, unit, lockedSelectionStart_); pointAt (index) < lockedSelectionEnd_ - shortestLastSliceSeconds; ++index)
        points.push_back (std::max (lockedSelectionStart_, pointAt (index)));

    if (points.empty())
        points.push_back (lockedSelectionStart_);
}

std::vector<double> SlicePlan::getActivePoints() const
{
    return autoSliceMode_ ? std::vector<double>() : points;
}

std::vector<SlicePlan::Span> SlicePlan::getSlices() const
{
    std::vector<Span> slices;

    if (autoSliceMode_)
        for (const auto& loop : beatGrid_.loops)
            slices.emplace_back (loop.startTime, loop.endTime);
    else
        for (size_t i = 0; i < points.size(); ++i)
            slices.emplace_back (points[i], i + 1 < points.size() ? points[i + 1] : lockedSelectionEnd_);

    return slices;
}

size_t SlicePlan::countWrittenSlices (const PreviewAudio& audio, double speed) const
{
    const auto slices = getSlices();
    const auto findPeak = [&] (Span played) { return audio.getLevel ({ played.getStart() * speed, played.getEnd() * speed }).getPeak(); };
    const auto loudest = audio.getLevel (getSelection()).getPeak();
    return (size_t) std::count_if (slices.begin(),
                                   slices.end(),
                                   [&] (Span slice) { return ! isRest ({ slice.getStart() / speed, slice.getEnd() / speed }, findPeak, loudest); });
}

void SlicePlan::erase (Span span)
{
    const auto slices = getSlices();
    auto& loops = beatGrid_.loops;

    for (auto i = (std::ptrdiff_t) slices.size(); --i >= 0;)
    {
        if (! touches (span, slices[(size_t) i]))
            continue;

        if (! autoSliceMode_)
            points.erase (points.begin() + i);
        else if (loops.size() > 1)
            loops.erase (loops.begin() + i);
    }

    numberBars (loops);
}

double SlicePlan::moveBoundary (double from, double to)
{
    auto earliest = lockedSelectionStart_, latest = lockedSelectionEnd_;

    for (const auto& loop : beatGrid_.loops)
    {
        if (isSameBoundary (loop.endTime, from))
            earliest = std::max (earliest, loop.startTime + shortestSpanSeconds);
        else if (isSameBoundary (loop.startTime, from))
            latest = std::min (latest, loop.endTime - shortestSpanSeconds);
        else if (loop.endTime < from)
            earliest = std::max (earliest, loop.endTime);
        else
            latest = std::min (latest, loop.startTime);
    }

    if (earliest > latest)
        return from;

    to = juce::jlimit (earliest, latest, to);

    for (auto& loop : beatGrid_.loops)
    {
        for (auto* edge : { &loop.startTime, &loop.endTime })
        {
            if (isSameBoundary (*edge, from))
            {
                *edge = to;
                loop.numBars = std::max (1, juce::roundToInt ((loop.endTime - loop.startTime) / getBarSeconds (beatGrid_)));
            }
        }
    }

    numberBars (beatGrid_.loops);
    return to;
}

//==============================================================================
BeatGridInfo SlicePlan::getExportedGrid (double speed) const
{
    const auto atSpeed = [&] (double time) { return lockedSelectionStart_ + (time - lockedSelectionStart_) / speed; };

    auto grid = beatGrid_;
    grid.bpmResult.bpm = (float) (grid.bpmResult.bpm * speed);
    grid.downbeatTime = wrapIntoFirstBar (grid, atSpeed (grid.downbeatTime));
    grid.audioLength = atSpeed (grid.audioLength);
    grid.selectionOffset = lockedSelectionStart_;

    for (auto& loop : grid.loops)
    {
        loop.startTime = atSpeed (loop.startTime);
        loop.endTime = atSpeed (loop.endTime);
    }

    grid.recalculateBeats();
    return grid;
}

std::vector<double> SlicePlan::getExportedPoints (double speed) const
{
    auto exported = getActivePoints();

    for (auto& point : exported)
        point = (point - lockedSelectionStart_) / speed;

    return exported;
}

} // namespace kv5
