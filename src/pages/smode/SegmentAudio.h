#pragma once

#include "model/SModeSegmentModel.h"

namespace kv5::smode
{

/** The rate of the stems; 44100 while the model has none that can be divided by. */
double sampleRateOf (const SModeSegmentModel& model) noexcept;

/** The part of the segment that lies inside the audio, which may be nothing. */
juce::Range<int> framesInside (const juce::AudioBuffer<float>& audio, const Segment& segment) noexcept;

/** Whether the RMS level of these frames over all channels is above -40 dBFS. */
bool isAudible (const juce::AudioBuffer<float>& audio, juce::Range<int> frames) noexcept;

/** The segment's audio with all channels of its stem; null when there is no such segment or nothing of it to hear. */
std::shared_ptr<juce::AudioBuffer<float>> copySegment (const SModeSegmentModel& model, int stemIndex, int segmentIndex);

/** Fades both ends of these frames, each over half of them at most. */
void fadeEnds (juce::AudioBuffer<float>& audio, juce::Range<int> frames, int fadeFrames) noexcept;

/** The stems that are edited and viewed together with this one, itself among them. */
std::vector<int> stemsLinkedWith (const SModeSegmentModel& model, int stemIndex);

/** For the log. */
juce::String describeSegment (int stemIndex, int segmentIndex);

} // namespace kv5::smode
