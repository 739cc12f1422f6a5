#pragma once

#include "core/Juce.h"

#include <functional>
#include <memory>
#include <vector>

namespace kv5
{

/** Finds tempo, beats and downbeats with the neural model "beat_this.onnx".

    The model is looked for and loaded on first use, once; without it every request is answered with an
    invalid result. A call waits for its result, and several threads may share a detector.
*/
class BeatThisDetector
{
public:
    struct Result
    {
        double bpm = 0.0;
        double confidence = 0.0;           ///< 0 to 1: the share of beat intervals close to their median
        std::vector<double> beatTimes;     ///< in seconds, ascending
        std::vector<double> downbeatTimes; ///< in seconds, ascending; each is also a beat
        bool valid = false;
    };

    BeatThisDetector();
    ~BeatThisDetector();

    /** Blocks until the first attempt to load the model is over. */
    bool isLoaded();

    /** Analyses the whole buffer, some 30 seconds of it a second. Never throws. */
    Result detect (const juce::AudioBuffer<float>& buffer, double sampleRate, const std::function<bool()>& shouldStop = {});

    /** The tempo that a list of beats stands for; the downbeats are handed through. */
    static Result tempoFromBeats (std::vector<double> beatTimes, std::vector<double> downbeatTimes);

private:
    struct Impl;
    std::unique_ptr<Impl> impl_;

    JUCE_DECLARE_NON_COPYABLE (BeatThisDetector)
};

} // namespace kv5
