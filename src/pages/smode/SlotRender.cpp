#include "pages/smode/SlotRender.h"
#include "pages/smode/SegmentAudio.h"

namespace kv5::smode
{
namespace
{
    using Buffer = juce::AudioBuffer<float>;

    /** The menu lowers the pitch without end, but what outlasts the slot is cut off by the next one anyway. */
    constexpr double maxLengthening = 16.0;

    int wholeFrames (double numFrames) noexcept
    {
        return (int) std::min ((double) std::numeric_limits<int>::max(), std::max (0.0, numFrames));
    }

    juce::Range<int> trim (juce::Range<int> segment, const PatternSlot& slot) noexcept
    {
        const auto frameAt = [segment] (float fraction)
        { return segment.getStart() + std::min (segment.getLength(), wholeFrames ((float) segment.getLength() * fraction)); };

        const auto start = std::min (frameAt (slot.trimStart), segment.getEnd() - 1);
        return { start, std::max (start + 1, frameAt (slot.trimEnd)) };
    }

    void addFrames (Buffer& mix, int position, const Buffer& source, juce::Range<int> frames, float gain)
    {
        for (int channel = 0; channel < std::min (mix.getNumChannels(), source.getNumChannels()); ++channel)
            mix.addFrom (channel, position, source, channel, frames.getStart(), frames.getLength(), gain);
    }

    /** Linear interpolation; `step` is the source frames to one of the mix. */
    void addResampled (Buffer& mix, juce::Range<int> target, const Buffer& source, juce::Range<int> frames, double step, float gain)
    {
        const auto last = frames.getLength() - 1;

        for (int channel = 0; channel < std::min (mix.getNumChannels(), source.getNumChannels()); ++channel)
        {
            const auto* in = source.getReadPointer (channel, frames.getStart());
            auto* out = mix.getWritePointer (channel, target.getStart());

            for (int i = 0; i < target.getLength(); ++i)
            {
                const auto position = i * step;
                const auto before = std::min ((int) position, last);
                const auto after = std::min (before + 1, last);
                out[i] += gain * (in[before] + (float) (position - before) * (in[after] - in[before]));
            }
        }
    }

    void addFittedWithGain (const SlotRender& render, Buffer& mix, int position, int numFrames, float gain)
    {
        const auto frames = render.trimmedFrames;

        if (numFrames <= 0)
            return;

        if (isStretched (render.slot))
            addResampled (mix, { position, position + numFrames }, *render.audio, frames, (double) frames.getLength() / numFrames, gain);
        else
            addFrames (mix, position, *render.audio, frames.withLength (std::min (numFrames, frames.getLength())), gain);
    }

    std::shared_ptr<Buffer> makeSilence (int numChannels, int numFrames)
    {
        auto buffer = std::make_shared<Buffer> (numChannels, numFrames);
        buffer->clear();
        return buffer;
    }

    std::shared_ptr<Buffer> renderUnpitched (const SlotRender& render, int numFrames)
    {
        const auto velocity = render.slot.velocity;
        auto buffer = makeSilence (render.audio->getNumChannels(), numFrames);
        addFittedWithGain (render, *buffer, 0, numFrames, std::abs (velocity - 1.0f) > 0.01f ? velocity : 1.0f);

        if (render.slot.reverse)
            buffer->reverse (0, numFrames);

        return buffer;
    }

    std::shared_ptr<Buffer> transpose (std::shared_ptr<Buffer> buffer, float semitones)
    {
        const auto ratio = std::pow (2.0, semitones / 12.0);
        const auto length = buffer->getNumSamples();
        const auto newLength = wholeFrames (std::min (length / ratio, length * maxLengthening));

        if (std::abs (semitones) <= 0.1f || newLength < 1)
            return buffer;

        auto transposed = makeSilence (buffer->getNumChannels(), newLength);
        addResampled (*transposed, { 0, newLength }, *buffer, { 0, length }, ratio, 1.0f);
        return transposed;
    }
} // namespace

double tempoOrDefault (double bpm) noexcept
{
    return bpm > 0.0 ? bpm : 120.0;
}

double framesPerCell (double sampleRate, double bpm) noexcept
{
    return sampleRate * 60.0 / tempoOrDefault (bpm);
}

int framesOfCells (int numCells, double cellFrames) noexcept
{
    return wholeFrames (numCells * cellFrames);
}

bool isStretched (const PatternSlot& slot) noexcept
{
    return std::abs (slot.speed - 1.0f) > 0.01f && slot.speed > 0.0f;
}

std::optional<SlotRender> SlotRender::resolve (const SModeSegmentModel& model, const PatternSlot& slot)
{
    const auto* segment = model.getSegment (slot.stemIndex, slot.segmentIndex);

    if (slot.empty || segment == nullptr)
        return std::nullopt;

    const auto& audio = model.getStem (slot.stemIndex)->audio;
    const auto frames = framesInside (*audio, *segment);

    if (frames.isEmpty())
        return std::nullopt;

    return SlotRender { slot, audio, frames, trim (frames, slot) };
}

void SlotRender::addCut (Buffer& mix, int position, int maxFrames) const
{
    if (maxFrames > 0)
        addFrames (mix, position, *audio, trimmedFrames.withLength (std::min (maxFrames, trimmedFrames.getLength())), slot.velocity);
}

void SlotRender::addFitted (Buffer& mix, int position, int numFrames) const
{
    addFittedWithGain (*this, mix, position, numFrames, slot.velocity);
}

void SlotRender::addWholeSegment (Buffer& mix, int position) const
{
    addFrames (mix, position, *audio, segmentFrames, slot.velocity);
}

std::shared_ptr<Buffer> SlotRender::renderForLane (double cellFrames) const
{
    const auto numFrames = framesOfCells (slot.cellSpan, cellFrames);
    return numFrames > 0 ? transpose (renderUnpitched (*this, numFrames), slot.pitch) : nullptr;
}

std::shared_ptr<Buffer> SlotRender::renderForAudition() const
{
    const auto length = trimmedFrames.getLength();
    const auto atSpeed = isStretched (slot) ? wholeFrames (length / (double) slot.speed) : length;
    return renderUnpitched (*this, atSpeed > 0 ? atSpeed : length);
}

} // namespace kv5::smode
