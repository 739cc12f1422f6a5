#pragma once

#include "variations/engines/AudioQualityAnalyzer.h"
#include "variations/engines/EngineParameters.h"

namespace kv5
{

/** Narrows the parameters of a dynamic variation to what suits the target: how far a kick may be pitched, how hard a
    hi-hat driven. Missing parameters stay missing, and a value barely out of range is left alone.
*/
class IntelligentParameterConstraints
{
public:
    static void constrainParameters (ParameterMap&, const TransientInfo&, const FrequencyProfile&, const EnvelopeInfo&);

    static void constrainPitchShift (ParameterMap&, const FrequencyProfile&);
    static void constrainTimeStretch (ParameterMap&, const TransientInfo&);
    static void constrainDistortion (ParameterMap&, const FrequencyProfile&);
    static void constrainFreqShift (ParameterMap&, const FrequencyProfile&);
    static void constrainAmpMod (ParameterMap&, const TransientInfo&);

    static void constrainNoise (ParameterMap&);
    static void constrainBitcrush (ParameterMap&);
    static void constrainPitchBend (ParameterMap&);
    static void constrainTapestop (ParameterMap&);
    static void constrainStutter (ParameterMap&);

    static void clampParam (ParameterMap&, const std::string& name, double min, double max);

    static double ratioToSemitones (double ratio) { return 12.0 * std::log2 (ratio); }
    static double semitonesToRatio (double semitones) { return std::exp2 (semitones / 12.0); }
};

} // namespace kv5
