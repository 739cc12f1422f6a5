#include "editor/effects/Modulation.h"

#include "editor/effects/EffectTools.h"

namespace kv4juce
{
namespace
{
/** The engines keep several copies of their largest block, so a song goes through them in pieces of this size. */
constexpr size_t engineBlockSize = 512;

/** At 1 the loop loses nothing, and a held note builds up without end. */
constexpr float strongestFeedback = 0.95f;

void setCentre (juce::dsp::Chorus<float>& chorus, float ms, double)
{
    chorus.setCentreDelay (std::min (ms, 99.999f)); // its range leaves out 100
}

void setCentre (juce::dsp::Phaser<float>& phaser, float hertz, double sampleRate)
{
    phaser.setCentreFrequency (std::min (hertz, 0.49f * (float) sampleRate));
}
} // namespace

template <typename Engine>
ModulationEffect<Engine>::ModulationEffect (const char* effectName, std::vector<ParameterRule> parameterRules)
    : TableEffect (effectName, std::move (parameterRules)), tag ("[" + getEffectName().toUpperCase() + "] ")
{
    trace (tag, "Constructor: initialized with default parameters");
}

template <typename Engine>
void ModulationEffect<Engine>::prepare (const juce::dsp::ProcessSpec& newSpec)
{
    traceOffline (tag, "prepare() called with sampleRate=", newSpec.sampleRate, ", maxBlockSize=", newSpec.maximumBlockSize,
                  ", numChannels=", newSpec.numChannels);
    try
    {
        TableEffect::prepare (newSpec);
    }
    catch (const std::exception& error)
    {
        traceOffline (tag, "prepare() exception: ", error.what());
        throw;
    }
}

template <typename Engine>
void ModulationEffect<Engine>::prepareEngine()
{
    engine.prepare ({ getSampleRate(), engineBlockSize, getSpec().numChannels });
    pushParametersAfterPrepare();
    engine.reset(); // ends the glide from the engine's earlier settings
}

template <typename Engine>
void ModulationEffect<Engine>::pushParametersAfterPrepare()
{
    traceOffline (tag, "prepare() completed, updating parameters...");
    pushParameters();
}

template <typename Engine>
void ModulationEffect<Engine>::reset()
{
    if (isPrepared())
        engine.reset();
    else
        trace (tag, "reset() called but ", getEffectName().toLowerCase(), " not prepared");
}

template <typename Engine>
void ModulationEffect<Engine>::parameterChanged (size_t, float)
{
    if (isPrepared())
        pushParameters();
    else
        trace (tag, "Parameter change deferred - ", getEffectName().toLowerCase(), " not prepared yet");
}

template <typename Engine>
void ModulationEffect<Engine>::pushParameters()
{
    engine.setRate (get (rate));
    engine.setDepth (get (depth));
    setCentre (engine, get (centre), getSampleRate());
    engine.setFeedback (juce::jlimit (-strongestFeedback, strongestFeedback, get (feedback)));
    engine.setMix (get (mix));
}

template <typename Engine>
void ModulationEffect<Engine>::render (juce::AudioBuffer<float>& buffer)
{
    prepareIfNeeded (buffer);
    runEngine (buffer);
}

template <typename Engine>
void ModulationEffect<Engine>::prepareIfNeeded (const juce::AudioBuffer<float>& buffer)
{
    const auto last = getSpec();
    const auto numChannels = (juce::uint32) buffer.getNumChannels(), numSamples = (juce::uint32) buffer.getNumSamples();

    if (isPrepared() && numChannels == last.numChannels && numSamples <= last.maximumBlockSize)
        return;

    traceOffline (tag, "Re-prepare needed: prepared(ch=", last.numChannels, ", maxBlock=", last.maximumBlockSize,
                  ") vs buffer(ch=", numChannels, ", block=", numSamples, ")");
    prepare ({ last.sampleRate, std::max (numSamples, last.maximumBlockSize), numChannels });
}

template <typename Engine>
void ModulationEffect<Engine>::runEngine (juce::AudioBuffer<float>& buffer) noexcept
{
    const juce::dsp::AudioBlock<float> whole (buffer);

    for (size_t start = 0; start < whole.getNumSamples(); start += engineBlockSize)
        runInPlace (engine, whole.getSubBlock (start, std::min (engineBlockSize, whole.getNumSamples() - start)));
}

template class ModulationEffect<juce::dsp::Chorus<float>>;
template class ModulationEffect<juce::dsp::Phaser<float>>;

//==============================================================================
ChorusProcessor::ChorusProcessor()
    : ModulationEffect ("Chorus", { { "rate",         1.0f,   0.01f,  20.0f },
                                    { "depth",        0.25f,  0.0f,    1.0f },
                                    { "centre_delay", 7.0f,   1.0f,  100.0f },
                                    { "feedback",     0.0f,  -0.95f,   0.95f },
                                    { "mix",          0.5f,   0.0f,    1.0f } })
{
}

void ChorusProcessor::pushParametersAfterPrepare()
{
    traceOffline (tag, "prepare() completed, now updating parameters...");
    pushParameters();
    traceOffline (tag, "prepare() fully completed");
}

void ChorusProcessor::process (juce::AudioBuffer<float>& buffer)
{
    if (getEnabled() && (buffer.getNumChannels() == 0 || buffer.getNumSamples() == 0))
        traceOffline (tag, "Skipping empty buffer");

    ModulationEffect::process (buffer);
}

void ChorusProcessor::reset()
{
    if (isPrepared())
        trace (tag, "reset() called");

    ModulationEffect::reset();

    if (isPrepared())
        trace (tag, "reset() completed");
}

void ChorusProcessor::render (juce::AudioBuffer<float>& buffer)
{
    prepareIfNeeded (buffer);
    traceOffline (tag, "Processing: rate=", get (rate), "Hz, depth=", get (depth), ", centreDelay=", get (centre),
                  "ms, feedback=", get (feedback), ", mix=", get (mix));

    pushParameters();
    traceOffline (tag, "Parameters updated successfully");

    runEngine (buffer);
    traceOffline (tag, "Processing completed successfully");
}

void ChorusProcessor::parameterChanged (size_t row, float oldValue)
{
    constexpr struct { const char *label, *unit; } wording[] {
        { "Rate", " Hz" }, { "Depth", "" }, { "Centre delay", " ms" }, { "Feedback", "" }, { "Mix", "" }
    };

    trace (tag, wording[row].label, " changed: ", oldValue, " -> ", get (row), wording[row].unit);
    ModulationEffect::parameterChanged (row, oldValue);

    if (isPrepared())
        trace (tag, "Parameters updated successfully");
}

void ChorusProcessor::pushParameters()
{
    traceOffline (tag, "updateChorusParams: rate=", get (rate), ", depth=", get (depth), ", centreDelay=", get (centre),
                  ", feedback=", get (feedback), ", mix=", get (mix));
    ModulationEffect::pushParameters();
    traceOffline (tag, "updateChorusParams: all parameters set successfully");
}

//==============================================================================
FlangerProcessor::FlangerProcessor()
    : ModulationEffect ("Flanger", { { "rate",         0.5f,  0.1f, 10.0f },
                                     { "depth",        1.0f,  0.0f,  1.0f },
                                     { "centre_delay", 2.0f,  1.0f, 10.0f },
                                     { "feedback",     0.7f, -1.0f,  1.0f },
                                     { "mix",          0.5f,  0.0f,  1.0f } })
{
}

//==============================================================================
PhaserProcessor::PhaserProcessor()
    : ModulationEffect ("Phaser", { { "rate",                1.0f,   0.1f,    10.0f },
                                    { "depth",               1.0f,   0.0f,     1.0f },
                                    { "centre_frequency", 1300.0f, 200.0f,  5000.0f },
                                    { "feedback",            0.7f,  -0.95f,    0.95f },
                                    { "mix",                 0.5f,   0.0f,     1.0f } })
{
}

void PhaserProcessor::render (juce::AudioBuffer<float>& buffer)
{
    ModulationEffect::render (buffer);

    if (const auto peak = scaleDownIfHot (buffer))
    {
        engine.reset();
        traceOffline (tag, "Safety clamp triggered: bad=0, peak=", *peak, " -> scaled and reset");
    }
}

} // namespace kv4juce
