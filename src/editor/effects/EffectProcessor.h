#pragma once

#include "core/Juce.h"

namespace kv4juce
{

/** One effect of the wave editor's chain. Its calls must not overlap; the chain sees to that. */
class EffectProcessor
{
public:
    /** Up to this many frames an effect of fixed length needs no memory beyond what prepare() gave it. */
    static constexpr int maxLiveBlockSize = 4096;

    EffectProcessor() = default;
    virtual ~EffectProcessor() = default;

    /** Also clears all running state. Buffers longer than the announced block size are accepted. */
    virtual void prepare (const juce::dsp::ProcessSpec& spec) = 0;

    /** Works in place and may lengthen the buffer by a tail. Does nothing while the effect is disabled. */
    virtual void process (juce::AudioBuffer<float>& buffer) = 0;

    /** Clears delay lines, filter states and envelopes; the parameters stay. */
    virtual void reset() = 0;

    virtual void setEnabled (bool shouldBeEnabled);
    virtual bool getEnabled() const { return enabled; }

    virtual juce::String getEffectName() const = 0;

    /** An id that the effect doesn't have is ignored, and reads as 0. */
    virtual void setParameter (const juce::String& parameterId, float value) = 0;
    virtual float getParameter (const juce::String& parameterId) const = 0;

    /** Takes over from an effect of the same class whatever decides the sound; it is heard from the next prepare() on. */
    virtual void copySettingsFrom (const EffectProcessor& other) { enabled = other.enabled; }

    /** On for the audio callback: process() then adds no tail and writes no trace line. */
    void setFixedLength (bool shouldKeepLength) noexcept { fixedLength = shouldKeepLength; }
    bool hasFixedLength() const noexcept { return fixedLength; }

private:
    bool enabled = false;
    bool fixedLength = false;

    JUCE_DECLARE_NON_COPYABLE (EffectProcessor)
};

} // namespace kv4juce
