#pragma once

#include "editor/effects/TableEffect.h"

namespace kv4juce
{

/** What chorus, flanger and phaser share: five parameters, and an engine that prepares itself when a buffer doesn't fit. */
template <typename Engine>
class ModulationEffect : public TableEffect
{
public:
    void prepare (const juce::dsp::ProcessSpec& newSpec) override;
    void reset() override;

protected:
    enum Row { rate, depth, centre, feedback, mix };

    ModulationEffect (const char* effectName, std::vector<ParameterRule> parameterRules);

    void prepareEngine() override;
    void render (juce::AudioBuffer<float>& buffer) override;
    void parameterChanged (size_t row, float oldValue) override;
    virtual void pushParameters();
    virtual void pushParametersAfterPrepare();

    void prepareIfNeeded (const juce::AudioBuffer<float>& buffer);
    void runEngine (juce::AudioBuffer<float>& buffer) noexcept;

    Engine engine;
    const juce::String tag; ///< Begins the trace lines.
};

extern template class ModulationEffect<juce::dsp::Chorus<float>>;
extern template class ModulationEffect<juce::dsp::Phaser<float>>;

class ChorusProcessor final : public ModulationEffect<juce::dsp::Chorus<float>>
{
public:
    ChorusProcessor();

    void process (juce::AudioBuffer<float>& buffer) override;
    void reset() override;

private:
    void render (juce::AudioBuffer<float>& buffer) override;
    void parameterChanged (size_t row, float oldValue) override;
    void pushParameters() override;
    void pushParametersAfterPrepare() override;
};

/** A chorus with a short delay and much feedback. */
class FlangerProcessor final : public ModulationEffect<juce::dsp::Chorus<float>>
{
public:
    FlangerProcessor();
};

class PhaserProcessor final : public ModulationEffect<juce::dsp::Phaser<float>>
{
public:
    PhaserProcessor();

private:
    void render (juce::AudioBuffer<float>& buffer) override;
};

} // namespace kv4juce
