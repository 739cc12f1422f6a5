#include "editor/effects/DynamicsEq.h"

#include "editor/effects/EffectTools.h"

namespace kv4juce
{

CompressorProcessor::CompressorProcessor()
    : TableEffect ("Compressor", { { "threshold", -12.0f },
                                   { "ratio",       4.0f },
                                   { "attack",     10.0f },
                                   { "release",   100.0f } })
{
}

void CompressorProcessor::prepareEngine()
{
    updateEngine();
    engine.prepare (getSpec());
}

void CompressorProcessor::updateEngine()
{
    // Files may hold any value. The engine divides by its threshold, and a ratio below 1 expands without bound.
    constexpr float lowestThresholdDb = -180.0f;

    engine.setThreshold (std::max (get (threshold), lowestThresholdDb));
    engine.setRatio (std::max (get (ratio), 1.0f));
    engine.setAttack (get (attack));
    engine.setRelease (get (release));
}

void CompressorProcessor::render (juce::AudioBuffer<float>& buffer)
{
    if (! isPrepared())
        return;

    prepareForChannelsOf (buffer);
    runInPlace (engine, buffer);
}

//==============================================================================
FilterBankEffect::FilterBankEffect (const char* effectName, size_t numBands, std::vector<ParameterRule> parameterRules)
    : TableEffect (effectName, std::move (parameterRules)), bands (numBands)
{
}

void FilterBankEffect::prepareEngine()
{
    for (auto& band : bands)
        band.prepare (getSpec().numChannels);

    updateFilters();
}

void FilterBankEffect::reset()
{
    for (auto& band : bands)
        band.reset();
}

void FilterBankEffect::render (juce::AudioBuffer<float>& buffer)
{
    prepareForChannelsOf (buffer);

    for (auto& band : bands)
        band.process (buffer);
}

//==============================================================================
EQProcessor::EQProcessor()
    : FilterBankEffect ("3-Band EQ", 3, { { "low_gain", 0.0f }, { "mid_gain", 0.0f }, { "high_gain", 0.0f } })
{
}

void EQProcessor::updateFilters()
{
    bands[0].setLowShelf (getSampleRate(), 200.0, 0.7, get (lowGain));
    bands[1].setPeak (getSampleRate(), 1000.0, 1.0, get (midGain));
    bands[2].setHighShelf (getSampleRate(), 5000.0, 0.7, get (highGain));
}

//==============================================================================
namespace
{
constexpr ParameterRule bandGain (const char* id) { return { id, 0.0f, -24.0f, 24.0f }; }
constexpr ParameterRule bandQ (const char* id)    { return { id, 1.0f, 0.1f, 10.0f }; }
} // namespace

EQ6Processor::EQ6Processor()
    : FilterBankEffect ("6-Band EQ", 6, {
          bandGain ("low_gain"),
          bandGain ("high_gain"),
          bandGain ("low_mid_gain"),  { "low_mid_freq",   250.0f,   80.0f,   800.0f }, bandQ ("low_mid_q"),
          bandGain ("mid1_gain"),     { "mid1_freq",      500.0f,  200.0f,  2000.0f }, bandQ ("mid1_q"),
          bandGain ("mid2_gain"),     { "mid2_freq",     1000.0f,  500.0f,  5000.0f }, bandQ ("mid2_q"),
          bandGain ("high_mid_gain"), { "high_mid_freq", 2000.0f, 1000.0f, 10000.0f }, bandQ ("high_mid_q") })
{
}

void EQ6Processor::updateFilters()
{
    constexpr size_t numPeaks = 4, rowsPerPeak = 3;
    constexpr double shelfQ = 0.707;

    bands.front().setLowShelf (getSampleRate(), 80.0, shelfQ, get (lowGain));
    bands.back().setHighShelf (getSampleRate(), 8000.0, shelfQ, get (highGain));

    for (size_t peak = 0; peak < numPeaks; ++peak)
    {
        const auto gainRow = firstPeak + peak * rowsPerPeak, frequencyRow = gainRow + 1, qRow = gainRow + 2;
        bands[1 + peak].setPeak (getSampleRate(), get (frequencyRow), get (qRow), get (gainRow));
    }
}

//==============================================================================
LimiterProcessor::LimiterProcessor()
    : TableEffect ("Limiter", { { "ceiling", -0.1f, -20.0f,    0.0f },
                                { "release", 10.0f,   1.0f, 1000.0f },
                                { "gain",     0.0f, -20.0f,   20.0f },
                                switchRule ("auto_gain", true) })
{
}

void LimiterProcessor::prepareEngine()
{
    // In this order the engine starts at its make-up gain; set afterwards, it would glide there through the first transient.
    engine.setThreshold (get (ceiling));
    engine.setRelease (get (release));
    engine.prepare (getSpec());
}

void LimiterProcessor::render (juce::AudioBuffer<float>& buffer)
{
    if (! isPrepared())
        return;

    prepareForChannelsOf (buffer);
    runInPlace (engine, buffer);
    buffer.applyGain (juce::Decibels::decibelsToGain (get (gain)));
}

void LimiterProcessor::parameterChanged (size_t row, float oldValue)
{
    switch ((Row) row)
    {
        case ceiling:
            engine.setThreshold (get (ceiling));
            trace ("[LIMITER] Ceiling changed: ", oldValue, " -> ", get (ceiling), " dB");

            if (isOn (autoGain))
                lowerGainWithCeiling();

            break;

        case release:
            engine.setRelease (get (release));
            break;

        case gain:
            trace ("[LIMITER] Manual gain set: ", get (gain), " dB");
            break;

        case autoGain:
            if (isOn (autoGain))
                lowerGainWithCeiling();

            break;
    }
}

void LimiterProcessor::lowerGainWithCeiling()
{
    const auto factor = juce::jlimit (0.1f, 1.0f, 1.0f + 0.05f * get (ceiling));

    store (gain, 20.0f * std::log10 (factor));
    trace ("[LIMITER] Auto-gain (inverse): ceiling=", get (ceiling), "dB -> gain=", get (gain), "dB (factor=", factor, ")");
}

} // namespace kv4juce
