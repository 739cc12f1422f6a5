#pragma once

#include "core/Juce.h"
#include "core/Liveness.h"
#include "core/ServiceRegistry.h"
#include "audio/RealtimeLog.h"
#include "processing/PreSliceChain.h"

namespace kv5
{

struct ProcessingParamGroup;

/** Runs the pre-slice dynamics chain, live in an audio callback or offline over a whole buffer.

    Settings may be changed from any thread at any time. While one thread prepares or renders offline, live blocks
    pass dry, so whoever renders during playback uses a second instance. Create and destroy it on the message thread.
*/
class PreSliceProcessingService : public IService
{
public:
    PreSliceProcessingService();
    ~PreSliceProcessingService() override;

    void initialise() override;

    /** Waits for a background job that is being processed. */
    void shutdown() override;

    void prepare (double sampleRate, int samplesPerBlock);

    /** Processes the buffer in place and prepares for its sample rate where needed.

        With realtime set it continues the block before and neither locks, allocates nor logs. Otherwise the buffer
        is a signal of its own that starts from silence. Leaves channels after the second out of the compression
        and the limiter.
    */
    void processBuffer (juce::AudioBuffer<float>& buffer, double sampleRate, bool realtime);

    /** Forgets what was played so far. */
    void resetProcessors();

    /** How far an envelope moves towards its target in one sample, at the prepared sample rate. */
    float calculateAttackCoeff (float milliseconds) const { return chain.calculateCoeff (milliseconds); }
    float calculateReleaseCoeff (float milliseconds) const { return chain.calculateCoeff (milliseconds); }

    //==============================================================================
    void setParams (const ProcessingParams& newParams);
    ProcessingParams getParams() const;

    void setGateEnabled (bool enabled);
    void setExpanderEnabled (bool enabled);
    void setCompressorEnabled (bool enabled);
    void setLimiterEnabled (bool enabled);

    // These keep the value in the parameter's range and ignore names that don't exist.
    void setGateParameter (const juce::String& name, float value);     ///< "threshold", "attack", "release", "hold"
    void setExpanderParameter (const juce::String& name, float value); ///< "threshold", "ratio", "attack", "release"
    void setLimiterParameter (const juce::String& name, float value);  ///< "ceiling", "release"
    void setCompressionAmount (float percent);

    // Thresholds as linear levels from 0 to 1, for displays.
    static float dbToNormalized (float decibels);
    float getGateThresholdNormalized() const { return dbToNormalized (getParams().gateThreshold); }
    float getExpanderThresholdNormalized() const { return dbToNormalized (getParams().expanderThreshold); }
    float getCompressorThresholdNormalized() const { return 0.5f; } // its curve is fixed

    //==============================================================================
    using ProcessedCallback = std::function<void (juce::AudioBuffer<float>)>;

    /** Processes a copy offline on a worker thread and hands it to the callback on the message thread.
        A newer job replaces the one before, whose callback is then never called. Message thread only.
    */
    void processBufferAsync (const juce::AudioBuffer<float>& buffer, double sampleRate, ProcessedCallback callback);

    /** The callback of the current job will not be called. */
    void cancelAsyncProcessing();

private:
    void processLive (juce::AudioBuffer<float>& buffer, double sampleRate);
    void render (juce::AudioBuffer<float>& buffer, double sampleRate);
    void runStages (juce::AudioBuffer<float>& buffer, bool realtime);
    void runNYCompression (juce::AudioBuffer<float>& buffer, bool realtime);

    // The caller of these holds the processing lock.
    bool isPreparedFor (double sampleRate) const noexcept;
    void prepareAndLog (double sampleRate, int samplesPerBlock);
    void resetAndLog();
    void adoptParams (const std::unique_lock<std::mutex>& paramsLock);

    template <class Change>
    void changeParams (Change&& change);
    void setEnabled (const ProcessingParamGroup& group, const char* caller, bool enabled);
    void setByName (const ProcessingParamGroup& group, const juce::String& name, float value);

    bool isCancelled (int job, const char* when) const;
    void deliver (int job, const ProcessedCallback& callback, juce::AudioBuffer<float>& processed);
    void stopJobs();

    std::mutex processingMutex; // guards the chain; taken before paramsMutex, and only tried by live blocks
    PreSliceChain chain;
    bool isPrepared = false;

    mutable std::mutex paramsMutex; // held for a copy, and only tried by live blocks
    ProcessingParams params;
    bool paramsChanged = true;

    inline static std::atomic<int> callCount { 0 }; // of the parallel compression, for its occasional log lines
    RealtimeLog realtimeLog;

    int numJobs = 0;
    std::atomic<int> wantedJob { 0 }; // the only one that may deliver, 0 for none
    juce::ThreadPool workerPool { 1 };
    Liveness alive;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (PreSliceProcessingService)
};

} // namespace kv5
