#include "variations/engines/creative/CreativeParameterConstraints.h"
#include "core/TaggedLog.h"
#include "variations/engines/creative/DrumCharacter.h"

namespace kv5
{

namespace
{

using engine::fixed;

constexpr TaggedLog logLine { "[TARGET] " };

/** Returns the new value. */
double constrain (ParameterMap& params, const char* name, DrumCharacter::Bounds bounds)
{
    auto& value = params[name];
    return value = std::clamp (value, bounds.min, bounds.max);
}

} // namespace

void CreativeParameterConstraints::constrainParameters (ParameterMap& params, const FrequencyProfile& profile,
                                                        const TransientInfo& transient, const EnvelopeInfo&)
{
    logLine ("[CreativeConstraints] Applying intelligent parameter constraints...");
    constrainReverb (params, profile.drumType, transient.isStrong);
    constrainDelay (params, profile.drumType, profile);
    constrainChorus (params, profile.drumType, profile);
    constrainPitchShift (params, profile.drumType);
    constrainFilter (params, profile);
    logLine ("[CreativeConstraints] Constraints applied successfully");
}

void CreativeParameterConstraints::constrainReverb (ParameterMap& params, FrequencyProfile::DrumType drum, bool hasStrongTransient)
{
    const auto size = constrain (params, "reverb_size", { 0.2, 0.8 });
    const auto decay = constrain (params, "reverb_decay", DrumCharacter::of (drum).reverbDecay);
    const auto mix = constrain (params, "reverb_mix", { 0.1, hasStrongTransient ? 0.35 : 0.5 });
    logLine ("[Reverb] size=" + fixed (size, 2) + ", decay=" + fixed (decay, 2) + ", mix=" + fixed (mix, 2));
}

void CreativeParameterConstraints::constrainDelay (ParameterMap& params, FrequencyProfile::DrumType drum, const FrequencyProfile&)
{
    const auto milliseconds = constrain (params, "delay_time", { 50.0, 500.0 });
    const auto feedback = constrain (params, "delay_feedback", { 0.2, 0.6 });
    const auto mix = constrain (params, "delay_mix", { 0.15, 0.4 });
    const auto cutoff = constrain (params, "delay_filter_cutoff", DrumCharacter::of (drum).delayCutoffHz);
    logLine ("[Delay] time=" + fixed (milliseconds, 1) + "ms, feedback=" + fixed (feedback, 2) + ", mix=" + fixed (mix, 2)
             + ", filter=" + juce::String (cutoff) + "Hz");
}

void CreativeParameterConstraints::constrainChorus (ParameterMap& params, FrequencyProfile::DrumType drum, const FrequencyProfile&)
{
    const auto rate = constrain (params, "chorus_rate", { 0.3, 3.0 });
    const auto depth = constrain (params, "chorus_depth", DrumCharacter::of (drum).chorusDepth);
    logLine ("[Chorus] rate=" + fixed (rate, 2) + "Hz, depth=" + fixed (depth, 2));
}

void CreativeParameterConstraints::constrainPitchShift (ParameterMap& params, FrequencyProfile::DrumType drum)
{
    logLine ("[PitchShift] ratio=" + fixed (constrain (params, "pitch_shift", DrumCharacter::of (drum).pitchRatio), 2));
}

void CreativeParameterConstraints::constrainFilter (ParameterMap& params, const FrequencyProfile&)
{
    const auto frequency = constrain (params, "filter_freq", { 100.0, 10000.0 });
    const auto resonance = constrain (params, "filter_resonance", { 0.1, 0.6 });
    logLine ("[Filter] freq=" + juce::String (frequency) + "Hz, resonance=" + fixed (resonance, 2));
}

} // namespace kv5
