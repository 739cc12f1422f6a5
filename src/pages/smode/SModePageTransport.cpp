#include "pages/smode/SModePage.h"

#include "audio/MidiMappingService.h"
#include "core/Text.h"
#include "pages/smode/SModeColours.h"
#include "pages/smode/SegmentAudio.h"

namespace kv5
{
namespace
{
    constexpr int playheadHz = 30;

    /** How far from the end the last tick may have left the playhead when the song ran out. */
    constexpr double endMarginSeconds = 0.1;

    double songSeconds (const SModeSegmentModel& model)
    {
        int numFrames = 0;

        for (const auto& stem : model.stems)
            numFrames = std::max (numFrames, stem.audio->getNumSamples());

        return numFrames / smode::sampleRateOf (model);
    }
} // namespace

void SModePage::toggleTransport()
{
    if (service == nullptr)
        return;

    if (transportRunning)
        return stopTransport();

    if (playheadSeconds > songSeconds (*model()) - endMarginSeconds)
        movePlayhead (0.0);

    startTransport (playheadSeconds);
}

void SModePage::startTransport (double startSeconds)
{
    auto* sampler = midi();

    if (sampler == nullptr)
        return;

    sampler->startSModeTransport (startSeconds);
    transportRunning = true;
    setLook (playButton, utf8 ("■"), smode::colours::stop);
    startTimerHz (playheadHz);
    logLine ("Transport START at " + juce::String (startSeconds, 2) + "s");
}

void SModePage::stopTransport()
{
    if (auto* sampler = midi())
        sampler->stopSModeTransport();

    transportRunning = false;
    setLook (playButton, utf8 ("▶"), smode::colours::go);
    stopTimer();
    movePlayhead (playheadSeconds);
    logLine ("Transport STOP");
}

void SModePage::timerCallback()
{
    if (! transportRunning)
        return;

    const auto* sampler = midi();

    if (sampler != nullptr && ! sampler->isSModeTransportRunning())
        stopTransport();
    else
        movePlayhead (sampler != nullptr ? sampler->getSModeTransportPositionSeconds() : playheadSeconds);
}

void SModePage::movePlayhead (double seconds)
{
    repaintPlayhead();
    playheadSeconds = seconds;
    repaintPlayhead();

    for (auto& lane : stemLanes)
        lane->movePlayhead (seconds);
}

/** Only the strip around it: a whole page of waveforms is too much for every tick. */
void SModePage::repaintPlayhead()
{
    constexpr int reach = playheadHalfWidth + 1;

    if (const auto x = playheadX())
        repaint (*x - reach, rulerBounds.getY(), 2 * reach, stemLanesBottom() - rulerBounds.getY());
}

//==============================================================================
void SModePage::scrubTo (int x)
{
    const auto scale = rulerScale();

    if (scale.isEmpty())
        return;

    const auto fraction = std::clamp ((x - scale.getX()) / (double) scale.getWidth(), 0.0, 1.0);
    movePlayhead (juce::jmap (fraction, stemLanes.front()->viewStartSeconds, stemLanes.front()->viewEndSeconds));
}

void SModePage::mouseDown (const juce::MouseEvent& event)
{
    if (! rulerBounds.contains (event.getPosition()))
        return;

    scrubTo (event.x);

    if (transportRunning)
        startTransport (playheadSeconds);
}

void SModePage::mouseDrag (const juce::MouseEvent& event)
{
    if (! rulerBounds.contains (event.getPosition()) && ! rulerBounds.contains (event.getMouseDownPosition()))
        return;

    scrubTo (event.x);

    if (auto* sampler = midi(); sampler != nullptr && transportRunning)
        sampler->startSModeTransport (playheadSeconds);
}

} // namespace kv5
