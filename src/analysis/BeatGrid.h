#pragma once

#include "core/Juce.h"

namespace kv5
{

/** The outcome of one tempo detection, with what every estimator that took part had to say.

    A default result means that nothing is known. Times are seconds, confidences run from 0 to 1.
*/
struct BPMResult
{
    float bpm = 120.0f;
    float confidence = 0.0f;

    float fftBPM = 0.0f;
    float fftConfidence = 0.0f;

    /** The wavelet detector's tempo: 0, or folded into 60 to 200 BPM. */
    float dwtBPM = 0.0f;
    float dwtConfidence = 0.0f;

    /** Names the rule that chose bpm. */
    juce::String detectorSource;

    /** True where nothing had an answer and bpm only holds the place of one. */
    bool isPlaceholder() const { return detectorSource == "Default" && ! beatThisUsed; }

    float lteBPM = 0.0f;
    float lteScore = 0.0f;
    bool lteDetectedAsLoop = false;
    bool lteTooLong = false;

    /** Onset strength by frame, for loop detection. */
    std::vector<float> odf;
    double odfFrameRate = 0.0;
    std::vector<int> odfPeaks;

    float correctedBPM = 0.0f;
    bool octaveCorrected = false;

    /** What the spacing of the hits says; 0 when there were too few. */
    float ioiBPM = 0.0f;
    float ioiConfidence = 0.0f;
    int ioiOnsetCount = 0;
    std::vector<double> onsetTimes;

    /** Where the beat grid sits on the onsets, from 0 up to one beat. */
    double optimalPhase = 0.0;
    float phaseConfidence = 0.0f;

    /** Whether there was a beat-tracking model to ask, and time to hear its answer. */
    bool beatThisPresent = false;

    /** Its answer. The times are there only when its tempo became bpm. */
    double beatThisBPM = 0.0;
    double beatThisConfidence = 0.0;
    bool beatThisUsed = false;
    std::vector<double> beatThisBeats;
    std::vector<double> beatThisDownbeats;
    double beatThisFirstDownbeat = 0.0;
};

struct BeatPosition
{
    double time = 0.0;
    /** From 1 to the beats of a bar. */
    int beatNumber = 1;
    /** 0 for the bar that starts at the downbeat, negative before it. */
    int barNumber = 0;
    bool isDownbeat = false;
};

struct LoopBoundary
{
    double startTime = 0.0;
    double endTime = 0.0;
    int startBar = 0;
    int numBars = 1;
    float confidence = 0.0f;
};

/** The beats that a tempo puts over a stretch of audio, and the loops found on them. */
struct BeatGridInfo
{
    BPMResult bpmResult;
    double downbeatTime = 0.0;
    int beatsPerBar = 4;
    double audioLength = 0.0;
    std::vector<BeatPosition> beats;
    std::vector<LoopBoundary> loops;

    /** Where in the source file the exported selection starts that this grid covers, in seconds. */
    double selectionOffset = 0.0;

    /** Lays the beats anew; to be called after a change of tempo, downbeat, beats per bar or length. */
    void recalculateBeats();
};

} // namespace kv5
