#pragma once

#include "editor/effects/TableEffect.h"

// Effects that rearrange time. Each takes the buffer it gets for the whole sound and remembers nothing of it.

namespace kv4juce
{

/** Repeats the loudest grain of a region over that region. */
class StutterProcessor final : public TableEffect
{
public:
    StutterProcessor();

private:
    enum Row { rate, tempo, tempoSync, bpm, noteDivision, length, chunkSize, intensity, position };

    void render (juce::AudioBuffer<float>& buffer) override;
    juce::Range<int> findRegion (int numSamples) const noexcept;
    int getGrainLength (int regionLength) const noexcept;
};

/** Plays a region ever slower and quieter. */
class TapestopProcessor final : public TableEffect
{
public:
    TapestopProcessor();
    void process (juce::AudioBuffer<float>& buffer) override;

private:
    enum Row { intensity, duration, startPosition, fadeIn, onsetSmoothness, tempoSync, bpm, noteDivision };

    void prepareEngine() override;
    void render (juce::AudioBuffer<float>& buffer) override;
    juce::Range<int> findRegion (int numSamples) const;
    void blendEdges (float* wet, const float* dry, juce::Range<int> region, int numSamples) const;
};

/** Turns round the whole sound, a region of it, or its second half. */
class ReverseProcessor final : public TableEffect
{
public:
    ReverseProcessor();

private:
    enum Row { intensity, mode, regionStart, regionEnd, crossfade };
    enum Mode { full, region, pingPong };

    void render (juce::AudioBuffer<float>& buffer) override;
    void reverse (juce::AudioBuffer<float>& buffer, int start, int end, int fadeLength) const noexcept;
};

} // namespace kv4juce
