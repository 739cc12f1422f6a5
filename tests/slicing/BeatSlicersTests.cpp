#include "audio/AudioFileIO.h"
#include "slicing/BeatAlignedSlicer.h"
#include "slicing/LoopDivider.h"
#include "analysis/MiniBpm.h"
#include "support/DrumLoopGenerator.h"
#include "support/TemporaryFolder.h"

namespace kv5
{

static juce::AudioBuffer<float> sine (double hertz, double seconds)
{
    juce::AudioBuffer<float> buffer (1, (int) (seconds * 44100.0));

    for (int i = 0; i < buffer.getNumSamples(); ++i)
        buffer.setSample (0, i, (float) std::sin (juce::MathConstants<double>::twoPi * hertz * i / 44100.0));

    return buffer;
}

static juce::StringArray namesOf (const juce::Array<juce::File>& files)
{
    juce::StringArray names;

    for (const auto& file : files)
        names.add (file.getFileName());

    return names;
}

struct LoopDividerTests : juce::UnitTest
{
    LoopDividerTests() : UnitTest ("LoopDivider", "slicing") {}

    static TempoAnalyzer::Result tempoWithBeats (int numBeats, float confidence = 0.5f)
    {
        TempoAnalyzer::Result tempo;
        tempo.bpm = 120.0f;
        tempo.confidence = confidence;
        tempo.loopLengthBeats = (float) numBeats;

        for (int beat = 0; beat < numBeats; ++beat)
            tempo.beatPositions.push_back (0.5f * (float) beat);

        return tempo;
    }

    void runTest() override
    {
        LoopDivider divider;
        const auto loop = sine (100.0, 4.0);

        beginTest ("a loop becomes files of one bar each that hold their part of it");
        const TemporaryFolder folder;
        const auto divided = divider.divide (loop, 44100.0, tempoWithBeats (8));
        expectEquals (divided.numBars, 2);
        const auto files = divider.exportSegments (loop, 44100.0, divided.segments, folder.get(), "~kit_");
        expectEquals (namesOf (files).joinIntoString (" "), juce::String ("~kit_bar01.wav ~kit_bar02.wav"));
        expect (files[0].getParentDirectory() == folder.get());

        const auto second = readWholeFile (files[1]);
        expect (std::abs (second->buffer.getNumSamples() - 88200) <= 220);
        expectWithinAbsoluteError (second->buffer.getSample (0, 100), loop.getSample (0, divided.segments[1].startSample + 100), 1.0e-5f);

        beginTest ("the last segment runs to the end with the beats that are left, unless they are too few");
        LoopDivider::Config config;
        expectEquals (divider.calculateSegments (tempoWithBeats (7).beatPositions, 44100.0, 176400, config).back().numBeats, 3.0f);
        config.minSegmentBeats = 4.0f;
        expectEquals ((int) divider.calculateSegments (tempoWithBeats (7).beatPositions, 44100.0, 176400, config).size(), 1);
        config.beatsPerBar = 0;
        expect (divider.calculateSegments (tempoWithBeats (7).beatPositions, 44100.0, 176400, config).empty());

        beginTest ("edges move to the nearest crossing, never from the loop's own ends");
        const float samples[] = { 0.1f, 0.4f, 0.3f, 0.2f, -0.1f, -0.4f, -0.3f, -0.2f };
        for (const auto& [position, radius, expected] : std::initializer_list<std::array<int, 3>> { { 1, 3, 4 }, { 6, 2, 4 }, { 6, 1, 7 }, { 1, 1, 0 }, { 0, 5, 0 }, { 8, 5, 8 }, { 3, 0, 3 } })
            expectEquals (LoopDivider::snapToZeroCrossing (samples, 8, position, radius), expected);

        beginTest ("weak tempos and unreadable files are refused in words");
        expectEquals (divider.divide (loop, 44100.0, tempoWithBeats (8, 0.29f)).errorMessage, juce::String ("Tempo detection confidence too low"));
        expectEquals (divider.divide (loop, 44100.0, tempoWithBeats (0)).errorMessage, juce::String ("No beat positions detected"));
        expectEquals (divider.divideFile (folder.getChildFile ("none.wav")).errorMessage, juce::String ("Failed to load audio file"));
    }
};

static LoopDividerTests loopDividerTests;

struct BeatAlignedSlicerTests : juce::UnitTest
{
    BeatAlignedSlicerTests() : UnitTest ("BeatAlignedSlicer", "slicing") {}

