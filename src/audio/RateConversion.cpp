#include "audio/RateConversion.h"

namespace kv5
{
namespace
{
    /** Each frame at 44.1 kHz lies at one of so many places between two frames of another whole rate. */
    constexpr int numPlaces = 44100;

    constexpr int numLanes = 8; // summed side by side, as processors can

    constexpr double highestSpeed = 20.0; // above any sound's; the kernels for a damaged rate would fill the memory

    /** A low-pass that answers for such a place: a sinc that fades out to both sides. The cutoff is a share of half the source's rate. */
    std::vector<float> makeKernel (int place, double cutoff, int length)
    {
        std::vector<float> kernel;

        for (int i = 0; i < length; ++i)
        {
            const auto distance = i + 1 - length / 2 - (double) place / numPlaces;
            const auto angle = juce::MathConstants<double>::pi * cutoff * distance;
            const auto sinc = angle == 0.0 ? 1.0 : std::sin (angle) / angle;
            const auto window = std::pow (std::cos (juce::MathConstants<double>::pi * distance / length), 4.0);
            kernel.push_back ((float) (cutoff * sinc * window));
        }

        return kernel;
    }

    float applyKernel (const std::vector<float>& kernel, const float* frames) noexcept
    {
        std::array<float, numLanes> sums {};

        for (size_t i = 0; i < kernel.size(); i += numLanes)
            for (size_t lane = 0; lane < numLanes; ++lane)
                sums[lane] += kernel[i + lane] * frames[i + lane];

        return std::accumulate (sums.begin(), sums.end(), 0.0f);
    }
} // namespace

juce::AudioBuffer<float> convertRate (const juce::AudioBuffer<float>& source, double speed)
{
    const auto cutoff = 0.97 / juce::jlimit (1.0, highestSpeed, speed); // what the lower rate can't hold would come back as noise
    const auto kernelLength = numLanes * (int) std::ceil (12.0 / cutoff);
    std::vector<std::vector<float>> kernels (numPlaces); // made when they are first needed

    const auto numFrames = source.getNumSamples();
    std::vector<float> frames ((size_t) numFrames + (size_t) kernelLength); // with silence before and after them
    juce::AudioBuffer<float> converted (source.getNumChannels(), (int) std::round (numFrames / speed));

    for (int channel = 0; channel < source.getNumChannels(); ++channel)
    {
        std::copy_n (source.getReadPointer (channel), numFrames, frames.begin() + kernelLength / 2 - 1);
        auto* const target = converted.getWritePointer (channel);

        for (int i = 0; i < converted.getNumSamples(); ++i)
        {
            const auto position = std::llround (i * speed * numPlaces);
            const auto place = (int) (position % numPlaces);
            auto& kernel = kernels[(size_t) place];

            if (kernel.empty())
                kernel = makeKernel (place, cutoff, kernelLength);

            target[i] = applyKernel (kernel, frames.data() + position / numPlaces);
        }
    }

    return converted;
}

} // namespace kv5
