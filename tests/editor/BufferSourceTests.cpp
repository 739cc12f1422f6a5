#include "EditorSupport.h"
#include "support/RealtimeGuard.h"

namespace kv4juce
{

struct EditorSourceTests : juce::UnitTest
{
    EditorSourceTests() : UnitTest ("EditorSource", "editor") {}

    static SharedAudio constant (float level, int numFrames)
    {
        auto audio = std::make_shared<juce::AudioBuffer<float>> (1, numFrames);
        juce::FloatVectorOperations::fill (audio->getWritePointer (0), level, numFrames);
        return audio;
    }

    static void addEffect (BufferSource& source, const char* type)
    {
        source.withChain ([&] (auto& chain)
                          {
                              chain.addEffect (type, type);
                              chain.setEffectEnabled (type, true);
                          });
    }

    void runTest() override
    {
        const CleanEditorHome home;

        beginTest ("plays the trim range of the preview past the chain, in a loop or once");
        for (const auto loops : { true, false })
        {
            BufferSource source;
            source.prepareToPlay (600, 44100.0);
            addEffect (source, "bitcrusher");
            source.setProcessedPreviewBuffer (std::make_shared<juce::AudioBuffer<float>> (makeRamp (1000)));
            source.previewMode = true;
            source.trimStart = 0.25f;
            source.trimEnd = 0.75f;
            source.looping = loops;
            expectEquals (pullBlock (source, 600).getMagnitude (0, 600), 0.0f);

            source.playing = true;
            const auto block = pullBlock (source, 600);
            expectEquals (block.getSample (0, 0) * 4096.0f, 250.0f);
            expectEquals (block.getSample (1, 499) * 4096.0f, 749.0f);
            expectEquals (block.getSample (0, 500) * 4096.0f, loops ? 250.0f : 0.0f);
            expectEquals (block.getMagnitude (500, 100) * 4096.0f, loops ? 349.0f : 0.0f);
            expectEquals (source.position.load(), loops ? 100 : 500);
            expect (source.playing == loops);
        }

        beginTest ("fades within the trims as the export does, and limits what is still too loud then");
        {
            const auto cut = EditedRange ({ 0.1f, 0.9f, 0.25f, 0.75f }, 1000).cutFrom (*constant (1.0f, 1000));
            expectEquals (cut.getNumSamples(), 500);

            for (const auto& [frame, gain] : { std::pair { 0, 0.0f }, { 1, 0.02f }, { 49, 0.98f }, { 50, 1.0f }, { 450, 1.0f }, { 451, 0.98f }, { 499, 0.02f } })
                expectWithinAbsoluteError (cut.getSample (0, frame), gain, 1.0e-6f);

            const auto limited = EditedRange ({ 0.0f, 0.0f, 0.0f, 1.0f }, 1000).cutFrom (*constant (-4.0f, 1000));
            expect (limited.getSample (0, 700) == -1.0f && limited.getSample (0, 875) == -0.5f);

            for (const EditHandles handles : { EditHandles { 0.8f, 0.3f, 0.123f, 0.877f }, { 0.001f, 0.999f, 0.0f, 1.0f }, { 0.0f, 0.0f, 1.0f, 1.0f } })
            {
                BufferSource source;
                auto loud = makeRamp (999, 3);
                loud.applyGain (8.0f);
                source.loadBuffer (std::move (loud), 44100);
                source.fadeIn = handles.fadeIn;
                source.fadeOut = handles.fadeOut;
                source.trimStart = handles.trimStart;
                source.trimEnd = handles.trimEnd;
                source.playing = true;

                const auto exported = EditedRange (handles, 999).cutFrom (*source.getBuffer());
                expectEquals (exported.getNumChannels(), 2);
                expectEquals (largestDifference (pullBlock (source, exported.getNumSamples()), exported), 0.0f);
            }
        }

        beginTest ("runs the chain itself once a new sample has dropped the preview");
        {
            BufferSource source;
            source.prepareToPlay (64, 44100.0);
            addEffect (source, "distortion");
            source.setProcessedPreviewBuffer (constant (0.0f, 100));
            source.previewMode = source.playing = true;
            source.loadMonoData (std::vector<float> (1000, 0.1f), 44100);

            const auto block = pullBlock (source, 1000);
            expect (block.getMagnitude (0, 1000) > 0.0f);
            expect (largestDifference (block, *source.getBuffer()) > 0.01f);
        }

        beginTest ("glides to a new preview, gain or trim, and neither waits nor frees on the way");
        {
            BufferSource source;
            source.prepareToPlay (64, 44100.0);
            addEffect (source, "reverb");
            source.loadBuffer (makeRamp (4000), 44100);
            source.previewMode = source.playing = true;

            juce::AudioBuffer<float> heard (2, 6 * 320);
            int numViolations = 0, numHeard = 0;

            const auto play = [&]
            {
                const RealtimeGuard guard;

                for (const auto end = numHeard + 320; numHeard < end; numHeard += 64)
                    source.getNextAudioBlock ({ &heard, numHeard, 64 });

                numViolations += guard.numViolations();
            };

            play();
            source.setProcessedPreviewBuffer (constant (0.5f, 4000));
            play();
            source.setProcessedPreviewBuffer (std::make_shared<juce::AudioBuffer<float>> (makeRamp (4000)));
            play();
            source.trimStart = 0.5f;
            play();
            source.gain = 0.1f;
            play();
            expectWithinAbsoluteError (heard.getSample (0, numHeard - 1), 0.1f * 3599.0f / 4096.0f, 1.0e-6f);

            float largestStep = 0.0f;

            for (int frame = 321; frame < numHeard; ++frame)
                largestStep = std::max (largestStep, std::abs (heard.getSample (0, frame) - heard.getSample (0, frame - 1)));

            expectLessThan (largestStep, 0.005f);

            source.loadBuffer ({}, 44100);
            play();
            expectEquals (heard.getMagnitude (numHeard - 320, 320), 0.0f);
            expectEquals (numViolations, 0);
        }

        beginTest ("plays on while samples, previews and effects change under it");
        {
            BufferSource source;
            source.prepareToPlay (64, 44100.0);
            source.previewMode = source.playing = source.looping = true;

            std::atomic<bool> isDone { false };
            std::thread audioThread ([&]
                                     {
                                         while (! isDone)
                                             pullBlock (source, 64);
                                     });

            for (int round = 1; round <= 200; ++round)
            {
                source.loadBuffer (makeRamp (round * 37 % 500 + 1, round % 2 + 1), 44100);
                addEffect (source, "tremolo");
                source.setProcessedPreviewBuffer (constant (0.5f, round * 91 % 700));
            }

            isDone = true;
            audioThread.join();
            expect (source.playing);
        }
    }
};

static EditorSourceTests editorSourceTests;

} // namespace kv4juce
