#pragma once

#include "processing/ProcessingCoordinatorService.h"

namespace kv5
{

/** What the processing coordinator is asked to do with one file. */
struct ProcessingJob
{
    juce::File input;
    ProcessingMode mode = ProcessingMode::TempoFirst;
    BeatGridInfo grid;
    std::vector<double> slicePoints; ///< Seconds in the input; for GridSlice only.

    /** The coordinator answers with one result or one error, the latter possibly before this returns. Where there
        is no coordinator, the error is published on the bus from here.
    */
    void enqueue() const;
};

/** What the user has made of one file on the wave preview page. Times are seconds in the source file. */
struct PreparedSelection
{
    juce::File exportedFile; ///< Holds the selection at its speed.
    bool isDrumStem = true;  ///< Else it is a whole song, which slicing by hits has to separate first.
    BeatGridInfo grid;
    bool slicesAutomatically = true;
    std::vector<double> slicePoints;
    double startSeconds = 0.0, endSeconds = 0.0;
    double speed = 1.0;
};

/** Chooses the mode and moves the slice points into the time of the exported file. */
ProcessingJob planJob (const PreparedSelection& selection);

} // namespace kv5
