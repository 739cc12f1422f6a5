#include "processing/ProcessingAudioSource.h"
#include "core/TaggedLog.h"

namespace kv5
{

static constexpr TaggedLog logLine { "[ProcessingAudioSource] " };

static const char* validOrNull (const void* pointer)
{
    return pointer != nullptr ? "valid" : "null";
}

ProcessingAudioSource::ProcessingAudioSource (juce::AudioSource* sourceToProcess, PreSliceProcessingService* service)
    : source (sourceToProcess), processingService (service)
{
    logLine ("=== Constructor ===");
    logLine ("  source: " + juce::String (validOrNull (sourceToProcess)));
    logLine ("  processingService: " + juce::String (validOrNull (service)));
}

void ProcessingAudioSource::prepareToPlay (int samplesPerBlockExpected, double newSampleRate)
{
    logLine ("=== prepareToPlay ===");
    logLine ("  blockSize: " + juce::String (samplesPerBlockExpected));
    logLine ("  sampleRate: " + juce::String (newSampleRate));

    sampleRate = newSampleRate;

    if (auto* const current = source.load())
        current->prepareToPlay (samplesPerBlockExpected, newSampleRate);

    if (processingService != nullptr)
        processingService->prepare (newSampleRate, samplesPerBlockExpected);

    logLine ("=== prepareToPlay END ===");
}

void ProcessingAudioSource::releaseResources()
{
    logLine ("=== releaseResources ===");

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
    logLine ("setProcessingEnabled: " + juce::String (shouldProcess ? "true" : "false"));
    processingEnabled = shouldProcess;
}

void ProcessingAudioSource::setSource (juce::AudioSource* newSource)
{
    logLine ("setSource: " + juce::String (validOrNull (newSource)));
    source = newSource;
}

} // namespace kv5
