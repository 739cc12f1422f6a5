#pragma once

#include "variations/engines/AudioQualityAnalyzer.h"
#include "variations/engines/EngineParameters.h"

namespace kv5
{

/** Narrows the parameters of a creative variation to what suits the target. A missing one is added at its lower bound. */
class CreativeParameterConstraints
{
public:
    static void constrainParameters (ParameterMap&, const FrequencyProfile&, const TransientInfo&, const EnvelopeInfo&);

    static void constrainReverb (ParameterMap&, FrequencyProfile::DrumType, bool hasStrongTransient);
    static void constrainDelay (ParameterMap&, FrequencyProfile::DrumType, const FrequencyProfile&);
    static void constrainChorus (ParameterMap&, FrequencyProfile::DrumType, const FrequencyProfile&);
    static void constrainPitchShift (ParameterMap&, FrequencyProfile::DrumType);
    static void constrainFilter (ParameterMap&, const FrequencyProfile&);
};

} // namespace kv5
