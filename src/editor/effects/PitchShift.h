#pragma once

#include "editor/effects/TableEffect.h"

namespace kv4juce
{

/** Shifts by semitones as a tape would: the buffer is read faster or slower from its start, and keeps its length. */
class PitchShiftProcessor final : public TableEffect
{
public:
    PitchShiftProcessor();

private:
    enum Row { semitones, formant, cubic, mix };

    void prepareEngine() override;
    void render (juce::AudioBuffer<float>& buffer) override;
    void shiftChannel (float* samples, int numSamples, float& formantState) const;

    std::vector<float> formantStates;
};

} // namespace kv4juce
