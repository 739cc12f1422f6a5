#include "variations/engines/dynamic/IntelligentParameterConstraints.h"
#include "core/TaggedLog.h"
#include "core/Text.h"

namespace kv5
{

namespace
{

using engine::fixed;

constexpr TaggedLog logLine { "[TARGET] " };

/** A parameter whose range depends on the target. */
struct Rule
{
    const char* name;
    const char* tag;
    double tolerance = 0.01;
    int numDecimals = 3;
    const char* unit = "";
};

struct Limits
{
    double min, max;
    const char* description; ///< UTF-8.
};

constexpr Rule pitchShift { "pitch_shift", "[PitchShift] " };
constexpr Limits kickSemitones { -2.0, 1.0, "Kick: constrained to -2/+1 semitones" };
constexpr Limits metalSemitones { -1.0, 1.0, "Hi-hat/Cymbal: constrained to ±1 semitone" };
constexpr Limits generalSemitones { -3.0, 3.0, "General: constrained to ±3 semitones" };

constexpr Rule timeStretch { "time_stretch", "[TimeStretch] " };
constexpr Limits strongStretch { 0.95, 1.05, "Strong transient: using tight range (0.95-1.05)" };
constexpr Limits generalStretch { 0.9, 1.1, "General: using normal range (0.9-1.1)" };

constexpr Rule distortion { "distortion", "[Distortion] " };
constexpr Limits kickDistortion { 0.0, 0.4, "Kick: max 0.4" };
constexpr Limits metalDistortion { 0.0, 0.15, "Hi-hat/Cymbal: max 0.15" };
constexpr Limits generalDistortion { 0.0, 0.3, "General: max 0.3" };

constexpr Rule freqShift { "freq_shift", "[FreqShift] ", 1.0, 1, "Hz" };
constexpr Limits metalShift { -50.0, 50.0, "Hi-hat/Cymbal: ±50Hz" };
constexpr Limits generalShift { -100.0, 100.0, "General: ±100Hz" };

constexpr Rule ampModDepth { "amp_mod_depth", "[AmpMod] " };
constexpr Limits strongDepth { 0.2, 0.4, "Strong transient: depth 0.2-0.4" };
constexpr Limits generalDepth { 0.2, 0.6, "General: depth 0.2-0.6" };

Limits byDrum (const FrequencyProfile& profile, Limits kick, Limits metal, Limits general)
{
    if (profile.drumType == FrequencyProfile::KICK)
        return kick;

    return profile.drumType == FrequencyProfile::HIHAT || profile.drumType == FrequencyProfile::CYMBAL ? metal : general;
}

/** The remark, if any, tells the log more about a new value. */
void constrain (ParameterMap& params, const Rule& rule, const Limits& limits, juce::String (*remarkOn) (double) = nullptr)
{
    const auto found = params.find (rule.name);

    if (found == params.end())
        return;

    logLine (rule.tag + utf8 (limits.description));

    auto& value = found->second;
    const auto clamped = std::clamp (value, limits.min, limits.max);

    if (std::abs (clamped - value) <= rule.tolerance)
        return;

    logLine (rule.tag + ("Adjusted from " + fixed (value, rule.numDecimals)) + rule.unit + " to " + fixed (clamped, rule.numDecimals)
             + rule.unit + (remarkOn != nullptr ? remarkOn (clamped) : juce::String()));
    value = clamped;
}

} // namespace

void IntelligentParameterConstraints::constrainParameters (ParameterMap& params, const TransientInfo& transient,
                                                           const FrequencyProfile& profile, const EnvelopeInfo&)
{
    logLine ("[IntelligentConstraints] Applying intelligent parameter constraints...");
    constrainPitchShift (params, profile);
    constrainTimeStretch (params, transient);
    constrainDistortion (params, profile);
    constrainFreqShift (params, profile);
    constrainAmpMod (params, transient);
    constrainNoise (params);
    constrainBitcrush (params);
    constrainPitchBend (params);
    constrainTapestop (params);
    constrainStutter (params);
    logLine ("[IntelligentConstraints] Constraints applied successfully");
}

void IntelligentParameterConstraints::constrainPitchShift (ParameterMap& params, const FrequencyProfile& profile)
{
    const auto semitones = byDrum (profile, kickSemitones, metalSemitones, generalSemitones);

    constrain (params, pitchShift, { semitonesToRatio (semitones.min), semitonesToRatio (semitones.max), semitones.description },
               [] (double ratio) { return " (" + fixed (ratioToSemitones (ratio), 1) + " semitones)"; });
}

void IntelligentParameterConstraints::constrainTimeStretch (ParameterMap& params, const TransientInfo& transient)
{
    constrain (params, timeStretch, transient.isStrong ? strongStretch : generalStretch);
}

void IntelligentParameterConstraints::constrainDistortion (ParameterMap& params, const FrequencyProfile& profile)
{
    constrain (params, distortion, byDrum (profile, kickDistortion, metalDistortion, generalDistortion));
}

void IntelligentParameterConstraints::constrainFreqShift (ParameterMap& params, const FrequencyProfile& profile)
{
    constrain (params, freqShift, byDrum (profile, generalShift, metalShift, generalShift));
}

void IntelligentParameterConstraints::constrainAmpMod (ParameterMap& params, const TransientInfo& transient)
{
    constrain (params, ampModDepth, transient.isStrong ? strongDepth : generalDepth);
}

void IntelligentParameterConstraints::constrainNoise (ParameterMap& params)
{
    clampParam (params, "noise_level", 0.0, 0.1);
}

void IntelligentParameterConstraints::constrainBitcrush (ParameterMap& params)
{
    clampParam (params, "bit_depth", 8.0, 14.0);
    clampParam (params, "sample_rate_reduction", 0.4, 0.8);
}

void IntelligentParameterConstraints::constrainPitchBend (ParameterMap& params)
{
    clampParam (params, "pitch_bend_amount", -6.0, 6.0);
}

void IntelligentParameterConstraints::constrainTapestop (ParameterMap& params)
{
    clampParam (params, "tapestop_intensity", 0.4, 0.8);
    clampParam (params, "tapestop_duration", 0.2, 0.4);
}

void IntelligentParameterConstraints::constrainStutter (ParameterMap& params)
{
    clampParam (params, "stutter_length", 0.15, 0.5);
}

void IntelligentParameterConstraints::clampParam (ParameterMap& params, const std::string& name, double min, double max)
{
    const auto found = params.find (name);

    if (found == params.end())
        return;

    auto& value = found->second;

    if (const auto clamped = value < min ? min : std::min (value, max); std::abs (clamped - value) > 0.001)
    {
        logLine ("[" + juce::String (name) + "] Clamped from " + fixed (value, 3) + " to " + fixed (clamped, 3));
        value = clamped;
    }
}

} // namespace kv5
