#include "editor/effects/Glitch.h"

#include "audio/Levels.h"
#include "editor/effects/EffectTools.h"

namespace kv4juce
{
namespace
{
constexpr int longestCrossfade = 256;

int nearest (double value) noexcept
{
    return (int) std::lround (value);
}

/** Rises from 0 at an edge to 1 at the given distance from it. */
float ramp (int distanceFromEdge, int fadeLength) noexcept
{
    return distanceFromEdge < fadeLength ? (float) distanceFromEdge / (float) fadeLength : 1.0f;
}

/** The same on a raised cosine. */
float smoothRamp (int distanceFromEdge, int fadeLength) noexcept
{
    if (distanceFromEdge >= fadeLength)
        return 1.0f;

    return 0.5f - 0.5f * std::cos (juce::MathConstants<float>::pi * ramp (distanceFromEdge, fadeLength));
}

double energyOf (const juce::AudioBuffer<float>& buffer, int start, int numSamples) noexcept
{
    auto energy = 0.0;

    for (int channel = 0; channel < buffer.getNumChannels(); ++channel)
        energy += kv5::sumOfSquares (buffer.getReadPointer (channel, start), numSamples);

    return energy;
}

/** Where the loudest grain starts, to a quarter of its length; the earliest of equals. */
int findLoudestGrain (const juce::AudioBuffer<float>& buffer, juce::Range<int> region, int grainLength) noexcept
{
    auto loudestStart = region.getStart();
    auto highestEnergy = 0.0;

    for (auto start = region.getStart(); start + grainLength <= region.getEnd(); start += std::max (1, grainLength / 4))
    {
        if (const auto energy = energyOf (buffer, start, grainLength); energy > highestEnergy)
        {
            highestEnergy = energy;
            loudestStart = start;
        }
    }

    return loudestStart;
}

/** The speed of a tape that is being stopped, sample by sample; 1 is normal. */
struct SpeedCurve
{
    float intensity;
    int length, onsetLength;

    float slowest() const noexcept { return 0.2f - 0.15f * intensity; }

    float speedAt (int index) const noexcept
    {
        const auto progress = (float) index / (float) std::max (1, length - 1);
        return juce::jlimit (slowest(), 1.0f, std::exp (-4.0f * intensity * progress) * smoothRamp (index, onsetLength));
    }

