#pragma once

#include "core/Juce.h"

namespace kv5
{

// An onset detection function (ODF) says for every frame of some audio how strongly sounds start in it. The tempo detection
// has no stage that makes one, so the application never comes here.

enum class BarType
{
    None, ///< not looked at yet
    Anchor,
    Transition,
    Fill,
    Intro,
    Outro
};

/** One bar of an ODF and how much it sounds like its neighbours, from 0 to 1. */
struct BarAnalysis
{
    int barIndex = 0;
    double startTime = 0.0; ///< in seconds
    double endTime = 0.0;
    float correlationNext = 0.0f; ///< 0 for the last bar
    float correlationPrev = 0.0f; ///< 0 for the first bar
    float localCorrelation = 0.0f;
    bool isAnchor = false;
    BarType type = BarType::None;
};

/** How the likeness of neighbouring bars is spread over a song. */
struct CorrelationStats
{
    float mean = 0.0f;
    float stdDev = 0.0f;
    float median = 0.0f;
    float p25 = 0.0f;
    float p50 = 0.0f;
    float p60 = 0.0f;
    float p75 = 0.0f;
    float min = 0.0f;
    float max = 0.0f;
    int patternResolution = 1;       ///< the pattern's length in bars, 1 or 2; filled in by the caller
    float twoBarCorrelation = 0.0f;  ///< filled in by the caller
    float adaptiveThreshold = 0.65f; ///< from which on bars count as alike in this song
    int minAnchorBars = 4;           ///< the shortest run of like bars that counts in a long song of one-bar patterns
};

/** A run of bars that repeat each other. */
struct AnchorRegion
{
    int startBar = 0;
    int endBar = 0; ///< the last bar that belongs to it
    int lengthBars = 0;
    float avgCorr = 0.0f;
    float minCorr = 0.0f;
    double startTime = 0.0; ///< in seconds
    double endTime = 0.0;
};

/** What an ODF tells about the bars of a drum loop or drum stem. */
struct ODFLoopResult
{
    std::vector<std::pair<double, double>> loops; ///< start and end of each bar in seconds; the last ones may pass the audio's end
    float discoveredBPM = 0.0f;
    float confidence = 0.0f;
    int barPeriodFrames = 0;
    std::vector<BarAnalysis> bars;
    std::vector<AnchorRegion> anchors;
    float gridConfidence = 0.0f;
    double downbeatShift = 0.0; ///< where the grid starts, in seconds
    bool gridAligned = false;
    int totalBars = 0;
    int anchorBars = 0;
    float avgAnchorCorrelation = 0.0f;
    float microCorrectedBPM = 0.0f;
    float microCorrectionConfidence = 0.0f;
    bool tempoMicroCorrected = false;
};

} // namespace kv5
