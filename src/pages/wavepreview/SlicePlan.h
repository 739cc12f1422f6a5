#pragma once

#include "pages/wavepreview/GridAnalysis.h"

namespace kv5
{

/** Where one file is to be cut: the selection, the beat grid over it, and the loops or the points on that grid.

    All times are seconds in the source file. In AUTO mode the slices are the loops of the grid, in MANUAL mode
    they run from one point to the next.
*/
class SlicePlan
{
public:
    using Span = juce::Range<double>;

    enum class Granularity
    {
        bar,
        halfBar,
        beat,
        halfBeat,
        quarterBeat
    };

    static constexpr double slowestBpm = 30.0, fastestBpm = 300.0;
    static constexpr int fewestBeatsPerBar = 3, mostBeatsPerBar = 8;

    /** A new length selects everything. A grid that was set or locked for another length is found anew. */
    void setAudioLength (double seconds);

    /** A span too short to be meant selects everything. A grid that was fitted to the selection before gives way
        to the whole file's, unless the user has set or locked it since.
    */
    void select (Span span);
    void selectAll() { select ({}); }
    Span getSelection() const noexcept { return { lockedSelectionStart_, lockedSelectionEnd_ }; }
    bool selectsAll() const noexcept { return getSelection() == Span (0.0, beatGrid_.audioLength); }

    /** The bar line within reach of a time in the file, but no further than a beat; else the time itself. */
    double attractToBar (double seconds, double reach) const;

    //==============================================================================
    const BeatGridInfo& getGrid() const noexcept { return beatGrid_; }

    /** Takes over a detected grid of the whole file, unless the user has set tempo or downbeat by now.
        From here on the downbeat is fitted to the attacks at every tempo, until the user moves or locks the grid.
    */
    void adopt (const TempoFinding& finding);

    // A locked grid refuses these six.
    void setTempo (double bpm);    ///< By hand: taken as it is.
    void tapTempo (double bpm);    ///< By hand too, but no hand taps so exactly that the grid would stay with the hits: needs a fit.
    void chooseTempo (double bpm); ///< One that was fitted to the whole file.
    void scaleTempo (double factor);
    void setBeatsPerBar (int numBeats);
    void setDownbeat (double seconds); ///< Any bar line will do: the grid keeps its first.

    void setLocked (bool shouldLock) noexcept;
    bool isLocked() const noexcept { return locked; }

    /** No one grid fits a drummer, so a selected part may need its own. True until setFit() has settled that;
        never once the user has set tempo or downbeat, or locked them. A tapped tempo is fitted to the whole file first.
    */
    bool needsFit() const noexcept { return attacks != nullptr && (source == TempoSource::taps || (fitIsStale && isFittedFreely() && ! selectsAll())); }
    std::optional<double> findFit() const; ///< For workers.
    void setFit (std::optional<double> bpm);

    /** True from a change of grid or selection until the loops have been found anew. */
    bool needsLoops() const noexcept { return loopsAreStale; }
    void setLoops (std::vector<LoopBoundary> loops);

    //==============================================================================
    void setAutoMode (bool shouldBeAuto) noexcept { autoSliceMode_ = shouldBeAuto; }
    bool isAutoMode() const noexcept { return autoSliceMode_; }

    /** Brings erased points back, as any change of grid or selection does. */
    void setGranularity (Granularity newGranularity);
    Granularity getGranularity() const noexcept { return granularity; }

    /** Empty in AUTO mode. */
    std::vector<double> getActivePoints() const;
    std::vector<Span> getSlices() const;

    /** In MANUAL mode a slice in which the drums rest becomes no file, but keeps its number. */
    size_t countWrittenSlices (const PreviewAudio& audio, double speed) const;

    /** Removes the slices that the span touches. One loop always stays. */
    void erase (Span span);

    /** Moves the loop edges that lie at one time as far towards another as they can go, and returns where that is. */
    double moveBoundary (double from, double to);

    //==============================================================================
    /** The grid of the selection played at that speed. Its times still count from the beginning of the source file. */
    BeatGridInfo getExportedGrid (double speed) const;

    /** The active points in seconds of the exported file. */
    std::vector<double> getExportedPoints (double speed) const;

private:
    /** Where the tempo comes from. The user's own stays when the file is loaded again. */
    enum class TempoSource
    {
        detection,
        choice, ///< The user's, among tempos that are fitted to the whole file.
        taps,   ///< Becomes a choice when it has been fitted.
        hand    ///< Taken as it is, as is a grid whose downbeat was set.
    };

    bool isSetByHand() const noexcept { return source == TempoSource::taps || source == TempoSource::hand; }
    bool isFittedFreely() const noexcept { return ! isSetByHand() && ! keepsDownbeat; }
    void takeUsersTempo (double bpm, TempoSource newSource);
    void takeTempo (double bpm);
    void fitDownbeat();
    void gridChanged();
    void layPoints();
    double getUnitSeconds() const;

    BeatGridInfo beatGrid_;
    double lockedSelectionStart_ = 0.0, lockedSelectionEnd_ = 0.0;
    bool autoSliceMode_ = true;

    Granularity granularity = Granularity::beat;
    std::vector<double> points;
    std::shared_ptr<const AttackMap> attacks;
    double wholeFileBpm = 0.0; ///< As fitted; what the fit of a part starts from.
    TempoSource source = TempoSource::detection;
    bool locked = false, keepsDownbeat = false, loopsAreStale = false;
    bool followsPart = false; ///< The grid is fitted to the selection's hits, not to the whole file's.
    bool fitIsStale = false;
};

} // namespace kv5