    float volumeAt (int index) const noexcept { return std::sqrt (speedAt (index)); }
};

/** Returns how far into the source the tape got. */
double playSlowingDown (const float* source, float* destination, const SpeedCurve& curve) noexcept
{
    auto readPosition = 0.0;

    for (int i = 0; i < curve.length; ++i)
    {
        const auto before = (int) readPosition, after = std::min (before + 1, curve.length - 1);
        const auto speed = curve.speedAt (i);

        destination[i] = blend (source[before], source[after], (float) (readPosition - before)) * std::sqrt (speed);
        readPosition += speed;
    }

    return readPosition;
}
} // namespace

//==============================================================================
StutterProcessor::StutterProcessor()
    : TableEffect ("Stutter", { { "rate",       16.0f,  1.0f,  64.0f },
                                { "tempo",     120.0f, 60.0f, 200.0f },
                                switchRule ("tempo_sync", true),
                                bpmRule,
                                noteDivisionRule (3),
                                { "length",     0.25f, 0.1f,  0.8f },
                                { "chunk_size", 0.1f,  0.05f, 0.3f },
                                { "intensity",  1.0f,  0.0f,  1.0f },
                                { "position",   0.5f,  0.0f,  1.0f } })
{
}

juce::Range<int> StutterProcessor::findRegion (int numSamples) const noexcept
{
    const auto regionLength = std::max (1, (int) (get (length) * (float) numSamples));
    const auto room = numSamples - regionLength;

    // The first half of the control travels through the whole sound; the second starts again in its middle.
    const auto place = 2.0f * get (position) - (get (position) <= 0.5f ? 0.0f : 0.5f);
    return juce::Range<int>::withStartAndLength (std::min (room, (int) (std::min (place, 1.0f) * (float) room)), regionLength);
}

int StutterProcessor::getGrainLength (int regionLength) const noexcept
{
    constexpr int shortestPeriod = 32, shortestGrain = 8;

    const auto periodSeconds = isOn (tempoSync) ? computeDelayMsFromDivision ((int) get (noteDivision), get (bpm)) / 1000.0
                                                : 240.0 / ((double) get (tempo) * get (rate));
    const auto period = std::max (shortestPeriod, nearest (periodSeconds * getSampleRate()));
    const auto wanted = nearest (get (chunkSize) * (float) period);

    return wanted < shortestGrain ? std::min (shortestGrain, regionLength) : std::min (wanted, regionLength / 2);
}

void StutterProcessor::render (juce::AudioBuffer<float>& buffer)
{
    const auto region = findRegion (buffer.getNumSamples());
    const auto grainLength = getGrainLength (region.getLength());

    if (get (intensity) < 0.01f || grainLength <= 0)
        return;

    const auto grainStart = findLoudestGrain (buffer, region, grainLength);
    const auto fadeLength = std::min (grainLength / 4, longestCrossfade);

    for (int channel = 0; channel < buffer.getNumChannels(); ++channel)
    {
        const SampleCopy grain (buffer.getReadPointer (channel, grainStart), grainLength);
        auto* samples = buffer.getWritePointer (channel, region.getStart());

        for (int i = 0; i < region.getLength(); ++i)
        {
            const auto wetShare = get (intensity) * ramp (std::min (i, region.getLength() - i), fadeLength);
            samples[i] = blend (samples[i], grain.data()[i % grainLength], wetShare);
        }
    }
}

//==============================================================================
TapestopProcessor::TapestopProcessor()
    : TableEffect ("Tapestop", { { "intensity",        0.7f, 0.1f, 1.0f },
                                 { "duration",         0.4f, 0.1f, 1.0f },
                                 { "start_position",   1.0f, 0.0f, 1.0f },
                                 { "fade_in",          0.2f, 0.0f, 0.5f },
                                 { "onset_smoothness", 0.3f, 0.0f, 1.0f },
                                 switchRule ("tempo_sync", false),
                                 bpmRule,
                                 noteDivisionRule (0) })
{
}

void TapestopProcessor::prepareEngine()
{
    traceOffline ("[TAPESTOP] Prepared with sampleRate=", getSampleRate());
}

void TapestopProcessor::process (juce::AudioBuffer<float>& buffer)
{
    if (! getEnabled())
        return traceOffline ("[TAPESTOP] Effect disabled, bypassing");

    traceOffline ("[TAPESTOP] === STARTING TAPESTOP PROCESSING ===");
    traceOffline ("[TAPESTOP] Buffer: channels=", buffer.getNumChannels(), ", samples=", buffer.getNumSamples());
    traceOffline ("[TAPESTOP] Parameters: intensity=", get (intensity), ", startPos=", get (startPosition),
                  ", fadeIn=", get (fadeIn), ", onset=", get (onsetSmoothness));

    if (buffer.getNumSamples() == 0)
        traceOffline ("[TAPESTOP] [FAILED] Effect length is zero or negative, aborting");

    TableEffect::process (buffer);
}

juce::Range<int> TapestopProcessor::findRegion (int numSamples) const
{
    const auto ms = computeDelayMsFromDivision ((int) get (noteDivision), get (bpm));
    const auto wanted = std::max (1, nearest (isOn (tempoSync) ? ms * getSampleRate() / 1000.0 : (double) get (duration) * numSamples));

    if (isOn (tempoSync))
        traceOffline ("[TAPESTOP] Tempo sync: division=", get (noteDivision), ", bpm=", get (bpm), ", ms=", ms, ", effectLen=", wanted);
    else
        traceOffline ("[TAPESTOP] Duration mode: fraction=", get (duration), ", effectLen=", wanted);

    const auto regionLength = std::min (wanted, numSamples);
    const auto start = nearest ((double) get (startPosition) * (numSamples - regionLength));

    traceOffline ("[TAPESTOP] Effect region: start=", start, ", end=", start + regionLength, ", length=", regionLength);
    return juce::Range<int>::withStartAndLength (start, regionLength);
}

void TapestopProcessor::render (juce::AudioBuffer<float>& buffer)
{
    const auto region = findRegion (buffer.getNumSamples());
    const auto length = region.getLength(), middle = length / 2, last = length - 1;
    const SpeedCurve curve { get (intensity), length, length > 1 ? nearest ((double) get (onsetSmoothness) * length) : 0 };

    traceOffline ("[TAPESTOP] Building speed curve: minSpeed=", curve.slowest());
    traceOffline ("[TAPESTOP] Speed curve: start=", curve.speedAt (0), ", mid=", curve.speedAt (middle), ", end=", curve.speedAt (last));
    traceOffline ("[TAPESTOP] Volume envelope: start=", curve.volumeAt (0), ", mid=", curve.volumeAt (middle), ", end=", curve.volumeAt (last));
    traceOffline ("[TAPESTOP] [TOOL] Saving original audio region to prevent buffer corruption...");
    traceOffline ("[TAPESTOP] [OK] Original audio saved, now processing...");

    for (int channel = 0; channel < buffer.getNumChannels(); ++channel)
    {
        auto* samples = buffer.getWritePointer (channel, region.getStart());
        const SampleCopy dry (samples, length);

        traceOffline ("[TAPESTOP] Processing channel ", channel, "...");
        const auto played = playSlowingDown (dry.data(), samples, curve);
        traceOffline ("[TAPESTOP] Channel ", channel, " processed, final srcPos=", region.getStart() + played);

        blendEdges (samples, dry.data(), region, buffer.getNumSamples());
    }

    traceOffline ("[TAPESTOP] [OK] === TAPESTOP PROCESSING COMPLETE ===");
}

void TapestopProcessor::blendEdges (float* wet, const float* dry, juce::Range<int> region, int numSamples) const
{
    // Where the region meets untouched sound, the level would jump: there it is never joined faster than this.
    constexpr double shortestJoinSeconds = 0.002;

    const auto length = region.getLength();
    const auto fadeOutLength = length / 6;
    const auto joinLength = std::min (nearest (shortestJoinSeconds * getSampleRate()), fadeOutLength);
    const auto startsWithJump = region.getStart() > 0 && get (onsetSmoothness) > 0.0f;
    const auto fadeInLength = juce::jlimit (startsWithJump ? joinLength : 0, length / 2, nearest ((double) get (fadeIn) * length));

    if (fadeInLength > 0)
        traceOffline ("[TAPESTOP] Applying fade-in: ", fadeInLength, " samples");

    for (int i = 0; i < fadeInLength; ++i)
        wet[i] = blend (dry[i], wet[i], smoothRamp (i, fadeInLength));

    if (fadeOutLength > 0)
        traceOffline ("[TAPESTOP] Applying fade-out: ", fadeOutLength, " samples");

    for (int i = length - fadeOutLength; i < length; ++i)
        wet[i] *= smoothRamp (length - i, fadeOutLength);

    if (region.getEnd() < numSamples)
        for (int i = length - joinLength; i < length; ++i)
            wet[i] = blend (dry[i], wet[i], smoothRamp (length - i, joinLength));
}

//==============================================================================
ReverseProcessor::ReverseProcessor()
    : TableEffect ("Reverse", { { "intensity",    1.0f,  0.0f, 1.0f },
                                { "mode",         0.0f,  0.0f, 2.0f, ParameterRule::truncated },
                                { "region_start", 0.0f,  0.0f, 1.0f },
                                { "region_end",   1.0f,  0.0f, 1.0f },
                                { "crossfade",    0.01f, 0.0f, 0.1f } })
{
}

void ReverseProcessor::render (juce::AudioBuffer<float>& buffer)
{
    const auto numSamples = buffer.getNumSamples();

    switch ((Mode) (int) get (mode))
    {
        case full:     return reverse (buffer, 0, numSamples, std::min (numSamples / 16, longestCrossfade));
        case pingPong: return reverse (buffer, numSamples / 2, numSamples, 0);
        case region:   break;
    }

    const auto start = std::min (nearest ((double) get (regionStart) * numSamples), numSamples - 1);
    const auto end = nearest ((double) get (regionEnd) * numSamples);

    reverse (buffer, start, end, std::min ((end - start) / 4, nearest ((double) get (crossfade) * (end - start))));
}

void ReverseProcessor::reverse (juce::AudioBuffer<float>& buffer, int start, int end, int fadeLength) const noexcept
{
    // Both edges are crossfaded with what was there, except at the sound's own start: that would let the attack through.
    const auto fadeInLength = start > 0 ? fadeLength : 0;

    for (int channel = 0; channel < buffer.getNumChannels(); ++channel)
    {
        auto* samples = buffer.getWritePointer (channel);

        for (auto early = start, late = end - 1; early < late; ++early, --late)
        {
            const auto earlySample = samples[early], lateSample = samples[late];

            samples[early] = blend (earlySample, lateSample, get (intensity) * ramp (early - start, fadeInLength));
            samples[late] = blend (lateSample, earlySample, get (intensity) * ramp (early - start, fadeLength));
        }
    }
}

} // namespace kv4juce
