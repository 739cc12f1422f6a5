#include "variations/engines/SharedEffects.h"
#include "variations/engines/simple/SimpleVariationEngine.h"

namespace kv5
{

namespace
{

constexpr float compressorKnee = 0.5f;
constexpr double lowCrossoverHz = 200.0, highCrossoverHz = 2000.0;

} // namespace

float SimpleVariationEngine::peakAbs (const Buffer& buffer)
{
    return engine::peakOf (buffer);
}

void SimpleVariationEngine::applyAmplitude (Buffer& buffer, double gain)
{
    if (std::abs (gain - 1.0) >= 1.0e-6)
        buffer.applyGain ((float) gain);
}

void SimpleVariationEngine::applyEnvelopeCurve (Buffer& buffer, double curve) const
{
    engine::bendEnvelope (buffer, envelope_, (float) curve);
}

void SimpleVariationEngine::modifyAttackDecay (Buffer& buffer, double attackCurve, double decayCurve) const
{
    engine::bendEnvelope (buffer, envelope_, (float) attackCurve, (float) decayCurve);
}

void SimpleVariationEngine::addShapedNoise (Buffer& buffer, double level) const
{
    const auto length = buffer.getNumSamples();

    if (level <= 0.0 || length == 0)
        return;

    auto meanRms = 0.0f;

    for (int channel = 0; channel < buffer.getNumChannels(); ++channel)
        meanRms += buffer.getRMSLevel (channel, 0, length) / (float) buffer.getNumChannels();

    std::vector<float> noise ((size_t) length);

    for (int channel = 0; channel < buffer.getNumChannels(); ++channel)
    {
        engine::fillWithNoise (noise.data(), length);
        juce::FloatVectorOperations::multiply (noise.data(), envelope_.data(), std::min (noise.size(), envelope_.size()));
        buffer.addFrom (channel, 0, noise.data(), length, (float) level * meanRms);
    }
}

void SimpleVariationEngine::applyHarmonicEmphasis (Buffer& buffer, double hardness)
{
    engine::softClip (buffer, (float) hardness);
}

void SimpleVariationEngine::maybeReverse (Buffer& buffer, double probability)
{
    if (engine::randomUniform() < probability)
        engine::reverse (buffer);
}

void SimpleVariationEngine::applySaturation (Buffer& buffer, double mix)
{
    engine::shapeSamples (buffer, [mix] (float x) { return x + mix * (std::tanh (2.0f * x) - x); });
}

void SimpleVariationEngine::applyHarmonicEnhance (Buffer& buffer, double amount)
{
    engine::shapeSamples (buffer, [gain = (float) (0.3 * amount)] (float x) { return x + gain * std::tanh (3.0f * x); });
}

void SimpleVariationEngine::applyCompression (Buffer& buffer, double ratio)
{
    engine::shapeSamples (buffer, [ratio] (float x)
    {
        const auto excess = std::abs (x) - compressorKnee;
        return excess > 0.0f ? std::copysign (compressorKnee + (float) (excess / ratio), x) : x;
    });
}

void SimpleVariationEngine::applySimpleEQ (Buffer& buffer, double low, double mid, double high) const
{
    const auto dry = engine::copyOf (buffer);

    const auto adjustBand = [&] (double gain, std::initializer_list<engine::FilterDesign> filters)
    {
        auto band = dry;

        for (const auto& filter : filters)
            engine::applyFilter (filter, band);

        for (int channel = 0; channel < buffer.getNumChannels(); ++channel)
            buffer.addFrom (channel, 0, band, channel, 0, buffer.getNumSamples(), (float) (gain - 1.0));
    };

    adjustBand (low, { engine::lowPass (lowCrossoverHz, sampleRate_) });
    adjustBand (mid, { engine::lowPass (highCrossoverHz, sampleRate_), engine::highPass (lowCrossoverHz, sampleRate_) });
    adjustBand (high, { engine::highPass (highCrossoverHz, sampleRate_) });
}

} // namespace kv5
