#pragma once

#include "sequencer/BarGeneratorButton.h"
#include "sequencer/ChannelGenerateButton.h"
#include "sequencer/SequencerGeometry.h"
#include "sequencer/VolumeKnobButton.h"

namespace kv5
{

/** The small controls in the step sequencer's grid: a volume and a "G" beside every row, and a dot at every beat. */
class GridButtons
{
public:
    using Mode = BarPatternGenerator::Mode;

    /** They are shown in the parent. */
    explicit GridButtons (juce::Component& parent) : parent_ (parent) {}

    std::function<void (int row, float dB)> onVolume;
    std::function<void (int row)> onGenerateRow;
    std::function<void (int beat, Mode)> onGenerateBeat;

    void rebuildChannelButtons (const SequencerGrid& grid);
    void rebuildBarButtons (const SequencerGrid& grid);

    /** The dots stop short of the grid's right end by the margin. */
    void layOut (const SequencerGeometry& geometry, int rightMargin);

    /** Shows that beat's dot as active, and no other. */
    void updateBarGeneratorButtonVisibility (int beatIndex);

private:
    juce::Component& parent_;
    std::vector<std::unique_ptr<VolumeKnobButton>> volumeKnobs_;
    std::vector<std::unique_ptr<ChannelGenerateButton>> channelButtons_;
    std::vector<std::unique_ptr<BarGeneratorButton>> barButtons_;
};

} // namespace kv5
