#include "classification/SpectralMeasures.h"
#include "analysis/HannWindow.h"
#include "analysis/RealFft.h"
#include "audio/AudioFileIO.h"
#include "audio/AudioFormats.h"
#include "audio/MonoMix.h"

namespace kv5::measures
{

namespace
{
    constexpr double negligible = 1.0e-10;
    constexpr double lowestHz = 20.0, highestHz = 20000.0;
    constexpr float neutralHz = 1000.0f, neutralRolloffHz = 4000.0f, neutralRatio = 0.5f;

    constexpr double highestMelHz = 8000.0;
    constexpr int numMelFilters = 26;

    constexpr float silentShareOfPeak = 0.003f;
    constexpr int minAttackSamples = 10;
    constexpr float minAttackPeak = 0.001f, onsetShareOfPeak = 0.1f;

    constexpr double attackSeconds = 0.05, centroidSeconds = 0.03, ratioSeconds = 0.02;
    constexpr int minSpectrumSamples = 64;

    float audible (double frequencyHz)
    {
        return (float) juce::jlimit (lowestHz, highestHz, frequencyHz);
    }

    /** The first of the largest magnitudes. */
    int findPeak (Sound sound)
    {
        const auto isQuieter = [] (float a, float b) { return std::abs (a) < std::abs (b); };
        return (int) (std::max_element (sound.samples, sound.samples + sound.numSamples, isQuieter) - sound.samples);
    }

    int samplesInFirst (double seconds, Sound sound)
    {
        return (int) std::min (sound.sampleRate * seconds, (double) sound.numSamples);
    }

    double hzToMel (double hz)
    {
        return 2595.0 * std::log10 (1.0 + hz / 700.0);
    }

    double melToHz (double mel)
    {
        return 700.0 * (std::pow (10.0, mel / 2595.0) - 1.0);
    }

