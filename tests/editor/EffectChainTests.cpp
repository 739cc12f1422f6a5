#include "editor/EffectProbes.h"
#include "editor/ParameterCatalogue.h"
#include "support/RealtimeGuard.h"

namespace
{
using namespace kv4juce;
using namespace effectProbes;

void addEnabled (DynamicEffectsProcessor& chain, const juce::String& type, const Settings& settings = {})
{
    chain.addEffect (type, type);
    chain.setEffectEnabled (type, true);

    for (const auto& [id, value] : settings)
        chain.setEffectParameter (type, id, value);
}

void addEveryEffect (DynamicEffectsProcessor& chain)
{
    for (const auto& entry : parameterCatalogue())
        addEnabled (chain, entry.effectType, { { "pitch_shift", 3.0f }, { "formant", 0.5f }, { "ceiling", -6.0f }, { "room_size", 0.2f } });
}

Audio rendered (DynamicEffectsProcessor& chain, Audio audio, double sampleRate = 8000.0)
{
    chain.renderWhole (audio, sampleRate);
    return audio;
}

struct EffectChainTests : juce::UnitTest
{
    EffectChainTests() : UnitTest ("EffectChain", "editor") {}

    void runTest() override
    {
        const RecordedTrace traced;

        testList (traced);
        testWholeSamples();
        testLiveEcho();
        testCallback (traced);
        testTwoThreads();
    }

    void testList (const RecordedTrace& traced)
    {
        beginTest ("an id that is added again moves to the end, fresh and disabled; unknown types and ids do no harm");
        DynamicEffectsProcessor chain;
        addEnabled (chain, "delay");
        addEnabled (chain, "Delay", { { "mix", 1.0f } });
        chain.addEffect ("delay", "chorus");
        chain.removeEffect ("nobody");

        expectEquals (chain.getEffectIds().joinIntoString (" "), juce::String ("Delay delay"));
        expect (chain.findEffect ("Delay") == nullptr);
        expectEquals (chain.findEffect ("delay")->getEffectName(), juce::String ("Chorus"));
        expectEquals (distance (rendered (*chain.createCopy(), noise (2, 100)), noise (2, 100)), 0.0f);

        chain.clearAllEffects();
        expectEquals (traced.count ("[DynamicEffectsProcessor] Clearing all 2 effects from chain"), 1);

        beginTest ("the fixed compressor and EQ come first, then the list; the other fixed effects stay out");
        chain.prepare ({ 44100.0, 64, 2 });
        addEnabled (chain, "distortion");
        addEnabled (chain, "reverse");
        chain.getEQ()->setParameter ("mid_gain", 12.0f);

        for (auto* effect : std::initializer_list<EffectProcessor*> { chain.getCompressor(), chain.getEQ(), chain.getDelay() })
            effect->setEnabled (true);

        auto audio = noise (1, 1000);
        const auto expected = run ("reverse", {}, run ("distortion", {}, run ("eq", { { "mid_gain", 12.0f } }, run ("compressor", {}, audio))));
        chain.process (audio);
        expectEquals (distance (audio, expected), 0.0f);
    }

    void testWholeSamples()
    {
        beginTest ("a sample renders the same before any device, after playback and on a copy of the chain");
        DynamicEffectsProcessor chain;
        addEveryEffect (chain);

        const auto sample = noise (1, 6000);
        const auto first = rendered (chain, sample);
        expectGreaterThan (first.getNumSamples(), sample.getNumSamples());
        expectGreaterThan (peakOf (first), 0.01f);

        chain.prepare ({ 48000.0, 512, 2 });
        auto block = noise (2, 512);
        chain.processLive (block);

        expectEquals (distance (rendered (chain, sample), first), 0.0f);
        expectEquals (distance (rendered (*chain.createCopy(), sample), first), 0.0f);
    }

    void testLiveEcho()
    {
        beginTest ("live blocks keep their length, and echoes cross them at the device's rate even after a render");
        DynamicEffectsProcessor chain;
        chain.prepare ({ 44100.0, 512, 2 });
        addEnabled (chain, "delay");
        rendered (chain, noise (1, 3000));

        for (int index = 0; index <= 21; ++index)
        {
            auto block = impulse (2, 512, index == 0 ? 0 : -1);
            auto expected = impulse (2, 512, index == 0 ? 0 : index == 21 ? 273 : -1);
            expected.applyGain (index == 0 ? 0.7f : 0.3f);

            chain.processLive (block);
            expectLessThan (distance (block, expected), 1.0e-6f, "block " + juce::String (index));
        }
    }

    void testCallback (const RecordedTrace& traced)
    {
        beginTest ("the callback neither locks, allocates nor traces, whatever block it gets");
        DynamicEffectsProcessor chain;
        chain.prepare ({ 44100.0, 8192, 2 });
        addEveryEffect (chain);
        rendered (chain, noise (1, 100));

        for (const auto& [numChannels, numSamples] : { std::pair (2, 64), { 1, 512 }, { 2, 10000 }, { 3, 1 }, { 2, 0 } })
        {
            auto block = noise (numChannels, numSamples);
            const auto linesBefore = traced.count();
            const auto violations = [&]
            {
                const RealtimeGuard guard;
                chain.processLive (block);
                return guard.numViolations();
            }();

            expectEquals (violations, 0);
            expectEquals (traced.count(), linesBefore);
            expectEquals (block.getNumSamples(), numSamples);
        }

        beginTest ("a block stays dry while the chain is in use elsewhere");
        auto block = noise (2, 64);
        const juce::ScopedLock held (chain.getLock());
        std::thread ([&] { chain.processLive (block); }).join();
        expectEquals (distance (block, noise (2, 64)), 0.0f);
    }

    void testTwoThreads()
    {
        beginTest ("the list can be changed and rendered while it plays");
        DynamicEffectsProcessor chain;
        chain.prepare ({ 8000.0, 64, 2 });
        std::atomic<bool> isDone { false };
        auto peak = 0.0f;

        std::thread device ([&]
        {
            while (! isDone)
            {
                auto block = noise (2, 64);
                chain.processLive (block);
                peak = std::max (peak, peakOf (block));
            }
        });

        for (int round = 0; round < 3; ++round)
        {
            addEveryEffect (chain);
            rendered (chain, noise (2, 500));
            chain.clearAllEffects();
        }

        isDone = true;
        device.join();
        expect (std::isfinite (peak));
    }
};

EffectChainTests effectChainTests;
} // namespace
