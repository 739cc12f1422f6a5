#include "editor/InitialParameters.h"

namespace kv4juce
{

ParameterValues getInitialParameters (const juce::String& type)
{
    static const std::map<juce::String, ParameterValues> valuesByType {
        { "compressor", { { "threshold", -12.0f }, { "ratio", 4.0f }, { "attack", 10.0f }, { "release", 100.0f } } },
        { "eq", { { "low_gain", 0.0f }, { "mid_gain", 0.0f }, { "high_gain", 0.0f } } },
        { "eq6", { { "low_gain", 0.0f }, { "low_mid_gain", 0.0f }, { "mid1_gain", 0.0f }, { "mid2_gain", 0.0f }, { "high_mid_gain", 0.0f }, { "high_gain", 0.0f } } },
        { "limiter", { { "ceiling", -0.1f }, { "gain", 0.0f }, { "release", 10.0f }, { "auto_gain", 1.0f } } },
        { "delay", { { "tempo_sync", 1.0f }, { "bpm", 120.0f }, { "note_division_index", 0.0f }, { "feedback", 0.3f }, { "mix", 0.3f } } },
        { "reverb", { { "room_size", 0.5f }, { "damping", 0.5f }, { "width", 1.0f }, { "wet_level", 0.33f }, { "dry_level", 0.4f } } },
        { "chorus", { { "rate", 1.0f }, { "depth", 0.25f }, { "centre_delay", 7.0f }, { "feedback", 0.0f }, { "mix", 0.5f } } },
        { "flanger", { { "rate", 0.5f }, { "depth", 1.0f }, { "centre_delay", 2.0f }, { "feedback", 0.7f }, { "mix", 0.5f } } },
        { "phaser", { { "rate", 1.0f }, { "depth", 1.0f }, { "centre_frequency", 1300.0f }, { "feedback", 0.7f }, { "mix", 0.5f } } },
        { "bitcrusher", { { "bit_depth", 8.0f }, { "sample_rate_reduction", 1.0f }, { "mix", 1.0f } } },
    };

    const auto found = valuesByType.find (type);
    return found != valuesByType.end() ? found->second : ParameterValues();
}

} // namespace kv4juce
