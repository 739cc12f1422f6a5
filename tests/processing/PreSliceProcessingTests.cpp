#include "processing/PreSliceProcessingService.h"
#include "processing/ProcessingAudioSource.h"
#include "support/MessageLoop.h"
#include "support/RealtimeGuard.h"
#include "support/Signals.h"

using namespace kv5;

namespace
{
using Buffer = juce::AudioBuffer<float>;

constexpr double rate = signals::sampleRate;

Buffer constant (float level, int numSamples, int numChannels = 1)
{
    Buffer buffer (numChannels, numSamples);

    for (int channel = 0; channel < numChannels; ++channel)
        juce::FloatVectorOperations::fill (buffer.getWritePointer (channel), level, numSamples);

    return buffer;
}

Buffer sine (double frequency, float level, int numSamples, int numChannels = 1)
{
    Buffer buffer (numChannels, numSamples);

    for (int channel = 0; channel < numChannels; ++channel)
        for (int i = 0; i < numSamples; ++i)
            buffer.setSample (channel, i, level * (float) std::sin (juce::MathConstants<double>::twoPi * frequency * i / rate));

    return buffer;
}

bool areEqual (const Buffer& a, const Buffer& b)
{
    for (int channel = 0; channel < a.getNumChannels(); ++channel)
        if (! std::equal (a.getReadPointer (channel), a.getReadPointer (channel) + a.getNumSamples(), b.getReadPointer (channel)))
            return false;

    return a.getNumChannels() == b.getNumChannels() && a.getNumSamples() == b.getNumSamples();
}

ProcessingParams everythingOn()
{
    ProcessingParams params;
    params.gateEnabled = params.expanderEnabled = params.compressorEnabled = params.limiterEnabled = params.transientEnabled = true;
    params.transientAttack = 0.5f;
    params.transientSustain = -0.2f;
    return params;
}

Buffer rendered (const ProcessingParams& params, Buffer buffer)
{
    PreSliceProcessingService service;
    service.setParams (params);
    service.processBuffer (buffer, rate, false);
    return buffer;
}

struct PreSliceProcessingTests : juce::UnitTest
{
    PreSliceProcessingTests() : UnitTest ("PreSliceProcessing", "processing") {}

    void runTest() override
    {
        testGate();
        testOtherStages();
        testBlocks();
        testRealtime();
        testSetters();
        testBackgroundJobs();
        testLiveSource();
    }

    void testGate()
    {
        beginTest ("the gate opens gradually, holds for its time, and hears the louder channel");

        ProcessingParams params;
        params.gateEnabled = true;
        const auto opening = rendered (params, constant (0.5f, 3000));
        const auto coeff = 1.0 - std::exp (-1.0 / 441.0);

        for (int i : { 0, 1, 500, 2000 })
            expectWithinAbsoluteError (opening.getSample (0, i), 0.5f * (float) (1.0 - std::pow (1.0 - coeff, i)), 1.0e-4f);

        expectEquals (opening.getSample (0, 2999), 0.5f);

        params.gateAttack = params.gateRelease = 0.0f;
        params.gateHold = 20.5f; // 904 samples
        auto hit = constant (0.005f, 2000, 2);
        juce::FloatVectorOperations::fill (hit.getWritePointer (1), 0.5f, 100);
        hit = rendered (params, hit);

        for (const auto& [index, level] : { std::pair (0, 0.0f), { 1, 0.005f }, { 100 + 904, 0.005f }, { 100 + 905, 0.0f }, { 1999, 0.0f } })
            expectEquals (hit.getSample (0, index), level, juce::String (index));
    }

