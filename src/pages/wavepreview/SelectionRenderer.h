#pragma once

#include "pages/wavepreview/BatchState.h"
#include "processing/PreSliceProcessingService.h"

namespace kv5
{

/** Turns a prepared selection into the audio that is sliced.

    Create and destroy it on the message thread; let one worker at a time use it.
*/
class SelectionRenderer
{
public:
    using StopCheck = std::function<bool()>;

    SelectionRenderer() { dynamics.initialise(); }

    /** The selection at its speed and pitch, through the dynamics and below full scale. Empty when told to stop. */
    std::optional<juce::AudioBuffer<float>> render (const PreviewAudio& audio, const SlicePlan& plan, const SoundSettings& sound,
                                                    const StopCheck& shouldStop);

    /** Renders into a new temporary folder, since a running job may still read the export before and writes beside it.
        An unedited file in AUTO mode is its own export.
        Empty, with nothing left on the disk, when that fails or is told to stop.
    */
    std::optional<BatchExportItem> exportSelection (const PreviewAudio& audio, const BatchState& state, const StopCheck& shouldStop);

private:
    void applyDynamics (juce::AudioBuffer<float>& buffer, double sampleRate, const ProcessingParams& params);

    PreSliceProcessingService dynamics; // not the preview's, whose live blocks would pass dry meanwhile
};

} // namespace kv5
