#include "editor/ParameterCatalogue.h"

namespace kv4juce
{
namespace
{
constexpr float fineStep = 0.01f;

ParameterSpec knob (const char* id, const char* label, float lowest, float highest, float initial, const char* unit = "", float step = fineStep)
{
    return { id, label, ParameterType::Knob, lowest, highest, initial, step, unit };
}

ParameterSpec slider (const char* id, const char* label, float lowest, float highest, float initial, const char* unit = "")
{
    return { id, label, ParameterType::Slider, lowest, highest, initial, fineStep, unit };
}

ParameterSpec toggle (const char* id, const char* label, bool isOn)
{
    return { id, label, ParameterType::Toggle, 0.0f, 1.0f, isOn ? 1.0f : 0.0f };
}

ParameterSpec dropdown (const char* id, const char* label, const juce::StringArray& choices)
{
    ParameterSpec spec { id, label, ParameterType::Dropdown };
    spec.choices = choices;
    return spec;
}

std::vector<CatalogueEntry> makeCatalogue()
{
    const auto tempoSync = toggle ("tempo_sync", "Tempo Sync", true);
    const auto bpm = knob ("bpm", "BPM", 1.0f, 300.0f, 120.0f, "", 1.0f);
    const juce::StringArray noteDivisions { "1/4",  "1/6",  "1/8",  "1/16",  "1/32",
                                            "1/4t", "1/6t", "1/8t", "1/16t", "1/32t",
                                            "1/4d", "1/6d", "1/8d", "1/16d", "1/32d" };
    return {
        { "compressor",
          { knob ("threshold", "Threshold", -60.0f, 0.0f, -12.0f, "dB"),
            knob ("ratio", "Ratio", 1.0f, 20.0f, 4.0f, ":1"),
            knob ("attack", "Attack", 0.1f, 100.0f, 10.0f, "ms"),
            knob ("release", "Release", 10.0f, 1000.0f, 100.0f, "ms") } },
        { "eq",
          { knob ("low_gain", "Low", -24.0f, 24.0f, 0.0f, "dB"),
            knob ("mid_gain", "Mid", -24.0f, 24.0f, 0.0f, "dB"),
            knob ("high_gain", "High", -24.0f, 24.0f, 0.0f, "dB") } },
        { "eq6",
          { knob ("low_gain", "Low", -24.0f, 24.0f, 0.0f, "dB"),
            knob ("low_mid_gain", "Low-Mid", -24.0f, 24.0f, 0.0f, "dB"),
            knob ("mid1_gain", "Mid 1", -24.0f, 24.0f, 0.0f, "dB"),
            knob ("mid2_gain", "Mid 2", -24.0f, 24.0f, 0.0f, "dB"),
            knob ("high_mid_gain", "High-Mid", -24.0f, 24.0f, 0.0f, "dB"),
            knob ("high_gain", "High", -24.0f, 24.0f, 0.0f, "dB") } },
        { "limiter",
          { knob ("ceiling", "Ceiling", -20.0f, 0.0f, -0.1f, "dB"),
            knob ("gain", "Gain", -24.0f, 24.0f, 0.0f, "dB"),
            knob ("release", "Release", 1.0f, 1000.0f, 10.0f, "ms"),
            toggle ("auto_gain", "Auto Gain", true) } },
        { "delay",
          { tempoSync,
            bpm,
            dropdown ("note_division_index", "Note Division", noteDivisions),
            knob ("feedback", "Feedback", 0.0f, 0.95f, 0.3f, "%"),
            slider ("mix", "Mix", 0.0f, 1.0f, 0.3f, "%") } },
        { "reverb",
          { knob ("room_size", "Room Size", 0.0f, 1.0f, 0.5f, "%"),
            knob ("damping", "Damping", 0.0f, 1.0f, 0.5f, "%"),
            knob ("width", "Width", 0.0f, 1.0f, 1.0f, "%"),
            slider ("wet_level", "Wet Level", 0.0f, 1.0f, 0.33f, "%"),
            slider ("dry_level", "Dry Level", 0.0f, 1.0f, 0.4f, "%") } },
        { "chorus",
          { knob ("rate", "Rate", 0.1f, 10.0f, 1.0f, "Hz"),
            knob ("depth", "Depth", 0.0f, 1.0f, 0.25f, "%"),
            knob ("centre_delay", "Centre Delay", 1.0f, 20.0f, 7.0f, "ms"),
            knob ("feedback", "Feedback", -1.0f, 1.0f, 0.0f, "%"),
            slider ("mix", "Mix", 0.0f, 1.0f, 0.5f, "%") } },
        { "flanger",
          { knob ("rate", "Rate", 0.1f, 10.0f, 0.5f, "Hz"),
            knob ("depth", "Depth", 0.0f, 1.0f, 1.0f, "%"),
            knob ("centre_delay", "Centre Delay", 1.0f, 10.0f, 2.0f, "ms"),
            knob ("feedback", "Feedback", -1.0f, 1.0f, 0.7f, "%"),
            slider ("mix", "Mix", 0.0f, 1.0f, 0.5f, "%") } },
        { "phaser",
          { knob ("rate", "Rate", 0.1f, 10.0f, 1.0f, "Hz"),
            knob ("depth", "Depth", 0.0f, 1.0f, 1.0f, "%"),
            knob ("centre_frequency", "Centre Freq", 200.0f, 5000.0f, 1300.0f, "Hz"),
            knob ("feedback", "Feedback", -1.0f, 1.0f, 0.7f, "%"),
            slider ("mix", "Mix", 0.0f, 1.0f, 0.5f, "%") } },
        { "bitcrusher",
          { knob ("bit_depth", "Bit Depth", 1.0f, 16.0f, 8.0f, "bits"),
            knob ("sample_rate_reduction", "Sample Rate Reduction", 1.0f, 50.0f, 1.0f, "x"),
            slider ("mix", "Mix", 0.0f, 1.0f, 1.0f, "%") } },
        { "rozeru",
          { slider ("noise_volume", "Noise Volume", 0.0f, 1.0f, 0.2f, "%"),
            knob ("cutoff_freq", "Cutoff Freq", 1000.0f, 20000.0f, 8000.0f, "Hz"),
            slider ("envelope_follow", "Envelope Follow", 0.0f, 1.0f, 0.8f, "%"),
            knob ("noise_type", "Noise Type", 0.0f, 2.0f, 0.0f) } },
        { "distortion",
          { knob ("drive", "Drive", 0.0f, 1.0f, 0.5f, "%"),
            knob ("tone", "Tone", 0.0f, 1.0f, 0.5f, "%"),
            slider ("level", "Level", 0.0f, 1.0f, 0.5f, "%") } },
        { "tremolo",
          { knob ("rate", "Rate", 0.1f, 20.0f, 4.0f, "Hz"),
            slider ("depth", "Depth", 0.0f, 1.0f, 0.5f, "%"),
            knob ("waveform", "Waveform", 0.0f, 3.0f, 0.0f),
            knob ("phase", "Phase", 0.0f, 1.0f, 0.0f),
            knob ("stereo_phase", "Stereo Phase", 0.0f, 1.0f, 0.0f) } },
        { "pitch_shift",
          { knob ("pitch_shift", "Pitch Shift", -24.0f, 24.0f, 0.0f, "semitones", 1.0f),
            knob ("formant", "Formant", 0.0f, 1.0f, 0.0f),
            toggle ("alt_algo", "Alt Algorithm", false),
            slider ("mix", "Mix", 0.0f, 1.0f, 1.0f, "%") } },
        { "stutter",
          { tempoSync,
            bpm,
            dropdown ("note_division_index", "Note Division", noteDivisions),
            knob ("rate", "Legacy Rate", 1.0f, 64.0f, 16.0f),
            slider ("length", "Length", 0.1f, 0.8f, 0.25f, "%"),
            slider ("chunk_size", "Chunk Size", 0.05f, 0.3f, 0.1f, "%"),
            slider ("intensity", "Intensity", 0.0f, 1.0f, 1.0f, "%"),
            slider ("position", "Position", 0.0f, 1.0f, 0.5f, "%") } },
        { "tapestop",
          { tempoSync,
            bpm,
            dropdown ("note_division_index", "Duration Division", noteDivisions),
            slider ("intensity", "Intensity", 0.1f, 1.0f, 0.7f, "%"),
            slider ("duration", "Legacy Duration", 0.1f, 1.0f, 0.4f, "%"),
            slider ("start_position", "Start Position", 0.0f, 1.0f, 1.0f, "%"),
            slider ("fade_in", "Fade In", 0.0f, 0.5f, 0.2f, "%"),
            slider ("onset_smoothness", "Onset Smoothness", 0.0f, 1.0f, 0.3f, "%") } },
        { "reverse",
          { slider ("intensity", "Intensity", 0.0f, 1.0f, 1.0f, "%"),
            dropdown ("mode", "Mode", { "Full", "Region", "Ping-Pong" }),
            slider ("region_start", "Region Start", 0.0f, 1.0f, 0.0f, "%"),
            slider ("region_end", "Region End", 0.0f, 1.0f, 1.0f, "%"),
            slider ("crossfade", "Crossfade", 0.0f, 0.2f, 0.02f, "%") } },
        { "noise_gate",
          { knob ("threshold", "Threshold", 0.01f, 1.0f, 0.3f),
            knob ("reduction", "Reduction", 0.1f, 3.0f, 2.0f),
            slider ("preservation", "Preservation", 0.01f, 0.5f, 0.1f),
            knob ("frequency_focus", "Frequency Focus", 0.1f, 3.0f, 1.5f) } },
        { "highpass_filter",
          { knob ("cutoff", "Cutoff", 20.0f, 8000.0f, 200.0f, "Hz"),
            knob ("resonance", "Resonance", 0.0f, 0.9f, 0.6f),
            slider ("gain", "Gain", -12.0f, 12.0f, 0.0f, "dB") } },
        { "lowpass_filter",
          { knob ("cutoff", "Cutoff", 100.0f, 20000.0f, 8000.0f, "Hz"),
            knob ("resonance", "Resonance", 0.0f, 0.9f, 0.6f),
            slider ("gain", "Gain", -12.0f, 12.0f, 0.0f, "dB") } },
    };
}
} // namespace

const std::vector<CatalogueEntry>& parameterCatalogue()
{
    static const auto catalogue = makeCatalogue();
    return catalogue;
}

const std::vector<ParameterSpec>& parametersOfEffect (const juce::String& effectType)
{
    for (const auto& entry : parameterCatalogue())
        if (entry.effectType == effectType)
            return entry.parameters;

    static const std::vector<ParameterSpec> none;
    return none;
}

} // namespace kv4juce
