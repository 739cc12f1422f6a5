#include "pages/smode/SModePage.h"

namespace kv5
{
namespace
{
    struct Place
    {
        juce::Component& component;
        int width, gapAfter;
    };

    void placeFromLeft (juce::Rectangle<int>& row, std::initializer_list<Place> places)
    {
        for (const auto& place : places)
        {
            place.component.setBounds (row.removeFromLeft (place.width));
            row.removeFromLeft (place.gapAfter);
        }
    }

    void placeFromRight (juce::Rectangle<int>& row, std::initializer_list<Place> places)
    {
        for (const auto& place : places)
        {
            place.component.setBounds (row.removeFromRight (place.width));
            row.removeFromRight (place.gapAfter);
        }
    }
} // namespace

void SModePage::resized()
{
    auto area = getLocalBounds().reduced (8);
    layOutHeader (area.removeFromTop (30));
    area.removeFromTop (4);

    auto footer = area.removeFromBottom (28);
    placeFromRight (footer, { { sequencerLanes.arrangementDragArea, 100, 4 } });
    placeFromLeft (footer, { { smartFillButton, 80, 0 } });
    undoStatusLabel.setBounds (smartFillButton.getRight() + 4, getHeight() - 32, 280, 20);

    if (! stemLanes.getAll().empty())
        layOutLanes (area);

    midiLearnOverlay.setBounds (getLocalBounds());
}

void SModePage::layOutHeader (juce::Rectangle<int> header)
{
    header.removeFromRight (24); // the window's update button stands in this corner
    placeFromRight (header, { { homeButton, 70, 4 }, { tapButton, 36, 3 }, { lockButton, 46, 3 }, { doubleBpmButton, 34, 2 }, { halfBpmButton, 38, 2 },
                              { roundBpmButton, 22, 2 }, { bpmEditor, 52, 2 }, { bpmLabel, 42, 10 }, { gridMenu, 70, 10 } });
    placeFromLeft (header, { { titleLabel, 72, 4 }, { playButton, 30, 4 }, { loopToggle, 76, 6 }, { undoButton, 46, 2 }, { redoButton, 46, 8 },
                             { dawSyncToggle, 55, 0 } });
}

void SModePage::layOutToolbar (juce::Rectangle<int> toolbar)
{
    placeFromRight (toolbar, { { clearAllButton, 58, 4 } });
    placeFromLeft (toolbar, { { addLaneButton, 55, 3 }, { playAllButton, 55, 5 }, { autoSegmentButton, 95, 4 }, { quickAssignButton, 80, 3 },
                              { midiModeButton, 75, 3 }, { linkAllButton, 65, 6 }, { snapToggle, 62, 2 }, { freeformToggle, 52, 4 },
                              { fadeToggle, 52, 4 }, { tipsToggle, 52, 0 } });
}

void SModePage::layOutLanes (juce::Rectangle<int> area)
{
    area.removeFromBottom (4);
    const auto ruler = area.removeFromTop (14);
    area.removeFromTop (2);

    const auto numLanes = (int) sequencerLanes.getAll().size();
    const auto laneHeight = std::clamp ((area.getHeight() / 2 - 28) / std::max (1, numLanes), 50, 140);
    const auto sequencerHeight = numLanes > 0 ? numLanes * (laneHeight + 3) + 25 : 24;

    stemLanes.layOut (ruler, area.removeFromTop (std::max (0, area.getHeight() - sequencerHeight - 8)));
    area.removeFromTop (4);
    layOutToolbar (area.removeFromTop (24));

    for (auto& lane : sequencerLanes.getAll())
    {
        area.removeFromTop (3);
        lane->setBounds (area.removeFromTop (laneHeight));
    }
}

//==============================================================================
void SModePage::paint (juce::Graphics& g)
{
    auto background = juce::ColourGradient::vertical (juce::Colour (0xff3a3a3a), 0.0f, juce::Colour (0xff0a0a0a), (float) getHeight());
    background.addColour (0.5, juce::Colour (0xff1c1c1c));
    g.setGradientFill (background);
    g.fillAll();

    if (! stemLanes.getAll().empty())
        return stemLanes.drawRuler (g, transportRunning ? juce::Colours::lime : juce::Colours::white);

    g.setColour (juce::Colours::grey);
    g.setFont (16.0f);
    g.drawText ("Waiting for stems...", getLocalBounds(), juce::Justification::centred);
}

} // namespace kv5
