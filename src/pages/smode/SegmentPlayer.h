#pragma once

#include "pages/smode/StemLanes.h"

namespace kv5
{
class MidiMappingService;
}

namespace kv5::smode
{

/** What all of the page's sound goes through. Null outside the running application. */
MidiMappingService* findSampler();

/** Plays segments by themselves, at a click or as the one loop that is on, and has their lanes show it. */
class SegmentPlayer
{
public:
    explicit SegmentPlayer (StemLanes& stemLanes) : lanes (stemLanes) {}

    /** Plays the segment's note or, when it has none, the segments at that index of all these stems that aren't muted. */
    void clickPlay (const SModeSegmentModel&, int stemIndex, int segmentIndex, const std::vector<int>& stemsWithoutNote, bool repeats);

    /** Ends the clicked segments that repeat. */
    void stopRepeating();

    /** Once, and without a sweep. */
    void previewSegment (const SModeSegmentModel&, int stemIndex, int segmentIndex);

    void toggleLoop (const SModeSegmentModel&, int stemIndex, int segmentIndex);

    /** Does nothing while no loop is on. */
    void playLoopedSegment (const SModeSegmentModel&, int stemIndex, int segmentIndex);
    void stopLoop();

    /** The audio stands in for all that sounds, in a loop: from that frame on, or from where it has come to. */
    void playInstead (std::shared_ptr<const juce::AudioBuffer<float>>, double sampleRate, int firstFrame);
    void stopAllVoices();

private:
    bool playSegment (const SModeSegmentModel&, int stemIndex, int segmentIndex, bool loops, bool repeats);
    void stopLoopingAnimations();

    StemLanes& lanes;
    bool loopActive = false;
    int loopStem = -1, loopSegment = -1;
    std::vector<std::pair<int, int>> loopingAnimations; ///< By stem and segment.
};

} // namespace kv5::smode
