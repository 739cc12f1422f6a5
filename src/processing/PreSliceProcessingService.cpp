#include "processing/PreSliceProcessingService.h"

#include "core/TaggedLog.h"
#include "core/Text.h"
#include "processing/ProcessingParamGroups.h"

namespace kv5
{

static constexpr TaggedLog logLine { "[PreSliceProcessing] " };

PreSliceProcessingService::PreSliceProcessingService()
{
    logLine ("=== Constructor START ===");
    logLine ("=== Constructor END ===");
}

PreSliceProcessingService::~PreSliceProcessingService()
{
    logLine ("=== Destructor START ===");
    alive.expire();
    stopJobs();
    logLine ("=== Destructor END ===");
}

void PreSliceProcessingService::initialise()
{
    logLine ("=== initialise START ===");
    logLine ("=== initialise END ===");
}

void PreSliceProcessingService::shutdown()
{
    logLine ("=== shutdown START ===");
    stopJobs();
    logLine ("=== shutdown END ===");
}

//==============================================================================
void PreSliceProcessingService::prepare (double sampleRate, int samplesPerBlock)
{
    const std::lock_guard<std::mutex> lock (processingMutex);
    adoptParams (std::unique_lock<std::mutex> (paramsMutex));
    prepareAndLog (sampleRate, samplesPerBlock);
}

void PreSliceProcessingService::prepareAndLog (double sampleRate, int samplesPerBlock)
{
    logLine ("=== prepare START ===");
    logLine ("  sampleRate: " + juce::String (sampleRate));
    logLine ("  samplesPerBlock: " + juce::String (samplesPerBlock));

    chain.prepare (sampleRate, samplesPerBlock);
    isPrepared = true;

    for (const auto* step : { "Preparing NY compression LP filters (250Hz)...", "NY compression prepared", "Preparing limiter...",
                              "Limiter prepared", "Gate initialized", "Expander initialized (deprecated)" })
        logLine ("  " + juce::String (step));

    logLine ("=== prepare END ===");
}

bool PreSliceProcessingService::isPreparedFor (double sampleRate) const noexcept
{
    return isPrepared && std::abs (chain.getSampleRate() - sampleRate) <= 1.0;
}

void PreSliceProcessingService::resetProcessors()
{
    const std::lock_guard<std::mutex> lock (processingMutex);
    resetAndLog();
}

void PreSliceProcessingService::resetAndLog()
{
    logLine ("resetProcessors");
    chain.reset();
}

//==============================================================================
void PreSliceProcessingService::processBuffer (juce::AudioBuffer<float>& buffer, double sampleRate, bool realtime)
{
    const juce::ScopedNoDenormals noDenormals;

    if (realtime)
        processLive (buffer, sampleRate);
    else
        render (buffer, sampleRate);
}

void PreSliceProcessingService::processLive (juce::AudioBuffer<float>& buffer, double sampleRate)
{
    const std::unique_lock<std::mutex> lock (processingMutex, std::try_to_lock);

    if (! lock.owns_lock() || buffer.getNumSamples() == 0 || buffer.getNumChannels() == 0)
        return;

    adoptParams (std::unique_lock<std::mutex> (paramsMutex, std::try_to_lock));

    if (! isPreparedFor (sampleRate))
    {
        chain.prepare (sampleRate, buffer.getNumSamples());
        isPrepared = true;
    }

    runStages (buffer, true);
}

void PreSliceProcessingService::render (juce::AudioBuffer<float>& buffer, double sampleRate)
{
    logLine ("=== processBuffer START ===");
    logLine ("  channels: " + juce::String (buffer.getNumChannels()));
    logLine ("  samples: " + juce::String (buffer.getNumSamples()));
    logLine ("  sampleRate: " + juce::String (sampleRate));

    if (buffer.getNumSamples() == 0 || buffer.getNumChannels() == 0)
        return;

    const std::lock_guard<std::mutex> lock (processingMutex);
    adoptParams (std::unique_lock<std::mutex> (paramsMutex));

    if (! isPreparedFor (sampleRate))
    {
        logLine ("  Re-preparing for new sample rate");
        prepareAndLog (sampleRate, buffer.getNumSamples());
    }

    resetAndLog();

    const auto& settings = chain.getParams();
    logLine ("  Processing chain: Gate=" + onOrOff (settings.gateEnabled) + " -> NYComp=" + onOrOff (settings.compressorEnabled)
             + " (amount=" + juce::String (settings.compressionAmount) + "%) -> Limiter=" + onOrOff (settings.limiterEnabled));

    runStages (buffer, false);
    logLine ("=== processBuffer END ===");
}

void PreSliceProcessingService::runStages (juce::AudioBuffer<float>& buffer, bool realtime)
{
    const auto& settings = chain.getParams();

    const auto run = [&] (auto process, const char* name, auto... settingsText)
    {
        if (! realtime)
            logLine ((juce::String (name) + ... + juce::String (settingsText)));

        (chain.*process) (buffer);

        if (! realtime)
            logLine (juce::String (name).upToFirstOccurrenceOf (" ", false, false) + ": complete");
    };

    if (settings.gateEnabled)
        run (&PreSliceChain::processGate, "processGate", ": threshold=", settings.gateThreshold, "dB");

    if (settings.expanderEnabled)
        run (&PreSliceChain::processExpander, "processExpander (DEPRECATED)", ": threshold=", settings.expanderThreshold,
             "dB, ratio=", settings.expanderRatio);

    if (settings.compressorEnabled)
        runNYCompression (buffer, realtime);
    else if (! realtime)
        logLine ("NY Compression DISABLED in localParams");

    if (settings.limiterEnabled)
        run (&PreSliceChain::processLimiter, "processLimiter", ": ceiling=", settings.limiterCeiling, "dB");

    if (settings.transientEnabled)
        run (&PreSliceChain::processTransient, "processTransient (DEPRECATED)", ": attack=", settings.transientAttack * 100.0f,
             "%, sustain=", settings.transientSustain * 100.0f, "%");
}

void PreSliceProcessingService::runNYCompression (juce::AudioBuffer<float>& buffer, bool realtime)
{
    const auto amount = chain.getParams().compressionAmount;

    if (amount * 0.01f < 0.001f)
    {
        if (! realtime)
            logLine ("processNYCompression: skipped (amount=0)");

        return;
    }

    const auto isHundredthCall = ++callCount % 100 == 0;

    const auto report = [&] (RealtimeLog::Formatter formatter)
    {
        if (realtime && ! isHundredthCall)
            return;

        const auto peak = juce::Decibels::gainToDecibels (buffer.getMagnitude (0, buffer.getNumSamples()));
        const RealtimeLog::Numbers numbers { amount, peak };

        if (realtime)
            realtimeLog.post (formatter, numbers);
        else
            juce::Logger::writeToLog (formatter (numbers));
    };

    report ([] (const RealtimeLog::Numbers& n)
            {
                return "[PreSliceProcessing] NY-COMP: amount=" + juce::String ((float) n[0]) + "%, inputPeak=" + juce::String (n[1], 1) + "dB";
            });

    chain.processNYCompression (buffer);

    report ([] (const RealtimeLog::Numbers& n) { return "[PreSliceProcessing] NY-COMP: outputPeak=" + juce::String (n[1], 1) + "dB"; });

    if (! realtime)
        logLine ("processNYCompression: complete");
}

//==============================================================================
void PreSliceProcessingService::adoptParams (const std::unique_lock<std::mutex>& paramsLock)
{
    if (paramsLock.owns_lock() && std::exchange (paramsChanged, false))
        chain.setParams (params);
}

template <class Change>
void PreSliceProcessingService::changeParams (Change&& change)
{
    const std::lock_guard<std::mutex> lock (paramsMutex);
    change (params);
    paramsChanged = true;
}

void PreSliceProcessingService::setParams (const ProcessingParams& newParams)
{
    logLine ("=== setParams START ===");
    changeParams ([&] (ProcessingParams& p) { p = newParams; });

    logLine ("  Gate: enabled=" + trueOrFalse (newParams.gateEnabled) + ", threshold="
             + juce::String (newParams.gateThreshold) + "dB");
    logLine ("  NY Compression: enabled=" + trueOrFalse (newParams.compressorEnabled) + ", amount="
             + juce::String (newParams.compressionAmount) + "%");
    logLine ("  Limiter: enabled=" + trueOrFalse (newParams.limiterEnabled) + ", ceiling="
             + juce::String (newParams.limiterCeiling) + "dB");
    logLine ("=== setParams END ===");
}

ProcessingParams PreSliceProcessingService::getParams() const
{
    const std::lock_guard<std::mutex> lock (paramsMutex);
    return params;
}

//==============================================================================
void PreSliceProcessingService::setEnabled (const ProcessingParamGroup& group, const char* caller, bool enabled)
{
    logLine (caller + juce::String (": ") + trueOrFalse (enabled));
    changeParams ([&] (ProcessingParams& p) { p.*group.enabled = enabled; });
}

void PreSliceProcessingService::setByName (const ProcessingParamGroup& group, const juce::String& name, float value)
{
    for (const auto& parameter : group.values)
        if (name == parameter.name)
            changeParams ([&] (ProcessingParams& p) { p.*parameter.field = std::max (parameter.minimum, std::min (value, parameter.maximum)); });
}

void PreSliceProcessingService::setGateEnabled (bool enabled)
{
    setEnabled (gateParams, "setGateEnabled", enabled);
}

void PreSliceProcessingService::setExpanderEnabled (bool enabled)
{
    setEnabled (expanderParams, "setExpanderEnabled (DEPRECATED)", enabled);
}

void PreSliceProcessingService::setCompressorEnabled (bool enabled)
{
    setEnabled (compressorParams, "setCompressorEnabled", enabled);
}

void PreSliceProcessingService::setLimiterEnabled (bool enabled)
{
    setEnabled (limiterParams, "setLimiterEnabled", enabled);
}

void PreSliceProcessingService::setGateParameter (const juce::String& name, float value)
{
    logLine ("setGateParameter: " + name + "=" + juce::String (value));
    setByName (gateParams, name, value);
}

void PreSliceProcessingService::setExpanderParameter (const juce::String& name, float value)
{
    logLine ("setExpanderParameter (DEPRECATED): " + name + "=" + juce::String (value));
    setByName (expanderParams, name, value);
}

void PreSliceProcessingService::setLimiterParameter (const juce::String& name, float value)
{
    logLine ("setLimiterParameter: " + name + "=" + juce::String (value));
    setByName (limiterParams, name, value);
}

void PreSliceProcessingService::setCompressionAmount (float percent)
{
    logLine ("setCompressionAmount: " + juce::String (percent) + "%");
    setByName (compressorParams, "amount", percent);
}

float PreSliceProcessingService::dbToNormalized (float decibels)
{
    return juce::jlimit (0.0f, 1.0f, juce::Decibels::decibelsToGain (decibels));
}

//==============================================================================
void PreSliceProcessingService::processBufferAsync (const juce::AudioBuffer<float>& buffer, double sampleRate,
                                                    ProcessedCallback callback)
{
    logLine ("=== processBufferAsync START ===");
    logLine ("  Queuing async processing...");

    if (wantedJob != 0)
    {
        logLine ("WARNING: Processing already in progress, cancelling previous");
        cancelAsyncProcessing();
    }

    const auto job = ++numJobs;
    wantedJob = job;

    const auto copy = std::make_shared<juce::AudioBuffer<float>>();
    copy->makeCopyOf (buffer); // unlike the copy constructor also for a buffer that refers to another's samples

    workerPool.addJob ([this, job, sampleRate, copy, callback = std::move (callback)]
                       {
                           logLine ("Background thread: Starting processing...");

                           if (isCancelled (job, "before start"))
                               return;

                           processBuffer (*copy, sampleRate, false);

                           if (! isCancelled (job, "after completion"))
                               callAsyncWhileAlive (alive, [this, job, callback, copy] { deliver (job, callback, *copy); });
                       });

    logLine ("=== processBufferAsync END (job queued) ===");
}

bool PreSliceProcessingService::isCancelled (int job, const char* when) const
{
    if (job == wantedJob)
        return false;

    logLine ("Background thread: Processing cancelled " + juce::String (when));
    return true;
}

void PreSliceProcessingService::deliver (int job, const ProcessedCallback& callback, juce::AudioBuffer<float>& processed)
{
    if (! wantedJob.compare_exchange_strong (job, 0))
        return;

    logLine ("Async callback: Delivering processed buffer");

    if (callback != nullptr)
        callback (std::move (processed));
}

void PreSliceProcessingService::cancelAsyncProcessing()
{
    logLine ("cancelAsyncProcessing called");
    wantedJob = 0;
}

void PreSliceProcessingService::stopJobs()
{
    cancelAsyncProcessing();
    workerPool.removeAllJobs (true, -1); // a thread that is killed in the middle could hold a lock for ever
}

} // namespace kv5
