#include "editor/EffectProbes.h"

namespace
{
using namespace effectProbes;

struct EffectSoundTests : juce::UnitTest
{
    EffectSoundTests() : UnitTest ("EffectSound", "editor") {}

    void runTest() override
    {
        const RecordedTrace traced;

        testStoredValues();
        testSmallCases();
        testLevels();
        testFilters();
        testTails();
        testGlitches();

        beginTest ("an effect says when it is switched, and only then");
        const auto before = traced.count ("EffectProcessor: Tremolo enabled changed to ON");
        makeEffect ("tremolo")->setEnabled (true);
        expectEquals (traced.count ("EffectProcessor: Tremolo enabled changed to ON"), before + 1);
    }

    void testStoredValues()
    {
        beginTest ("values are limited, rounded and derived as they are set");
        const struct { const char* type; Settings settings; const char* id; float expected; } cases[] {
            { "eq",          { { "mid_gain", -150.0f } },                           "mid_gain", -150.0f },
            { "eq",          { { "mid_gain", 3.0f }, { "mid_gain", NAN } },         "mid_gain", 3.0f },
            { "eq",          { { "Mid_gain", 3.0f } },                              "Mid_gain", 0.0f },
            { "eq6",         { { "mid2_freq", 20000.0f } },                         "mid2_freq", 5000.0f },
            { "limiter",     { { "ceiling", -6.0f } },                              "gain", -3.098f },
            { "limiter",     { { "auto_gain", 0.4f }, { "ceiling", -6.0f } },       "gain", 0.0f },
            { "limiter",     { { "ceiling", -6.0f }, { "auto_gain", 0.5f } },       "gain", -3.098f },
            { "delay",       { { "note_division_index", 2.5f } },                   "note_division_index", 2.0f },
            { "flanger",     { { "feedback", -2.0f } },                             "feedback", -1.0f },
            { "distortion",  { { "limiter_enabled", 0.5f } },                       "limiter_enabled", 0.0f },
            { "rozeru",      { { "noise_type", 1.9f } },                            "noise_type", 1.0f },
            { "pitch_shift", { { "pitch_shift", -0.5f } },                          "pitch_shift", -1.0f },
        };

        for (const auto& c : cases)
            expectWithinAbsoluteError (makeEffect (c.type, c.settings)->getParameter (c.id), c.expected, 0.001f, juce::String (c.type) + " " + c.id);
    }

    void testSmallCases()
    {
        beginTest ("a few samples come out as worked by hand");
        const struct { const char* type; Settings settings; std::vector<float> input, output; } cases[] {
            { "bitcrusher",  { { "bit_depth", 1.0f } },                 { -0.2f, 0.7f, 1 },      { 0, 1, 1 } },
            { "bitcrusher",  { { "sample_rate_reduction", 2.9f } },     { 0.1f, 0.2f, 0.3f, 0.4f }, { 0.1f, 0.1f, 0.3f, 0.3f } },
            { "noise_gate",  {},                                        { 0.2f, -0.3f },         { 0.1f, -0.3f } },
            { "noise_gate",  { { "reduction", 3.0f } },                 { 0.2f },                { 0.02f } },
            { "pitch_shift", { { "pitch_shift", 12.0f } },              { 0, 0.1f, 0.2f, 0.3f }, { 0, 0.2f, 0, 0 } },
            { "pitch_shift", { { "pitch_shift", -12.0f } },             { 0, 1, 0, 0 },          { 0, 0.5f, 1, 0.5f } },
            { "pitch_shift", { { "pitch_shift", -12.0f }, { "alt_algo", 1.0f } }, { 0, 1, 0, 0 }, { 0, 0.5625f, 1, 0.5625f } },
            { "pitch_shift", { { "pitch_shift", 1.0f }, { "formant", 0.01f } }, { 1, 1 },        { 0.9915f, 0.999928f } },
            { "pitch_shift", { { "pitch_shift", 1.0f }, { "formant", 1.0f } },  { 1, 1 },        { 0.15f, 0.2775f } },
            { "pitch_shift", { { "pitch_shift", -1.0f }, { "formant", 1.0f } }, { 1, 1 },        { 0.85f, 0.7225f } },
            { "pitch_shift", { { "pitch_shift", 1.0f }, { "mix", 0.0f } }, { 2, 1 },             { 0.9f, 0.45f } },
            { "pitch_shift", {},                                        { 2, 1 },                { 2, 1 } },
            { "reverse",     {},                                        { 1, 2, 3 },             { 3, 2, 1 } },
            { "reverse",     { { "mode", 2.0f } },                      { 1, 2, 3, 4, 5 },       { 1, 2, 5, 4, 3 } },
            { "reverse",     { { "mode", 1.0f }, { "region_end", 0.5f } },   { 1, 2, 3, 4 },     { 2, 1, 3, 4 } },
            { "reverse",     { { "mode", 1.0f }, { "region_start", 0.8f }, { "region_end", 0.2f } }, { 1, 2, 3, 4 }, { 1, 2, 3, 4 } },
            { "tremolo",     { { "rate", 2.0f }, { "depth", 1.0f }, { "waveform", 1.0f } }, { 1, 1, 1, 1, 1 }, { 0.5f, 1, 1, 1, 0.5f } },
            { "tremolo",     { { "rate", 2.0f }, { "depth", 1.0f }, { "waveform", 3.0f } }, { 1, 1, 1, 1 },    { 0.5f, 0.75f, 1, 1 } },
            { "tremolo",     { { "rate", 2.0f }, { "phase", 0.25f } },  { 1, 1, 1, 1 },          { 1, 1, 0.75f, 1 } },
        };

        for (const auto& c : cases)
            expectLessThan (distance (run (c.type, c.settings, mono (c.input), 8.0), mono (c.output)), 1.0e-5f, "row " + juce::String (&c - cases));
    }

