#pragma once

#include "sequencer/CellPainter.h"
#include "sequencer/RowSamples.h"
#include "sequencer/SequencerGeometry.h"

namespace kv5
{

/** What is heard at the moment. */
struct Playhead
{
    bool isPlaying_ = false;
    int currentStep_ = -1;
    double playheadFraction_ = 0.0; ///< Of the step, from 0 to 1.
};

/** Draws the step sequencer: its rows' labels, cells and marks. */
class SequencerPainter
{
public:
    struct Colours
    {
        juce::Colour cellOff, line;
        juce::Colour cellOn; ///< In rows without a sample.
    };

    void paint (juce::Graphics&, const SequencerGeometry&, const SequencerGrid&, const RowSamples&, const Playhead&, const SequencerGeometry::DropMark&);

    Colours colours;

private:
    void paintDropMark (juce::Graphics&, const SequencerGeometry&, const SequencerGeometry::DropMark&) const;
    void paintBeatLines (juce::Graphics&, const SequencerGeometry&) const;
    void paintCells (juce::Graphics&, const SequencerGeometry&, const SequencerGrid&, const RowSamples&, const Playhead&);

    CellPainter cellPainter_;
};

} // namespace kv5
