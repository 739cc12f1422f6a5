#pragma once

#include "core/Juce.h"

namespace kv5
{

/** Shapes one band of the SpectralSeparator: filters inside the band, a transient boost and two gates.

    Keeps nothing between calls: every call begins with silent filters and envelopes.
*/
class BandProcessor
{
public:
    struct Settings
    {
        float highPassAmount = 0.0f; ///< cut-off as a fraction of the band's width, up from its lower edge
        float lowPassAmount = 0.0f;  ///< the same, down from its upper edge
        bool floorGateEnabled = false;
        float floorThreshold = 0.1f; ///< linear; quieter samples become silent
        bool ceilingGateEnabled = false;
        float ceilingThreshold = 0.9f; ///< linear; louder samples become silent
        float transientBoostDb = 0.0f;
        float spareValue = 0.0f;
    };

    BandProcessor();

    void process (juce::AudioBuffer<float>& band,
                  double sampleRate,
                  float lowerEdgeHz,
                  float upperEdgeHz,
                  const Settings& settings) const;

    /** A processed copy of the band. */
    juce::AudioBuffer<float> computeDisplayBuffer (const juce::AudioBuffer<float>& band,
                                                   double sampleRate,
                                                   float lowerEdgeHz,
                                                   float upperEdgeHz,
                                                   const Settings& settings) const;

    /** The loudest sample, at most 1, of each of numPoints equal stretches; what the division leaves over is not seen. */
    static std::vector<float> computeWaveformPeaks (const juce::AudioBuffer<float>& buffer, int numPoints);

    void applyHPFilter (juce::AudioBuffer<float>& buffer, float cutoffHz, double sampleRate) const;
    void applyLPFilter (juce::AudioBuffer<float>& buffer, float cutoffHz, double sampleRate) const;
    void applyTransientBoost (juce::AudioBuffer<float>& buffer, float boostDb, double sampleRate) const;
    void applyFloorGate (juce::AudioBuffer<float>& buffer, float threshold) const;
    void applyCeilingGate (juce::AudioBuffer<float>& buffer, float threshold) const;
};

} // namespace kv5