    void testOtherStages()
    {
        const auto gainAtEnd = [] (const ProcessingParams& params, const Buffer& input)
        {
            const auto start = input.getNumSamples() / 2;
            return rendered (params, input).getMagnitude (0, start, start) / input.getMagnitude (0, start, start);
        };

        beginTest ("the expander lowers what is below its threshold, and a ratio of 0 changes nothing");
        for (const auto& [ratio, decibels] : { std::pair (2.0f, -7.0f), { 4.0f, -10.5f }, { 1.0f, 0.0f }, { 0.0f, 0.0f } })
        {
            ProcessingParams params;
            params.expanderEnabled = true;
            params.expanderRatio = ratio;
            const auto quiet = constant (juce::Decibels::decibelsToGain (-50.0f), 88200);
            expectWithinAbsoluteError (juce::Decibels::gainToDecibels (gainAtEnd (params, quiet)), decibels, 0.01f);
        }

        beginTest ("parallel compression adds the low end, and less of it when it is loud");
        {
            ProcessingParams params;
            params.compressorEnabled = true;
            params.compressionAmount = 100.0f;
            expectWithinAbsoluteError (gainAtEnd (params, sine (60.0, 0.1f, 44100)), 1.969f, 0.01f);
            expectWithinAbsoluteError (gainAtEnd (params, sine (4000.0, 0.1f, 44100)), 1.0f, 0.01f);
            expectLessThan (gainAtEnd (params, sine (60.0, 1.0f, 44100)), 1.85f);

            params.compressionAmount = 0.05f;
            expectEquals (gainAtEnd (params, sine (60.0, 0.1f, 44100)), 1.0f);
        }

        beginTest ("the transient shaper stays between a tenth and four times the level");
        for (const auto& [sustain, gain] : { std::pair (0.0f, 1.0f), { 1.0f, 3.0f }, { -0.25f, 0.5f }, { -1.0f, 0.1f }, { 9.0f, 4.0f } })
        {
            ProcessingParams params;
            params.transientEnabled = true;
            params.transientSustain = sustain;
            expectWithinAbsoluteError (gainAtEnd (params, constant (0.001f, 44100)), gain, 0.001f);
        }

        beginTest ("compression and limiter leave the third channel alone");
        {
            ProcessingParams params;
            params.compressorEnabled = params.limiterEnabled = true;
            const auto loud = sine (100.0, 2.0f, 4410, 3);
            const auto output = rendered (params, loud);
            expectLessOrEqual (output.getMagnitude (0, 0, 4410), 1.0f);
            expect (std::equal (output.getReadPointer (0), output.getReadPointer (0) + 4410, output.getReadPointer (1)));
            expect (std::equal (output.getReadPointer (2), output.getReadPointer (2) + 4410, loud.getReadPointer (2)));
        }

        beginTest ("with everything off nothing changes");
        expect (areEqual (rendered ({}, signals::loopA()), signals::loopA()));
    }

    void testBlocks()
    {
        beginTest ("live blocks of any size sound like one signal, and every render starts afresh");

        PreSliceProcessingService service;
        service.setParams (everythingOn());
        service.prepare (rate, 512);

        auto whole = signals::loopA();
        service.processBuffer (whole, rate, true);
        service.resetProcessors();

        auto inBlocks = signals::loopA();

        for (int start = 0, size = 1; start < inBlocks.getNumSamples(); start += size, size = size % 700 + 13)
        {
            size = std::min (size, inBlocks.getNumSamples() - start);
            Buffer block (inBlocks.getArrayOfWritePointers(), 1, start, size);
            service.processBuffer (block, rate + 0.5, true);
        }

        expect (areEqual (inBlocks, whole));

        for (int i = 0; i < 2; ++i)
        {
            auto render = signals::loopA();
            service.processBuffer (render, rate, false);
            expect (areEqual (render, whole));
        }
    }

    void testRealtime()
    {
        beginTest ("live blocks neither allocate nor wait, whatever changes between them");
        {
            PreSliceProcessingService service;
            juce::ToneGeneratorAudioSource tone;
            ProcessingAudioSource source (&tone, &service);
            source.prepareToPlay (64, rate);
            Buffer buffer (2, 64);
            const juce::AudioSourceChannelInfo info (buffer);

            for (int change = 0; change < 30; ++change)
            {
                auto params = everythingOn();
                params.limiterCeiling = -0.1f * (float) change;
                service.setParams (params);

                if (change % 5 == 0)
                    service.prepare (48000.0, 512); // as a render of another file would

                const RealtimeGuard guard;

                for (int block = 0; block < 20; ++block)
                    source.getNextAudioBlock (info);

                expectEquals (guard.numViolations(), 0);
            }
        }

        beginTest ("it can be set, prepared and rendered with while another thread plays");
        {
            PreSliceProcessingService service;
            std::atomic<bool> done { false };
            std::thread device ([&]
                                {
                                    while (! done)
                                    {
                                        auto block = constant (0.5f, 64, 2);
                                        service.processBuffer (block, rate, true);
                                    } });

            for (int i = 0; i < 100; ++i)
            {
                service.setParams (everythingOn());
                service.prepare (i % 2 == 0 ? rate : 48000.0, 64);
                auto buffer = constant (0.5f, 1000);
                service.processBuffer (buffer, rate, false);
                expectEquals (buffer.getSample (0, 0), 0.0f);
            }

            done = true;
            device.join();
        }
    }