    void runTest() override
    {
        BeatAlignedSlicer slicer;
        using Type = BeatAlignedSlicer::SliceType;

        beginTest ("distance and strength decide about type and move");
        struct Case
        {
            float time, strength;
            Type type;
            float movedTo;
        };
        for (const auto& [time, strength, type, movedTo] : std::initializer_list<Case> {
                 { 1.01f, 0.9f, Type::OnBeat, 1.0f },
                 { 1.03f, 0.9f, Type::Quantized, 1.03f },
                 { 1.03f, 0.2f, Type::Quantized, 1.0f },
                 { 1.05f, 0.9f, Type::OffBeat, 1.05f },
                 { 1.05f, 0.1f, Type::Ghost, 1.0f } })
        {
            const auto slice = slicer.alignOnsetsToBeatGrid ({ time }, { strength }, { 0.0f, 0.5f, 1.0f, 1.5f }, 44100.0, 441000, {}).front();
            expectEquals (slice.type, (int) type);
            expectWithinAbsoluteError (slice.time, movedTo, 1.0e-6f);
            expectEquals (slice.beatIndex, 2);
            expectEquals (slice.endSample - slice.startSample, 220500);
        }

        beginTest ("without a grid loud onsets are off the beat; ghosts can be left out; slices have a shortest length");
        BeatAlignedSlicer::Config noGhosts;
        noGhosts.includeGhostNotes = false;
        const auto slices = slicer.alignOnsetsToBeatGrid ({ 1.0f, 1.005f, 2.0f }, { 0.9f, 0.8f, 0.05f }, {}, 44100.0, 441000, noGhosts);
        expectEquals ((int) slices.size(), 2);
        expect (slices[0].type == Type::OffBeat && slices[0].beatIndex == -1);
        expectEquals (slices[0].endSample - slices[0].startSample, 882);

        beginTest ("a drum loop becomes faded files, named by number and type");
        const TemporaryFolder folder;
        const auto loop = DrumLoopGenerator (3).make (120.0, 4.0);
        const auto result = slicer.sliceWithAnalysis (loop, 44100.0);
        expect (result.errorMessage.isEmpty() && result.slices.size() > 8);
        const auto files = slicer.exportSlices (loop, 44100.0, result.slices, folder.get(), "kit_");
        expectEquals (files.size(), (int) result.slices.size());
        expect (files[1].getFileName().startsWith ("kit_002_"));
        const auto read = readWholeFile (files[1]);
        expect (read->buffer.getSample (0, 0) == 0.0f && read->buffer.getSample (0, read->buffer.getNumSamples() - 1) == 0.0f);
        expectEquals (slicer.slice (juce::AudioBuffer<float> (1, 100), 44100.0, {}).errorMessage, juce::String ("No onsets detected"));
    }
};

static BeatAlignedSlicerTests beatAlignedSlicerTests;

struct MiniBpmTests : juce::UnitTest
{
    MiniBpmTests() : UnitTest ("MiniBpm", "slicing") {}

    /** Kick and snare in turn on the beats, hats between them. */
    static juce::AudioBuffer<float> plainLoop (double bpm, double sampleRate, bool withHats)
    {
        juce::AudioBuffer<float> loop (1, (int) (12.0 * sampleRate));
        loop.clear();
        juce::Random random (1);

        for (int eighth = 0; eighth * 30.0 / bpm < 12.0; ++eighth)
        {
            const auto start = (int) (eighth * 30.0 / bpm * sampleRate);
            const auto isKick = eighth % 4 == 0, isSnare = eighth % 4 == 2;

            for (int i = 0; i < (int) (0.1 * sampleRate) && start + i < loop.getNumSamples(); ++i)
            {
                const auto seconds = i / sampleRate;
                const auto noise = 2.0f * random.nextFloat() - 1.0f;
                loop.addSample (0, start + i,
                                isKick ? 0.9f * (float) (std::sin (juce::MathConstants<double>::twoPi * 60.0 * seconds) * std::exp (-seconds / 0.05))
                                : isSnare ? 0.5f * noise * (float) std::exp (-seconds / 0.04)
                                : withHats ? 0.15f * noise * (float) std::exp (-seconds / 0.01)
                                           : 0.0f);
            }
        }

        return loop;
    }

    void runTest() override
    {
        beginTest ("finds the tempo of plain drum loops from 50 to 200 BPM");
        for (double sampleRate : { 44100.0, 96000.0 })
            for (bool withHats : { true, false })
                for (double bpm = 50.0; bpm <= 200.0; bpm += 12.5)
                {
                    const auto loop = plainLoop (bpm, sampleRate, withHats);
                    breakfastquay::MiniBPM estimator ((float) sampleRate);
                    estimator.setBPMRange (50.0, 200.0);
                    const auto tempo = estimator.estimateTempoOfSamples (loop.getReadPointer (0), loop.getNumSamples());
                    expectWithinAbsoluteError (tempo, bpm, 0.2, juce::String (sampleRate) + (withHats ? " with hats" : " without"));
                    expectEquals (estimator.getTempoCandidates().front(), tempo);
                }

        beginTest ("silence and moments have no tempo");
        const std::vector<float> silence (441000, 0.0f);
        for (int length : { 0, 100, 20000, 441000 })
            expectEquals (breakfastquay::MiniBPM (44100.0f).estimateTempoOfSamples (silence.data(), length), 0.0);
    }
};

static MiniBpmTests miniBpmTests;

} // namespace kv5
