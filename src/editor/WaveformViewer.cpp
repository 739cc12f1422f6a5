#include "editor/WaveformViewer.h"

#include "editor/Trace.h"

namespace kv4juce
{

namespace
{
constexpr int numDisplayPoints = 1000;
constexpr float minTrimGap = 0.01f;
constexpr int grabDistance = 15, dragThreshold = 5, restDistance = 3; ///< Pixels.
constexpr int focusIntervalMs = 100;
constexpr double fadeReportIntervalMs = 50.0;

template <class Callback, class... Arguments>
void call (const Callback& callback, Arguments... arguments)
{
    if (callback)
        callback (arguments...);
}

/** Unlike jlimit, gives the lower limit for a value that is not a number. */
float limit (float lower, float upper, float value)
{
    return std::max (lower, std::min (value, upper));
}
} // namespace

WaveformViewer::WaveformViewer()
{
    trace ("[WaveformViewer] ctor: begin");
    setOpaque (true);
    setMouseClickGrabsKeyboardFocus (true);
    trace ("[WaveformViewer] after setMouseClickGrabsKeyboardFocus");
    setWantsKeyboardFocus (true);
    trace ("[WaveformViewer] after setWantsKeyboardFocus");
    setFocusContainerType (FocusContainerType::keyboardFocusContainer);
    trace ("[WaveformViewer] after setFocusContainerType");
    updateCursor (Zone::None);
    trace ("[WaveformViewer] after setMouseCursor");
    startTimer (focusIntervalMs);
    trace ("[WaveformViewer] ctor: end");
}

void WaveformViewer::setAudioData (const juce::AudioBuffer<float>& audio, double newSampleRate, SharedEnvelope envelope)
{
    original = afterEffects = envelope != nullptr ? std::move (envelope) : std::make_shared<PeakEnvelope> (audio);
    revisionAfterEffects.reset();
    sampleRate = newSampleRate;
    fadeIn = trimStart = 0.0f;
    fadeOut = trimEnd = 1.0f;

    displayPoints.clear();
    generateDisplayWaveform();
    repaint();

    if (! displayPoints.empty())
        juce::Logger::writeToLog ("[WaveformViewer] generateDisplayWaveform: points=" + juce::String (displayPoints.size())
                                  + " peak=" + juce::String (*std::max_element (displayPoints.begin(), displayPoints.end()), 6)
                                  + " bufSamples=" + juce::String (audio.getNumSamples()) + " bufCh=" + juce::String (audio.getNumChannels())
                                  + " bounds=" + getBounds().toString());
}

void WaveformViewer::clearAudio()
{
    original = std::make_shared<PeakEnvelope> (std::vector<float> ((size_t) original->getNumSamples()));
    displayPoints.clear();
    repaint();
}

void WaveformViewer::setFadeIn (float position)
{
    fadeIn = limit (0.0f, 1.0f, position);
    showFadeChange (lastFadeInReportMs);
}

void WaveformViewer::setFadeOut (float position)
{
    fadeOut = limit (0.0f, 1.0f, position);
    showFadeChange (lastFadeOutReportMs);
}

void WaveformViewer::showFadeChange (std::optional<double>& lastReportMs)
{
    updateDisplayWaveformWithProcessing();
    hasUnreportedFade = true;

    if (const auto nowMs = juce::Time::getMillisecondCounterHiRes(); ! lastReportMs || nowMs - *lastReportMs > fadeReportIntervalMs)
    {
        lastReportMs = nowMs;
        reportFadeChange();
    }

    repaint();
}

void WaveformViewer::reportFadeChange()
{
    if (std::exchange (hasUnreportedFade, false))
        call (onFadeChanged);
}

void WaveformViewer::setTrimStart (float position)
{
    trimStart = limit (0.0f, trimEnd - minTrimGap, position);
    showTrimChange();
}

void WaveformViewer::setTrimEnd (float position)
{
    trimEnd = limit (trimStart + minTrimGap, 1.0f, position);
    showTrimChange();
}

void WaveformViewer::showTrimChange()
{
    updateDisplayWaveformWithProcessing();
    call (onTrimChanged);
    repaint();
}

void WaveformViewer::setHandles (const EditHandles& newHandles)
{
    fadeIn = limit (0.0f, 1.0f, newHandles.fadeIn);
    fadeOut = limit (0.0f, 1.0f, newHandles.fadeOut);
    trimEnd = limit (minTrimGap, 1.0f, newHandles.trimEnd);
    trimStart = limit (0.0f, trimEnd - minTrimGap, newHandles.trimStart);

    updateDisplayWaveformWithProcessing();
    repaint();
}

void WaveformViewer::setGain (float newGainDb)
{
    gainDb = newGainDb;
    call (onGainChanged, gainDb);
    updateDisplayWaveformWithProcessing();
    repaint();
}

void WaveformViewer::play()
{
    isPlaying = true;
    repaint();
}

void WaveformViewer::stop()
{
    isPlaying = false;
    playPosition = 0.0f;
    repaint();
}

void WaveformViewer::setPlayPosition (double seconds)
{
    if (original->getNumSamples() == 0 || sampleRate <= 0.0)
        return;

    playPosition = limit (0.0f, 1.0f, (float) (seconds * sampleRate / original->getNumSamples()));
    trace ("[WaveformViewer] setPlayPosition: " + juce::String (seconds) + "s -> position=" + juce::String (playPosition));
    repaint();
}

//==============================================================================
void WaveformViewer::generateDisplayWaveform()
{
    if (original->getNumSamples() == 0)
        return;

    displayPoints = original->getPeaks (EditedRange::whole (original->getNumSamples()), numDisplayPoints);
    displayPoints.resize (numDisplayPoints);
}

std::vector<float> WaveformViewer::generateDisplayWaveformFromData (const std::vector<float>& data, int numPoints)
{
    return PeakEnvelope (data).getPeaks (EditedRange::whole ((int) data.size()), numPoints);
}

void WaveformViewer::updateDisplayWaveformWithProcessing()
{
    if (original->getNumSamples() == 0)
        return;

    const auto& envelope = getEnvelopeAfterEffects();

    if (envelope.getNumSamples() == 0)
    {
        displayPoints.assign (numDisplayPoints, 0.0f);
        return;
    }

    displayPoints = getEditedPeaks (envelope);
}

void WaveformViewer::updateProcessedAudio (const juce::AudioBuffer<float>& processed)
{
    if (processed.getNumSamples() == 0 || processed.getNumChannels() == 0)
        return;

    setProcessedEnvelope (std::make_shared<PeakEnvelope> (processed));
    displayPoints = getEditedPeaks (*afterEffects);
    juce::FloatVectorOperations::multiply (displayPoints.data(), juce::Decibels::decibelsToGain (gainDb), displayPoints.size());
    repaint();
}

void WaveformViewer::setProcessedEnvelope (SharedEnvelope envelope)
{
    afterEffects = std::move (envelope);
    revisionAfterEffects = processedAudioRevision ? std::optional (processedAudioRevision()) : std::nullopt;
}

const PeakEnvelope& WaveformViewer::getEnvelopeAfterEffects()
{
    if (! processedAudioProvider)
        return *original;

    if (! processedAudioRevision || revisionAfterEffects != processedAudioRevision())
        setProcessedEnvelope (std::make_shared<PeakEnvelope> (processedAudioProvider()));

    return *afterEffects;
}

std::vector<float> WaveformViewer::getEditedPeaks (const PeakEnvelope& envelope) const
{
    return envelope.getPeaks (EditedRange (EditHandles { fadeIn, fadeOut, trimStart, trimEnd }, envelope.getNumSamples()), numDisplayPoints);
}

//==============================================================================
float WaveformViewer::getHandlePosition (Zone handle) const
{
    return handle == Zone::FadeIn ? fadeIn : handle == Zone::FadeOut ? fadeOut : handle == Zone::TrimStart ? trimStart : trimEnd;
}

bool WaveformViewer::isSet (Zone handle) const
{
    const auto restsAtStart = handle == Zone::FadeIn || handle == Zone::TrimStart;
    return restsAtStart ? getHandlePosition (handle) > 0.001f : getHandlePosition (handle) < 0.999f;
}

int WaveformViewer::positionToPixel (float position, const juce::Rectangle<int>& area)
{
    return area.getX() + (int) ((float) area.getWidth() * position);
}

float WaveformViewer::pixelToPosition (int x, const juce::Rectangle<int>& area)
{
    return limit (0.0f, 1.0f, (float) (x - area.getX()) / (float) std::max (1, area.getWidth()));
}

float WaveformViewer::positionOfMouse (const juce::MouseEvent& event) const
{
    const auto area = getLocalBounds().reduced (margin);

    // A handle that is put back must not stay a pixel inside, which would cost a loop its first attack.
    return event.x <= area.getX() + restDistance       ? 0.0f
           : event.x >= area.getRight() - restDistance ? 1.0f
                                                       : pixelToPosition (event.x, area);
}

bool WaveformViewer::isPlayButtonClicked (const juce::Point<int>& point, const juce::Rectangle<int>& bounds)
{
    constexpr int size = 30;
    return juce::Rectangle (bounds.getX() + margin, bounds.getBottom() - margin - size, size, size).contains (point);
}

juce::Rectangle<int> WaveformViewer::getZoneRect (Zone zone, const juce::Rectangle<int>& bounds)
{
    auto lower = bounds.reduced (margin);
    const auto upperLeft = lower.removeFromTop (lower.getHeight() / 2).withWidth (lower.getWidth() / 2);

    switch (zone)
    {
        case Zone::FadeIn: return upperLeft;
        case Zone::FadeOut: return upperLeft.withX (upperLeft.getRight());
        case Zone::TrimStart: return lower.withWidth (grabDistance);
        case Zone::TrimEnd: return lower.withLeft (lower.getRight() - grabDistance);
        case Zone::PlayArea: return lower.reduced (grabDistance, 0);
        case Zone::None: break;
    }

    return {};
}

WaveformViewer::Zone WaveformViewer::detectZone (const juce::Point<int>& point, const juce::Rectangle<int>& bounds) const
{
    const auto inner = bounds.reduced (margin);

    if (! inner.contains (point))
        return Zone::None;

    const auto isUpper = point.y <= inner.getCentreY();

    for (const auto handle : handles)
    {
        const auto distance = point.x - positionToPixel (getHandlePosition (handle), inner);
        const auto isInsideFade = (handle == Zone::FadeIn && distance <= 0) || (handle == Zone::FadeOut && distance >= 0);

        if (isSet (handle) && (std::abs (distance) <= grabDistance || (isUpper && isInsideFade)))
            return handle;
    }

    if (isUpper)
        return ! isSet (Zone::FadeIn) && point.x <= inner.getCentreX()    ? Zone::FadeIn
               : ! isSet (Zone::FadeOut) && point.x >= inner.getCentreX() ? Zone::FadeOut
                                                                          : Zone::None;

    return ! isSet (Zone::TrimStart) && point.x <= inner.getX() + grabDistance     ? Zone::TrimStart
           : ! isSet (Zone::TrimEnd) && point.x >= inner.getRight() - grabDistance ? Zone::TrimEnd
                                                                                   : Zone::PlayArea;
}

//==============================================================================
void WaveformViewer::mouseMove (const juce::MouseEvent& event)
{
    mouseInside = true;

    if (const auto zone = detectZone (event.getPosition(), getLocalBounds()); zone != hoverZone)
    {
        hoverZone = zone;
        updateCursor (zone);
        repaint();
    }
}

void WaveformViewer::mouseExit (const juce::MouseEvent&)
{
    mouseInside = false;
    hoverZone = Zone::None;
    repaint();
}

void WaveformViewer::mouseDown (const juce::MouseEvent& event)
{
    if (! event.mods.isLeftButtonDown())
        return;

    pressPosition = event.getPosition();
    pressZone = hoverZone = detectZone (pressPosition, getLocalBounds());
    dragZone = Zone::None;
    repaint();
}

void WaveformViewer::mouseDrag (const juce::MouseEvent& event)
{
    if (pressZone != Zone::PlayArea && event.getPosition().getDistanceFrom (pressPosition) >= dragThreshold)
        dragZone = pressZone;

    if (dragZone != Zone::None)
        dragHandleTo (positionOfMouse (event));
}

void WaveformViewer::dragHandleTo (float position)
{
    if (dragZone == Zone::FadeIn)
    {
        setFadeIn (position);
        call (onFadeInDragged, fadeIn);
    }
    else if (dragZone == Zone::FadeOut)
    {
        setFadeOut (position);
        call (onFadeOutDragged, fadeOut);
    }
    else
    {
        dragZone == Zone::TrimStart ? setTrimStart (position) : setTrimEnd (position);
        call (onTrimDragged, trimStart, trimEnd);
    }
}

void WaveformViewer::mouseUp (const juce::MouseEvent& event)
{
    if (dragZone != Zone::None)
    {
        reportFadeChange(); // else a looping sample would go on with a fade other than the one shown
        repaint();
    }
    else
    {
        call (onPlayRequested);

        if (pressZone == Zone::PlayArea)
            playPosition = positionOfMouse (event);
    }

    dragZone = pressZone = Zone::None;
}

void WaveformViewer::updateCursor (Zone zone)
{
    setMouseCursor (zone == Zone::None       ? juce::MouseCursor::NormalCursor
                    : zone == Zone::PlayArea ? juce::MouseCursor::PointingHandCursor
                                             : juce::MouseCursor::LeftRightResizeCursor);
}

bool WaveformViewer::keyPressed (const juce::KeyPress& key)
{
    if (key != juce::KeyPress::playKey && key.getTextCharacter() != ' ')
        return false;

    trace ("WaveformViewer: Spacebar pressed, calling onPlayRequested");

    if (onPlayRequested)
        onPlayRequested();
    else
        trace ("WaveformViewer: onPlayRequested is null!");

    return true;
}

void WaveformViewer::resized()
{
    keepKeyboardFocus();
}

void WaveformViewer::timerCallback()
{
    keepKeyboardFocus();
}

/** The space bar should play whatever was clicked last, but not at the cost of typing, menus or other windows. */
void WaveformViewer::keepKeyboardFocus()
{
    if (! isShowing() || hasKeyboardFocus (false) || ! juce::Process::isForegroundProcess() || ! getPeer()->isFocused())
        return;

    if (getCurrentlyModalComponent() == nullptr && dynamic_cast<juce::TextEditor*> (getCurrentlyFocusedComponent()) == nullptr)
        grabKeyboardFocus();
}

} // namespace kv4juce
