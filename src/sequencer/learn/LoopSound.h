#pragma once

#include "classification/SpectralFingerprint.h"
#include "classification/ml/LabeledHit.h"

namespace kv5
{

/** The audio of a drum loop, and what can be measured of its first channel. It never changes, so any thread may ask. */
class LoopSound
{
public:
    /** The six bands at one moment, each from 0 to 1 against its own largest value in the loop. */
    struct SpectralSlice
    {
        SpectralFingerprint::Bands bands {};
    };

    struct SimilarSteps
    {
        struct Step
        {
            int step = -1;
            float distance = std::numeric_limits<float>::max();
        };

        static constexpr float threshold = 0.35f;

        std::vector<Step> similar;
        Step closestOther;
    };

    LoopSound (juce::AudioBuffer<float> loop, double loopSampleRate);

    const juce::AudioBuffer<float> audio;
    const double sampleRate;
    const float durationSeconds; ///< 0 without samples or without a rate.

    bool isEmpty() const noexcept { return durationSeconds <= 0.0f; }

    /** The lowest and the highest sample of 800 equal stretches; each range includes 0. Empty without audio, like the next. */
    std::vector<juce::Range<float>> computeOutline() const;
    std::vector<SpectralSlice> computeSpectralSlices() const;

    /** Its bands are those around the step's peak, the strongest at 1, and its attack is the peak's place in the step.
        A step of under 64 samples has none.
    */
    std::optional<ml::SpectralFingerprint> computeFingerprintForStep (int step, int numSteps, bool shouldTrace = false) const;

    /** Among the steps in which such a hit begins. */
    SimilarSteps findStepsLike (int step, int numSteps, const std::function<bool()>& shouldStop) const;

    /** All channels of a stretch that is centred on the time, unless it would begin before the loop. May be empty. */
    juce::AudioBuffer<float> cutAround (float seconds, double lengthSeconds) const;

private:
    int frameAround (int sample) const noexcept;
    SpectralFingerprint::Bands measureBands (int start) const;
    SpectralFingerprint::Bands measureRise (int step, int numSteps, const ml::SpectralFingerprint& fingerprint) const;
};

} // namespace kv5
