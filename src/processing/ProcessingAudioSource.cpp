#include "processing/ProcessingAudioSource.h"

namespace kv5
{

static void log (const juce::String& message)
{
    juce::Logger::writeToLog ("[ProcessingAudioSource] " + message);
}

static const char* validOrNull (const void* pointer)
{
    return pointer != nullptr ? "valid" : "null";
}

ProcessingAudioSource::ProcessingAudioSource (juce::AudioSource* sourceToProcess, PreSliceProcessingService* service)
    : source (sourceToProcess), processingService (service)
{
    log ("=== Constructor ===");
    log ("  source: " + juce::String (validOrNull (sourceToProcess)));
    log ("  processingService: " + juce::String (validOrNull (service)));
}

void ProcessingAudioSource::prepareToPlay (int samplesPerBlockExpected, double newSampleRate)
{
    log ("=== prepareToPlay ===");
    log ("  blockSize: " + juce::String (samplesPerBlockExpected));
    log ("  sampleRate: " + juce::String (newSampleRate));

    sampleRate = newSampleRate;

    if (auto* const current = source.load())
        current->prepareToPlay (samplesPerBlockExpected, newSampleRate);

    if (processingService != nullptr)
        processingService->prepare (newSampleRate, samplesPerBlockExpected);

    log ("=== prepareToPlay END ===");
}

void ProcessingAudioSource::releaseResources()
{
    log ("=== releaseResources ===");

    if (auto* const current = source.load())
        current->releaseResources();
}

void ProcessingAudioSource::getNextAudioBlock (const juce::AudioSourceChannelInfo& info)
{
    auto* const current = source.load();

    if (current == nullptr)
    {
        info.clearActiveBufferRegion();
        return;
    }

    current->getNextAudioBlock (info);

    if (! processingEnabled || processingService == nullptr || info.buffer == nullptr || info.numSamples < 1 || info.buffer->getNumChannels() == 0)
        return;

    juce::AudioBuffer<float> block (info.buffer->getArrayOfWritePointers(), info.buffer->getNumChannels(), info.startSample, info.numSamples);
    processingService->processBuffer (block, sampleRate, true);
}

void ProcessingAudioSource::setProcessingEnabled (bool shouldProcess)
{
    log ("setProcessingEnabled: " + juce::String (shouldProcess ? "true" : "false"));
    processingEnabled = shouldProcess;
}

void ProcessingAudioSource::setSource (juce::AudioSource* newSource)
{
    log ("setSource: " + juce::String (validOrNull (newSource)));
    source = newSource;
}

} // namespace kv5
