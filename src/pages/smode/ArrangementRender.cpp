#include "pages/smode/ArrangementRender.h"

#include "pages/smode/SegmentAudio.h"

namespace kv5::smode
{
namespace
{
    using Slots = std::vector<const SlotRender*>;

    enum class Muted
    {
        included,
        leftOut
    };

    Slots slotsOf (const Arrangement& arrangement, Muted muted)
    {
        Slots slots;

        for (const auto& lane : arrangement.lanes)
            if (muted == Muted::included || ! lane.muted)
                for (const auto& [index, render] : lane.slots)
                    slots.push_back (&render);

        return slots;
    }

    int longestLaneCells (const Arrangement& arrangement, Muted muted)
    {
        int numCells = 0;

        for (const auto& lane : arrangement.lanes)
            if (muted == Muted::included || ! lane.muted)
                numCells = std::max (numCells, lane.numCells);

        return numCells;
    }

    /** The indices of the lane's slots. */
    std::vector<int> inOrderOfCells (const Arrangement::Lane& lane)
    {
        std::vector<int> order;

        for (const auto& [index, render] : lane.slots)
            order.push_back (index);

        std::stable_sort (order.begin(), order.end(), [&] (int a, int b) { return lane.slots.at (a).slot.startCell < lane.slots.at (b).slot.startCell; });
        return order;
    }

    /** With the channels of the stems: those of the first slot in the last lane that has one. */
    Arrangement::Audio createSilence (const Arrangement& arrangement, Muted muted, juce::int64 numFrames)
    {
        if (numFrames < 1 || numFrames > std::numeric_limits<int>::max())
            return nullptr;

        int numChannels = 2;

        for (const auto& lane : arrangement.lanes)
            if ((muted == Muted::included || ! lane.muted) && ! lane.slots.empty())
                numChannels = lane.slots.begin()->second.audio->getNumChannels();

        auto silence = std::make_unique<juce::AudioBuffer<float>> (numChannels, (int) numFrames);
        silence->clear();
        return silence;
    }

    bool fits (const juce::AudioBuffer<float>& mix, int position, int numFrames)
    {
        return numFrames > 0 && numFrames <= mix.getNumSamples() - position;
    }
} // namespace

Arrangement::Lane::Lane (const SModeSegmentModel& model, const std::vector<PatternSlot>& laneSlots, int numBars, bool isMuted)
    : numCells (numBars * cellsPerBar), muted (isMuted)
{
    for (size_t i = 0; i < laneSlots.size(); ++i)
        if (const auto render = SlotRender::resolve (model, laneSlots[i]))
            slots.emplace ((int) i, *render);
}

Timeline Arrangement::timelineOf (const Lane& lane) const
{
    const auto cellMs = 60000.0 / bpm;
    Timeline timeline;
    int nextCell = 0;

    for (const auto index : inOrderOfCells (lane))
    {
        const auto& render = lane.slots.at (index);
        const auto& slot = render.slot;
        const auto audio = render.renderForLane (framesPerCell (sampleRate, bpm));

        if (audio == nullptr)
            continue;

        if (const auto gap = slot.startCell - nextCell; gap > 0)
            timeline.push_back ({ -1, nextCell, gap, nullptr, gap * cellMs });

        timeline.push_back ({ index, slot.startCell, slot.cellSpan, audio, slot.cellSpan * cellMs });
        nextCell = slot.startCell + slot.cellSpan;
    }

    return timeline;
}

Timeline Arrangement::timelineOfMix() const
{
    const auto cellFrames = framesPerCell (sampleRate, bpm);
    const auto numCells = longestLaneCells (*this, Muted::included);
    auto mix = createSilence (*this, Muted::included, framesOfCells (numCells, cellFrames));

    if (mix == nullptr)
        return {};

    for (const auto* render : slotsOf (*this, Muted::leftOut))
    {
        const auto position = framesOfCells (render->slot.startCell, cellFrames);

        if (const auto numFrames = framesOfCells (render->slot.cellSpan, cellFrames); fits (*mix, position, numFrames))
            render->addFitted (*mix, position, numFrames);
    }

    return { { -1, 0, numCells, std::move (mix), numCells * 60000.0 / bpm } };
}

Arrangement::Audio Arrangement::mixForDrag (const Progress& progress) const
{
    const auto cellFrames = framesPerCell (sampleRate, bpm);
    auto mix = createSilence (*this, Muted::leftOut, framesOfCells (longestLaneCells (*this, Muted::leftOut), cellFrames));

    if (mix == nullptr)
        return nullptr;

    const auto slots = slotsOf (*this, Muted::leftOut);

    for (size_t i = 0; i < slots.size(); ++i)
    {
        const auto& render = *slots[i];
        const auto position = framesOfCells (render.slot.startCell, cellFrames);
        const auto numFrames = std::min (render.trimmedFrames.getLength(), framesOfCells (render.slot.cellSpan, cellFrames));

        if (fits (*mix, position, numFrames))
            render.addCut (*mix, position, numFrames);

        if (progress != nullptr)
            progress ((float) (i + 1) / (float) slots.size());
    }

    return mix;
}

Arrangement::Audio Arrangement::chainSegments() const
{
    const auto slots = slotsOf (*this, Muted::included);
    juce::int64 total = 0;

    for (const auto* render : slots)
        total += render->segmentFrames.getLength();

    auto chain = createSilence (*this, Muted::included, total);

    if (chain == nullptr)
        return nullptr;

    int position = 0;

    for (const auto* render : slots)
    {
        render->addWholeSegment (*chain, position);
        position += render->segmentFrames.getLength();
    }

    return chain;
}

Arrangement::Audio Arrangement::chainSlots (int fadeFrames) const
{
    const auto lengthOf = [cellFrames = framesPerCell (sampleRate, bpm)] (const SlotRender& render) { return framesOfCells (render.slot.cellSpan, cellFrames); };
    juce::int64 total = 0;

    for (const auto* render : slotsOf (*this, Muted::included))
        total += lengthOf (*render);

    auto chain = createSilence (*this, Muted::included, total);

    if (chain == nullptr)
        return nullptr;

    juce::Range<int> frames;

    for (const auto& lane : lanes)
    {
        for (const auto index : inOrderOfCells (lane))
        {
            const auto& render = lane.slots.at (index);
            frames = juce::Range<int>::withStartAndLength (frames.getEnd(), lengthOf (render));

            if (frames.isEmpty())
                continue;

            render.addFitted (*chain, frames.getStart(), frames.getLength());
            fadeEnds (*chain, frames, fadeFrames);
        }
    }

    return chain;
}

} // namespace kv5::smode
