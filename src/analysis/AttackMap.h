#pragma once

#include "core/Juce.h"

namespace kv5
{

/** Where the sound of a recording gets louder, to half a millisecond: what a grid of any tempo is fitted to.

    Making one reads all of the audio and is for workers; asking it is quick enough for a slider that is dragged.
*/
class AttackMap
{
public:
    AttackMap (const juce::AudioBuffer<float>& audio, double sampleRate);

    /** The second of the first beat that the drums play, with the beats just before the hits. Empty for silence. */
    std::optional<double> findFirstBeat (double bpm) const;

private:
    struct Rise
    {
        double seconds;
        float amount;
    };

    void findRises (const juce::AudioBuffer<float>& audio, double sampleRate);
    void findFirstHit();
    std::vector<float> fold (double beatSeconds) const;

    std::vector<Rise> rises;
    double firstHitSeconds = 0.0;
    float firstHitStrength = 0.0f; ///< 1 when no hit is stronger
};

} // namespace kv5