    float logEnergyUnderTriangle (const Spectrum& spectrum, int left, int centre, int right)
    {
        double energy = 0.0;

        for (int bin = left; bin < centre; ++bin)
            energy += spectrum.power (bin) * (bin - left) / (centre - left);

        for (int bin = centre; bin < right; ++bin)
            energy += spectrum.power (bin) * (right - bin) / (right - centre);

        return (float) std::log (energy / spectrum.getSize() + negligible);
    }
} // namespace

Recording readStartOf (const juce::File& file, TaggedLog logLine)
{
    if (! file.existsAsFile())
    {
        logLine ("File not found: " + file.getFileName());
        return {};
    }

    if (const auto reader = openAudioFile (file))
    {
        juce::AudioSubsectionReader start (reader.get(), 0, maxFileFrames, false);

        if (const auto audio = readWholeFile (start))
            return { mixAllChannels (audio->buffer), audio->sampleRate };
    }

    logLine ("Could not read: " + file.getFileName());
    return {};
}

Sound withoutSilentEnd (Sound sound)
{
    if (sound.isEmpty() || sound.numSamples >= maxFileFrames) // the file may go on after a rest
        return sound;

    const auto silence = silentShareOfPeak * std::abs (sound.samples[findPeak (sound)]);

    while (std::abs (sound.samples[sound.numSamples - 1]) < silence)
        --sound.numSamples;

    return sound;
}

Recording firstChannelOf (const juce::AudioBuffer<float>& buffer, double sampleRate)
{
    if (buffer.getNumChannels() == 0 || buffer.getNumSamples() == 0)
        return {};

    std::vector<float> samples (buffer.getReadPointer (0), buffer.getReadPointer (0) + buffer.getNumSamples());
    std::replace_if (samples.begin(), samples.end(), [] (float sample) { return ! std::isfinite (sample); }, 0.0f);
    return { std::move (samples), sampleRate };
}

Spectrum::Spectrum (Sound sound)
    : size (sound.isEmpty() ? 0 : juce::nextPowerOfTwo (sound.numSamples)),
      sampleRate (sound.sampleRate),
      magnitudes ((size_t) getNyquistBin() + 1, 0.0f)
{
    if (size < 2) // a window needs two ends
        return;

    std::vector<float> windowed ((size_t) size, 0.0f);
    std::copy_n (sound.samples, sound.numSamples, windowed.begin());
    applySymmetricHann (windowed.data(), sound.numSamples);

    std::vector<std::complex<float>> bins (magnitudes.size());
    RealFft (size).transform (windowed.data(), bins.data());

    for (size_t bin = 0; bin < bins.size(); ++bin)
    {
        // Damaged float files hold samples so large that the sums overflow.
        const auto value = std::sqrt (juce::square (bins[bin].real()) + juce::square (bins[bin].imag()));
        magnitudes[bin] = std::isfinite (value) ? value : 0.0f;
    }
}

/** That of the bin with the highest level, from the first bin on. */
template <class Level>
static float strongestFrequency (const Spectrum& spectrum, int firstBin, Level levelOf)
{
    if (spectrum.isEmpty())
        return neutralHz;

    int strongestBin = 0;
    double strongest = 0.0;

    for (int bin = firstBin; bin <= spectrum.getNyquistBin(); ++bin)
    {
        if (const double level = levelOf (bin); level > strongest)
        {
            strongest = level;
            strongestBin = bin;
        }
    }

    return audible (spectrum.frequencyOf (strongestBin));
}

float dominantFrequency (const Spectrum& spectrum)
{
    return strongestFrequency (spectrum, 1, [&] (int bin) { return spectrum.magnitude (bin); });
}

float loudestFrequency (const Spectrum& spectrum)
{
    return strongestFrequency (spectrum, spectrum.binOf (lowestHz) + 1, [&] (int bin) { return spectrum.power (bin) * bin; });
}

float spectralFlatness (const Spectrum& spectrum, double upToHz)
{
    if (spectrum.isEmpty())
        return neutralRatio;

    double sum = 0.0, sumOfLogs = 0.0;
    int count = 0;

    for (int bin = std::max (1, spectrum.binOf (lowestHz)), end = spectrum.binOf (upToHz); bin < end; ++bin)
    {
        if (const auto magnitude = (double) spectrum.magnitude (bin); magnitude > negligible)
        {
            sum += magnitude;
            sumOfLogs += std::log (magnitude);
            ++count;
        }
    }

    if (count == 0)
        return neutralRatio;

    return (float) juce::jlimit (0.0, 1.0, std::exp (sumOfLogs / count) / (sum / count));
}

float spectralRolloff (const Spectrum& spectrum, float energyFraction)
{
    double total = 0.0;

    for (int bin = 1; bin < spectrum.getNyquistBin(); ++bin)
        total += spectrum.power (bin);

    if (total < negligible)
        return neutralRolloffHz;

    double below = 0.0;

    for (int bin = 1; bin < spectrum.getNyquistBin(); ++bin)
    {
        below += spectrum.power (bin);

        if (below >= energyFraction * total)
            return audible (spectrum.frequencyOf (bin));
    }

    return (float) highestHz;
}

std::array<float, 4> cepstralCoefficients (const Spectrum& spectrum)
{
    std::array<float, 4> coefficients {};

    if (spectrum.isEmpty())
        return coefficients;

    const auto lowestMel = hzToMel (lowestHz);
    const auto highestMel = hzToMel (std::min (spectrum.getSampleRate() / 2.0, highestMelHz));
    const auto edge = [&] (int index) { return spectrum.binOf (melToHz (juce::jmap (index / (numMelFilters + 1.0), lowestMel, highestMel))); };

    for (int filter = 0; filter < numMelFilters; ++filter)
    {
        const auto logEnergy = logEnergyUnderTriangle (spectrum, edge (filter), edge (filter + 1), edge (filter + 2));
        const auto phase = juce::MathConstants<float>::pi * ((float) filter + 0.5f) / numMelFilters;

        for (size_t i = 0; i < coefficients.size(); ++i)
            coefficients[i] += logEnergy * std::cos ((float) (i + 1) * phase);
    }

    return coefficients;
}

float attackTimeMs (Sound sound)
{
    if (sound.isEmpty() || sound.numSamples < minAttackSamples)
        return 0.0f;

    const auto* peak = sound.samples + findPeak (sound);
    const auto peakLevel = std::abs (*peak);

    if (peakLevel < minAttackPeak)
        return 0.0f;

    const auto* onset = std::find_if (sound.samples, peak, [=] (float sample) { return std::abs (sample) >= onsetShareOfPeak * peakLevel; });

    if (onset == peak)
        onset = sound.samples;

    return (float) ((double) (peak - onset) * 1000.0 / sound.sampleRate);
}

AttackEnergy attackEnergy (Sound sound)
{
    if (sound.isEmpty())
        return {};

    const auto onsetLevel = onsetShareOfPeak * std::abs (sound.samples[findPeak (sound)]);
    const auto* end = sound.samples + sound.numSamples;
    const auto* onset = std::find_if (sound.samples, end, [=] (float sample) { return std::abs (sample) >= onsetLevel; });
    const Sound hit { onset, (int) (end - onset), sound.sampleRate };
    const Spectrum spectrum (hit.part (0, samplesInFirst (attackSeconds, hit)));

    const auto energyBetween = [&spectrum] (double lowHz, double highHz)
    {
        double energy = 0.0;

        for (int bin = spectrum.binOf (lowHz); bin < spectrum.binOf (highHz); ++bin)
            energy += spectrum.power (bin);

        return energy;
    };

    return { energyBetween (50.0, 120.0), energyBetween (100.0, 400.0), energyBetween (1000.0, 2500.0), energyBetween (7000.0, 14000.0) };
}

float transientCentroid (Sound sound)
{
    if (sound.isEmpty())
        return neutralHz;

    const auto length = std::min (samplesInFirst (centroidSeconds, sound), findPeak (sound) + 1);

    if (length < minSpectrumSamples)
        return neutralHz;

    const Spectrum spectrum (sound.part (0, length));
    double sum = 0.0, weightedSum = 0.0;

    for (int bin = 1; bin < spectrum.getNyquistBin(); ++bin)
    {
        sum += spectrum.magnitude (bin);
        weightedSum += spectrum.magnitude (bin) * spectrum.frequencyOf (bin);
    }

    return sum < negligible ? neutralHz : audible (weightedSum / sum);
}

float transientRatio (Sound sound)
{
    if (sound.isEmpty())
        return neutralRatio;

    const auto whole = rms (sound.samples, sound.numSamples);

    if (whole < negligible)
        return neutralRatio;

    return std::min (rms (sound.samples, samplesInFirst (ratioSeconds, sound)) / whole, 1.0f);
}

float spectralFlux (Sound sound)
{
    const auto half = sound.numSamples / 2;

    if (sound.isEmpty() || half < minSpectrumSamples)
        return 0.0f;

    const Spectrum before (sound.part (0, half)), after (sound.part (half, half));
    float sum = 0.0f;

    for (int bin = 0; bin < before.getNyquistBin(); ++bin)
        sum += juce::square (std::max (0.0f, after.magnitude (bin) - before.magnitude (bin)));

    return std::min (sum, std::numeric_limits<float>::max()) / (float) before.getNyquistBin();
}

float zeroCrossingRate (const float* samples, int numSamples)
{
    if (numSamples < 2)
        return 0.0f;

    int numCrossings = 0;

    for (int i = 1; i < numSamples; ++i)
        if ((samples[i] < 0.0f) != (samples[i - 1] < 0.0f))
            ++numCrossings;

    return (float) numCrossings / (float) (numSamples - 1);
}

float rms (const float* samples, int numSamples)
{
    if (numSamples < 1)
        return 0.0f;

    double sum = 0.0;

    for (int i = 0; i < numSamples; ++i)
        sum += juce::square ((double) samples[i]);

    return (float) std::sqrt (sum / numSamples);
}

} // namespace kv5::measures
