#include "core/Json.h"
#include "pages/smode/SequencerLaneComponent.h"

namespace kv5
{
namespace
{
    juce::var slotToVar (const PatternSlot& slot)
    {
        return jsonObject ({ { "stemIndex", slot.stemIndex },
                             { "segmentIndex", slot.segmentIndex },
                             { "role", (int) slot.role },
                             { "empty", slot.empty },
                             { "velocity", slot.velocity },
                             { "pitch", slot.pitch },
                             { "reverse", slot.reverse },
                             { "probability", slot.probability },
                             { "trimStart", slot.trimStart },
                             { "trimEnd", slot.trimEnd },
                             { "cellSpan", slot.cellSpan },
                             { "startCell", slot.startCell },
                             { "speed", slot.speed },
                             { "baseCells", slot.baseCells } });
    }

    PatternSlot slotFromVar (const juce::var& state, int cellsBefore)
    {
        PatternSlot slot;

        if (! isJsonObject (state))
            return slot;

        slot.stemIndex = state["stemIndex"];
        slot.segmentIndex = state["segmentIndex"];
        slot.role = (char) (int) state["role"];
        slot.empty = state["empty"];
        slot.velocity = state["velocity"];
        slot.pitch = state["pitch"];
        slot.reverse = state["reverse"];
        slot.probability = state["probability"];
        slot.trimStart = state["trimStart"];
        slot.trimEnd = state["trimEnd"];
        slot.cellSpan = state["cellSpan"];
        slot.baseCells = state["baseCells"];

        // Slots stored without these two stand end to end, as a shuffle lays them.
        slot.startCell = state.getProperty ("startCell", cellsBefore);
        slot.speed = state.getProperty ("speed", 1.0);
        return slot;
    }
} // namespace

juce::var SequencerLaneComponent::captureState() const
{
    juce::Array<juce::var> slotStates;

    for (const auto& slot : slots)
        slotStates.add (slotToVar (slot));

    return jsonObject ({ { "patternType", (int) patternType },
                         { "numBars", numBars },
                         { "slotsPerBar", slotsPerBar },
                         { "muted", muted },
                         { "bpm", bpm },
                         { "slots", slotStates } });
}

void SequencerLaneComponent::restoreState (const juce::var& state)
{
    if (! isJsonObject (state))
        return;

    patternType = (PatternGenerator::PatternType) (int) state["patternType"];
    numBars = state["numBars"];
    slotsPerBar = state["slotsPerBar"];
    muted = state["muted"];
    bpm = state["bpm"];
    slots.clear();

    int cellsBefore = 0;

    for (const auto& slotState : jsonElements (state["slots"]))
        cellsBefore += slots.emplace_back (slotFromVar (slotState, cellsBefore)).cellSpan;

    showRestoredState();
}

} // namespace kv5
