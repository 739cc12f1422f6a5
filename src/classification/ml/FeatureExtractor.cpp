#include "classification/ml/FeatureExtractor.h"
#include "classification/SpectralMeasures.h"

namespace kv5::ml
{

namespace
{
    constexpr TaggedLog logLine { "[FeatureExtractor] " };
    constexpr float rolloffFraction = 0.85f;

    DrumFeatures featuresOf (measures::Sound sound)
    {
        if (sound.isEmpty())
            return {};

        logLine ("=== EXTRACTING FEATURES ===");
        logLine ("  samples: " + juce::String (sound.numSamples) + ", sampleRate: " + juce::String (sound.sampleRate));

        const measures::Spectrum spectrum (sound);
        const auto cepstrum = measures::cepstralCoefficients (spectrum);

        DrumFeatures features;
        features.dominantFrequency = measures::dominantFrequency (spectrum);
        features.spectralFlatness = measures::spectralFlatness (spectrum);
        features.attackTimeMs = measures::attackTimeMs (sound);
        features.transientCentroid = measures::transientCentroid (sound);
        features.transientRatio = measures::transientRatio (sound);
        features.spectralRolloff = measures::spectralRolloff (spectrum, rolloffFraction);
        features.spectralFlux = measures::spectralFlux (sound);
        features.zeroCrossingRate = measures::zeroCrossingRate (sound.samples, sound.numSamples);
        features.rmsEnergy = measures::rms (sound.samples, sound.numSamples);
        std::tie (features.mfcc1, features.mfcc2, features.mfcc3, features.mfcc4) = std::tie (cepstrum[0], cepstrum[1], cepstrum[2], cepstrum[3]);

        logLine ("  domFreq=" + juce::String (features.dominantFrequency, 1) + " flatness=" + juce::String (features.spectralFlatness, 3)
                 + " attack=" + juce::String (features.attackTimeMs, 1) + "ms");
        logLine ("  rolloff=" + juce::String (features.spectralRolloff, 1) + " flux=" + juce::String (features.spectralFlux, 4)
                 + " zcr=" + juce::String (features.zeroCrossingRate, 4));
        logLine ("=== EXTRACTION COMPLETE ===");
        return features;
    }
} // namespace

DrumFeatures FeatureExtractor::extractFeatures (const juce::File& file) const
{
    return featuresOf (measures::readStartOf (file, logLine).sound());
}

DrumFeatures FeatureExtractor::extractFeatures (const juce::AudioBuffer<float>& buffer, double sampleRate) const
{
    return featuresOf (measures::firstChannelOf (buffer, sampleRate).sound());
}

float FeatureExtractor::calculateDominantFrequency (const float* samples, int numSamples, double sampleRate)
{
    return measures::dominantFrequency (measures::Spectrum ({ samples, numSamples, sampleRate }));
}

float FeatureExtractor::calculateSpectralFlatness (const float* samples, int numSamples, double sampleRate)
{
    return measures::spectralFlatness (measures::Spectrum ({ samples, numSamples, sampleRate }));
}

float FeatureExtractor::calculateAttackTime (const float* samples, int numSamples, double sampleRate)
{
    return measures::attackTimeMs ({ samples, numSamples, sampleRate });
}

float FeatureExtractor::calculateTransientCentroid (const float* samples, int numSamples, double sampleRate)
{
    return measures::transientCentroid ({ samples, numSamples, sampleRate });
}

float FeatureExtractor::calculateTransientRatio (const float* samples, int numSamples, double sampleRate)
{
    return measures::transientRatio ({ samples, numSamples, sampleRate });
}

float FeatureExtractor::calculateSpectralFlux (const float* samples, int numSamples, double sampleRate)
{
    return measures::spectralFlux ({ samples, numSamples, sampleRate });
}

float FeatureExtractor::calculateSpectralRolloff (const float* samples, int numSamples, double sampleRate, float energyFraction)
{
    return measures::spectralRolloff (measures::Spectrum ({ samples, numSamples, sampleRate }), energyFraction);
}

float FeatureExtractor::calculateZeroCrossingRate (const float* samples, int numSamples)
{
    return measures::zeroCrossingRate (samples, numSamples);
}

float FeatureExtractor::calculateRMSEnergy (const float* samples, int numSamples)
{
    return measures::rms (samples, numSamples);
}

std::array<float, 4> FeatureExtractor::calculateMFCCs (const float* samples, int numSamples, double sampleRate)
{
    return measures::cepstralCoefficients (measures::Spectrum ({ samples, numSamples, sampleRate }));
}

} // namespace kv5::ml
