#include "pages/smode/StemLanes.h"

#include "core/TaggedLog.h"
#include "core/Text.h"
#include "pages/smode/SModeColours.h"
#include "pages/smode/SegmentAudio.h"

namespace kv5::smode
{
namespace
{
    constexpr TaggedLog logLine { "[SModePage] " };

    /** The buttons at the left of a lane, beside which the ruler's scale begins. */
    constexpr int laneButtonsWidth = 32;
    constexpr int playheadHalfWidth = 5;
    constexpr float dimmedStemAlpha = 0.3f;
} // namespace

void StemLanes::rebuild (SModeSegmentModel& segments, const std::function<void (Lane&)>& wire)
{
    model = &segments;

    while (! lanes.empty())
        lanes.pop_back();

    removedStems.clear();
    focusedStem = -1;
    songOffsetSeconds = 0.0;

    for (int i = 0; i < (int) segments.stems.size(); ++i)
    {
        auto& lane = *lanes.emplace_back (std::make_unique<Lane> (segments, i, colours::ofStem (i)));
        wire (lane);
        page.addAndMakeVisible (lane);

        if (const auto numFrames = segments.getStem (i)->audio->getNumSamples(); numFrames > 0)
            lane.setViewRange (0.0, numFrames / sampleRateOf (segments));

        lane.computeSpectralColorsAsync();
        lane.refreshSoloAndMute();
    }

    showStemLanes();
}

StemLanes::Lane* StemLanes::find (int stemIndex) const
{
    return juce::isPositiveAndBelow (stemIndex, lanes.size()) ? lanes[(size_t) stemIndex].get() : nullptr;
}

void StemLanes::repaint()
{
    for (auto& lane : lanes)
        lane->repaint();
}

void StemLanes::refreshLinkButtons()
{
    for (auto& lane : lanes)
        lane->refreshLinkButton();
}

//==============================================================================
void StemLanes::toggleFocus (int stemIndex)
{
    const auto focuses = stemIndex != focusedStem;
    focusedStem = focuses ? stemIndex : -1;
    logLine (focuses ? "Focused on stem " + juce::String (stemIndex) : utf8 ("Unfocused — showing all non-removed stems"));
    showStemLanes();
}

void StemLanes::remove (int stemIndex)
{
    auto stems = removedStems;
    stems.insert (stemIndex);
    setRemoved (std::move (stems));
}

void StemLanes::setRemoved (std::set<int> stems)
{
    removedStems = std::move (stems);

    // The focus ends with its lane, or none would be left. A stem that is removed already can still get it.
    if (removedStems.count (focusedStem) > 0)
        focusedStem = -1;

    showStemLanes();
}

void StemLanes::showStemLanes()
{
    for (auto& lane : lanes)
        lane->setVisible (focusedStem >= 0 ? lane->stemIndex == focusedStem : removedStems.count (lane->stemIndex) == 0);

    page.resized();
    page.repaint();
}

void StemLanes::highlightStem (int stemIndex)
{
    for (auto& lane : lanes)
        lane->setAlpha (stemIndex < 0 || lane->stemIndex == stemIndex ? 1.0f : dimmedStemAlpha);
}

//==============================================================================
std::vector<StemLanes::Lane*> StemLanes::lanesFollowing (int stemIndex) const
{
    std::vector<Lane*> following;

    if (model != nullptr)
        for (const auto stem : stemsLinkedWith (*model, stemIndex))
            if (auto* lane = find (stem); lane != nullptr && stem != stemIndex)
                following.push_back (lane);

    return following;
}

void StemLanes::shareView (int stemIndex, double startSeconds, double endSeconds)
{
    for (auto* lane : lanesFollowing (stemIndex))
    {
        lane->gridOffsetSeconds = gridOffsetOf (stemIndex);
        lane->setViewRange (startSeconds, endSeconds);
    }

    // The ruler shows the first lane's view.
    page.repaint (rulerBounds.withBottom (stemLanesBottom()));
}

void StemLanes::copyGridOffsetToLinkedLanes (int stemIndex, double offsetSeconds)
{
    for (auto* lane : lanesFollowing (stemIndex))
    {
        lane->gridOffsetSeconds = offsetSeconds;
        lane->repaint();
    }
}

double StemLanes::gridOffsetOf (int stemIndex) const
{
    const auto* lane = find (stemIndex);
    return lane != nullptr ? lane->gridOffsetSeconds : 0.0;
}

void StemLanes::beginGridsAt (double firstBarSeconds)
{
    for (auto& lane : lanes)
        if (! isGridMoved (lane->stemIndex))
            lane->gridOffsetSeconds = firstBarSeconds;

    songOffsetSeconds = firstBarSeconds;
    repaint();
}

//==============================================================================
void StemLanes::layOut (juce::Rectangle<int> rulerArea, juce::Rectangle<int> lanesArea)
{
    constexpr int gap = 4;
    rulerBounds = rulerArea;
    const auto numVisible = std::max (1, (int) std::count_if (lanes.begin(), lanes.end(), [] (const auto& lane) { return lane->isVisible(); }));
    const auto laneHeight = std::max (0, (lanesArea.getHeight() - gap * (numVisible - 1)) / numVisible);

    for (auto& lane : lanes)
    {
        if (lane->isVisible())
        {
            lane->setBounds (lanesArea.removeFromTop (laneHeight));
            lanesArea.removeFromTop (gap);
        }
    }
}

void StemLanes::drawRuler (juce::Graphics& g, juce::Colour playheadColour) const
{
    g.setColour (juce::Colour (0xff1a1a2e));
    g.fillRect (rulerBounds);

    if (const auto x = playheadX())
    {
        const auto area = rulerBounds.toFloat();
        juce::Path marker;
        marker.addTriangle ((float) (*x - playheadHalfWidth), area.getY(), (float) (*x + playheadHalfWidth), area.getY(), (float) *x, area.getBottom());
        g.setColour (playheadColour);
        g.fillPath (marker);

        g.setColour (juce::Colours::white.withAlpha (0.6f));
        g.drawVerticalLine (*x, area.getBottom(), (float) stemLanesBottom());
    }
}

/** The part of the ruler above the waveforms, which spans the view of the first lane. */
juce::Rectangle<int> StemLanes::rulerScale() const
{
    return lanes.empty() ? juce::Rectangle<int>() : rulerBounds.withTrimmedLeft (laneButtonsWidth);
}

/** None while the playhead is out of view. */
std::optional<int> StemLanes::playheadX() const
{
    const auto scale = rulerScale();

    if (scale.isEmpty())
        return {};

    const auto start = lanes.front()->viewStartSeconds, end = lanes.front()->viewEndSeconds;

    if (end <= start || playheadSeconds < start || playheadSeconds > end)
        return {};

    return scale.getX() + (int) ((playheadSeconds - start) * scale.getWidth() / (end - start));
}

/** Hidden lanes keep bounds that may reach into the sequencer. */
int StemLanes::stemLanesBottom() const
{
    const auto last = std::find_if (lanes.rbegin(), lanes.rend(), [] (const auto& lane) { return lane->isVisible(); });
    return last != lanes.rend() ? (*last)->getBottom() : rulerBounds.getBottom();
}

//==============================================================================
void StemLanes::movePlayhead (double seconds)
{
    repaintPlayhead();
    playheadSeconds = seconds;
    repaintPlayhead();

    for (auto& lane : lanes)
        lane->movePlayhead (seconds);
}

void StemLanes::scrubTo (int x)
{
    const auto scale = rulerScale();

    if (scale.isEmpty())
        return;

    const auto fraction = std::clamp ((x - scale.getX()) / (double) scale.getWidth(), 0.0, 1.0);
    movePlayhead (juce::jmap (fraction, lanes.front()->viewStartSeconds, lanes.front()->viewEndSeconds));
}

/** Only the strip around it: a whole page of waveforms is too much for every tick. */
void StemLanes::repaintPlayhead()
{
    constexpr int reach = playheadHalfWidth + 1;

    if (const auto x = playheadX())
        page.repaint (*x - reach, rulerBounds.getY(), 2 * reach, stemLanesBottom() - rulerBounds.getY());
}

} // namespace kv5::smode
