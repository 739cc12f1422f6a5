#pragma once

#include "core/Worker.h"
#include "editor/BufferSource.h"
#include "editor/PeakEnvelope.h"

namespace kv4juce
{

/** Runs a source's sample through a copy of its chain on a worker, so that neither the window nor the sound waits.

    Requests that come in one message, or while a render runs, are answered by one render of the newest state: a knob
    that keeps turning is heard as often as the machine allows. Message thread only.
*/
class PreviewRenderer : private juce::AsyncUpdater
{
public:
    /** Both are null when there was not enough memory. */
    struct Render
    {
        SharedAudio audio;
        SharedEnvelope envelope;
    };

    ~PreviewRenderer() override { cancelPendingUpdate(); }

    /** Gets every render of the sample that the source still holds. */
    std::function<void (const Render&)> onRendered;

    /** The source must outlive the renderer. */
    void request (BufferSource& source);

    /** False once the newest request has its answer, also inside onRendered. */
    bool isBusy() const noexcept { return isRendering || waiting != nullptr; }

private:
    void handleAsyncUpdate() override;

    BufferSource* waiting = nullptr;
    bool isRendering = false;
    kv5::Worker worker { "Editor preview" };
};

} // namespace kv4juce
