#pragma once

#include "patterns/StepPattern.h"

namespace kv5
{

/** One instrument of the step sequencer: its hits, its sample and its settings. Every step has its data. */
struct SequencerRow : PatternRow
{
    static constexpr float minVolumeDb = -24.0f, maxVolumeDb = 6.0f;

    SequencerRow (int numSteps, const juce::String& rowName);

    /** Has the track's first sixteen steps. */
    static SequencerRow fromTrack (const DrumTrack& track, int numSteps);

    /** Role, category and note go by the words in the name. */
    static SequencerRow fromName (const juce::String& name, int numSteps);

    static juce::String getDefaultName (int rowIndex) { return "Row " + juce::String (rowIndex + 1); }
    static int getGeneralMidiNote (DrumCategory category) noexcept;

    float getGain() const noexcept { return juce::Decibels::decibelsToGain (volumeDb); }

    /** The note follows, and the row is no longer the one that was made for its first drum. */
    void setCategory (DrumCategory newCategory) noexcept;

    /** These two need a step of the row. Switching off also takes the roll away. */
    void setCell (int step, bool on);
    void removeRoll (int step);

    /** Rests with plain details. */
    void reset();

    /** Sets the cells from `firstStep` on, as far as both reach. A roll stays where its cell stays on. */
    void overwrite (const StepRow& newSteps, int firstStep = 0);

    /** Gives the hits these rolls, and none to those that have none here. */
    void setRolls (const std::vector<StepData>& rollData);

    /** Repeats the pattern and its rolls, at its own speed, over the row's bars. Returns the number of rolls. */
    int tile (const RhythmicPattern& pattern, int numBars);

    /** Shows every hit at its place in time, as near as the new number of steps allows. The place itself only changes with
        an edit of its cell, so that neither a look at another grid nor an edit there moves the other hits.
    */
    void resample (int newNumSteps);

    /** Cuts steps off the end or adds rests. */
    void resize (int numSteps);

    juce::String name;         ///< Becomes that of every sample that the row is given.
    juce::String originalName; ///< Stays until the row becomes another drum's.
    juce::File file;
    juce::Colour colour = juce::Colours::cyan;
    int sampleIndex = -1; ///< Of the file in the browser's list.
    DrumCategory category = DrumCategory::Other;
    PatternRole role = PatternRole::Kick;
    int midiNote = getGeneralMidiNote (category);
    float volumeDb = 0.0f;
    float highlight = 0.0f; ///< Fades from 1 to 0.
    bool locked = false, soloed = false;
    PatternRow drawn; ///< The hits at their places, as resample() last left them.
};

/** The pattern that the step sequencer edits. A plain value: a render works on a copy. */
struct SequencerGrid
{
    static constexpr int maxBars = 4;
    static constexpr double minTempo = 30.0, maxTempo = 300.0; ///< Of what isn't typed.

    int getNumRows() const noexcept { return (int) rows.size(); }
    int getStepsPerBar() const noexcept { return numSteps / bars; }
    int getNumBeats() const noexcept { return bars * beatsPerBar; }
    double getSeconds() const noexcept { return getNumBeats() * 60.0 / tempo; }

    /** As it is heard: none where a beat has an odd number of steps, since every second step would then drag beats along. */
    double getSwing() const noexcept { return getStepsPerBar() / std::max (beatsPerBar, 1) % 2 == 0 ? swing : 0.0; }

    bool hasRow (int row) const noexcept { return juce::isPositiveAndBelow (row, getNumRows()); }
    bool hasCell (int row, int step) const noexcept { return hasRow (row) && (*this)[row].hasStep (step); }

    SequencerRow& operator[] (int row) noexcept { return rows[(size_t) row]; }
    const SequencerRow& operator[] (int row) const noexcept { return rows[(size_t) row]; }

    /** For readers: outside the grid a row without steps, name and file. */
    const SequencerRow& getRow (int row) const noexcept;

    bool isEmpty() const noexcept;
    bool hasAnySoloed() const noexcept;

    /** How long the editor's own clock waits after that step. */
    int getMillisecondsAfter (int step) const noexcept;

    /** Numbers the rows unless there is one name for each. */
    void nameRows (const juce::StringArray& names);

    /** Takes all cells and files away. The other settings stay with the rows that stay. */
    void emptyRows (int numRows);

    /** Limited to what can be played. NaN changes nothing. */
    void setTempo (double bpm) noexcept;

    /** Changes the resolution: the pattern lasts as long as before. */
    void resample (int newNumSteps);

    /** Changes the length: the steps of a bar stay. */
    void setBars (int newBars);

    std::vector<SequencerRow> rows;
    int numSteps = 16; ///< Of every row, over all bars. At least 1.
    int bars = 1;
    int beatsPerBar = 4;
    double tempo = 120.0;
    double swing = 0.0; ///< In percent, as the user has set it.
};

} // namespace kv5
