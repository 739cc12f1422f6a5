#include "analysis/SpectralFlux.h"

#include <cmath>
#include <limits>

namespace kv5
{

std::vector<float> spectralFlux (const RealFft& fft, const float* samples, int numSamples, int hop, int numBins)
{
    if (numSamples < fft.getSize() || hop < 1)
        return {};

    SpectralFluxMeter meter (fft, hop, numBins, SpectralFluxMeter::Sum::ofRises);
    meter.push (samples, numSamples);
    return std::move (meter).finish();
}

void scalePeakToOne (std::vector<float>& flux) noexcept
{
    const auto highest = flux.empty() ? 0.0f : *std::max_element (flux.begin(), flux.end());

    if (highest > 0.0f)
        for (auto& value : flux)
            value /= highest;
}

std::vector<float> onsetEnvelopeOf (std::vector<float> flux)
{
    if (flux.size() < 2)
        return {};

    scalePeakToOne (flux);
    return flux;
}

//==============================================================================
SpectralFluxMeter::SpectralFluxMeter (const RealFft& transform, int hopSize, int numBins, Sum kindOfSum)
    : fft (transform),
      hop (hopSize),
      sum (kindOfSum),
      window ((std::size_t) fft.getSize()),
      frames (framesPerBatch * window.size()),
      previous ((std::size_t) numBins, 0.0f),
      spectra (framesPerBatch * (window.size() / 2 + 1))
{
    jassert (hop > 0);
    juce::dsp::WindowingFunction<float>::fillWindowingTables (window.data(), window.size(), juce::dsp::WindowingFunction<float>::hann, false);
}

void SpectralFluxMeter::push (const float* samples, int numSamples)
{
    constexpr std::ptrdiff_t mostAtOnce = 16384;

    for (const auto* const end = samples + numSamples; samples < end;)
    {
        const auto length = std::min (mostAtOnce, end - samples);
        pending.insert (pending.end(), samples, samples + length);
        samples += length;

        while (getNumPendingFrames() >= framesPerBatch)
            measureFrames (framesPerBatch);

        const auto numUsed = std::min (nextFrameStart, pending.size());
        pending.erase (pending.begin(), pending.begin() + (std::ptrdiff_t) numUsed);
        nextFrameStart -= numUsed;
    }
}

std::vector<float> SpectralFluxMeter::finish() &&
{
    if (const auto numFrames = getNumPendingFrames(); numFrames > 0)
        measureFrames (numFrames);

    return std::move (flux);
}

int SpectralFluxMeter::getNumPendingFrames() const noexcept
{
    const auto firstEnd = nextFrameStart + window.size();
    return firstEnd > pending.size() ? 0 : (int) (pending.size() - firstEnd) / hop + 1;
}

void SpectralFluxMeter::measureFrames (int numFrames)
{
    for (std::size_t frame = 0; frame < (std::size_t) numFrames; ++frame, nextFrameStart += (std::size_t) hop)
        juce::FloatVectorOperations::multiply (&frames[frame * window.size()], &pending[nextFrameStart], window.data(), fft.getSize());

    fft.transformFrames (frames.data(), numFrames, spectra.data());

    for (std::size_t frame = 0; frame < (std::size_t) numFrames; ++frame)
        flux.push_back (measureRise (&spectra[frame * (window.size() / 2 + 1)]));
}

float SpectralFluxMeter::measureRise (const std::complex<float>* bins) noexcept
{
    auto total = 0.0f;

    for (std::size_t bin = 0; bin < previous.size(); ++bin)
    {
        const auto energy = std::norm (bins[bin]);
        const auto magnitude = energy < std::numeric_limits<float>::min() ? 0.0f : std::sqrt (energy);
        const auto rise = std::max (0.0f, magnitude - std::exchange (previous[bin], magnitude));

        total += sum == Sum::ofRises ? rise : rise * rise;
    }

    return sum == Sum::ofRises ? total : std::sqrt (total);
}

} // namespace kv5
