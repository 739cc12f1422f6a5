#include "editor/EffectProbes.h"
#include "editor/ParameterCatalogue.h"

namespace
{
using namespace kv4juce;
using namespace effectProbes;

constexpr double sineHertz = 110.0;

struct Extreme
{
    const char* id;
    float value;
};

/** Both ends of every parameter: of its range, or of its control where the effect sets no limit. */
std::vector<Extreme> extremesOf (const CatalogueEntry& entry)
{
    const auto effect = makeEffect (entry.effectType);
    std::vector<Extreme> extremes;

    for (auto rule : static_cast<const TableEffect&> (*effect).getParameterRules())
    {
        for (const auto& control : entry.parameters)
            if (control.id == rule.id && rule.highest > 1.0e9f)
                std::tie (rule.lowest, rule.highest) = std::pair (control.minValue, control.maxValue);

        extremes.push_back ({ rule.id, rule.lowest });
        extremes.push_back ({ rule.id, rule.highest });
    }

    return extremes;
}

/** A sine that comes and goes smoothly, so that every edge in the output is the effect's. */
Audio swellingSine (int numSamples, double sampleRate)
{
    auto audio = sine (2, numSamples, sineHertz / sampleRate, 0.5f);
    audio.applyGainRamp (0, numSamples / 8, 0.0f, 1.0f);
    audio.applyGainRamp (numSamples - numSamples / 8, numSamples / 8, 1.0f, 0.0f);
    return audio;
}

/** The largest step from one sample to the next, in steps of the test sine at the same level. */
double steepnessOf (const Audio& audio, double sampleRate)
{
    auto largestStep = 0.0f;

    for (int channel = 0; channel < audio.getNumChannels(); ++channel)
    {
        const auto* samples = audio.getReadPointer (channel);

        for (int i = 1; i < audio.getNumSamples(); ++i)
            largestStep = std::max (largestStep, std::abs (samples[i] - samples[i - 1]));
    }

    return largestStep / (std::max (0.5f, peakOf (audio)) * juce::MathConstants<double>::twoPi * sineHertz / sampleRate);
}

/** How steep the output may get. A click is a hundred times steeper than the sine at the higher rates. */
double allowedSteepness (const juce::String& type, const Extreme& extreme)
{
    const auto is = [&] (const char* effectType, const char* id) { return type == effectType && juce::String (extreme.id) == id; };
    const auto edgesAreItsSound = juce::StringArray { "bitcrusher", "rozeru", "noise_gate", "stutter" }.contains (type)
                               || (is ("tremolo", "waveform") && extreme.value > 1.0f)
                               || (is ("reverse", "mode") && extreme.value > 1.0f);

    if (edgesAreItsSound)
        return INFINITY;

    return type == "distortion" ? 30.0 : 4.5; // two octaves up are four times as steep
}

struct EffectRackTests : juce::UnitTest
{
    EffectRackTests() : UnitTest ("EffectRack", "editor") {}

    void runTest() override
    {
        const RecordedTrace traced;

        beginTest ("no parameter at either end gives NaN, a runaway level or a click");
        for (const double sampleRate : { 8000.0, 44100.0, 96000.0 })
            for (const auto& entry : parameterCatalogue())
                measure (entry, sampleRate);

        beginTest ("values from a damaged file give a finite sound");
        for (const auto& entry : parameterCatalogue())
            for (const auto& control : entry.parameters)
                for (const auto value : { -1.0e30f, 0.0f, 1.0e30f, NAN, INFINITY })
                    expect (std::isfinite (peakOf (run (entry.effectType, { { control.id.toRawUTF8(), value } }, impulse (1, 400, 9), 8000.0))),
                            entry.effectType + " " + control.id + " " + juce::String (value));

        beginTest ("a held note does not build up in a flanger at full feedback");
        expectLessThan (peakOf (run ("flanger", { { "feedback", -1.0f }, { "depth", 0.0f } }, sine (1, 16000, 1.0 / 17.0, 0.1f), 8000.0)), 1.1f);

        beginTest ("prepare forgets what was played; a disabled effect touches nothing; any size of buffer will do");
        for (const auto& entry : parameterCatalogue())
            checkLifecycle (entry.effectType);

        beginTest ("every effect has one set of controls, and each of them reaches a parameter of its own");
        for (const auto& entry : parameterCatalogue())
            checkControls (entry);

        expect (parametersOfEffect ("Compressor").empty());
        expectEquals (parametersOfEffect ("delay")[2].choices[14], juce::String ("1/32d"));
    }

    void measure (const CatalogueEntry& entry, double sampleRate)
    {
        constexpr float loudest = 8.0f; // the test signals, lifted by an EQ band's 24 dB
        const auto numSamples = (int) (0.1 * sampleRate);
        const auto click = impulse (2, numSamples, numSamples / 2), tone = swellingSine (numSamples, sampleRate), hiss = noise (2, numSamples);

        for (const auto& extreme : extremesOf (entry))
        {
            const auto what = entry.effectType + " " + extreme.id + " " + juce::String (extreme.value) + " at " + juce::String (sampleRate);
            const auto runOn = [&] (const Audio& input) { return run (entry.effectType, { { extreme.id, extreme.value } }, input, sampleRate); };
            const auto toneOut = runOn (tone);

            expectLessThan (peakOf (runOn (click)), 2.0f * loudest, what + ", impulse");
            expectLessThan (peakOf (runOn (hiss)), 2.0f * loudest, what + ", noise");
            expectLessThan (peakOf (toneOut), loudest, what + ", sine");
            expectLessThan (steepnessOf (toneOut, sampleRate), allowedSteepness (entry.effectType, extreme), what + ", click");
        }
    }

    void checkControls (const CatalogueEntry& entry)
    {
        expect (! entry.parameters.empty() && &parametersOfEffect (entry.effectType) == &entry.parameters, entry.effectType);
        std::set<juce::String> ids;

        for (const auto& control : entry.parameters)
        {
            const auto read = [&] (float value) { return makeEffect (entry.effectType, { { control.id.toRawUTF8(), value } })->getParameter (control.id); };
            expectLessThan (read (control.minValue), read (control.maxValue), entry.effectType + " " + control.id);
            expect (ids.insert (control.id).second, entry.effectType + " " + control.id);
        }
    }

    void checkLifecycle (const juce::String& type)
    {
        const auto effect = makeEffect (type, { { "pitch_shift", 5.0f }, { "formant", 1.0f }, { "low_gain", 6.0f }, { "sample_rate_reduction", 7.0f } });
        auto input = noise (2, 5000);
        input.applyGain (0, 100, 0.5f); // or a gate would be open from the first frame on
        auto first = input, second = input, bypassed = input;

        for (auto* audio : { &first, &second })
        {
            effect->prepare ({ 8000.0, 64, 2 });
            effect->process (*audio);
        }

        expectEquals (distance (first, second), 0.0f, type);
        expectGreaterThan (distance (first, input), 0.0f, type);

        for (const auto& [numChannels, numSamples] : { std::pair (0, 0), { 2, 0 }, { 1, 1 }, { 4, 3 }, { 1, 30 } })
        {
            auto prepared = noise (numChannels, numSamples), unprepared = prepared;
            effect->process (prepared);
            makeEffect (type)->process (unprepared);
            expect (std::isfinite (peakOf (prepared) + peakOf (unprepared)), type);
        }

        effect->setEnabled (false);
        effect->process (bypassed);
        expectEquals (distance (bypassed, input), 0.0f, type);
    }
};

EffectRackTests effectRackTests;
} // namespace
