#include "pages/smode/SModeMidiLearnOverlay.h"

#include "audio/MidiMappingService.h"
#include "core/AppAccess.h"
#include "core/Text.h"
#include "pages/smode/SegmentAudio.h"

namespace kv5
{
namespace
{
    MidiMappingService* findSampler()
    {
        return AppAccess::service<MidiMappingService> ("midi_mapping");
    }
} // namespace

SModeMidiLearnOverlay::SModeMidiLearnOverlay (EventBus& bus)
{
    setAlwaysOnTop (true);
    setInterceptsMouseClicks (true, false);

    // Its keys go on to the page, so that the computer's keyboard can answer too.
    setWantsKeyboardFocus (true);

    subscription.add (bus, "smode.midi.learn.assigned", [this] (const juce::var& notice) { noteLearned (notice); });
}

void SModeMidiLearnOverlay::show (int stem, int segment, const juce::String& nameOfStem)
{
    stemIndex = stem;
    segmentIndex = segment;
    stemName = nameOfStem;

    if (auto* sampler = findSampler())
        sampler->beginMidiLearnForSMode();

    setVisible (true);
    toFront (true);
    repaint();
    juce::Logger::writeToLog (utf8 ("🎵 [SModeMidiLearn] Overlay shown: ") + smode::describeSegment (stem, segment) + " (" + stemName + ")");
}

void SModeMidiLearnOverlay::dismiss()
{
    if (auto* sampler = findSampler(); sampler != nullptr && sampler->midiLearnMode)
        sampler->endMidiLearn();

    setVisible (false);
    stemIndex = segmentIndex = -1;
}

void SModeMidiLearnOverlay::noteLearned (const juce::var& notice)
{
    const int note = notice.getProperty ("noteNumber", -1);

    if (! isVisible() || ! juce::isPositiveAndBelow (note, 128))
        return;

    juce::Logger::writeToLog (utf8 ("✅ [SModeMidiLearn] Note received: ") + juce::String (note) + " for " + smode::describeSegment (stemIndex, segmentIndex));

    if (onNoteAssigned != nullptr)
        onNoteAssigned (stemIndex, segmentIndex, note);

    dismiss();
}

void SModeMidiLearnOverlay::paint (juce::Graphics& g)
{
    g.fillAll (juce::Colours::black.withAlpha (0.7f));

    const auto panel = getLocalBounds().reduced (getWidth() / 4, getHeight() / 3);
    g.setColour (juce::Colour (0xff1e1e3a));
    g.fillRoundedRectangle (panel.toFloat(), 12.0f);
    g.setColour (juce::Colour (0xff5555aa));
    g.drawRoundedRectangle (panel.toFloat(), 12.0f, 2.0f);

    const struct
    {
        int gapAbove, height;
        juce::String text;
        juce::Colour colour;
        juce::Font font;
    } lines[] {
        { 0, 40, utf8 ("♫"), juce::Colours::white, { 32.0f } },
        { 8, 24, "Press a MIDI key to assign...", juce::Colours::white, { 16.0f, juce::Font::bold } },
        { 12, 20, stemName + " - Segment " + juce::String (segmentIndex + 1), juce::Colours::lightgrey, { 13.0f } },
        { 16, 16, "Click anywhere to cancel", juce::Colours::grey, { 11.0f } },
    };

    auto area = panel.reduced (20);

    for (const auto& line : lines)
    {
        area.removeFromTop (line.gapAbove);
        g.setColour (line.colour);
        g.setFont (line.font);
        g.drawText (line.text, area.removeFromTop (line.height), juce::Justification::centred);
    }
}

} // namespace kv5
