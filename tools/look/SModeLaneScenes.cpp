#include "Scene.h"
#include "pages/smode/SequencerLaneComponent.h"
#include "pages/smode/StemWaveformComponent.h"
#include "support/Stems.h"
#include "support/Widgets.h"

namespace
{
using namespace kv5;

constexpr int beatFrames = 22050;
const juce::Colour stemColours[] { juce::Colour (0xffb388ff), juce::Colour (0xffff7043) };

struct DarkPanel : juce::Component
{
    void paint (juce::Graphics& g) override { g.fillAll (juce::Colour (0xff1c1c1c)); }
};

/** Sixteen beats of hits that wander through the spectrum. */
void addHits (SModeSegmentModel& model, const juce::String& name, double lowestHertz)
{
    auto& stem = addStem (model, name, 16 * beatFrames, [=] (int frame)
    {
        return sineAt (frame, lowestHertz * std::pow (3.0, frame / beatFrames % 5)) * std::exp ((float) (frame % beatFrames) / -7000.0f);
    });

    for (int beat = 2; beat < 8; ++beat)
        stem.segments.push_back ({ beat * beatFrames, (beat + 1) * beatFrames, 58 + beat, { beat % 2 }, beat == 4 });
}

void showEveryMark (SequencerLaneComponent& lane)
{
    lane.slots = { { 0, 0, 'A', false, 1.0f, 3.0f, true, 1.0f, 0.0f, 1.0f, 1.0f, 0, 4 },
                   { 1, 1, 'B', false, 1.0f, -2.0f, false, 1.0f, 0.25f, 0.75f, 0.5f, 5, 2 },
                   { 1, 2, 'C', false, 1.0f, 0.0f, false, 1.0f, 0.0f, 1.0f, 1.0f, 8, 1 },
                   { 0, 3, 'D', false, 1.0f, 0.0f, false, 1.0f, 0.0f, 1.0f, 1.0f, 12, 4 } };
    lane.buildSlotComponents();
    lane.setPlayingSlot (3, 0.4f);
    lane.movePlayhead (0.85f);
    lane.setStemDotActive (1, false);
}

const Scene lanes ("smode-lanes", [] (Stage& stage)
{
    SModeSegmentModel model;
    addHits (model, "Vocals", 80.0);
    addHits (model, "Drums", 120.0);
    model.setLinked (0, true);

    DarkPanel panel;
    panel.setSize (1000, 440);
    juce::OwnedArray<StemWaveformComponent> stems;
    juce::OwnedArray<SequencerLaneComponent> sequences;

    for (int i = 0; i < 2; ++i)
    {
        auto* stem = stems.add (new StemWaveformComponent (model, i, stemColours[i]));
        stem->setBounds (8, 8 + i * 104, 984, 100);
        stem->tempoBpm = 120.0;
        stem->gridDivision = 8;
        stem->movePlayhead (5.2);
        stem->refreshLinkButton();
        stem->computeSpectralColors();
        panel.addAndMakeVisible (stem);

        auto* sequence = sequences.add (new SequencerLaneComponent (model, i));
        sequence->setStemInfo (2, [] (int stemIndex) { return stemColours[stemIndex]; });
        sequence->setBounds (8, 216 + i * 110, 984, 106);
        sequence->shuffle();
        panel.addAndMakeVisible (sequence);
    }

    stems[0]->startSegmentAnimation (0, 1.0, true);
    stems[0]->mouseMove (mouseEventAt (*stems[0], { 404, 60 }, 0));
    stems[1]->mouseMove (mouseEventAt (*stems[1], { 746, 60 }, 0));
    findButton (*stems[1], "M").onClick();
    findButton (*sequences[1], "M").onClick();
    showEveryMark (*sequences[0]);

    for (auto* selector : findWidgets<juce::ComboBox> (*sequences[1]))
        selector->setSelectedItemIndex (selector->getNumItems() - 1, juce::sendNotificationSync);

    sequences[1]->shuffle();
    stage.shoot (panel, "smode-lanes");
});
} // namespace