    void testLevels()
    {
        beginTest ("a constant settles at its level; the limiter is there from the first sample");
        const auto settled = [] (const char* type, const Settings& settings, float level, int numSamples)
        {
            return run (type, settings, generate (2, numSamples, [=] (int) { return level; })).getSample (1, numSamples - 1);
        };

        expectWithinAbsoluteError (settled ("compressor", {}, 1.0f, 44100), 0.3548f, 0.0005f);
        expectWithinAbsoluteError (settled ("limiter", {}, 0.01f, 4410), 0.01558f, 0.00001f);
        expectWithinAbsoluteError (settled ("limiter", {}, 0.01f, 1), 0.01558f, 0.00001f);
        expectWithinAbsoluteError (settled ("distortion", { { "limiter_enabled", 0.0f } }, 0.1f, 500), 0.5f * std::tanh (0.55f), 0.0001f);

        beginTest ("the tremolo's stereo phase moves the second channel alone");
        const auto panned = run ("tremolo", { { "waveform", 2.0f }, { "stereo_phase", 0.5f } }, generate (2, 100, [] (int) { return 1.0f; }));
        expectEquals (panned.getSample (0, 50), 1.0f);
        expectEquals (panned.getSample (1, 50), 0.75f);

        beginTest ("a gate stays open within the waves of a bass, and closes once as it fades");
        const auto bass = generate (1, 44100, [] (int i) { return std::exp (-0.00005f * (float) i) * std::cos (0.007f * (float) i); });
        const auto gated = run ("noise_gate", {}, bass);
        auto gain = 1.0f, largestRise = 0.0f;

        for (int i = 0; i < bass.getNumSamples(); ++i)
        {
            if (std::abs (bass.getSample (0, i)) > 0.01f)
            {
                const auto gainBefore = std::exchange (gain, gated.getSample (0, i) / bass.getSample (0, i));
                largestRise = std::max (largestRise, gain - gainBefore);
            }
        }

        expectLessThan (largestRise, 1.0e-5f);
        expectWithinAbsoluteError (gain, 0.5f, 0.01f);

        beginTest ("the added noise follows the signal");
        const auto burst = generate (1, 20000, [] (int i) { return i < 1000 ? 0.5f : 0.0f; });
        const auto noisy = run ("rozeru", {}, burst);
        expectWithinAbsoluteError (distance (noisy, burst), 0.5f * 0.2f * 0.8f, 0.005f);
        expectLessThan (peakOf (noisy, 15000), 1.0e-6f);
    }

    void testFilters()
    {
        beginTest ("every band has its gain at its frequency");
        const struct { const char* type; Settings settings; double hertz; float decibels; } cases[] {
            { "eq",  { { "low_gain", 12.0f } },       200.0,   6.0f },
            { "eq",  { { "mid_gain", -12.0f } },      1000.0, -12.0f },
            { "eq",  { { "high_gain", 12.0f } },      5000.0,  6.0f },
            { "eq6", { { "low_gain", 12.0f } },       80.0,    6.0f },
            { "eq6", { { "low_mid_gain", 9.0f } },    250.0,   9.0f },
            { "eq6", { { "mid1_gain", 9.0f }, { "mid1_freq", 700.0f }, { "mid1_q", 5.0f } }, 700.0, 9.0f },
            { "eq6", { { "mid2_gain", 9.0f } },       1000.0,  9.0f },
            { "eq6", { { "high_mid_gain", 9.0f } },   2000.0,  9.0f },
            { "eq6", { { "high_gain", -12.0f } },     8000.0, -6.0f },
            { "highpass_filter", { { "resonance", 0.9f } }, 20.0,   -39.96f },
            { "highpass_filter", { { "resonance", 0.4f } }, 200.0,  -6.02f },
            { "lowpass_filter",  { { "cutoff", 100.0f }, { "resonance", 0.9f } }, 1000.0, -39.98f },
        };

        for (const auto& c : cases)
        {
            const auto output = run (c.type, c.settings, sine (2, 11025, c.hertz / 44100.0, 0.1f));
            expectWithinAbsoluteError (juce::Decibels::gainToDecibels (peakOf (output, 5000) / 0.1f), c.decibels, 0.1f, "row " + juce::String (&c - cases));
        }
    }

