#include "audio/SoundTouchSource.h"
#include "support/RealtimeGuard.h"

using namespace kv5;

namespace
{
constexpr double rate = 44100.0;

/** A sine on the left, half of it on the right. */
struct ToneSource : juce::AudioSource
{
    explicit ToneSource (bool* deletedFlag = nullptr, double frequency = 441.0) : deleted (deletedFlag), hz (frequency) {}

    ~ToneSource() override
    {
        if (deleted != nullptr)
            *deleted = true;
    }

    void prepareToPlay (int, double) override {}
    void releaseResources() override {}
    void getNextAudioBlock (const juce::AudioSourceChannelInfo& info) override
    {
        for (int i = 0; i < info.numSamples; ++i, ++framesPlayed)
        {
            const auto sample = (float) std::sin (juce::MathConstants<double>::twoPi * hz * framesPlayed / rate);
            info.buffer->setSample (0, info.startSample + i, framesPlayed == brokenFrame ? std::numeric_limits<float>::quiet_NaN() : sample);
            info.buffer->setSample (1, info.startSample + i, 0.5f * sample);
        }
    }

    int framesPlayed = 0;
    int brokenFrame = -1;
    bool* const deleted;
    const double hz;
};

juce::AudioBuffer<float> play (SoundTouchSource& source, int numFrames, int numChannels = 2)
{
    juce::AudioBuffer<float> output (numChannels, numFrames);

    for (int start = 0; start < numFrames; start += 300)
        source.getNextAudioBlock ({ &output, start, std::min (300, numFrames - start) });

    return output;
}

/** The frequency of the left channel, from its upward zero crossings. */
double frequencyOf (const juce::AudioBuffer<float>& buffer)
{
    int crossings = 0;

    for (int i = 1; i < buffer.getNumSamples(); ++i)
        crossings += buffer.getSample (0, i - 1) < 0.0f && buffer.getSample (0, i) >= 0.0f;

    return crossings * rate / buffer.getNumSamples();
}

/** The largest difference between neighbouring samples of the left channel. */
float steepestStep (const juce::AudioBuffer<float>& buffer)
{
    float steepest = 0.0f;

    for (int i = 1; i < buffer.getNumSamples(); ++i)
        steepest = std::max (steepest, std::abs (buffer.getSample (0, i) - buffer.getSample (0, i - 1)));

    return steepest;
}

struct SoundTouchSourceTests : juce::UnitTest
{
    SoundTouchSourceTests() : UnitTest ("SoundTouchSource", "audio") {}

