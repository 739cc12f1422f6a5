#pragma once

#include "core/Liveness.h"
#include "pages/smode/ArrangementRender.h"
#include "pages/smode/SModeTempo.h"
#include "pages/smode/SequencerLaneComponent.h"

namespace kv5::smode
{

/** The page's sequencer lanes, up to four: they come and go, are stored, and are rendered one by one or together. */
class SequencerLanes
{
public:
    using Lane = SequencerLaneComponent;

    /** The page becomes the lanes' parent, and is laid out anew when their number changes. */
    SequencerLanes (juce::Component& page, const PageTempo& tempo);

    std::function<void (Lane&)> onAdded; ///< The moment to set its callbacks.
    std::function<void (const Lane&)> onRemoved;

    /** Brings what a host restored before there were stems, and at least one lane. Another song than before empties the lanes. */
    void followStems (SModeSegmentModel&, const juce::File& song);

    /** Null before the first stems, and when there are four already. */
    Lane* add();

    /** The lane outlives the click that removes it. */
    void remove (int position);

    /** Shuffles all lanes or, when there are none, one for each stem. */
    void fill();

    const std::vector<std::unique_ptr<Lane>>& getAll() const noexcept { return lanes; }
    Lane* find (int position) const;
    int positionOf (const Lane&) const;

    juce::Array<juce::var> captureLanes() const;
    void restoreLanes (const juce::Array<juce::var>& states);
    void saveLanesTo (juce::ValueTree&) const;
    void loadLanesFrom (const juce::ValueTree&);

    /** Of all lanes, or of one alone, which then counts as unmuted. */
    Arrangement takeArrangement (const Lane* onlyLane = nullptr) const;

    /** So that nobody drags out what the lanes were before an edit. */
    void invalidateRenders();

private:
    void relayout();
    void wireDragArea (WaveDragArea&, const Lane* onlyLane);
    int numStems() const;

    juce::Component& page;
    const PageTempo& tempo;
    SModeSegmentModel* model = nullptr;
    juce::File songOfSlots; ///< File() while it is still to come.

    std::vector<std::unique_ptr<Lane>> lanes, removedLanes;
    juce::Array<juce::var> pendingLaneStates;
    Liveness alive;

public:
    /** Of all lanes together. The page shows it. Last, because its destructor waits for a render. */
    WaveDragArea arrangementDragArea;

    JUCE_DECLARE_NON_COPYABLE (SequencerLanes)
};

} // namespace kv5::smode
