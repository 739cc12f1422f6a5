#pragma once

#include "editor/effects/TableEffect.h"

namespace kv4juce
{

/** A feedback delay of up to four seconds, free or in note lengths. Leaves the audio alone until it has been prepared. */
class DelayProcessor final : public TableEffect
{
public:
    DelayProcessor();
    void reset() override { line.reset(); }

private:
    enum Row { delayMs, feedback, mix, tempoSync, bpm, noteDivision, extendTail };

    void prepareEngine() override;
    void render (juce::AudioBuffer<float>& buffer) override;
    double getDelayInSamples() const noexcept;

    juce::dsp::DelayLine<float, juce::dsp::DelayLineInterpolationTypes::Linear> line;
};

/** A room for one or two channels, whose tail rings out behind the sample for up to ten seconds. */
class ReverbProcessor final : public TableEffect
{
public:
    ReverbProcessor();
    void reset() override { engine.reset(); }

private:
    enum Row { roomSize, damping, width, wetLevel, dryLevel };

    void prepareEngine() override;
    void render (juce::AudioBuffer<float>& buffer) override;
    void parameterChanged (size_t, float) override { updateReverbParams(); }
    void updateReverbParams();
    void runEngine (juce::AudioBuffer<float>& buffer, int start, int numSamples) noexcept;
    void appendTail (juce::AudioBuffer<float>& buffer, int shortestTail);

    juce::Reverb engine;
};

} // namespace kv4juce
