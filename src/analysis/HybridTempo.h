#pragma once

#include "analysis/BeatGrid.h"

/** The steps by which the beat analysis service comes from its estimators' values to one tempo.

    Each reads and writes the fields of the result that it is named for, and logs its reasons.
*/
namespace kv5::hybridTempo
{

/** What the wavelet detector gets to see: at most half a minute, at a rate of 30 kHz or less. */
struct WaveletInput
{
    juce::AudioBuffer<float> audio;
    double sampleRate = 0.0;
    int levels = 2;
    bool isExcerpt = false;
};

WaveletInput prepareWaveletInput (const float* samples, int numSamples, double sampleRate);

/** Brings a wavelet tempo into 60 to 200 BPM by octaves; 0 stays 0. */
float foldWaveletTempo (float bpm);

/** Takes the mean of the two estimators when both are sure and all but equal. Returns false, and changes nothing, when not. */
bool acceptEarlyAgreement (BPMResult& result);

/** Decides between the estimators by fixed rules. */
void selectTempo (BPMResult& result);

} // namespace kv5::hybridTempo
