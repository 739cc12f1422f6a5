#include "editor/InitialParameters.h"

namespace kv4juce
{

ParameterValues getInitialParameters (const juce::String& type, bool isRestoredStrip)
{
    enum Strip { any, first, restored };

    struct Row
    {
        const char* type;
        Strip strip;
        ParameterValues values;
    };

    static const Row rows[] = {
        { "compressor", any, { { "threshold", -12.0f }, { "ratio", 4.0f }, { "attack", 10.0f }, { "release", 100.0f } } },
        { "eq", any, { { "low_gain", 0.0f }, { "mid_gain", 0.0f }, { "high_gain", 0.0f } } },
        { "eq6", any, { { "low_gain", 0.0f }, { "low_mid_gain", 0.0f }, { "mid1_gain", 0.0f }, { "mid2_gain", 0.0f }, { "high_mid_gain", 0.0f }, { "high_gain", 0.0f } } },
        { "limiter", any, { { "ceiling", -0.1f }, { "gain", 0.0f }, { "release", 10.0f }, { "auto_gain", 1.0f } } },
        { "delay", any, { { "tempo_sync", 1.0f }, { "bpm", 120.0f }, { "note_division_index", 0.0f }, { "feedback", 0.3f }, { "mix", 0.3f } } },
        { "reverb", any, { { "room_size", 0.5f }, { "damping", 0.5f }, { "wet_level", 0.33f }, { "dry_level", 0.4f } } },
        { "reverb", first, { { "width", 1.0f } } },
        { "chorus", any, { { "rate", 1.0f }, { "depth", 0.25f }, { "mix", 0.5f } } },
        { "chorus", first, { { "centre_delay", 7.0f }, { "feedback", 0.0f } } },
        { "flanger", any, { { "rate", 0.5f }, { "depth", 1.0f }, { "mix", 0.5f } } },
        { "flanger", first, { { "centre_delay", 2.0f }, { "feedback", 0.7f } } },
        { "phaser", any, { { "rate", 1.0f }, { "depth", 1.0f }, { "mix", 0.5f } } },
        { "phaser", first, { { "centre_frequency", 1300.0f }, { "feedback", 0.7f } } },
        { "bitcrusher", any, { { "bit_depth", 8.0f }, { "sample_rate_reduction", 1.0f }, { "mix", 1.0f } } },
        { "stutter", restored, { { "tempo_sync", 1.0f }, { "bpm", 120.0f }, { "note_division_index", 3.0f }, { "rate", 16.0f },
                                 { "length", 0.25f }, { "chunk_size", 0.1f }, { "intensity", 1.0f }, { "position", 0.5f } } },
        { "tapestop", restored, { { "tempo_sync", 1.0f }, { "bpm", 120.0f }, { "note_division_index", 0.0f }, { "intensity", 0.7f },
                                  { "duration", 0.4f }, { "start_position", 1.0f }, { "fade_in", 0.2f }, { "onset_smoothness", 0.3f } } },
        { "reverse", restored, { { "intensity", 1.0f }, { "mode", 1.0f }, { "region_start", 0.0f }, { "region_end", 1.0f }, { "crossfade", 0.02f } } },
    };

    ParameterValues values;

    for (const auto& row : rows)
        if (type == row.type && (row.strip == any || row.strip == (isRestoredStrip ? restored : first)))
            values.insert (row.values.begin(), row.values.end());

    return values;
}

} // namespace kv4juce
