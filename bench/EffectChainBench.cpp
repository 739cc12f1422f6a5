#include "PlayerBench.h"
#include "editor/DynamicEffectsProcessor.h"

namespace
{
using namespace playerBench;

/** Six effects as a drum sound might get them, with the editor's trace kept out of the report. */
struct SixEffects
{
    SixEffects()
    {
        for (const auto* type : { "compressor", "eq6", "distortion", "phaser", "delay", "reverb" })
        {
            chain.addEffect (type, type);
            chain.setEffectEnabled (type, true);
        }

        chain.prepare ({ deviceRate, blockFrames, 2 });
    }

    ~SixEffects() { kv4juce::exchangeTraceSink (previousSink); }

    const kv4juce::TraceSink previousSink = kv4juce::exchangeTraceSink ([] (const std::string&) {});
    kv4juce::DynamicEffectsProcessor chain;
};
} // namespace

static void playSixEditorEffects (benchmark::State& state)
{
    SixEffects effects;
    const auto tone = oneSecondOfStereo();
    juce::AudioBuffer<float> block (2, blockFrames);
    int start = 0;

    for (auto _ : state)
    {
        for (int channel = 0; channel < 2; ++channel)
            block.copyFrom (channel, 0, tone, channel, start, blockFrames);

        effects.chain.processLive (block);
        start = (start + blockFrames) % (tone.getNumSamples() - blockFrames);
    }

    reportShareOfBlock (state);
}
BENCHMARK (playSixEditorEffects)->Unit (benchmark::kMicrosecond);

/** Two seconds of stereo and their tails: what every turn of a knob costs. */
static void renderSixEditorEffects (benchmark::State& state)
{
    SixEffects effects;
    const auto tone = oneSecondOfStereo();

    for (auto _ : state)
    {
        juce::AudioBuffer<float> sample (2, 2 * tone.getNumSamples());

        for (int channel = 0; channel < 2; ++channel)
            for (const auto start : { 0, tone.getNumSamples() })
                sample.copyFrom (channel, start, tone, channel, 0, tone.getNumSamples());

        effects.chain.renderWhole (sample);
    }
}
BENCHMARK (renderSixEditorEffects)->Unit (benchmark::kMillisecond);
