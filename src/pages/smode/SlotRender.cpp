#include "pages/smode/SlotRender.h"
#include "pages/smode/SegmentAudio.h"

namespace kv5::smode
{
namespace
{
    using Buffer = juce::AudioBuffer<float>;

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

    double speedOf (const PatternSlot& slot) noexcept
    {
        return std::abs (slot.speed - 1.0f) > 0.01f && slot.speed > 0.0f ? slot.speed : 1.0;
    }

    /** Source frames to one frame of the pitched sound. */
    double pitchRatioOf (const PatternSlot& slot) noexcept
    {
        return std::abs (slot.pitch) > 0.1f ? std::pow (2.0, slot.pitch / 12.0) : 1.0;
    }

    /** Linear interpolation; `step` is the source frames to one of the target. */
    void resample (Buffer& target, juce::Range<int> targetFrames, const Buffer& source, juce::Range<int> frames, double step)
    {
        if (targetFrames.isEmpty())
            return;

        const auto last = frames.getLength() - 1;

        for (int channel = 0; channel < source.getNumChannels(); ++channel)
        {
            const auto* in = source.getReadPointer (channel, frames.getStart());
            auto* out = target.getWritePointer (channel, targetFrames.getStart());

            if (step == 1.0)
            {
                std::copy_n (in, targetFrames.getLength(), out);
                continue;
            }

            for (int i = 0; i < targetFrames.getLength(); ++i)
            {
                const auto position = i * step;
                const auto before = std::min ((int) position, last);
                const auto after = std::min (before + 1, last);
                out[i] = in[before] + (float) (position - before) * (in[after] - in[before]);
            }
        }
    }

    /** As much of the trimmed audio as passes in maxFrames at a speed, then reversed and scaled. */
    std::shared_ptr<Buffer> renderAtSpeed (const SlotRender& render, double speed, int maxFrames)
    {
        const auto& slot = render.slot;
        const auto numFrames = std::clamp (wholeFrames (render.trimmedFrames.getLength() / speed), 1, maxFrames);
        auto sound = std::make_shared<Buffer> (render.audio->getNumChannels(), numFrames);
        resample (*sound, { 0, numFrames }, *render.audio, render.trimmedFrames, speed);

        if (slot.reverse)
            sound->reverse (0, numFrames);

        if (std::abs (slot.velocity - 1.0f) > 0.01f)
            sound->applyGain (slot.velocity);

        return sound;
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

std::shared_ptr<Buffer> SlotRender::renderCells (double cellFrames, int fadeFrames) const
{
    const auto numFrames = framesOfCells (slot.cellSpan, cellFrames);

    if (numFrames < 1)
        return nullptr;

    const auto sound = renderAtSpeed (*this, speedOf (slot), numFrames);
    const auto length = sound->getNumSamples();
    const auto silentHead = slot.reverse ? numFrames - length : 0;

    const auto ratio = pitchRatioOf (slot);
    const auto pitched = [&] (int frame) { return std::min (numFrames, wholeFrames (frame / ratio)); };
    const juce::Range<int> sounding (pitched (silentHead), pitched (silentHead + length));

    auto cells = std::make_shared<Buffer> (sound->getNumChannels(), numFrames);
    cells->clear();
    resample (*cells, sounding, *sound, { 0, length }, ratio);
    fadeEnds (*cells, sounding, fadeFrames);
    return cells;
}

void SlotRender::addWholeSegment (Buffer& mix, int position) const
{
    for (int channel = 0; channel < std::min (mix.getNumChannels(), audio->getNumChannels()); ++channel)
        mix.addFrom (channel, position, *audio, channel, segmentFrames.getStart(), segmentFrames.getLength(), slot.velocity);
}

std::shared_ptr<Buffer> SlotRender::renderForAudition() const
{
    const auto pitchRatio = std::max (0.125, pitchRatioOf (slot)); // the menu lowers the pitch without end
    return renderAtSpeed (*this, speedOf (slot) * pitchRatio, std::numeric_limits<int>::max());
}

} // namespace kv5::smode
