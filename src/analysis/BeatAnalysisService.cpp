#include "analysis/BeatAnalysisService.h"
#include "analysis/beatmodel/BeatThisDetector.h"
#include "analysis/TempoCache.h"
#include "core/Text.h"

namespace kv5
{

static void log (const juce::String& line)
{
    juce::Logger::writeToLog (line);
}

// The service neither publishes nor subscribes; it takes the bus because all services do.
BeatAnalysisService::BeatAnalysisService (EventBus&)
{
    log (utf8 ("🎵 [BeatAnalysisService] Created"));
}

BeatAnalysisService::~BeatAnalysisService()
{
    log (utf8 ("🎵 [BeatAnalysisService] Destroyed"));

    pool.removeAllJobs (true, -1); // the pool's own destructor would kill a detection that takes long
}

void BeatAnalysisService::initialise()
{
    log (utf8 ("🎵 [BeatAnalysisService] Initialised"));

    try
    {
        beatThisDetector = std::make_unique<BeatThisDetector>();

        if (beatThisDetector->isLoaded())
        {
            log (utf8 ("✅ [BeatAnalysis] Beat This detector ready"));
            return;
        }

        log (utf8 ("⚠️  [BeatAnalysis] Beat This model failed to load — disabling detector"));
    }
    catch (...)
    {
        log (utf8 ("❌ [BeatAnalysis] Beat This construction threw — disabling detector"));
    }

    beatThisDetector = nullptr;
}

void BeatAnalysisService::shutdown()
{
    log (utf8 ("🎵 [BeatAnalysisService] Shutting down..."));
    pool.removeAllJobs (true, 5000);
    log (utf8 ("✅ [BeatAnalysisService] Shutdown complete"));
}

static bool canDetect (const juce::AudioBuffer<float>& buffer, double sampleRate)
{
    if (buffer.getNumChannels() > 0 && buffer.getNumSamples() > 0 && sampleRate > 0.0)
        return true;

    log (utf8 ("❌ [BeatAnalysisService] Invalid buffer for BPM detection"));
    return false;
}

/** The remembered result of a key, unless a model has come since that knows better; the two texts are what the log line
    says of the request.
*/
static std::optional<BPMResult> lookUp (const juce::String& key, bool hasBeatModel, const juce::String& requestKind, const juce::String& consequence)
{
    auto cached = TempoCache::get (key);

    if (cached && hasBeatModel && ! cached->beatThisPresent)
        cached.reset();

    const auto shortKey = " (" + requestKind + "key=" + key.substring (0, 12) + utf8 ("…)");

    log (utf8 ("🎵 [BeatAnalysisService] tempo cache ")
         + (cached ? "HIT" + shortKey + " bpm=" + juce::String (cached->bpm, 2) : "MISS" + shortKey + consequence));
    return cached;
}

static juce::AudioBuffer<float> copyFirstChannel (const juce::AudioBuffer<float>& buffer)
{
    juce::AudioBuffer<float> copy (1, buffer.getNumSamples());
    copy.copyFrom (0, 0, buffer, 0, 0, buffer.getNumSamples());
    return copy;
}

void BeatAnalysisService::detectBPMAsync (const juce::AudioBuffer<float>& buffer, double sampleRate, std::function<void (BPMResult)> onResult,
                                          std::function<bool()> shouldStop)
{
    if (! canDetect (buffer, sampleRate))
    {
        onResult ({});
        return;
    }

    log (utf8 ("🎵 [BeatAnalysisService] Starting async BPM detection - ") + juce::String (buffer.getNumSamples()) + " samples");

    const auto key = TempoCache::computeKey (buffer, sampleRate);

    if (auto cached = lookUp (key, beatThisDetector != nullptr, {}, utf8 (" — running full detection")))
    {
        juce::MessageManager::callAsync ([onResult = std::move (onResult), result = std::move (*cached)] { onResult (result); });
        return;
    }

    pool.addJob ([this, audio = std::make_shared<const juce::AudioBuffer<float>> (copyFirstChannel (buffer)),
                  sampleRate, onResult = std::move (onResult), shouldStop = std::move (shouldStop), key]
                 {
                     BPMResult result;

                     try
                     {
                         result = performBPMDetection (audio->getReadPointer (0), audio->getNumSamples(), sampleRate, shouldStop);
                         TempoCache::put (key, result);
                     }
                     catch (const std::exception& error)
                     {
                         log (utf8 ("❌ [BeatAnalysisService] BPM detection failed: ") + error.what());
                     }

                     juce::MessageManager::callAsync ([onResult, result = std::move (result)] { onResult (result); });
                 });
}

BPMResult BeatAnalysisService::detectBPM (const juce::AudioBuffer<float>& buffer, double sampleRate, const std::function<bool()>& shouldStop)
{
    if (! canDetect (buffer, sampleRate))
        return {};

    const auto key = TempoCache::computeKey (buffer, sampleRate);

    if (auto cached = lookUp (key, beatThisDetector != nullptr, "sync, ", {}))
        return *cached;

    const auto result = performBPMDetection (buffer.getReadPointer (0), buffer.getNumSamples(), sampleRate, shouldStop);
    TempoCache::put (key, result);
    return result;
}

void BeatAnalysisService::detectLoopsAsync (const juce::AudioBuffer<float>& buffer, double sampleRate, const BeatGridInfo& grid,
                                            std::function<void (std::vector<LoopBoundary>)> onLoops)
{
    if (buffer.getNumChannels() == 0 || buffer.getNumSamples() == 0 || ! (sampleRate > 0.0 && grid.bpmResult.bpm > 0.0f))
    {
        log (utf8 ("❌ [BeatAnalysisService] Invalid parameters for loop detection"));
        onLoops ({});
        return;
    }

    log (utf8 ("🎵 [BeatAnalysisService] Starting async loop detection"));

    pool.addJob ([audio = std::make_shared<const juce::AudioBuffer<float>> (copyFirstChannel (buffer)),
                  sampleRate, grid, onLoops = std::move (onLoops)]
                 {
                     std::vector<LoopBoundary> loops;

                     try
                     {
                         loops = detectLoops (*audio, sampleRate, grid);
                     }
                     catch (const std::exception& error)
                     {
                         log (utf8 ("❌ [BeatAnalysisService] Loop detection failed: ") + error.what());
                     }

                     juce::MessageManager::callAsync ([onLoops, loops = std::move (loops)] { onLoops (loops); });
                 });
}

} // namespace kv5
