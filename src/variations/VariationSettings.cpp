#include "variations/VariationSettings.h"
#include "core/AppAccess.h"
#include "core/AppSettings.h"

namespace kv5
{

namespace
{

constexpr auto defaultEngineKey = "variationDefaultEngine";
constexpr auto mutationRateKey = "variationMutationRate";
constexpr auto mutationStrengthKey = "variationMutationStrength";
constexpr auto preserveADSRKey = "variationPreserveADSR";
constexpr auto impactReverbMixKey = "impact_reverb_mix";

} // namespace

const std::array<EffectSwitch, 25>& EffectSwitch::all()
{
    static constexpr std::array<EffectSwitch, 25> switches { {
        { &EffectToggles::dynamicReverse, "dynamic_effect_reverse", "Dynamic", "Reverse" },
        { &EffectToggles::dynamicPitchShift, "dynamic_effect_pitchshift", "Dynamic", "Pitch Shift" },
        { &EffectToggles::dynamicDistortion, "dynamic_effect_distortion", "Dynamic", "Distortion" },
        { &EffectToggles::dynamicNoise, "dynamic_effect_noise", "Dynamic", nullptr },
        { &EffectToggles::dynamicFreqShift, "dynamic_effect_freqshift", "Dynamic", "Frequency Shift" },
        { &EffectToggles::dynamicTapeStop, "dynamic_effect_tapestop", "Dynamic", "Tape Stop" },
        { &EffectToggles::dynamicStutter, "dynamic_effect_stutter", "Dynamic", "Stutter" },
        { &EffectToggles::dynamicBitcrush, "dynamic_effect_bitcrush", "Dynamic", "Bitcrush" },
        { &EffectToggles::dynamicPitchBend, "dynamic_effect_pitchbend", "Dynamic", "Pitch Bend" },
        { &EffectToggles::dynamicSliceShuffle, "dynamic_effect_sliceshuffle", "Dynamic", "Slice Shuffle" },
        { &EffectToggles::dynamicAmpMod, "dynamic_effect_ampmod", "Dynamic", "Amplitude Modulation" },
        { &EffectToggles::dynamicTimeStretch, "dynamic_effect_timestretch", "Dynamic", nullptr },
        { &EffectToggles::dynamicAmplitude, "dynamic_effect_amplitude", "Dynamic", "Amplitude" },
        { &EffectToggles::creativeReverb, "creative_effect_reverb", "Creative", "Frequency-Aware Reverb" },
        { &EffectToggles::creativeDelay, "creative_effect_delay", "Creative", nullptr },
        { &EffectToggles::creativeChorus, "creative_effect_chorus", "Creative", "Spectral Chorus" },
        { &EffectToggles::impactReverb, "impact_effect_reverb", "Impact", "Reverb" },
        { &EffectToggles::impactDelay, "impact_effect_delay", "Impact", "Delay" },
        { &EffectToggles::impactStereoWidth, "impact_effect_stereowidth", "Impact", "Stereo Width" },
        { &EffectToggles::impactPitchShift, "impact_effect_pitchshift", "Impact", "Pitch Shift" },
        { &EffectToggles::impactReverse, "impact_effect_reverse", "Impact", "Reverse" },
        { &EffectToggles::impactSwell, "impact_effect_swell", "Impact", "Swell" },
        { &EffectToggles::intelligentPreserveTransients, "intelligent_preserve_transients", "Dynamic and Creative", "Preserve Transients" },
        { &EffectToggles::intelligentConstraints, "intelligent_constraints", "Dynamic and Creative", "Constraints" },
        { &EffectToggles::intelligentNormalization, "intelligent_normalization", "Dynamic and Creative", "Normalization" },
    } };

    return switches;
}

VariationSettings VariationSettings::load (const juce::String& fallbackEngine)
{
    VariationSettings loaded;

    withAppSettings ([&] (const juce::PropertiesFile& file)
                     {
                         loaded.defaultEngine = file.getValue (defaultEngineKey, fallbackEngine);
                         loaded.mutationRate = file.getDoubleValue (mutationRateKey, loaded.mutationRate);
                         loaded.mutationStrength = file.getDoubleValue (mutationStrengthKey, loaded.mutationStrength);
                         loaded.preserveADSR = file.getBoolValue (preserveADSRKey, loaded.preserveADSR);
                         loaded.toggles.impactReverbMix = file.getDoubleValue (impactReverbMixKey, loaded.toggles.impactReverbMix);

                         for (const auto& effect : EffectSwitch::all())
                             loaded.toggles.*effect.field = file.getBoolValue (effect.key, true);
                     });

    return loaded;
}

bool VariationSettings::save() const
{
    return withAppSettings ([this] (juce::PropertiesFile& file)
                            {
                                file.setValue (defaultEngineKey, defaultEngine);
                                file.setValue (mutationRateKey, mutationRate);
                                file.setValue (mutationStrengthKey, mutationStrength);
                                file.setValue (preserveADSRKey, preserveADSR);
                                file.setValue (impactReverbMixKey, toggles.impactReverbMix);

                                for (const auto& effect : EffectSwitch::all())
                                    file.setValue (effect.key, toggles.*effect.field);
                            });
}

void VariationSettings::announce() const
{
    if (auto* bus = AppAccess::bus())
        bus->publish ("kv5.variation.settings.changed", makePayload ({ { "mutationRate", mutationRate },
                                                                       { "mutationStrength", mutationStrength },
                                                                       { "preserveADSR", preserveADSR },
                                                                       { "defaultEngine", defaultEngine } }));
}

} // namespace kv5
