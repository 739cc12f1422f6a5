#include "sequencer/SequencerGrid.h"

#include "patterns/PatternLibrary.h"

namespace kv5
{
namespace
{
    constexpr int maxStepsTakenFromTrack = 16;

    PatternRow fitInto (int numSteps, const PatternRow& row)
    {
        PatternRow fitted;
        fitted.resize (numSteps);

        for (size_t oldStep = 0; oldStep < row.steps.size(); ++oldStep)
        {
            const auto step = oldStep * fitted.steps.size() / row.steps.size();

            if (row.steps[oldStep] != 0)
                fitted.steps[step] = 1;

            if (row.stepData[oldStep].active)
                fitted.stepData[step] = row.stepData[oldStep];
        }

        return fitted;
    }
} // namespace

SequencerRow::SequencerRow (int numSteps, const juce::String& rowName) : name (rowName), originalName (rowName)
{
    resize (numSteps);
}

int SequencerRow::getGeneralMidiNote (DrumCategory category) noexcept
{
    // In the order of the enumeration.
    constexpr int notes[] = { 36, 38, 42, 50, 49, 54, 75, 0, 0, 51, 39, 0 };
    return notes[(size_t) category < std::size (notes) ? (size_t) category : 0];
}

SequencerRow SequencerRow::fromTrack (const DrumTrack& track, int numSteps)
{
    SequencerRow row (std::min (numSteps, maxStepsTakenFromTrack), track.name);
    row.overwrite (track.steps);
    row.resize (numSteps);
    row.category = track.category;
    row.role = PatternLibrary::categoryToRole (track.category);
    row.midiNote = track.midiNote;
    return row;
}

SequencerRow SequencerRow::fromName (const juce::String& name, int numSteps)
{
    SequencerRow row (numSteps, name);
    row.role = PatternLibrary::parseRole (name);
    row.category = PatternLibrary::roleToCategory (row.role);
    row.midiNote = getGeneralMidiNote (row.category);
    return row;
}

void SequencerRow::setCategory (DrumCategory newCategory) noexcept
{
    if (newCategory != category)
        originalName.clear();

    category = newCategory;
    midiNote = getGeneralMidiNote (category);
}

void SequencerRow::setCell (int step, bool on)
{
    steps[(size_t) step] = on ? 1 : 0;
    stepData[(size_t) step].active = on;

    if (! on)
        removeRoll (step);
}

void SequencerRow::removeRoll (int step)
{
    stepData[(size_t) step].rollStyle = RollStyle::None;
    stepData[(size_t) step].rollCount = 1;
}

void SequencerRow::reset()
{
    std::fill (steps.begin(), steps.end(), 0);
    std::fill (stepData.begin(), stepData.end(), StepData());
    drawn = {};
}

void SequencerRow::overwrite (const StepRow& newSteps, int firstStep)
{
    for (int index = 0; index < (int) newSteps.size() && hasStep (firstStep + index); ++index)
        setCell (firstStep + index, newSteps[(size_t) index] != 0);

    // Else hits that were cleared would come back when the new ones look like them on this grid.
    for (int place = 0; place < drawn.getNumSteps(); ++place)
    {
        if (juce::isPositiveAndBelow (place * getNumSteps() / drawn.getNumSteps() - firstStep, (int) newSteps.size()))
        {
            drawn.steps[(size_t) place] = 0;
            drawn.stepData[(size_t) place] = {};
        }
    }
}

void SequencerRow::setRolls (const std::vector<StepData>& rollData)
{
    for (int step = 0; step < getNumSteps(); ++step)
    {
        removeRoll (step);

        if (isOn (step) && step < (int) rollData.size() && rollData[(size_t) step].hasRoll())
        {
            stepData[(size_t) step] = rollData[(size_t) step];
            stepData[(size_t) step].active = true;
        }
    }
}

int SequencerRow::tile (const RhythmicPattern& pattern, int numBars)
{
    // Written on the pattern's own grid. One that doesn't know it is in sixteenths, unless it fills a bar of this grid
    // or has no whole bars of them.
    const auto numSteps = getNumSteps(), patternSteps = (int) pattern.steps.size();
    const auto isOfThisGrid = pattern.stepsPerBar == 0 && (patternSteps == numSteps / numBars || patternSteps % 16 != 0);
    resize (isOfThisGrid ? numSteps : numBars * validStepsPerBar (pattern.stepsPerBar));
    reset();
    auto numRolls = 0;

    for (size_t step = 0; step < steps.size() && ! pattern.steps.empty(); ++step)
    {
        const auto source = step % pattern.steps.size();

        if (pattern.steps[source] == 0)
            continue;

        steps[step] = 1;

        if (source < pattern.rollData.size() && pattern.rollData[source].hasRoll())
        {
            stepData[step] = pattern.rollData[source];
            stepData[step].sourceStepCount = (juce::uint8) pattern.steps.size();
            stepData[step].active = true;
            ++numRolls;
        }
    }

    resample (numSteps);
    return numRolls;
}

void SequencerRow::resample (int newNumSteps)
{
    const auto shown = fitInto (getNumSteps(), drawn);
    drawn = fitInto (std::lcm (getNumSteps(), std::max (1, drawn.getNumSteps())), drawn);

    for (size_t place = 0; place < drawn.steps.size(); ++place)
    {
        const auto step = place * steps.size() / drawn.steps.size();

        if (steps[step] == shown.steps[step] && stepData[step] == shown.stepData[step])
            continue;

        const auto isOnStep = place * steps.size() % drawn.steps.size() == 0;
        drawn.steps[place] = isOnStep ? steps[step] : 0;
        drawn.stepData[place] = isOnStep ? stepData[step] : StepData();
    }

    static_cast<PatternRow&> (*this) = fitInto (newNumSteps, drawn);
}

void SequencerRow::resize (int numSteps)
{
    if (! steps.empty())
        drawn.resize (drawn.getNumSteps() * numSteps / getNumSteps()); // as many bars, of its own grid

    PatternRow::resize (numSteps);
}

//==============================================================================
const SequencerRow& SequencerGrid::getRow (int row) const noexcept
{
    static const SequencerRow noRow (0, {});
    return hasRow (row) ? (*this)[row] : noRow;
}

bool SequencerGrid::isEmpty() const noexcept
{
    return std::all_of (rows.begin(), rows.end(), [] (const auto& row) { return countHits (row.steps) == 0; });
}

bool SequencerGrid::hasAnySoloed() const noexcept
{
    return std::any_of (rows.begin(), rows.end(), [] (const auto& row) { return row.soloed; });
}

int SequencerGrid::getMillisecondsAfter (int step) const noexcept
{
    const auto stepsPerBeat = std::max ((double) getStepsPerBar() / std::max (beatsPerBar, 1), 1.0);
    const auto straightMs = (int) std::max (60000.0 / (stepsPerBeat * std::max (tempo, 1.0)), 1.0);
    const auto delay = getSwingDelay (1, getSwing());
    return std::max ((int) (straightMs * (step % 2 != 0 ? 1.0 + delay : 1.0 - delay)), 1);
}

void SequencerGrid::nameRows (const juce::StringArray& names)
{
    for (int row = 0; row < getNumRows(); ++row)
        (*this)[row].name = names.size() == getNumRows() ? names[row] : SequencerRow::getDefaultName (row);
}

void SequencerGrid::emptyRows (int numRows)
{
    rows.resize ((size_t) std::max (numRows, 1), SequencerRow (numSteps, {}));

    for (auto& row : rows)
    {
        row.reset();
        row.file = juce::File();
    }
}

void SequencerGrid::setTempo (double bpm) noexcept
{
    if (! std::isnan (bpm))
        tempo = juce::jlimit (20.0, 400.0, bpm);
}

void SequencerGrid::resample (int newNumSteps)
{
    numSteps = newNumSteps;

    for (auto& row : rows)
        row.resample (numSteps);
}

void SequencerGrid::setBars (int newBars)
{
    numSteps = std::max (getStepsPerBar(), 1) * newBars;
    bars = newBars;

    for (auto& row : rows)
        row.resize (numSteps);
}

} // namespace kv5
