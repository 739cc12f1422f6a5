#include "analysis/TempoCache.h"

namespace kv5
{

struct BeatGridTests : juce::UnitTest
{
    BeatGridTests() : UnitTest ("BeatGrid", "analysis") {}

    static juce::String describe (float bpm, double downbeat, int beatsPerBar, double length)
    {
        BeatGridInfo grid;
        grid.bpmResult.bpm = bpm;
        grid.downbeatTime = downbeat;
        grid.beatsPerBar = beatsPerBar;
        grid.audioLength = length;
        grid.recalculateBeats();

        juce::StringArray beats;

        for (const auto& beat : grid.beats)
            beats.add (juce::String (beat.time, 1) + (beat.isDownbeat ? "!" : ":") + juce::String (beat.barNumber) + "." + juce::String (beat.beatNumber));

        return beats.joinIntoString (" ");
    }

    void runTest() override
    {
        beginTest ("beats count up from the downbeat and down before it");
        expectEquals (describe (120.0f, 1.2, 4, 4.0), juce::String ("0.2:-1.3 0.7:-1.4 1.2!0.1 1.7:0.2 2.2:0.3 2.7:0.4 3.2!1.1 3.7:1.2"));
        expectEquals (describe (60.0f, 3.0, 2, 3.0), juce::String ("0.0:-2.2 1.0!-1.1 2.0:-1.2"));
        expectEquals (describe (60.0f, 0.0, 1, 2.0), juce::String ("0.0!0.1 1.0!1.1"));

        beginTest ("no beats without a usable tempo or length");
        const auto infinite = std::numeric_limits<float>::infinity();
        expectEquals (describe (0.0f, 0.0, 4, 4.0) + describe (120.0f, 0.0, 4, 0.0) + describe (infinite, 0.0, 4, 4.0)
                          + describe (1.0e9f, 0.0, 4, 4.0) + describe (120.0f, 0.0, 4, infinite),
                      juce::String());

        beginTest ("a bar has at least one beat");
        expectEquals (describe (60.0f, 0.0, 0, 2.0), juce::String ("0.0!0.1 1.0!1.1"));
    }
};

static BeatGridTests beatGridTests;

struct TempoCacheTests : juce::UnitTest
{
    TempoCacheTests() : UnitTest ("TempoCache", "analysis") {}

    static juce::AudioBuffer<float> ramp (int numChannels, int numSamples, float divisor)
    {
        juce::AudioBuffer<float> buffer (numChannels, numSamples);
        buffer.clear();

        for (int i = 0; i < numSamples; ++i)
            buffer.setSample (0, i, (float) i / divisor);

        return buffer;
    }

    void runTest() override
    {
        beginTest ("the key covers shape, rate and both ends of the first channel");
        expectEquals (TempoCache::computeKey (ramp (1, 10, 16.0f), 44100.0),
                      juce::String ("3548d138e1018924e081f58255fac6cefe9a183f62c0cb995da1bb944fbdd9b9"));
        expectEquals (TempoCache::computeKey (ramp (2, 40000, 65536.0f), 48000.0),
                      juce::String ("1a4ca46bf23061f0cabd04393ede2a98c2a9d1c735775e7870ee430f1bff6821"));
        expectEquals (TempoCache::computeKey (ramp (1, 32768, 65536.0f), 44100.0),
                      juce::String ("e8153d083717a08b7438a8ae4e132d10edc024440945857d5e858f488312b9b1"));
        expect (TempoCache::computeKey ({}, 44100.0).isEmpty());

        juce::AudioBuffer<float> silentEnds (1, 50000);
        silentEnds.clear();
        const auto silentKey = TempoCache::computeKey (silentEnds, 44100.0);
        silentEnds.setSample (0, 25000, 0.5f);
        expect (TempoCache::computeKey (silentEnds, 44100.0) != silentKey, "recordings with silent ends share a key");

        beginTest ("a stored result comes back with the fields the cache keeps");
        BPMResult result;
        result.bpm = 93.25f;
        result.confidence = 0.1f;
        result.dwtBPM = 93.0f;
        result.detectorSource = "DWT+IOI (merged)";
        result.correctedBPM = 93.5f;
        result.octaveCorrected = true;
        result.ioiBPM = 93.5f;
        result.onsetTimes = { 0.5 };
        result.beatThisPresent = true;
        TempoCache::put ("some-key", result);

        const auto restored = TempoCache::get ("some-key");
        expect (restored.has_value());

        if (restored)
        {
            expectEquals (restored->bpm, 93.25f);
            expectEquals (restored->confidence, 0.1f);
            expectEquals (restored->dwtBPM, 93.0f);
            expectEquals (restored->detectorSource, result.detectorSource);
            expectEquals (restored->correctedBPM, 93.5f);
            expect (restored->octaveCorrected);
            expectEquals (restored->ioiBPM, 0.0f);
            expect (restored->onsetTimes.empty());
            expect (restored->beatThisPresent && ! restored->beatThisUsed);
        }

        const auto file = TempoCache::keyToFile ("some-key");
        expect (file.loadFileAsString().startsWith ("{\r\n  \"bpm\": 93.25,\r\n  \"confidence\": 0.1"), file.loadFileAsString());

        beginTest ("what can't be understood is a miss, and a later result replaces it");
        for (const auto& content : juce::StringArray { "", "{ \"bpm\": 1", "[1]", "{ \"bpm\": 90 }", "{ \"bpm\": 90, \"schemaVersion\": 2 }",
                                                       juce::String::repeatedString ("[", 1000000) })
        {
            file.replaceWithText (content);
            expect (! TempoCache::get ("some-key").has_value(), content);
        }

        TempoCache::put ("some-key", result);
        expect (TempoCache::get ("some-key").has_value());

        TempoCache::invalidate ("some-key");
        expect (! file.exists());
        expect (! TempoCache::get ({}).has_value());
    }
};

static TempoCacheTests tempoCacheTests;

} // namespace kv5
