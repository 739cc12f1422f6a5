#include "pages/wavepreview/SlicePanel.h"

namespace kv5
{

static juce::String describeOutcome (const SlicePlan& plan, const PreviewAudio* audio, double speed)
{
    const auto numLoops = plan.getGrid().loops.size();

    if (plan.isAutoMode())
        return "You get every single hit" + (numLoops > 0 ? " and " + countOf (numLoops, "loop") : juce::String()) + ".";

    const auto numSlices = plan.getSlices().size(), numWritten = audio != nullptr ? plan.countWrittenSlices (*audio, speed) : numSlices;
    return "You get " + countOf (numWritten, "slice") + " and " + countOf (numLoops, "loop") + (numWritten < numSlices ? ". Silence is left out." : ".");
}

SlicePanel::SlicePanel()
{
    for (const auto isAuto : { true, false })
        addButton (*modeButtons.add (new juce::TextButton (isAuto ? "AUTO" : "MANUAL")), [this, isAuto] { onMode (isAuto); });

    for (const auto* name : { "1 bar", "1/2 bar", "1 beat", "1/2 beat", "1/4 beat" })
    {
        const auto granularity = (SlicePlan::Granularity) granularityButtons.size();
        addButton (*granularityButtons.add (new juce::TextButton (name)), [this, granularity] { onGranularity (granularity); });
    }

    addButton (zoomButton, [this] { onToggleZoom(); });
    addHint (outcome);
    addHint (hint);
    outcome.setColour (juce::Label::textColourId, WavePreviewLook::text);
}

void SlicePanel::show (const SlicePlan& plan, const PreviewAudio* audio, double speed, bool isZoomed)
{
    const auto isAuto = plan.isAutoMode();
    modeButtons[0]->setToggleState (isAuto, juce::dontSendNotification);
    modeButtons[1]->setToggleState (! isAuto, juce::dontSendNotification);

    for (int i = 0; i < granularityButtons.size(); ++i)
    {
        granularityButtons[i]->setToggleState (i == (int) plan.getGranularity(), juce::dontSendNotification);
        granularityButtons[i]->setEnabled (! isAuto);
    }

    zoomButton.setToggleState (isZoomed, juce::dontSendNotification);
    outcome.setText (describeOutcome (plan, audio, speed), juce::dontSendNotification);
    hint.setText (isAuto ? "Click a loop to hear it, drag its edges to move them, right-drag to erase it."
                         : "Click a slice to hear it, right-drag to join it to the one before.",
                  juce::dontSendNotification);
}

void SlicePanel::layOut (juce::Rectangle<int> area)
{
    constexpr int lineHeight = 19;

    auto row = area.removeFromTop (rowHeight);
    zoomButton.setBounds (underCaption ("VIEW", row.removeFromRight (68)));
    row.removeFromRight (groupGap);
    WavePreviewLook::layOutSegments (modeButtons, underCaption ("MODE", row.removeFromLeft (200)));
    row.removeFromLeft (groupGap);
    WavePreviewLook::layOutSegments (granularityButtons, underCaption ("GRANULARITY", row));

    hint.setBounds (area.removeFromBottom (lineHeight));
    outcome.setBounds (area.removeFromBottom (lineHeight));
}

} // namespace kv5
