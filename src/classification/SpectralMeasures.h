#pragma once

#include "core/Juce.h"
#include "core/TaggedLog.h"

/** What the rules and the learning classifier measure of a drum sound. Pure functions; each has a neutral answer
    for too little signal. Stored training data holds their results, so a changed measure spoils what users have taught.
*/
namespace kv5::measures
{

/** Mono samples that somebody else owns. */
struct Sound
{
    const float* samples = nullptr;
    int numSamples = 0;
    double sampleRate = 0.0;

    bool isEmpty() const noexcept { return numSamples <= 0 || ! (sampleRate > 0.0); }
    Sound part (int start, int length) const noexcept { return { samples + start, length, sampleRate }; }
};

/** Owns mono samples that are all finite. */
struct Recording
{
    std::vector<float> samples;
    double sampleRate = 0.0;

    Sound sound() const noexcept { return { samples.data(), (int) samples.size(), sampleRate }; }
};

/** What follows in a file isn't measured. */
constexpr int maxFileFrames = 131072;

/** The first frames of a file, mixed to mono. Empty when it can't be read; the log is told why. */
Recording readStartOf (const juce::File& file, TaggedLog logLine);

/** Without what is inaudible behind the last sound, unless that may only be a rest in a longer file. */
Sound withoutSilentEnd (Sound sound);

Recording firstChannelOf (const juce::AudioBuffer<float>& buffer, double sampleRate);

/** The magnitudes of a whole sound under a Hann window, padded to a power of two and not scaled.
    Making it is most of the work, so all measures of a sound share one.
*/
class Spectrum
{
public:
    explicit Spectrum (Sound sound);

    bool isEmpty() const noexcept { return size == 0; }
    int getSize() const noexcept { return size; }
    int getNyquistBin() const noexcept { return size / 2; }
    double getSampleRate() const noexcept { return sampleRate; }

    /** For the bins 0 to getNyquistBin(). */
    float magnitude (int bin) const noexcept { return magnitudes[(size_t) bin]; }
    double power (int bin) const noexcept { return juce::square ((double) magnitude (bin)); }

    double frequencyOf (int bin) const noexcept { return bin * sampleRate / size; }

    /** Rounds down, and ends at getNyquistBin(). */
    int binOf (double frequencyHz) const noexcept { return (int) std::min (frequencyHz * size / sampleRate, (double) getNyquistBin()); }

private:
    const int size;
    const double sampleRate;
    std::vector<float> magnitudes;
};

/** The frequency of the strongest bin, in Hz. */
float dominantFrequency (const Spectrum& spectrum);

/** Where a sound has most energy for each octave, as ears and charts count, in Hz. A hat's strongest bin is often a low
    ring, that of an old sampler's recording its offset.
*/
float loudestFrequency (const Spectrum& spectrum);

/** From 0 for a pure tone towards 1 for white noise. */
float spectralFlatness (const Spectrum& spectrum, double upToHz = 16000.0);

/** The frequency below which that fraction of the energy lies, in Hz. */
float spectralRolloff (const Spectrum& spectrum, float energyFraction);

/** The mel-frequency cepstral coefficients 1 to 4. */
std::array<float, 4> cepstralCoefficients (const Spectrum& spectrum);

/** The time from a tenth of the peak to the peak. */
float attackTimeMs (Sound sound);

/** The energy of a hit's first 50 ms where a kick sounds, where a snare's drum does, where its wires or a stick do,
    and where only wires and cymbals do.
*/
struct AttackEnergy
{
    double bass = 0.0, drum = 0.0, wires = 0.0, treble = 0.0;
};

AttackEnergy attackEnergy (Sound sound);

/** The spectral centroid of what comes up to the peak, at most 30 ms, in Hz. */
float transientCentroid (Sound sound);

/** The level of the first 20 ms against that of the whole, at most 1. */
float transientRatio (Sound sound);

/** How much the spectrum grows from the first half to the second. */
float spectralFlux (Sound sound);

float zeroCrossingRate (const float* samples, int numSamples);
float rms (const float* samples, int numSamples);

} // namespace kv5::measures
