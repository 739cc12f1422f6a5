#include "pages/smode/SegmentAudio.h"
#include "audio/Levels.h"

#include <numeric>

namespace kv5::smode
{
namespace
{
    constexpr float silenceDecibels = -40.0f;
} // namespace

double sampleRateOf (const SModeSegmentModel& model) noexcept
{
    return model.sampleRate > 0.0 ? model.sampleRate : 44100.0;
}

juce::Range<int> framesInside (const juce::AudioBuffer<float>& audio, const Segment& segment) noexcept
{
    const juce::int64 numFrames = audio.getNumSamples();
    const auto start = std::clamp<juce::int64> (segment.startSample, 0, numFrames);
    return { (int) start, (int) std::clamp (segment.endSample, start, numFrames) };
}

bool isAudible (const juce::AudioBuffer<float>& audio, juce::Range<int> frames) noexcept
{
    if (frames.isEmpty() || audio.getNumChannels() == 0)
        return false;

    auto sum = 0.0;

    for (int channel = 0; channel < audio.getNumChannels(); ++channel)
        sum += sumOfSquares (audio.getReadPointer (channel, frames.getStart()), frames.getLength());

    const auto rms = (float) std::sqrt (sum / ((double) frames.getLength() * audio.getNumChannels()));
    return rms > 0.0f && 20.0f * std::log10 (rms) > silenceDecibels;
}

std::shared_ptr<juce::AudioBuffer<float>> copySegment (const SModeSegmentModel& model, int stemIndex, int segmentIndex)
{
    const auto* segment = model.getSegment (stemIndex, segmentIndex);

    if (segment == nullptr)
        return nullptr;

    const auto& audio = *model.getStem (stemIndex)->audio;
    const auto frames = framesInside (audio, *segment);

    if (frames.isEmpty())
        return nullptr;

    auto copy = std::make_shared<juce::AudioBuffer<float>> (audio.getNumChannels(), frames.getLength());

    for (int channel = 0; channel < audio.getNumChannels(); ++channel)
        copy->copyFrom (channel, 0, audio, channel, frames.getStart(), frames.getLength());

    return copy;
}

void fadeEnds (juce::AudioBuffer<float>& audio, juce::Range<int> frames, int fadeFrames) noexcept
{
    const auto length = std::min (fadeFrames, frames.getLength() / 2);

    if (length > 0)
    {
        audio.applyGainRamp (frames.getStart(), length, 0.0f, 1.0f);
        audio.applyGainRamp (frames.getEnd() - length, length, 1.0f, 0.0f);
    }
}

std::vector<int> stemsLinkedWith (const SModeSegmentModel& model, int stemIndex)
{
    // A lane outlasts its stem when the model is cleared.
    if (model.getStem (stemIndex) == nullptr)
        return {};

    return model.isLinked (stemIndex) ? model.getLinkedStems() : std::vector { stemIndex };
}

juce::String describeSegment (int stemIndex, int segmentIndex)
{
    return "stem=" + juce::String (stemIndex) + " seg=" + juce::String (segmentIndex);
}

} // namespace kv5::smode
