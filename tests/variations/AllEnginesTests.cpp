#include "support/VariationFigures.h"
#include "variations/EngineFactory.h"

using namespace kv5;

/** What every engine of the factory owes its listener, whatever the dice say. */
struct AllEnginesTests : juce::UnitTest
{
    AllEnginesTests() : UnitTest ("AllEngines", "variations") {}

    void runTest() override
    {
        for (const auto& factory : EngineFactory::all())
        {
            beginTest (juce::String (factory.key) + " makes usable hits at any sample rate");
            expectUsable (factory, variations::snare, 8000.0, 1, 10);
            expectUsable (factory, variations::hat, 11025.0, 2, 10);
            expectUsable (factory, variations::kick, 44100.0, 2, 4);
            expectUsable (factory, { "click", 3000.0, 0.95f, 500.0 }, 44100.0, 1, 4);
            expectUsable (factory, variations::snare, 96000.0, 1, 2);

            beginTest (juce::String (factory.key) + " copes with empty, tiny and silent sources and with no count");

            for (const auto length : { 0, 1, 2, 100 })
            {
                for (const auto level : { 0.0f, 1.0f })
                {
                    juce::AudioBuffer<float> source (2, length);

                    for (int channel = 0; channel < 2; ++channel)
                        std::fill_n (source.getWritePointer (channel), length, level);

                    for (const auto& variation : run (factory, source, 8000.0, 3))
                        expect (isFiniteAndUnclipped (variation), "length " + juce::String (length));
                }
            }

            expect (run (factory, variations::kick.render (0.1, 8000.0, 1), 8000.0, -1).empty());
        }
    }

    static std::vector<juce::AudioBuffer<float>> run (const EngineFactory& factory, const juce::AudioBuffer<float>& source, double rate, int count)
    {
        return factory.run (source, rate, { count, 1.0f, 1.0f, {}, {} });
    }

    static bool isFiniteAndUnclipped (const juce::AudioBuffer<float>& audio)
    {
        return std::isfinite (engine::rmsOf (audio)) && engine::peakOf (audio) <= 1.00001f;
    }

    void expectUsable (const EngineFactory& factory, const variations::Hit& hit, double rate, int numChannels, int count)
    {
        const auto source = hit.render (0.3, rate, numChannels);
        const auto results = run (factory, source, rate, count);
        const auto where = juce::String (hit.name) + " at " + juce::String (rate) + " Hz: ";
        std::set<double> levels { engine::rmsOf (source) };

        expectEquals ((int) results.size(), count, where + "count");

        for (const auto& result : results)
        {
            const auto length = result.getNumSamples();
            expect (isFiniteAndUnclipped (result), where + "peak " + juce::String (engine::peakOf (result)));
            expectGreaterThan (engine::peakOf (result), 0.249f * engine::peakOf (source), where + "too soft beside its source");
            expect (length > 0.05 * rate && length < 15.0 * rate, where + "length " + juce::String (length));
            expectLessThan (std::max (result.getMagnitude (0, 1), result.getMagnitude (length - 1, 1)), 0.0011f, where + "click");
            levels.insert (engine::rmsOf (result));
        }

        expectGreaterThan ((int) levels.size(), count / 2, where + "too much alike");
    }
};

static AllEnginesTests allEnginesTests;
