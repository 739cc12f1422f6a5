#pragma once

#include "core/Worker.h"
#include "sequencer/DragOutArea.h"

namespace kv5
{

/** "Drag Wave": a click renders the owner's audio on a worker into a temporary 16-bit WAV file, which can then be
    dragged out or saved.

    The destructor waits for a running render, so the owner declares the area after everything that its render uses.
*/
class WaveDragArea : public DragOutArea,
                     private juce::Timer
{
public:
    enum class State
    {
        Idle,
        Ready,
        Rendering
    };

    WaveDragArea();
    ~WaveDragArea() override;

    /** Asked on the message thread: by every paint, and right before a render starts. */
    std::function<bool()> onCanRender;

    /** Called on the message thread once for each render, before it: the moment to copy what the render reads. */
    std::function<void()> onBeforeRender;

    /** Called on the worker; must never wait for the message thread. Sets the rate, which comes as 44100, and may
        report progress from 0 to 1. Null or an exception means that it failed.
    */
    std::function<std::unique_ptr<juce::AudioBuffer<float>> (double& sampleRate, std::function<void (float)> progress)> onRenderPattern;

    /** Stands in for onCanRender while that is empty. */
    void setHasContent (bool hasContent);
    bool canRender() const;

    /** For the owner to call whenever what would be rendered changes. A running render goes on. */
    void invalidate();

    void startPreparing();

    State getState() const noexcept { return state_; }
    bool isReadyToDrag() const noexcept { return state_ == State::Ready && fileReady_; }
    juce::File getPreparedFile() const { return prepared_ != nullptr ? prepared_->getFile() : juce::File(); }

    void showContextMenu();
    void handleMenuResult (int itemId);
    void saveAs();

    /** Saves in the background under the chosen name with ".wav" for its extension. */
    void savePreparedFileTo (const juce::File& chosen);

    void mouseDown (const juce::MouseEvent&) override;
    void mouseDrag (const juce::MouseEvent&) override;

private:
    /** Lasts until something else is to be rendered and no save needs it any more. */
    using PreparedFile = std::shared_ptr<juce::TemporaryFile>;

    Look getLook() const override;
    void drawIcon (juce::Graphics&, juce::Rectangle<float> square) const override;
    void timerCallback() override { repaint(); }

    /** Runs on the worker. Null after a failure. */
    PreparedFile renderAndPrepareWavFile (const decltype (onRenderPattern)& render);
    void onPrepareComplete (const PreparedFile& file);

    void confirmAndSave (const PreparedFile& source, const juce::File& chosen);
    void save (const PreparedFile& source, const juce::File& target);

    bool hasContent_ = false, fileReady_ = false;
    State state_ = State::Idle;
    PreparedFile prepared_;
    std::atomic<float> progress_ { 0.0f };
    std::unique_ptr<juce::FileChooser> chooser_;
    Worker worker_ { "Wave render" };

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (WaveDragArea)
};

} // namespace kv5
