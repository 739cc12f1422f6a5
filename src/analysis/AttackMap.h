#pragma once

#include "core/Juce.h"

namespace kv5
{

/** Where the sound of a recording gets louder, to half a millisecond: what a grid of any tempo is fitted to.

    Making one and fitting a tempo are for workers; the rest is quick enough for a slider that is dragged.
*/
class AttackMap
{
public:
    /** A beat this near to the start of a recording, on either side, is where it was cut. */
    static constexpr double cutToleranceSeconds = 0.01;

    /** The share of a tempo by which taps are off. */
    static constexpr double handsReach = 0.02;

    AttackMap (const juce::AudioBuffer<float>& audio, double sampleRate);

    /** The attacks of some of its seconds. Times still count from the start of the recording. */
    AttackMap getPart (juce::Range<double> seconds) const;

    /** The tempo near this one at which the hits keep their places in the beat best; reach is a share of the tempo. */
    double fitTempo (double bpm, double reach) const;

    /** The second of the first beat that the drums play, with the beats just before the hits. It may lie a little before
        the recording, or the part. 0 for silence.
    */
    double findFirstBeat (double bpm) const;

    /** That beat, unless the recording was cut on a beat and lasts whole bars, as a loop does, or the drums come in late:
        then they may begin with a pick-up, and the cut is the bar line.
    */
    double findDownbeat (double bpm) const;

    /** How much of the hits comes again after so many seconds: about 1 for all. 0 where the recording is less than twice
        as long, which is too little to tell.
    */
    double getRepetition (double seconds) const;

    /** How well the hits of a part fall where those of the whole recording do at its tempo: 1 for as well as they coincide
        at partBpm, which fits them best.
    */
    double getAgreement (const AttackMap& part, double bpm, double partBpm) const;

private:
    struct Rise
    {
        double seconds;
        float amount;
    };

    AttackMap (std::vector<Rise> risesInOrder, juce::Range<double> seconds);

    static std::vector<Rise> findRises (const juce::AudioBuffer<float>& audio, double sampleRate);
    void findFirstHit();
    std::vector<Rise> getSteepestRises() const;
    std::vector<float> fold (double beatSeconds) const;
    static std::vector<float> foldCoarsely (const std::vector<Rise>& rises, double bpm);

    std::vector<Rise> rises;
    juce::Range<double> span;
    double firstHitSeconds = 0.0;
    float firstHitStrength = 0.0f; ///< 1 when no hit is stronger
};

} // namespace kv5
