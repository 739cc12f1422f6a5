#include "editor/EffectTypes.h"

#include "editor/ParameterCatalogue.h"
#include "editor/effects/DelayReverb.h"
#include "editor/effects/DynamicsEq.h"
#include "editor/effects/GateFilters.h"
#include "editor/effects/Glitch.h"
#include "editor/effects/Modulation.h"
#include "editor/effects/PitchShift.h"
#include "editor/effects/ToneDrive.h"

namespace kv4juce
{
namespace
{
template <typename Effect>
std::unique_ptr<EffectProcessor> make()
{
    return std::make_unique<Effect>();
}
} // namespace

const std::vector<EffectType>& effectTypes()
{
    static const std::vector<EffectType> types {
        { "compressor",      101, "Compressor",       make<CompressorProcessor>, true },
        { "limiter",         102, "Limiter",          make<LimiterProcessor>, true },
        { "noise_gate",      103, "Noise Gate",       make<NoiseGateProcessor> },
        { "eq",              201, "3-Band EQ",        make<EQProcessor>, true },
        { "eq6",             202, "6-Band EQ",        make<EQ6Processor>, true },
        { "lowpass_filter",  203, "Low-Pass Filter",  make<LowPassFilterProcessor>, true },
        { "highpass_filter", 204, "High-Pass Filter", make<HighPassFilterProcessor>, true },
        { "distortion",      205, "Distortion",       make<DistortionProcessor> },
        { "chorus",          301, "Chorus",           make<ChorusProcessor>, true },
        { "phaser",          302, "Phaser",           make<PhaserProcessor>, true },
        { "flanger",         303, "Flanger",          make<FlangerProcessor>, true },
        { "delay",           304, "Delay",            make<DelayProcessor>, true },
        { "reverb",          305, "Reverb",           make<ReverbProcessor>, true },
        { "rozeru",          306, "RoZeru+",          make<RoZeruProcessor> },
        { "tremolo",         401, "Tremolo",          make<TremoloProcessor> },
        { "pitch_shift",     402, "Pitch Shift",      make<PitchShiftProcessor> },
        { "bitcrusher",      501, "Bitcrusher",       make<BitcrusherProcessor>, true },
        { "stutter",         502, "Stutter",          make<StutterProcessor> },
        { "tapestop",        503, "Tapestop",         make<TapestopProcessor> },
        { "reverse",         504, "Reverse",          make<ReverseProcessor> },
    };

    return types;
}

ParameterValues getInitialParameters (const juce::String& effectType)
{
    ParameterValues values;

    for (const auto& known : effectTypes())
        if (effectType == known.type && known.startsAsShown)
            for (const auto& control : parametersOfEffect (effectType))
                values[control.id] = control.type == ParameterType::Dropdown ? std::floor (control.defaultValue) : control.defaultValue;

    return values;
}

} // namespace kv4juce
