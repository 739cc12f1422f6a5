#include "audio/SequencerAudioSource.h"

#include "audio/MicroFade.h"
#include "support/RealtimeGuard.h"

namespace
{

using kv5::SequencerAudioSource;
using Row = SequencerAudioSource::RowData;

constexpr double deviceRate = 44100.0;

struct SequencerAudioSourceTests : juce::UnitTest
{
    SequencerAudioSourceTests() : UnitTest ("SequencerAudioSource", "audio") {}

    void initialise() override { kv5::microFadeEnabledFlag() = false; }
    void shutdown() override { kv5::microFadeEnabledFlag() = true; }

    static SequencerAudioSource::SampleBuffer sample (const std::vector<float>& frames, double sampleRate = deviceRate)
    {
        juce::AudioBuffer<float> buffer (1, (int) frames.size());
        std::copy (frames.begin(), frames.end(), buffer.getWritePointer (0));
        return { std::make_shared<const juce::AudioBuffer<float>> (std::move (buffer)), sampleRate };
    }

    /** Sounds for a single frame, because a voice ends one frame before its sample does. */
    static SequencerAudioSource::SampleBuffer click() { return sample ({ 1.0f, 1.0f }); }

    static Row row (const std::vector<int>& steps, SequencerAudioSource::SampleBuffer sampleToPlay)
    {
        Row data;
        data.steps.resize (16);
        data.sample = std::move (sampleToPlay);

        for (const auto step : steps)
            data.steps[(size_t) step] = true;

        return data;
    }

    static std::vector<float> play (SequencerAudioSource& source, int numSamples, int numChannels = 1)
    {
        juce::AudioBuffer<float> buffer (numChannels, numSamples);
        source.getNextAudioBlock (juce::AudioSourceChannelInfo (buffer));
        return { buffer.getReadPointer (0), buffer.getReadPointer (0) + numSamples };
    }

    /** The samples at which clicks sound, each as often as clicks lie on it. */
    static std::vector<int> hitPositions (SequencerAudioSource& source, int numSamples, int blockSize = 512)
    {
        std::vector<int> positions;

        for (int start = 0; start < numSamples; start += blockSize)
        {
            const auto block = play (source, std::min (blockSize, numSamples - start));

            for (size_t i = 0; i < block.size(); ++i)
                positions.insert (positions.end(), (size_t) std::lround (block[i]), start + (int) i);
        }

        return positions;
    }

    void testChangesWhilePlaying()
    {
        beginTest ("after a change it goes on from the same place of the beat, with the hits that are still to come");

        using Source = SequencerAudioSource;
        const struct { const char* what; std::function<void (Source&)> change; std::vector<int> positions; } changes[] {
            { "hits added before", [] (Source& s) { s.setPattern ({ row ({ 0, 1, 2, 3, 4, 8, 12 }, click()) }, {}); }, { 11024, 33072, 55128 } },
            { "hits removed before", [] (Source& s) { s.setCell (0, 0, false); s.setCell (0, 4, false); }, { 11024, 33072 } },
            { "a hit added right here", [] (Source& s) { s.setCell (0, 6, true); }, { 0, 11024, 33072, 55128 } },
            { "half the tempo", [] (Source& s) { s.setTempo (60.0); }, { 22050 } },
            { "twice the tempo", [] (Source& s) { s.setTempo (240.0); }, { 5512, 16536, 27564, 38588, 49612 } },
            { "a coarser grid", [] (Source& s) { s.setPattern ({ row ({ 0, 2, 4, 6 }, click()) }, { 8, 4, 1, 0.0 }); }, { 11025, 33075, 55125 } },
            { "a loop of one beat", [] (Source& s) { s.setPattern ({ row ({ 0 }, click()) }, { 4, 1, 1, 0.0 }); }, { 11026, 33076, 55126 } },
        };

        for (const auto& [what, change, positions] : changes)
        {
            Source source;
            source.prepareToPlay (512, deviceRate);
            source.setPattern ({ row ({ 0, 4, 8, 12 }, click()) }, {});
            source.start();
            play (source, 6 * 5512);
            change (source);
            expect (hitPositions (source, 60000) == positions, what);
        }

        beginTest ("a tempo that changes all the time neither repeats nor loses a hit");
        Source source;
        auto rolling = row ({ 0, 3, 7, 10, 15 }, click());
        rolling.stepData.resize (16);
        rolling.stepData[7].rollStyle = kv5::RollStyle::Roll;
        rolling.stepData[7].rollCount = 3;
        source.prepareToPlay (1, 1000.0);
        source.setPattern ({ rolling }, { 16, 4, 1, 33.0 });
        source.setRowSample (0, sample ({ 1.0f, 1.0f }, 1000.0));
        source.start();

        size_t numHits = 0;

        for (int round = 0, block = 0; round < 3; ++block)
        {
            const auto stepBefore = source.getCurrentStep();
            source.setTempo (300.0 + block % 97);
            numHits += hitPositions (source, 1).size();
            round += stepBefore != 1 && source.getCurrentStep() == 1 ? 1 : 0;
        }

        expectEquals (numHits, (size_t) (2 * 7 + 1));
    }

