#include "pages/smode/StemWaveformComponent.h"
#include "core/TaggedLog.h"
#include "pages/smode/SegmentAudio.h"

namespace kv5
{
namespace
{
    constexpr TaggedLog logLine { "🎵 [StemWaveform] " };

    constexpr int buttonStripWidth = 32;
    constexpr int maxButtonHeight = 16;
    constexpr int gridReachPixels = 5;
    constexpr int animationHz = 30;
    constexpr double minAnimationSeconds = 0.05;
    constexpr double flashSecondsWithoutSegment = 0.3;

    const juce::Colour buttonColour { 0xff2d2d3a }, linkedButtonColour { 0xff1e4d2e };

    void light (juce::TextButton& button, bool isOn, juce::Colour onColour)
    {
        button.setColour (juce::TextButton::textColourOffId, isOn ? onColour : juce::Colours::grey);
    }

    void setEyeIcon (juce::DrawableButton& button)
    {
        juce::Path eye;
        eye.startNewSubPath (1.0f, 10.0f);
        eye.quadraticTo (10.0f, 2.0f, 19.0f, 10.0f);
        eye.quadraticTo (10.0f, 18.0f, 1.0f, 10.0f);
        eye.closeSubPath();
        eye.addEllipse (7.0f, 7.0f, 6.0f, 6.0f);
        eye.setUsingNonZeroWinding (false); // else the pupil is lost in the fill

        juce::DrawablePath normal, over;
        normal.setPath (eye);
        normal.setFill (juce::Colours::grey);
        over.setPath (eye);
        over.setFill (juce::Colours::white);
        button.setImages (&normal, &over);
    }
} // namespace

StemWaveformComponent::StemWaveformComponent (SModeSegmentModel& segmentModel, int index, juce::Colour colour)
    : stemIndex (index), stemColour (colour), model (segmentModel)
{
    logLine ("constructor stemIndex=" + juce::String (stemIndex));
    setUpButtons();
    setWantsKeyboardFocus (true);
    viewEndSeconds = getStemSeconds (0.0);
}

void StemWaveformComponent::setUpButtons()
{
    for (auto* button : { &soloButton, &muteButton, &linkButton })
    {
        button->setColour (juce::TextButton::buttonColourId, buttonColour);
        button->setColour (juce::TextButton::textColourOffId, juce::Colours::grey);
        addAndMakeVisible (button);
    }

    setEyeIcon (focusButton);
    focusButton.setColour (juce::DrawableButton::backgroundColourId, buttonColour);
    addAndMakeVisible (focusButton);

    soloButton.setTooltip ("Solo this stem (mute all others)");
    muteButton.setTooltip ("Mute this stem");
    linkButton.setTooltip ("Link this stem to others for synchronized editing");
    focusButton.setTooltip ("Focus: expand this stem, hide others");

    soloButton.onClick = [this] { toggleSolo(); };
    muteButton.onClick = [this] { toggleMute(); };
    linkButton.onClick = [this] { juce::NullCheckedInvocation::invoke (onLinkToggled, stemIndex); };
    focusButton.onClick = [this] { juce::NullCheckedInvocation::invoke (onFocusToggled, stemIndex); };
}

void StemWaveformComponent::toggleSolo()
{
    if (const auto* stem = model.getStem (stemIndex))
    {
        model.pushUndoState ("Stem solo");
        model.setSolo (stemIndex, ! stem->solo);
        refreshSoloAndMute();
    }
}

void StemWaveformComponent::toggleMute()
{
    if (const auto* stem = model.getStem (stemIndex))
    {
        model.pushUndoState ("Stem mute");
        model.setMute (stemIndex, ! stem->muted);
        refreshSoloAndMute();
    }
}

void StemWaveformComponent::refreshSoloAndMute()
{
    if (const auto* stem = model.getStem (stemIndex))
    {
        light (soloButton, stem->solo, juce::Colours::yellow);
        light (muteButton, stem->muted, juce::Colours::red);
        repaint();
    }
}

void StemWaveformComponent::refreshLinkButton()
{
    const auto isLinked = model.isLinked (stemIndex);
    light (linkButton, isLinked, juce::Colours::cyan);
    linkButton.setColour (juce::TextButton::buttonColourId, isLinked ? linkedButtonColour : buttonColour);
}

void StemWaveformComponent::resized()
{
    waveformArea = getLocalBounds();
    buttonStripArea = waveformArea.removeFromLeft (buttonStripWidth);

    auto column = buttonStripArea.reduced (2);
    const auto buttonHeight = std::min (maxButtonHeight, column.getHeight() / 4);

    for (auto* button : std::initializer_list<juce::Button*> { &soloButton, &muteButton, &linkButton, &focusButton })
    {
        button->setBounds (column.removeFromTop (buttonHeight));
        column.removeFromTop (1);
    }
}

void StemWaveformComponent::visibilityChanged()
{
    if (isVisible())
        repaint();
}

juce::String StemWaveformComponent::midiNoteToName (int note)
{
    return juce::MidiMessage::getMidiNoteName (note, true, true, 4);
}

//==============================================================================
void StemWaveformComponent::setViewRange (double startSeconds, double endSeconds)
{
    viewStartSeconds = startSeconds;
    viewEndSeconds = endSeconds;
    repaint();
}

void StemWaveformComponent::movePlayhead (double seconds)
{
    for (const auto time : { std::exchange (playheadSeconds, seconds), seconds })
        repaint (timeToPixel (time) - 1, 0, 3, getHeight());
}

double StemWaveformComponent::getStemSeconds (double withoutAudio) const
{
    const auto* stem = model.getStem (stemIndex);
    const auto numFrames = stem != nullptr ? stem->audio->getNumSamples() : 0;
    return numFrames > 0 ? numFrames / smode::sampleRateOf (model) : withoutAudio;
}

int StemWaveformComponent::timeToPixel (double seconds) const
{
    if (! hasView())
        return waveformArea.getX();

    constexpr auto farOutside = 1.0e9;
    const auto offset = (seconds - viewStartSeconds) * waveformArea.getWidth() / getViewSeconds();
    return waveformArea.getX() + (int) std::clamp (offset, -farOutside, farOutside);
}

int StemWaveformComponent::sampleToPixel (juce::int64 sample) const
{
    return timeToPixel ((double) sample / smode::sampleRateOf (model));
}

double StemWaveformComponent::pixelToTime (int x) const
{
    if (! hasView())
        return 0.0;

    return viewStartSeconds + std::clamp ((x - waveformArea.getX()) / (double) waveformArea.getWidth(), 0.0, 1.0) * getViewSeconds();
}

juce::int64 StemWaveformComponent::pixelToSample (int x) const
{
    return (juce::int64) (pixelToTime (x) * smode::sampleRateOf (model));
}

juce::Rectangle<int> StemWaveformComponent::getVisibleBounds (const Segment& segment) const
{
    const auto left = std::max (sampleToPixel (segment.startSample), waveformArea.getX());
    const auto right = std::min (sampleToPixel (segment.endSample), waveformArea.getRight());

    if (right <= waveformArea.getX() || left >= waveformArea.getRight())
        return {};

    return waveformArea.withX (left).withWidth (right - left);
}

//==============================================================================
std::vector<double> StemWaveformComponent::getGridLineTimes() const
{
    std::vector<double> times;

    if (! hasGrid() || getViewSeconds() <= 0.0)
        return times;

    const auto step = 240.0 / (tempoBpm * gridDivision);
    const auto linesBeforeView = std::max (0.0, std::floor ((viewStartSeconds - gridOffsetSeconds) / step));

    for (auto time = gridOffsetSeconds + step * linesBeforeView; time < viewEndSeconds; time += step)
        if (time >= viewStartSeconds)
            times.push_back (time);

    return times;
}

bool StemWaveformComponent::isNearGridLine (int x) const
{
    const auto times = getGridLineTimes();
    return std::any_of (times.begin(), times.end(), [&] (double time) { return std::abs (x - timeToPixel (time)) <= gridReachPixels; });
}

juce::int64 StemWaveformComponent::snapToGrid (juce::int64 sample) const
{
    if (! snapEnabled || freeformEnabled || ! hasGrid())
        return sample;

    const auto sampleRate = smode::sampleRateOf (model);
    const auto step = sampleRate * 240.0 / (tempoBpm * gridDivision);
    const auto offset = sampleRate * gridOffsetSeconds;
    return (juce::int64) (std::round (((double) sample - offset) / step) * step + offset);
}

//==============================================================================
void StemWaveformComponent::startSegmentAnimation (int segmentIndex, double durationSeconds, bool looping)
{
    animations[segmentIndex] = { juce::Time::getMillisecondCounterHiRes(), std::max (minAnimationSeconds, durationSeconds), 0.0f, looping };

    if (! isTimerRunning())
        startTimerHz (animationHz);
}

void StemWaveformComponent::stopSegmentAnimation (int segmentIndex)
{
    animations.erase (segmentIndex);
    repaintSegment (segmentIndex);

    if (animations.empty())
        stopTimer();
}

void StemWaveformComponent::flashSegment (int segmentIndex)
{
    const auto* segment = model.getSegment (stemIndex, segmentIndex);
    const auto seconds = segment != nullptr ? (double) (segment->endSample - segment->startSample) / smode::sampleRateOf (model)
                                            : flashSecondsWithoutSegment;
    startSegmentAnimation (segmentIndex, seconds, false);
}

void StemWaveformComponent::timerCallback()
{
    const auto nowMs = juce::Time::getMillisecondCounterHiRes();

    for (auto entry = animations.begin(); entry != animations.end();)
    {
        auto& animation = entry->second;
        const auto rounds = (nowMs - animation.startMs) * 0.001 / animation.durationSeconds;

        // Counted from the first round, so that the sweep keeps in step with a loop however long it plays.
        animation.progress = (float) (rounds - std::floor (rounds));
        repaintSegment (entry->first);
        entry = rounds < 1.0 || animation.looping ? std::next (entry) : animations.erase (entry);
    }

    if (animations.empty())
        stopTimer();
}

void StemWaveformComponent::repaintSegment (int segmentIndex)
{
    if (const auto* segment = model.getSegment (stemIndex, segmentIndex))
        repaint (getVisibleBounds (*segment).expanded (2, 0));
}

} // namespace kv5