    void testTails()
    {
        beginTest ("the delay repeats at its note length and rings out");
        const auto echoes = run ("delay", {}, impulse (2, 100));
        expectEquals (echoes.getNumSamples(), 100 + 66150);

        for (const auto& [at, level] : { std::pair (0, 0.7f), { 11024, 0.0f }, { 11025, 0.3f }, { 22050, 0.09f } })
            expectWithinAbsoluteError (echoes.getSample (1, at), level, 1.0e-6f);

        const struct { Settings settings; int tail; } tails[] {
            { { { "note_division_index", 7.0f } }, 6 * 167 },
            { { { "note_division_index", 12.0f } }, 6 * 375 },
            { { { "tempo_sync", 0.0f }, { "delay_ms", 10.0f } }, 6 * 10 },
            { { { "note_division_index", 10.0f }, { "bpm", 1.0f }, { "feedback", 0.95f } }, 32 * 4000 },
            { { { "feedback", 0.0f } }, 250 },
            { { { "feedback", 0.0f }, { "tempo_sync", 0.0f }, { "delay_ms", 10.0f } }, 10 },
            { { { "feedback", 0.0f }, { "tempo_sync", 0.0f }, { "delay_ms", 9.0f } }, 0 },
            { { { "extend_tail", 0.0f } }, 0 },
        };

        for (const auto& c : tails)
            expectEquals (run ("delay", c.settings, impulse (1, 10), 1000.0).getNumSamples(), 10 + c.tail);

        beginTest ("the reverb rings out, also behind a sound that ends before its first reflection");
        for (const auto numSamples : { 64, 4410 })
        {
            const auto room = run ("reverb", {}, noise (2, numSamples));
            expectGreaterThan (room.getNumSamples(), 10000);
            expectEquals ((room.getNumSamples() - numSamples) % 256, 0);
            expectLessThan (peakOf (room, room.getNumSamples() - 256), 0.001f);
        }

        expectEquals (run ("reverb", { { "wet_level", 0.0f } }, noise (2, 64)).getNumSamples(), 64);
        expectEquals (run ("reverb", {}, noise (4, 64)).getNumSamples(), 64 + 256);
    }

    void testGlitches()
    {
        beginTest ("the stutter repeats the loudest grain of its region");
        const auto repeats = run ("stutter", { { "tempo_sync", 0.0f }, { "length", 0.4f }, { "chunk_size", 0.08f }, { "position", 0.25f } },
                                  impulse (1, 100, 47), 1000.0);
        expectEquals (distance (repeats, generate (1, 100, [] (int i) { return i == 39 || i == 49 || i == 59 ? 1.0f : i == 69 ? 0.5f : 0.0f; })), 0.0f);

        beginTest ("the tape stop leaves what lies before it, starts dry, slows down and ends in silence");
        const auto slope = generate (1, 10000, [] (int i) { return (float) i / 10000.0f; });
        const auto stopped = run ("tapestop", { { "onset_smoothness", 0.0f } }, slope);
        const auto speed = std::exp (-1.4f), played = 4000.0f * (1.0f - speed) / 2.8f;

        expectEquals (stopped.getSample (0, 6000), 0.6f);
        expectWithinAbsoluteError (stopped.getSample (0, 8000), std::sqrt (speed) * (6000.0f + played) / 10000.0f, 0.001f);
        expectLessThan (peakOf (stopped, 9999), 0.0001f);

        beginTest ("a reversal ends where the sound itself did, but doesn't begin with its attack");
        const struct { Settings settings; int first, last; int firstFrom, lastFrom; } reversals[] {
            { {},                                               0,    9999, 9999, 9999 },
            { { { "mode", 1.0f } },                             0,    9999, 9999, 9999 },
            { { { "mode", 1.0f }, { "region_end", 0.5f } },     0,    4999, 4999, 4999 },
            { { { "mode", 1.0f }, { "region_start", 0.5f } },   5000, 9999, 5000, 9999 },
        };

        for (const auto& c : reversals)
        {
            const auto reversed = run ("reverse", c.settings, slope);

            for (const auto& [at, from] : { std::pair (c.first, c.firstFrom), { c.last, c.lastFrom } })
                expectWithinAbsoluteError (reversed.getSample (0, at), slope.getSample (0, from), 1.0e-6f, "row " + juce::String (&c - reversals));
        }
    }
};

EffectSoundTests effectSoundTests;
} // namespace
