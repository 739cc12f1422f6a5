#pragma once

#include "editor/effects/DynamicsEq.h"

namespace kv4juce
{

/** Scales what is softer than the threshold, all channels alike. It opens at once and closes smoothly. */
class NoiseGateProcessor final : public TableEffect
{
public:
    NoiseGateProcessor();
    void reset() override { level = openness = 0.0f; }

private:
    enum Row { threshold, reduction, preservation, frequencyFocus };

    void render (juce::AudioBuffer<float>& buffer) override;

    float level = 0.0f, openness = 0.0f;
};

/** What the high-pass and the low-pass filter share. */
class PassFilterEffect : public FilterBankEffect
{
protected:
    PassFilterEffect (const char* effectName, const ParameterRule& cutoffRule);

    double getCutoff() const noexcept { return get (cutoff); }
    double getQ() const noexcept { return get (resonance) + 0.1; }

private:
    enum Row { cutoff, resonance, gain };
};

class HighPassFilterProcessor final : public PassFilterEffect
{
public:
    HighPassFilterProcessor();

private:
    void updateFilters() override;
};

class LowPassFilterProcessor final : public PassFilterEffect
{
public:
    LowPassFilterProcessor();

private:
    void updateFilters() override;
};

} // namespace kv4juce
