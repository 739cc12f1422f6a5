#pragma once

#include "processing/PreSliceProcessingService.h"

namespace kv5
{

/** Lets the pre-slice dynamics chain be heard live on another source. Owns neither; both may be null. */
class ProcessingAudioSource : public juce::AudioSource
{
public:
    ProcessingAudioSource (juce::AudioSource* sourceToProcess, PreSliceProcessingService* service);

    void prepareToPlay (int samplesPerBlockExpected, double newSampleRate) override;
    void releaseResources() override;
    void getNextAudioBlock (const juce::AudioSourceChannelInfo& info) override;

    void setProcessingEnabled (bool shouldProcess);

    /** The source before may still be playing its last block when this returns. */
    void setSource (juce::AudioSource* newSource);

private:
    std::atomic<juce::AudioSource*> source;
    PreSliceProcessingService* const processingService;
    std::atomic<bool> processingEnabled { true };
    double sampleRate = 44100.0;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (ProcessingAudioSource)
};

} // namespace kv5
