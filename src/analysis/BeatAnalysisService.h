#pragma once

#include "analysis/BeatGrid.h"
#include "core/EventBus.h"
#include "core/ServiceRegistry.h"

namespace kv5
{

class BeatThisDetector;
struct AnchorRegion;
struct BarAnalysis;
struct CorrelationStats;
struct ODFLoopResult;

/** Finds the tempo, the beat phase and the loops of a buffer of audio.

    Every request is looked up in the TempoCache first. The beat-tracking model takes part when its file is there, and
    what was detected without it doesn't count then.
    Only the first channel of a buffer is analysed. Instances may work at the same time on threads of their own.
*/
class BeatAnalysisService : public IService
{
public:
    explicit BeatAnalysisService (EventBus& bus);

    /** Waits for a running detection. */
    ~BeatAnalysisService() override;

    /** Loads the beat-tracking model on the calling thread; without it the service does with the classical estimators. */
    void initialise() override;

    /** Drops the waiting requests and gives a running one five seconds. */
    void shutdown() override;

    /** Callable from any thread, which hashes the audio and copies it; the buffer is free again on return.

        Answers come on the message thread: at once for audio that is remembered, else one after the other in the
        order of the requests. Only an invalid request (no audio, no sample rate) is answered before the return, on
        the calling thread, with a default result.
        A detection that is told to stop doesn't ask the beat-tracking model to the end, which takes minutes for an hour of
        music; the next request for the same audio does.
    */
    void detectBPMAsync (const juce::AudioBuffer<float>& buffer, double sampleRate, std::function<void (BPMResult)> onResult,
                         std::function<bool()> shouldStop = {});

    /** The same on the calling thread, for as long as the detection takes. */
    BPMResult detectBPM (const juce::AudioBuffer<float>& buffer, double sampleRate, const std::function<bool()>& shouldStop = {});

    /** Reconciles the wavelet's tempo with the loop stage's into correctedBPM. */
    static void applyOctaveCorrection (BPMResult& result);

    /** The rise of energy from hop to hop, relative to the largest; nothing for less than two hops. */
    static std::vector<float> computeOnsetFunction (const float* samples, int numSamples, double sampleRate, int hopSize);

    /** The tempo from 60 to 200 BPM at which an onset function repeats best. */
    static float findBestBPM (const std::vector<float>& onsetFunction, double sampleRate, int hopSize, float& confidence);

    /** Loops from each four-bar chunk to the next one that sounds alike. Answers on the message thread. */
    void detectLoopsAsync (const juce::AudioBuffer<float>& buffer, double sampleRate, const BeatGridInfo& grid,
                           std::function<void (std::vector<LoopBoundary>)> onLoops);
    static std::vector<LoopBoundary> detectLoops (const juce::AudioBuffer<float>& buffer, double sampleRate, const BeatGridInfo& grid);

    /** The energy of sixteen equal parts, relative to the loudest. */
    static std::vector<float> computeSpectralFingerprint (const float* samples, int numSamples, double sampleRate);
    static float computeFingerPrintSimilarity (const std::vector<float>& first, const std::vector<float>& second);

    /** The tempo of the recent taps, 0 until there are two. Taps belong to one thread. */
    float recordTap();
    void resetTapTempo();

    /** As recordTap(), for a tap at the given time among those in tapTimes. */
    static float addTap (std::vector<double>& tapTimes, double nowSeconds);

    /** The bars, their likeness and one loop a bar from the onset function of a tempo result; see OdfLoops.h. */
    static ODFLoopResult detectLoopsFromODF (const BPMResult& bpmResult, const juce::AudioBuffer<float>& buffer,
                                             double sampleRate, int beatsPerBar);

    static CorrelationStats analyzeCorrelationDistribution (const std::vector<BarAnalysis>& bars);
    static int detectPatternResolution (const std::vector<float>& odf, int barFrames, int numBars);
    static float compute2BarCorrelation (const std::vector<float>& odf, int barFrames, int numBars);
    static std::vector<AnchorRegion> findAnchorsWithThreshold (std::vector<BarAnalysis>& bars, float threshold,
                                                               int minBars, double barSeconds);
    static std::vector<AnchorRegion> findAnchorsAdaptive (std::vector<BarAnalysis>& bars, const CorrelationStats& stats,
                                                          double barSeconds);

private:
    BPMResult performBPMDetection (const float* samples, int numSamples, double sampleRate, const std::function<bool()>& shouldStop);

    std::unique_ptr<BeatThisDetector> beatThisDetector;
    std::vector<double> tapTimes;
    juce::ThreadPool pool { 1 };

    JUCE_DECLARE_NON_COPYABLE (BeatAnalysisService)
};

} // namespace kv5
