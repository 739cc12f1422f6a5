#include "analysis/TempoAnalyzer.h"
#include "audio/AudioFileIO.h"
#include "support/Signals.h"
#include "support/TemporaryFolder.h"

struct TempoAnalyzerTests : juce::UnitTest
{
    TempoAnalyzerTests()
        : UnitTest ("TempoAnalyzer", "analysis")
    {
    }

    void runTest() override
    {
        kv5::TempoAnalyzer analyzer;

        beginTest ("finds tempo, length and downbeat of a loop, from a buffer and from a file");
        juce::AudioBuffer<float> loop (2, 4 * 44100);
        loop.clear();

        for (int beat = 0; beat < 8; ++beat)
        {
            const auto hit = beat == 2 ? signals::kick() : signals::hat();
            loop.addFrom (0, beat * 22050, hit, 0, 0, std::min (22050, hit.getNumSamples()));
        }

        TemporaryFolder folder;
        const auto file = folder.getChildFile ("loop.wav");
        expect (kv5::writeWav (file, loop, 0, loop.getNumSamples(), 44100.0, 24, 2));

        for (const auto& result : { analyzer.analyze (loop, 44100.0), analyzer.analyze (file) })
        {
            expectWithinAbsoluteError (result.bpm, 120.0f, 1.0f);
            expect (result.isLoop);
            expectEquals (result.loopLengthBeats, 8.0f);
            expectWithinAbsoluteError (result.beatPositions[7], 3.5f, 0.01f);
            expectEquals (result.downbeatIndex, 2);
            expectGreaterThan (result.downbeatConfidence, 0.9f);
        }

        beginTest ("tells what is no loop");
        expect (! analyzer.analyze (signals::kick(), 44100.0).isLoop);
        expect (! analyzer.analyze ({}, 44100.0).isLoop);
        expectEquals (analyzer.analyze (folder.getChildFile ("absent.wav")).errorMessage, juce::String ("Failed to load audio file"));
        expectEquals (analyzer.analyze (loop, 44100.0, { 2048, 0 }).errorMessage, juce::String ("Failed to compute onset envelope"));

        beginTest ("takes lengths close to a whole number of beats for loops");
        for (const auto& [seconds, beats, isLoop] : { std::tuple { 1.525f, 3.0f, true }, { 1.6f, 3.2f, false }, { 0.04f, 0.08f, false } })
        {
            float found = 0.0f;
            expect (analyzer.analyzeLoopCharacteristics (120.0f, seconds, found) == isLoop);
            expectWithinAbsoluteError (found, beats, 0.0001f);
        }

        beginTest ("lays a grid for sensible tempos only");
        expectEquals (analyzer.generateBeatGrid (120.0f, 0.0f, 4.0f).size(), (std::size_t) 8);
        expect (analyzer.generateBeatGrid (0.0f, 0.0f, 4.0f).empty());
        expect (analyzer.generateBeatGrid (1e12f, 0.0f, 4.0f).empty());
    }
};

static TempoAnalyzerTests tempoAnalyzerTests;