    void runTest() override
    {
        beginTest ("changes the tempo without the pitch and the pitch without the tempo");
        for (const auto& [tempo, semitones, frequency] : { std::tuple (1.0, 0.0, 441.0), { 2.0, 0.0, 441.0 }, { 0.5, 0.0, 441.0 },
                                                           { 1.0, 12.0, 882.0 }, { 1.5, -12.0, 220.5 } })
        {
            ToneSource tone;
            SoundTouchSource source (&tone, false);
            source.setTempo (tempo);
            source.setTempo (0.0);
            source.setPitchSemiTones (semitones);
            source.prepareToPlay (300, rate);
            play (source, 44100);

            const auto before = tone.framesPlayed;
            const auto output = play (source, 88200);
            expectWithinAbsoluteError (frequencyOf (output), frequency, frequency * 0.02);
            expectWithinAbsoluteError ((tone.framesPlayed - before) / 88200.0, tempo, 0.05);
            expectWithinAbsoluteError (output.getMagnitude (1, 0, 88200) / output.getMagnitude (0, 0, 88200), 0.5f, 0.01f);
        }

        beginTest ("the pitch passes 0 without a click, in blocks of any size, and arrives");
        for (const auto blockSize : { 32, 512 })
        {
            ToneSource tone;
            SoundTouchSource source (&tone, false);
            source.prepareToPlay (blockSize, rate);
            const double slider[] { 0.0, 0.1, 0.0, -2.0, 3.0, -0.5, 1.0e-17, 1.0, -1.0, 2.0 };
            constexpr int framesPerValue = 11 * 512;
            juce::AudioBuffer<float> output (2, (int) std::size (slider) * framesPerValue);

            for (int start = 0; start < output.getNumSamples(); start += blockSize)
            {
                source.setPitchSemiTones (slider[start / framesPerValue]);
                source.getNextAudioBlock ({ &output, start, blockSize });
            }

            expectLessThan (steepestStep (output), 0.09f); // the tone itself has up to 0.075
            expectWithinAbsoluteError (frequencyOf (play (source, 44100)), 495.0, 5.0);
        }

        beginTest ("at tempo 1 and pitch 0 it is the source itself, and leaves and reaches that without a click or a jump");
        {
            ToneSource tone (nullptr, 437.3), original (nullptr, 437.3);
            SoundTouchSource source (&tone, false);
            source.prepareToPlay (300, rate);
            juce::AudioBuffer<float> output (2, 6 * 9000), expected (2, 6 * 9000);
            original.getNextAudioBlock (juce::AudioSourceChannelInfo (expected));

            // What is gained at one tempo is lost at the other.
            const double slider[] { 1.0, 1.25, 1.0, 0.75, 1.0, 1.0 };

            for (int start = 0; start < output.getNumSamples(); start += 300)
            {
                source.setTempo (slider[start / 9000]);
                source.getNextAudioBlock ({ &output, start, 300 });
            }

            expectLessThan (steepestStep (output), 0.09f);
            output.addFrom (0, 0, expected, 0, 0, output.getNumSamples(), -1.0f);
            expectEquals (output.getMagnitude (0, 0, 9000), 0.0f);
            expectEquals (output.getMagnitude (0, 5 * 9000, 9000), 0.0f);
        }

        beginTest ("a pitch that is set before the first block costs nothing of the beginning");
        {
            ToneSource early, late;
            SoundTouchSource setEarly (&early, false), setLate (&late, false);
            setEarly.setPitchSemiTones (3.0);
            setEarly.prepareToPlay (300, rate);
            setLate.prepareToPlay (300, rate);
            setLate.setPitchSemiTones (3.0);
            play (setEarly, 3000);
            play (setLate, 3000);
            expectEquals (late.framesPlayed, early.framesPlayed);
        }

        beginTest ("a mono output gets the average, and a broken sample of the source doesn't spread");
        {
            ToneSource tone;
            tone.brokenFrame = 5000;
            SoundTouchSource source (&tone, false);
            source.prepareToPlay (300, rate);
            play (source, 10000, 1);
            expectWithinAbsoluteError (play (source, 10000, 1).getMagnitude (0, 10000), 0.75f, 0.01f);
        }

        beginTest ("plays on after its resources were released, at the highest rates too, and is silent without a source");
        {
            bool deleted = false;
            {
                SoundTouchSource source (new ToneSource (&deleted), true);
                source.prepareToPlay (300, 384000.0);
                source.releaseResources();
                expectGreaterThan (play (source, 10000).getMagnitude (0, 10000), 0.9f);
            }
            expect (deleted);

            SoundTouchSource empty (nullptr, false);
            empty.prepareToPlay (300, rate);
            expectEquals (play (empty, 1000).getMagnitude (0, 1000), 0.0f);
        }

        beginTest ("the callback neither allocates nor waits from its first block on, whatever the tempo");
        for (const double semitones : { -12.0, 0.0, 7.0, 12.0 })
        {
            ToneSource tone;
            SoundTouchSource source (&tone, false);
            source.setPitchSemiTones (semitones);
            source.prepareToPlay (512, rate);
            juce::AudioBuffer<float> buffer (2, 512);
            const RealtimeGuard guard;

            for (int block = 0; block < 1000; ++block)
            {
                source.setTempo (0.5 + block % 151 * 0.01);
                source.getNextAudioBlock (juce::AudioSourceChannelInfo (buffer));
            }

            expectEquals (guard.numViolations(), 0);
        }
    }
};

SoundTouchSourceTests soundTouchSourceTests;

} // namespace
