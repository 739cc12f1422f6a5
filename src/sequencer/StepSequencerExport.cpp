#include "sequencer/StepSequencerComponent.h"

#include "core/Text.h"
#include "sequencer/OncePerSecond.h"
#include "sequencer/SequencerControlPanel.h"

namespace kv5
{

void StepSequencerComponent::connectWaveDragArea()
{
    auto& area = controlsPanel_->waveDragArea;
    logLine ("WaveDragArea created and added to panel");

    area.onCanRender = [this] { return canRenderPattern(); };
    logLine ("WaveDragArea onCanRender callback connected");

    area.onBeforeRender = [this] { renderSnapshot_ = takeRenderSnapshot(); };
    area.onRenderPattern = [this] (double& sampleRate, std::function<void (float)> progress) { return renderPatternToAudio (sampleRate, std::move (progress)); };
    logLine ("WaveDragArea onRenderPattern callback connected");
}

void StepSequencerComponent::regenerateMidiFile()
{
    midiFile_.write (grid_);
    controlsPanel_->midiDragArea.setMidiFilePath (getMidiFile().getFullPathName());
}

void StepSequencerComponent::invalidateRender()
{
    controlsPanel_->waveDragArea.invalidate();
}

RenderSnapshot StepSequencerComponent::takeRenderSnapshot() const
{
    auto copy = grid_;

    for (auto& row : copy.rows)
        row.file = samples_.getShownFile (row.file);

    return std::make_shared<const SequencerGrid> (std::move (copy));
}

bool StepSequencerComponent::canRenderPattern() const
{
    static OncePerSecond diagnostics;
    const auto explain = [isDue = diagnostics.isDue()] (const juce::String& text)
    {
        if (isDue)
            logLine (text);
    };

    explain ("canRenderPattern check:");
    explain ("  grid_.size() = " + juce::String (getNumRows()));
    explain ("  rowFiles_.size() = " + juce::String (getNumRows()));
    auto canRender = false;

    for (int row = 0; row < getNumRows() && ! canRender; ++row)
    {
        const auto exists = samples_.exists (grid_[row].file);
        explain ("  Row " + juce::String (row) + ": file=" + grid_[row].file.getFileName() + ", exists=" + yesOrNo (exists));

        if (exists)
        {
            const auto numHits = countHits (grid_[row].steps);
            explain ("  Row " + juce::String (row) + ": activeSteps=" + juce::String (numHits));
            canRender = numHits > 0;
        }
    }

    explain (canRender ? "canRenderPattern = TRUE" : "canRenderPattern = FALSE");
    return canRender;
}

std::unique_ptr<juce::AudioBuffer<float>> StepSequencerComponent::renderPatternToAudio (double& sampleRate, std::function<void (float)> progress)
{
    sampleRate = patternRenderRate;
    const auto snapshot = juce::MessageManager::existsAndIsCurrentThread() ? takeRenderSnapshot() : renderSnapshot_;
    return std::make_unique<juce::AudioBuffer<float>> (renderPattern (*snapshot, progress));
}

} // namespace kv5
