#pragma once

#include "core/Juce.h"

namespace kv5
{

/** Keeps the pitch of a stereo source on a device of any rate, also when the device changes it. */
class DeviceRateResampler : public juce::ResamplingAudioSource
{
public:
    /** Stands in for the rate of a device that names none. */
    static constexpr double fallbackRate = 48000.0;

    DeviceRateResampler (juce::AudioSource& source, double rateOfSource) : ResamplingAudioSource (&source, false, 2), sourceRate (rateOfSource) {}

    /** Holds from the next prepareToPlay() on. */
    void setSourceRate (double rateOfSource) noexcept { sourceRate = rateOfSource; }

    void prepareToPlay (int samplesPerBlockExpected, double deviceRate) override
    {
        const auto rate = deviceRate > 0.0 ? deviceRate : fallbackRate;
        setResamplingRatio (sourceRate > 0.0 ? sourceRate / rate : 1.0);
        ResamplingAudioSource::prepareToPlay (samplesPerBlockExpected, rate);
    }

private:
    std::atomic<double> sourceRate;
};

} // namespace kv5
