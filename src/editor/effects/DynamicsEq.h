#pragma once

#include "editor/effects/Biquad.h"
#include "editor/effects/TableEffect.h"

namespace kv4juce
{

/** Leaves the audio alone until it has been prepared. */
class CompressorProcessor final : public TableEffect
{
public:
    CompressorProcessor();
    void reset() override { engine.reset(); }

private:
    enum Row { threshold, ratio, attack, release };

    void prepareEngine() override;
    void render (juce::AudioBuffer<float>& buffer) override;
    void parameterChanged (size_t, float) override { updateEngine(); }
    void updateEngine();

    juce::dsp::Compressor<float> engine;
};

/** An effect that is a row of filters, shaped by its parameters. */
class FilterBankEffect : public TableEffect
{
public:
    void reset() override;

protected:
    FilterBankEffect (const char* effectName, size_t numBands, std::vector<ParameterRule> parameterRules);

    virtual void updateFilters() = 0;

    std::vector<Biquad> bands;

private:
    void prepareEngine() override;
    void render (juce::AudioBuffer<float>& buffer) override;
    void parameterChanged (size_t, float) override { updateFilters(); }
};

/** Low shelf, peak and high shelf at fixed frequencies. */
class EQProcessor final : public FilterBankEffect
{
public:
    EQProcessor();

private:
    enum Row { lowGain, midGain, highGain };

    void updateFilters() override;
};

/** Two fixed shelves around four tunable peaks. */
class EQ6Processor final : public FilterBankEffect
{
public:
    EQ6Processor();

private:
    enum Row { lowGain, highGain, firstPeak };

    void updateFilters() override;
};

/** The engine makes up what it takes away, so a lower ceiling sounds louder; the output gain comes after it.
    Leaves the audio alone until it has been prepared.
*/
class LimiterProcessor final : public TableEffect
{
public:
    LimiterProcessor();
    void reset() override { engine.reset(); }

private:
    enum Row { ceiling, release, gain, autoGain };

    void prepareEngine() override;
    void render (juce::AudioBuffer<float>& buffer) override;
    void parameterChanged (size_t row, float oldValue) override;
    void lowerGainWithCeiling();

    juce::dsp::Limiter<float> engine;
};

} // namespace kv4juce
