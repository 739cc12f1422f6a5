#pragma once

#include "core/Worker.h"
#include "pages/smode/SModeTempo.h"
#include "pages/smode/SegmentCutting.h"

#include <optional>

namespace kv5::smode
{

/** What the page has to listen to the stems for, on workers.

    An answer always comes, on the message thread, so that a button can wait for it. After a failure it has found nothing,
    and it is empty when the stems have gone meanwhile.
*/
class StemAnalysis
{
public:
    template <class Result>
    using Answer = std::function<void (const std::optional<Result>&)>;

    using CutsOfStems = std::vector<Cuts>;
    using SegmentPlaces = std::vector<std::pair<int, int>>; ///< By stem and segment.

    /** From onset to onset. None for a stem without audio. */
    void findCuts (const SModeSegmentModel&, Answer<CutsOfStems>);

    /** The segments of these stems that are loud enough to get a note. */
    void findAudible (const SModeSegmentModel&, const std::vector<int>& stemIndices, Answer<SegmentPlaces>);

    /** From the drums in this stem. This answer doesn't come once the stems have gone. */
    void findGrid (const SModeSegmentModel&, int stemIndex, Answer<SongGrid>);

    /** The tempo near a tapped one that the drums keep. */
    void fitTapped (std::shared_ptr<const AttackMap>, double bpm, Answer<double>);

    void forgetStems();

private:
    template <class Result>
    void analyse (Worker&, std::function<Result (const Worker::Job&)> find, Answer<Result>);

    int sessionGeneration = 0; ///< Goes up whenever stems go.
    Worker tempoWorker { "S-Mode tempo" }, segmentWorker { "S-Mode segments" };
};

} // namespace kv5::smode
