#pragma once

#include "editor/Trace.h"
#include "editor/effects/EffectProcessor.h"

namespace kv4juce
{

/** What an effect makes of a value that is set under one of its ids. */
struct ParameterRule
{
    enum Kind
    {
        continuous,
        onFromHalf,
        onAboveHalf,
        roundedToEven,
        roundedAway,
        truncated
    };

    const char* id;
    float initial;
    float lowest = std::numeric_limits<float>::lowest();
    float highest = std::numeric_limits<float>::max();
    Kind kind = continuous;

    float conform (float value) const noexcept;
};

/** An effect whose parameters are the rows of a table: what is left to write is its sound.

    A subclass names the rows in an enum of the table's order and reads them with get().
*/
class TableEffect : public EffectProcessor
{
public:
    void prepare (const juce::dsp::ProcessSpec& newSpec) override;
    void process (juce::AudioBuffer<float>& buffer) override;
    void reset() override {}

    juce::String getEffectName() const final { return name; }

    void setParameter (const juce::String& parameterId, float value) override;
    float getParameter (const juce::String& parameterId) const final;
    void copySettingsFrom (const EffectProcessor& other) override;

    const std::vector<ParameterRule>& getParameterRules() const noexcept { return rules; }

protected:
    TableEffect (const char* effectName, std::vector<ParameterRule> parameterRules);

    /** Makes ready for getSpec(); nothing of earlier audio may be left. */
    virtual void prepareEngine() { reset(); }

    /** Gets at least one channel and one frame, with denormals off. */
    virtual void render (juce::AudioBuffer<float>& buffer) = 0;

    virtual void parameterChanged (size_t /*row*/, float /*oldValue*/) {}

    float get (size_t row) const noexcept { return values[row]; }
    bool isOn (size_t row) const noexcept { return values[row] > 0.0f; }
    void store (size_t row, float value) noexcept { values[row] = rules[row].conform (value); }

    const juce::dsp::ProcessSpec& getSpec() const noexcept { return spec; }
    double getSampleRate() const noexcept { return spec.sampleRate; }
    bool isPrepared() const noexcept { return prepared; }

    /** Prepares, unless that has been done for as many channels as the buffer has. */
    void prepareForChannelsOf (const juce::AudioBuffer<float>& buffer);

    /** A trace line, unless this is the audio callback. */
    template <typename... Pieces>
    void traceOffline (const Pieces&... pieces) const
    {
        if (! hasFixedLength())
            trace (pieces...);
    }

private:
    std::optional<size_t> findRow (const juce::String& parameterId) const;

    const char* const name;
    const std::vector<ParameterRule> rules;
    std::vector<float> values;
    juce::dsp::ProcessSpec spec { 44100.0, 0, 0 };
    bool prepared = false;
};

} // namespace kv4juce