    void expectSamples (const std::vector<float>& actual, const std::vector<float>& expected)
    {
        expectEquals (actual.size(), expected.size());

        for (size_t i = 0; i < std::min (actual.size(), expected.size()); ++i)
            expectWithinAbsoluteError (actual[i], expected[i], 1.0e-5f, "sample " + juce::String (i));
    }

    void runTest() override
    {
        beginTest ("steps, swing and rolls fall on their samples whatever the block size, and the loop comes round");

        const struct { double swing; std::vector<int> steps; int rollCount; std::vector<int> positions; } timings[] {
            { 0.0, { 0, 1, 15 }, 1, { 0, 5512, 82680, 88200, 93712 } },
            { 0.0, { 0, 4, 8, 12 }, 1, { 0, 22048, 44096, 66144, 88200 } },
            { 50.0, { 0, 1, 2 }, 1, { 0, 5512 + 1378, 11024, 88200, 88200 + 5512 + 1378 } },
            { 120.0, { 1 }, 1, { 5512 + 2067, 88200 + 5512 + 2067 } },
            { 0.0, { 1 }, 4, { 5512, 6890, 8268, 9646, 93712, 95090 } },
        };

        for (const auto& timing : timings)
        {
            SequencerAudioSource source;
            auto data = row (timing.steps, click());
            data.stepData.resize (2);
            data.stepData[1].rollStyle = timing.rollCount > 1 ? kv5::RollStyle::Roll : kv5::RollStyle::None;
            data.stepData[1].rollCount = (juce::uint8) timing.rollCount;
            source.prepareToPlay (1, deviceRate);
            source.setPattern ({ data }, { 16, 4, 1, timing.swing });

            for (const auto blockSize : { 1, 512, 96000 })
            {
                source.start();
                expect (hitPositions (source, 96000, blockSize) == timing.positions, "blocks of " + juce::String (blockSize));
            }
        }

        beginTest ("the hits of a roll follow its shape and intensity, and a plain hit has the row's volume");
        {
            SequencerAudioSource source;
            auto data = row ({ 0, 1 }, click());
            data.volume = 0.5f;
            data.stepData.resize (2);
            data.stepData[0].rollStyle = kv5::RollStyle::Roll;
            data.stepData[0].rollCount = 2;
            data.stepData[0].velocityShape = kv5::VelocityShape::Decay;
            data.stepData[0].rollIntensity = 0.5f;
            data.stepData[1].velocity = 0.1f;
            source.prepareToPlay (1, deviceRate);
            source.setPattern ({ data }, {});
            source.start();

            const auto heard = play (source, 6000);
            expectSamples ({ heard[0], heard[2756], heard[5512] }, { 0.5f, 0.35f, 0.5f });
        }

        testChangesWhilePlaying();

        beginTest ("a sample plays at its own rate, with its row's gain and pan, and fades against clicks");
        {
            SequencerAudioSource source;
            source.prepareToPlay (8, deviceRate);
            source.setPattern ({ row ({ 0 }, sample ({ 0.0f, 0.2f, 0.4f, 0.6f }, deviceRate / 2.0)) }, {});
            source.setRowVolume (0, 0.5f);
            source.start();
            expectSamples (play (source, 8), { 0.0f, 0.05f, 0.1f, 0.15f, 0.2f, 0.25f, 0.0f, 0.0f });

            source.start();
            const auto centre = std::sqrt (0.5f);
            expectSamples (play (source, 3, 2), { 0.0f, 0.05f * centre, 0.1f * centre });

            kv5::microFadeEnabledFlag() = true;
            source.setPattern ({ row ({ 0 }, sample (std::vector<float> (500, 1.0f), deviceRate / 2.0)) }, {});
            source.start();
            const auto faded = play (source, 1000);
            kv5::microFadeEnabledFlag() = false;

            for (const auto& [index, level] : { std::pair<size_t, float> { 0, 0.0f }, { 44, 0.5f }, { 88, 1.0f }, { 912, 1.0f }, { 956, 0.5f } })
                expectWithinAbsoluteError (faded[index], level, 1.0e-5f);
        }

        beginTest ("mute, solo, missing samples and an impossible pattern silence what they should");
        {
            SequencerAudioSource source;
            source.prepareToPlay (1, deviceRate);
            source.setPattern ({ row ({ 0 }, sample ({ 0.1f, 0.1f })), row ({ 0 }, sample ({ 0.2f, 0.2f })),
                                 row ({ 0 }, sample ({ 0.4f, 0.4f })), row ({ 0 }, {}), row ({ 0 }, sample ({})) }, {});

            const auto levelAfter = [&] (const std::function<void()>& change)
            {
                change();
                source.start();
                return play (source, 1).front();
            };

            expectWithinAbsoluteError (levelAfter ([&] { source.setRowMuted (0, true); }), 0.6f, 1.0e-6f);
            expectWithinAbsoluteError (levelAfter ([&] { source.setRowSoloed (0, true); }), 0.0f, 1.0e-6f);
            expectWithinAbsoluteError (levelAfter ([&] { source.setRowSoloed (1, true); }), 0.2f, 1.0e-6f);
            expectEquals (levelAfter ([&] { source.stop(); source.setRowSoloed (99, true); source.setCell (0, 99, true); }), 0.2f);

            source.stop();
            expectEquals (play (source, 1).front(), 0.0f);
            expectEquals (levelAfter ([&] { source.setPattern ({ row ({ 0 }, click()) }, { 16, 4, 0, 0.0 }); }), 0.0f);
        }

        beginTest ("a loop longer than the pattern begins anew in each round, alone");
        {
            SequencerAudioSource source;
            source.prepareToPlay (64, 1000.0);
            source.setPattern ({ row ({ 0 }, sample (std::vector<float> (8000, 1.0f), 1000.0)) }, {});
            source.start();
            expectEquals (play (source, 5000).back(), 1.0f);
        }

        beginTest ("the 33rd voice takes the place of the first");
        {
            SequencerAudioSource source;
            source.prepareToPlay (64, deviceRate);
            std::vector<Row> rows (32, row ({ 0 }, sample (std::vector<float> (1000, 1.0f))));
            rows.push_back (row ({ 0 }, sample (std::vector<float> (1000, 0.5f))));
            source.setPattern (rows, {});
            source.start();
            expectWithinAbsoluteError (play (source, 64).back(), 31.5f, 1.0e-4f);
        }

        beginTest ("a beat that is stopped fades out");
        {
            SequencerAudioSource source;
            source.prepareToPlay (64, deviceRate);
            source.setPattern ({ row ({ 0 }, sample (std::vector<float> (1000, 1.0f))) }, {});
            source.start();
            play (source, 200);

            kv5::microFadeEnabledFlag() = true;
            source.stop();
            const auto played = play (source, 100);
            source.start();
            source.stop();
            const auto notBegun = play (source, 100);
            kv5::microFadeEnabledFlag() = false;
            expectSamples ({ played[0], played[44], played[88], notBegun[44] }, { 1.0f, 0.5f, 0.0f, 0.0f });
        }

        beginTest ("the sound that has to make room fades out");
        {
            SequencerAudioSource source;
            source.prepareToPlay (64, deviceRate);
            std::vector<Row> rows (32, row ({ 0 }, sample (std::vector<float> (9000, 0.0f))));
            rows.front().sample = sample (std::vector<float> (9000, 1.0f));
            rows.back().steps[1] = true;
            source.setPattern (rows, {});
            source.start();

            kv5::microFadeEnabledFlag() = true;
            const auto played = play (source, 6000);
            kv5::microFadeEnabledFlag() = false;
            expectSamples ({ played[5512], played[5512 + 44], played[5512 + 89] }, { 1.0f, 0.5f, 0.0f });
        }

        beginTest ("the callback neither allocates, frees nor waits while the pattern is played and edited");
        {
            {
                std::mutex mutex;
                const RealtimeGuard guard;
                const std::lock_guard<std::mutex> lock (mutex);
                const juce::String allocating (42);
                expect (! RealtimeGuard::isCounting || (guard.numLocks() == 1 && guard.numAllocations() > 0));
            }

            SequencerAudioSource source;
            source.prepareToPlay (64, deviceRate);
            source.start();

            for (int edit = 0; edit < 200; ++edit)
            {
                // The samples of the pattern before are held by nothing but the voices that still play them.
                source.setPattern ({ row ({ edit % 16, 3, 7, 11 }, sample (std::vector<float> (3000, 0.1f), 48000.0)) }, {});
                source.setTempo (100.0 + edit);

                juce::AudioBuffer<float> buffer (2, 64);
                const juce::AudioSourceChannelInfo info (buffer);
                const RealtimeGuard guard;

                for (int block = 0; block < 20; ++block)
                    source.getNextAudioBlock (info);

                expectEquals (guard.numViolations(), 0);
            }
        }

        beginTest ("it can be edited, started and stopped while another thread plays it");
        {
            SequencerAudioSource source;
            source.prepareToPlay (64, deviceRate);
            std::atomic<bool> done { false };
            std::thread device ([&]
                                {
                                    while (! done)
                                        play (source, 64, 2);
                                });

            for (int edit = 0; edit < 500; ++edit)
            {
                source.setPattern ({ row ({ 0, 1, edit % 16 }, sample (std::vector<float> (2000, 0.1f))) }, {});
                source.setRowVolume (0, 0.5f);
                source.start();
                source.releaseResources();

                if (edit % 3 == 0)
                    source.stop();
            }

            source.stop();
            expectEquals (source.getStepProgress(), 0.0f);
            done = true;
            device.join();
        }
    }
};

SequencerAudioSourceTests sequencerAudioSourceTests;

} // namespace