    void testSetters()
    {
        beginTest ("parameters set by name stay in their range, unknown names change nothing");

        PreSliceProcessingService service;
        service.setGateParameter ("threshold", -80.0f);
        service.setGateParameter ("Hold", 99.0f);
        service.setExpanderParameter ("ratio", 0.0f);
        service.setLimiterParameter ("ceiling", 3.0f);
        service.setCompressionAmount (120.0f);
        service.setLimiterEnabled (true);

        const auto params = service.getParams();
        expectEquals (params.gateThreshold, -60.0f);
        expectEquals (params.gateHold, 10.0f);
        expectEquals (params.expanderRatio, 1.0f);
        expectEquals (params.limiterCeiling, 0.0f);
        expectEquals (params.compressionAmount, 100.0f);
        expect (params.limiterEnabled && ! params.gateEnabled);

        expectEquals (service.getGateThresholdNormalized(), 0.001f);
        expectEquals (PreSliceProcessingService::dbToNormalized (6.0f), 1.0f);
        expectEquals (PreSliceProcessingService::dbToNormalized (-100.0f), 0.0f);
    }

    void testBackgroundJobs()
    {
        beginTest ("of several background jobs only the newest delivers, and none after a cancel or the end of the service");

        auto loop = signals::loopA();
        const Buffer view (loop.getArrayOfWritePointers(), 1, loop.getNumSamples());

        auto service = std::make_unique<PreSliceProcessingService>();
        service->setParams (everythingOn());
        juce::StringArray delivered;

        const auto start = [&] (const juce::String& name)
        {
            service->processBufferAsync (view, rate, [&delivered, name] (Buffer result)
                                         { delivered.add (name + " " + juce::String (result.getNumSamples())); });
        };

        start ("first");
        start ("second");
        expect (pumpMessagesUntil ([&]
                                   { return ! delivered.isEmpty(); }));

        start ("cancelled");
        service->cancelAsyncProcessing();
        start ("orphaned");
        service.reset();

        expect (deliverPostedMessages());
        expectEquals (delivered.joinIntoString (", "), juce::String ("second 88200"));
        expect (areEqual (loop, signals::loopA()), "a job works on a copy");
    }

    void testLiveSource()
    {
        beginTest ("the live source processes its region only, and passes or silences it without service or source");

        struct Ones : juce::AudioSource
        {
            void prepareToPlay (int, double) override {}
            void releaseResources() override {}
            void getNextAudioBlock (const juce::AudioSourceChannelInfo& info) override
            {
                for (int i = 0; i < info.numSamples; ++i)
                    info.buffer->setSample (0, info.startSample + i, 1.0f);
            }
        };

        PreSliceProcessingService service;
        ProcessingParams params;
        params.gateEnabled = true;
        params.gateThreshold = 0.0f; // never opens
        service.setParams (params);
        Ones ones;

        const auto play = [&] (juce::AudioSource* input, PreSliceProcessingService* processing, bool enabled)
        {
            ProcessingAudioSource source (input, processing);
            source.setProcessingEnabled (enabled);
            source.prepareToPlay (4, rate);
            auto buffer = constant (0.5f, 4);
            source.getNextAudioBlock ({ &buffer, 1, 2 });
            source.releaseResources();
            expect (buffer.getSample (0, 0) == 0.5f && buffer.getSample (0, 3) == 0.5f);
            return buffer.getSample (0, 2);
        };

        expectEquals (play (&ones, &service, true), 0.0f);
        expectEquals (play (&ones, &service, false), 1.0f);
        expectEquals (play (&ones, nullptr, true), 1.0f);
        expectEquals (play (nullptr, &service, true), 0.0f);
    }
};

PreSliceProcessingTests preSliceProcessingTests;

} // namespace
