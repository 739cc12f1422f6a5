#pragma once

#include "processing/ProcessingParams.h"

namespace kv5
{

/** The settings of one stage, by the names that preset files and setters know them by. */
struct ProcessingParamGroup
{
    struct Value
    {
        const char* name;
        float ProcessingParams::*field;

        // What the setters allow.
        float minimum = std::numeric_limits<float>::lowest();
        float maximum = std::numeric_limits<float>::max();
    };

    const char* name;
    bool ProcessingParams::*enabled;
    std::vector<Value> values;
};

inline const ProcessingParamGroup gateParams {
    "gate",
    &ProcessingParams::gateEnabled,
    {
        { "threshold", &ProcessingParams::gateThreshold, -60.0f, 0.0f },
        { "attack", &ProcessingParams::gateAttack, 0.1f, 50.0f },
        { "release", &ProcessingParams::gateRelease, 10.0f, 500.0f },
        { "hold", &ProcessingParams::gateHold, 0.0f, 100.0f },
    },
};

inline const ProcessingParamGroup expanderParams {
    "expander",
    &ProcessingParams::expanderEnabled,
    {
        { "threshold", &ProcessingParams::expanderThreshold, -60.0f, 0.0f },
        { "ratio", &ProcessingParams::expanderRatio, 1.0f, 10.0f },
        { "attack", &ProcessingParams::expanderAttack, 0.1f, 100.0f },
        { "release", &ProcessingParams::expanderRelease, 10.0f, 1000.0f },
    },
};

inline const ProcessingParamGroup compressorParams {
    "compressor",
    &ProcessingParams::compressorEnabled,
    {
        { "amount", &ProcessingParams::compressionAmount, 0.0f, 100.0f },
        { "threshold", &ProcessingParams::compressorThreshold },
        { "ratio", &ProcessingParams::compressorRatio },
        { "attack", &ProcessingParams::compressorAttack },
        { "release", &ProcessingParams::compressorRelease },
        { "makeup", &ProcessingParams::compressorMakeup },
        { "drywet", &ProcessingParams::compressorDryWet },
    },
};

inline const ProcessingParamGroup limiterParams {
    "limiter",
    &ProcessingParams::limiterEnabled,
    {
        { "ceiling", &ProcessingParams::limiterCeiling, -20.0f, 0.0f },
        { "release", &ProcessingParams::limiterRelease, 1.0f, 1000.0f },
    },
};

} // namespace kv5
