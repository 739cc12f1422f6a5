#pragma once

#include "editor/effects/DelayReverb.h"
#include "editor/effects/DynamicsEq.h"
#include "editor/effects/GateFilters.h"
#include "editor/effects/Glitch.h"
#include "editor/effects/Modulation.h"
#include "editor/effects/PitchShift.h"
#include "editor/effects/ToneDrive.h"

#include <tuple>

namespace kv4juce
{

/** The wave editor's effect chain: a fixed compressor, a fixed 3-band EQ, then the user's effects in their order.

    Every call may come from any thread and takes the chain's lock, which processLive() only tries. The effects that
    findEffect() and the typed getters return have no such guard: hold getLock() to use them while the chain plays.
*/
class DynamicEffectsProcessor
{
public:
    struct EffectEntry
    {
        juce::String effectId;
        juce::String effectType;
        std::unique_ptr<EffectProcessor> processor; ///< Empty for an unknown type.
    };

    DynamicEffectsProcessor() = default;

    /** A disabled effect with its default settings; empty for an unknown type. */
    static std::unique_ptr<EffectProcessor> createEffect (const juce::String& effectType);

    /** An unprepared chain that renders the same signal, for a worker to own. */
    std::unique_ptr<DynamicEffectsProcessor> createCopy() const;

    void prepare (const juce::dsp::ProcessSpec& spec);
    void reset();

    /** Goes on from the state that the last call left. Delay and reverb lengthen the buffer by their tails. */
    void process (juce::AudioBuffer<float>& buffer);

    /** Runs a whole sample, which may grow by tails. Needs no prepare(), and the result depends on nothing that ran before.
        Afterwards the chain is as the last prepare() left it. An effect that throws is skipped.
    */
    void renderWhole (juce::AudioBuffer<float>& sample, double sampleRate);

    /** At the rate of the last prepare(). */
    void renderWhole (juce::AudioBuffer<float>& sample);

    /** For the audio thread: keeps the block's length and never waits, allocates or traces.
        The block stays dry while the chain is unprepared or in use elsewhere.
    */
    void processLive (juce::AudioBuffer<float>& block) noexcept;

    /** Appends a disabled effect, after removing the one that had this id. */
    void addEffect (const juce::String& effectId, const juce::String& effectType);
    void removeEffect (const juce::String& effectId);
    void clearAllEffects();

    void setEffectEnabled (const juce::String& effectId, bool shouldBeEnabled);
    void setEffectParameter (const juce::String& effectId, const juce::String& parameterId, float value);

    EffectProcessor* findEffect (const juce::String& effectId) const;
    juce::StringArray getEffectIds() const;

    const juce::CriticalSection& getLock() const noexcept { return lock; }

    // The chain's own effect of each type, never one of the list. Only the first two are in the signal's way.
    auto* getCompressor() noexcept     { return &std::get<CompressorProcessor> (fixed); }
    auto* getEQ() noexcept             { return &std::get<EQProcessor> (fixed); }
    auto* getEQ6() noexcept            { return &std::get<EQ6Processor> (fixed); }
    auto* getLimiter() noexcept        { return &std::get<LimiterProcessor> (fixed); }
    auto* getDelay() noexcept          { return &std::get<DelayProcessor> (fixed); }
    auto* getReverb() noexcept         { return &std::get<ReverbProcessor> (fixed); }
    auto* getChorus() noexcept         { return &std::get<ChorusProcessor> (fixed); }
    auto* getFlanger() noexcept        { return &std::get<FlangerProcessor> (fixed); }
    auto* getPhaser() noexcept         { return &std::get<PhaserProcessor> (fixed); }
    auto* getBitcrusher() noexcept     { return &std::get<BitcrusherProcessor> (fixed); }
    auto* getRoZeru() noexcept         { return &std::get<RoZeruProcessor> (fixed); }
    auto* getDistortion() noexcept     { return &std::get<DistortionProcessor> (fixed); }
    auto* getTremolo() noexcept        { return &std::get<TremoloProcessor> (fixed); }
    auto* getPitchShift() noexcept     { return &std::get<PitchShiftProcessor> (fixed); }
    auto* getStutter() noexcept        { return &std::get<StutterProcessor> (fixed); }
    auto* getTapestop() noexcept       { return &std::get<TapestopProcessor> (fixed); }
    auto* getReverse() noexcept        { return &std::get<ReverseProcessor> (fixed); }
    auto* getNoiseGate() noexcept      { return &std::get<NoiseGateProcessor> (fixed); }
    auto* getHighPassFilter() noexcept { return &std::get<HighPassFilterProcessor> (fixed); }
    auto* getLowPassFilter() noexcept  { return &std::get<LowPassFilterProcessor> (fixed); }

private:
    template <typename Action> void forEachListedEffect (Action&& action);
    template <typename Action> void forEachEffect (Action&& action);
    template <typename Action> void forEachStage (Action&& action);
    void processLivePiece (juce::AudioBuffer<float>& block, int start, int numSamples) noexcept;

    juce::CriticalSection lock;

    std::vector<EffectEntry> entries;
    juce::dsp::ProcessSpec currentSpec { 44100.0, 512, 2 };
    bool isPrepared = false;
    juce::AudioBuffer<float> livePiece;

    std::tuple<CompressorProcessor, EQProcessor, EQ6Processor, LimiterProcessor, DelayProcessor, ReverbProcessor,
               ChorusProcessor, FlangerProcessor, PhaserProcessor, BitcrusherProcessor, RoZeruProcessor, DistortionProcessor,
               TremoloProcessor, PitchShiftProcessor, StutterProcessor, TapestopProcessor, ReverseProcessor,
               NoiseGateProcessor, HighPassFilterProcessor, LowPassFilterProcessor> fixed;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (DynamicEffectsProcessor)
};

} // namespace kv4juce
