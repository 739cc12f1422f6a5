#pragma once

#include "core/Juce.h"

namespace kv5
{

/** The settings of the dynamics stages that drums pass before they are sliced. */
struct ProcessingParams
{
    bool gateEnabled = false;
    float gateThreshold = -40.0f; ///< dBFS
    float gateAttack = 10.0f;     ///< ms
    float gateRelease = 50.0f;    ///< ms
    float gateHold = 10.0f;       ///< ms

    bool expanderEnabled = false;
    float expanderThreshold = -36.0f; ///< dBFS
    float expanderRatio = 2.0f;       ///< x:1
    float expanderAttack = 5.0f;      ///< ms
    float expanderRelease = 50.0f;    ///< ms

    bool compressorEnabled = false;
    float compressionAmount = 50.0f; ///< Percent of the squashed signal that is added.

    // Kept with the user's presets; the parallel compression has a fixed curve.
    float compressorThreshold = -24.0f; ///< dB
    float compressorRatio = 4.0f;       ///< x:1
    float compressorAttack = 5.0f;      ///< ms
    float compressorRelease = 80.0f;    ///< ms
    float compressorMakeup = 6.0f;      ///< dB
    float compressorDryWet = 1.0f;      ///< 0 to 1

    bool limiterEnabled = false;
    float limiterCeiling = -0.1f; ///< dBFS
    float limiterRelease = 10.0f; ///< ms

    bool transientEnabled = false;
    float transientAttack = 0.0f;  ///< -1 to 1
    float transientSustain = 0.0f; ///< -1 to 1
};

} // namespace kv5
